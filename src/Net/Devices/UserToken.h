#pragma once

#include <QString>

#include <atomic>

namespace TavuNet {

/// An access token that was given in the name of the signed-in user, and ends with him: when he signs out or another
/// one takes his place, it is empty for everybody who still holds a copy, like the clients of old items. Any thread.
class UserToken {
public:
    UserToken() = default;
    UserToken(QString text) : text_(std::move(text)) {}
    UserToken& operator=(const QString& text) { return *this = UserToken(text); }

    QString Get() const { return user_ == presentUser ? text_ : QString(); }
    operator QString() const { return Get(); }
    bool IsEmpty() const { return Get().isEmpty(); }

    bool operator==(const UserToken& other) const { return Get() == other.Get(); }
    bool operator==(const QString& text) const { return Get() == text; }

    /// The present user has gone.
    static void EndAll() { ++presentUser; }

private:
    static inline std::atomic<int> presentUser = 0;

    QString text_;
    int user_ = presentUser;
};

}  // namespace TavuNet
