#pragma once

#include "EventStream.h"
#include "MediaServer.h"

namespace StandIn {

/// The account service, with a home of three users: Jane manages it, Tom has a PIN, and Mia is a child with
/// restrictions. Tokens speak for themselves: "jane-1" is Jane's, "jane-1@a1b2-1" is hers for the device a1b2.
///
///     AccountService account;
///     account.List(attic);                                                             // a `MediaServer`
///     account.Disturb("/users/**", [](auto& answer) { answer = AccountService::Refusal(422, "Try again"); });
class AccountService : public HttpServer {
public:
    /// A server or player that is registered with the account service.
    struct Device {
        enum Owner { Jane, Friend };  // a device of a friend is shared with all users of the home
        struct Way {
            QUrl address;
            enum Kind { Local, Remote, Relay } kind = Local;
        };

        QByteArray identifier;
        QByteArray name;
        std::vector<Way> ways;
        QByteArray provides = "server";
        bool isBehindOurAddress = true;  // the device has the client's public address
        int tokens = 1;                  // counts renewals of the access tokens: "jane-1@a1b2-2"
        Owner owner = Jane;

        QByteArray TokenOf(const QByteArray& user) const {
            return user + '@' + identifier + '-' + QByteArray::number(tokens);
        }
    };

    AccountService() : AccountService({.address = "127.0.0.3"}) {}
    explicit AccountService(const Place& place);

    /// Makes a user's tokens invalid, as a change of the password does.
    void EndSessions(const QByteArray& name);
    /// Gives a user another PIN, or none, as the administrator does on another device.
    void SetPin(const QByteArray& name, const QByteArray& pin);

    /// Replaces a listed device that has the same identifier.
    void List(const Device& device);
    void List(const MediaServer& server, Device::Way::Kind kind = Device::Way::Local,
              Device::Owner owner = Device::Jane);
    void Remove(const QByteArray& identifier);
    /// Lists the server if `claimToken` was issued to a user. False if not.
    bool Register(const MediaServer& server, const QByteArray& claimToken);

    /// The push notifications to the devices of the home. To send one with curl: `--data-binary @event
    /// "$ACCOUNT/events"`, and `-X DELETE` to end the stream.
    EventStream& Events() { return *events_; }

    /// An error with a message that Tavu shows to the user.
    static HttpAnswer Refusal(int status, const QByteArray& text);

private:
    struct State;
    const std::shared_ptr<State> state_;
    const std::shared_ptr<EventStream> events_ = std::make_shared<EventStream>();
};

}  // namespace StandIn
