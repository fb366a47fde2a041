#pragma once

#include <QString>

#include <atomic>

namespace TavuNet {

/// The time of the signed-in user, for whatever ends with him: it is over when he signs out or another one takes his
/// place. Any thread.
class UserSession {
public:
    bool IsOver() const { return number_ != present; }

    /// The present user has gone.
    static void End() { ++present; }

private:
    static inline std::atomic<int> present = 0;

    int number_ = present;
};

/// An access token that was given in the name of the signed-in user, and ends with him: then it is empty for everybody
/// who still holds a copy, like the clients of old items. Any thread.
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
