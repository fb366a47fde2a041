#pragma once

#include <QString>

#include <atomic>

namespace TavuNet {

/// The time during which one user is signed in, for data that must end with it: it is over when the user signs out or
/// another one signs in. Any thread.
class UserSession {
public:
    bool IsOver() const { return number_ != present; }

    /// Ends the session of the present user.
    static void End() { ++present; }

private:
    static inline std::atomic<int> present = 0;

    int number_ = present;
};

/// An access token that was issued for the signed-in user. When that user's session is over, it is empty in all copies,
/// such as those in the clients of old items. Any thread.
class UserToken {
public:
    UserToken() = default;
    UserToken(QString text) : text_(std::move(text)) {}
    UserToken& operator=(const QString& text) { return *this = UserToken(text); }

    QString Get() const { return session_.IsOver() ? QString() : text_; }
    operator QString() const { return Get(); }
    bool IsEmpty() const { return Get().isEmpty(); }

    bool operator==(const UserToken& other) const { return Get() == other.Get(); }
    bool operator==(const QString& text) const { return Get() == text; }

private:
    QString text_;
    UserSession session_;
};

}  // namespace TavuNet
