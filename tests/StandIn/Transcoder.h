#pragma once

#include "Files.h"
#include "Instructions.h"

namespace StandIn {

struct Conversion;

/// Converts what a player cannot decode or a network cannot carry, and decides whether players may play a file
/// directly. A session ends when no request has named it for some time.
class Transcoder : public std::enable_shared_from_this<Transcoder> {
public:
    Transcoder(std::shared_ptr<Library> library, std::shared_ptr<Studio> studio,
               std::shared_ptr<Instructions> instructions)
        : library_(std::move(library)), studio_(std::move(studio)), instructions_(std::move(instructions)) {}
    void Serve(HttpServer& server);

    /// The answer to a player that reports what it plays.
    HttpAnswer AnswerTimeline(const HttpRequest& request);

private:
    struct Session;
    class Converted;
    class ConvertedMusic;

    /// Null when the session has ended. Each call restarts the session's timeout.
    std::shared_ptr<Session> Find(const QByteArray& id);
    std::shared_ptr<Session> Begin(const HttpRequest& request);
    double Speed();  // a multiple of the film's own speed; 0 for no limit

    HttpAnswer Stream(const HttpRequest& request);
    HttpAnswer AnswerSubtitles(const Address& address, const Conversion& conversion, std::chrono::seconds shift);
    void Describe(pugi::xml_node root, const Session& session);

    std::shared_ptr<Library> library_;
    std::shared_ptr<Studio> studio_;
    std::shared_ptr<Instructions> instructions_;
    std::map<QByteArray, std::shared_ptr<Session>> sessions_;
};

}  // namespace StandIn
