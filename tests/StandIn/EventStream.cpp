#include "EventStream.h"

namespace StandIn {

class EventStream::Content : public HttpContent, public Async::Object {
public:
    Content(std::shared_ptr<EventStream> stream, int answer) : stream_(std::move(stream)), answer_(answer) {}

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token) override { co_return std::nullopt; }

    Async::Task<QByteArray> ReadAsync(qint64, qint64, std::stop_token token) override {
        while (true) {
            std::optional<Async::Completion<>> news;
            {
                std::scoped_lock lock(stream_->mutex_);
                if (stream_->answers_ != answer_) co_return QByteArray();
                if (!stream_->waiting_.isEmpty()) co_return std::exchange(stream_->waiting_, {});
                news = stream_->news_ = Async::Completion<>();
            }
            co_await news->Awaited(token);
        }
    }

private:
    const std::shared_ptr<EventStream> stream_;
    const int answer_;
};

HttpAnswer EventStream::Answer() {
    HangUp();
    std::scoped_lock lock(mutex_);
    return {.headers = {{"Content-Type", "text/event-stream"}},
            .content = Async::Make<Content>(shared_from_this(), answers_)};
}

void EventStream::Write(const QByteArray& piece) {
    std::scoped_lock lock(mutex_);
    waiting_ += piece;
    news_.Set();
}

void EventStream::HangUp() {
    std::scoped_lock lock(mutex_);
    ++answers_;
    news_.Set();
}

}  // namespace StandIn
