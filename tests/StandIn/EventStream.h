#pragma once

#include <Support/HttpServer.h>

#include <Async/Completion.h>

#include <mutex>

namespace StandIn {

/// The answers to those who wait for events: one text, which the test writes and cuts. What nobody reads yet waits for
/// the next.
class EventStream : public std::enable_shared_from_this<EventStream> {
public:
    HttpAnswer Answer();

    void Write(const QByteArray& piece);
    /// Ends the answer of whoever reads now.
    void HangUp();

private:
    class Content;

    std::mutex mutex_;
    QByteArray waiting_;
    int answers_ = 0;  ///< the latest reader is the one that counts
    Async::Completion<> news_;
};

}  // namespace StandIn
