#include "TimelineClient.h"

#include <Net/Model/TavuContainer.h>
#include <Net/Timelines/TimelineData.h>

namespace TavuNet {

namespace {

/// The answer is a short document about the playback.
constexpr qint64 largestAnswer = 1 << 20;

Async::Task<TavuClient::Container> ReadTimelineResponseAsync(TavuClient::Pointer client, QString path,
                                                             Async::Task<TavuClient::Response> request) {
    const auto response = co_await request;
    co_await response->ThrowIfUnsuccessfulAsync();
    if (response->ContentLength().value_or(0) == 0) co_return nullptr;
    const QByteArray text = co_await response->ReadShortContentAsync(largestAnswer);
    try {
        co_return TavuContainer::FromXml(client, path, text);
    } catch (const XmlException& failure) {
        throw TavuException(QString::fromUtf8(failure.what()));
    }
}

}  // namespace

Async::Task<TavuClient::Container> TimelineClient::SendTimelineAsync(const TimelineData& timeline) const {
    QueryStringBuilder parameters;
    timeline.ToTimelineParameters(parameters);
    const QString path = "/:/timeline" + parameters.ToString();
    return ReadTimelineResponseAsync(client_, path, client_->GetAsync(path));
}

Async::Task<TavuClient::Container> TimelineClient::SendTimelineAsync(const QByteArray& timelines,
                                                                     std::stop_token token) const {
    const QString path = "/:/timeline/";
    return ReadTimelineResponseAsync(client_, path, client_->PostAsync(path, ToDevice(timelines), token));
}

}  // namespace TavuNet
