#pragma once

#include <Support/HttpServer.h>

namespace StandIn {

/// A player that other devices control. It plays by the clock, without picture and sound, and gets its play queue from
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
    /// The headers with which a `Beacon` announces the player in the local network.
    HttpHeaders Announcement() const;
    /// The answer at "/clients" of a media server that knows this player.
    HttpAnswer Listing() const;

    /// Tells the controllers that the player disconnects.
    void Disconnect();
    /// Goes on to the next item of the play queue, as at the end of an item.
    void PlayNext();

private:
    struct State;
    const std::shared_ptr<State> state_;
    Async::ServiceThread thread_{"player"};
};

}  // namespace StandIn
