#pragma once

#include <Support/HttpServer.h>

namespace StandIn {

/// A player that other devices command. It plays by the clock, without picture and sound, and gets its play queue from
/// the server that they name. Controllers that subscribe are told what it plays: once a second, and after each command.
///
///     Player player;
///     …
///     EXPECT_EQ(player.Log("/player/playback/*").back().target, "/player/playback/pause?commandID=101&type=video");
class Player : public HttpServer {
public:
    explicit Player(const Place& place = {.address = "127.0.0.7"}, const QByteArray& name = "Den");
    ~Player();

    QByteArray Identifier() const;
    /// How a `Beacon` makes it known in the local network.
    HttpHeaders Announcement() const;
    /// What a media server that knows it says at "/clients".
    HttpAnswer Listing() const;

    /// Tells its controllers that it goes.
    void Disconnect();
    /// The next item of its play queue, as when one is over.
    void PlayNext();

private:
    struct State;
    const std::shared_ptr<State> state_;
    Async::ServiceThread thread_{"player"};
};

}  // namespace StandIn
