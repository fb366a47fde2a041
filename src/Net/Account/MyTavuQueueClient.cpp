#include "MyTavuQueueClient.h"

#include <Net/Http/QueryString.h>
#include <Net/Http/UnreadableAnswer.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Services/Resources.h>

namespace TavuNet {

namespace {

/// `<playlist-item><id>123</id><name>Night Train</name></playlist-item>`
TavuQueueItem ReadQueueItem(const QByteArray& text) try {
    const auto document = Document::Read(text);
    if (document->Name(Document::Root) != "playlist-item") throw XmlException("This is no entry of a list");
    TavuQueueItem item;
    for (const auto child : document->Children(Document::Root)) {
        const auto content = QString::fromUtf8(document->Text(child));
        bool isNumber = false;
        const qint64 number = content.toLongLong(&isNumber);
        if (document->Name(child) == "id" && isNumber) item.id = number;
        else if (document->Name(child) == "name") item.name = content;
    }
    return item;
} catch (const std::exception&) {
    ThrowUnreadableAnswer(Log("MyTavuQueueClient"));
}

Async::Task<TavuQueueItem> Queue(MyTavuQueueClient queue, QString url, QString accessToken, std::stop_token token) {
    const auto client = queue.MakeClient(accessToken);
    const auto body = ToDevice("url=" + EscapeDataString(url).toUtf8());
    const auto response = co_await client->PostAsync("/tms/playlists/queue/items", body, token);
    co_await response->ThrowIfUnsuccessfulAsync(token);
    const TavuQueueItem item = ReadQueueItem(co_await ReadMyTavuAnswerAsync(response, queue.Timeout(), token));
    if (item.id) {
        const auto videos =
            co_await client->GetContainerAsync(QStringLiteral("/tms/playlists/items/%1").arg(*item.id), token);
        if (!videos->Children().empty()) co_return item;
    }
    throw TavuException(Resources::GetString("SorryVideoNotFound"));
}

}  // namespace

Async::Task<TavuQueueItem> MyTavuQueueClient::QueueAsync(std::shared_ptr<TavuItem> item, QString accessToken,
                                                         std::stop_token token) const {
    const QString url = item->CanQueue() ? item->Get("url") : QString();
    if (!url.isEmpty()) return QueueAsync(url, std::move(accessToken), std::move(token));
    const auto refuse = []() -> Async::Task<TavuQueueItem> {
        throw TavuException(Resources::GetString("ItemCannotBeAddedToQueue"));
        co_return {};
    };
    return refuse();
}

Async::Task<TavuQueueItem> MyTavuQueueClient::QueueAsync(QString url, QString accessToken,
                                                         std::stop_token token) const {
    return Queue(*this, std::move(url), std::move(accessToken), std::move(token));
}

}  // namespace TavuNet
