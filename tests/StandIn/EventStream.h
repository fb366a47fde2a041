#pragma once

#include <Support/HttpServer.h>

#include <Async/Completion.h>

#include <mutex>

namespace StandIn {

/// A stream of server-sent events, which the test writes piece by piece and can end. It has one reader at a time. What
/// is written while nobody reads is kept for the next reader.
class EventStream : public std::enable_shared_from_this<EventStream> {
public:
    HttpAnswer Answer();

    void Write(const QByteArray& piece);
    /// Ends the answer to the present reader.
    void HangUp();

private:
    class Content;

    std::mutex mutex_;
    QByteArray waiting_;
    int answers_ = 0;  ///< only the latest answer gets events
    Async::Completion<> news_;
};

}  // namespace StandIn
