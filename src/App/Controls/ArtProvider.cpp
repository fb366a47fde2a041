#include "ArtProvider.h"

#include "Artwork.h"

#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/PhotoTranscode.h>

namespace Tavu {

namespace {

constexpr qint64 maximumSize = 32 << 20;

/// A picture on its way. QML may delete the response before it arrives.
struct Delivery {
    void Finish(const QImage& picture) {
        std::scoped_lock lock(mutex);
        if (!response) return;
        art = picture;
        emit response->finished();
    }

    std::stop_source wanted;
    std::mutex mutex;
    QQuickImageResponse* response = nullptr;
    QImage art;
};

class ArtResponse : public QQuickImageResponse {
public:
    explicit ArtResponse(std::shared_ptr<Delivery> delivery) : delivery_(std::move(delivery)) {
        delivery_->response = this;
    }
    ~ArtResponse() override {
        std::scoped_lock lock(delivery_->mutex);
        delivery_->response = nullptr;
    }

    QQuickTextureFactory* textureFactory() const override {
        return QQuickTextureFactory::textureFactoryForImage(delivery_->art);
    }
    QString errorString() const override { return delivery_->art.isNull() ? "There is no such picture" : QString(); }
    void cancel() override { delivery_->wanted.request_stop(); }

private:
    const std::shared_ptr<Delivery> delivery_;
};

/// "soft/defaults/3": one of our own pictures for pages without art of their own.
QImage ReadBackdrop(const QString& id, QSize size) {
    const QImage art(":/qt/qml/Tavu/App/Controls/backgrounds/tavu-blur-bg-" + id.section('/', -1) + ".png");
    return art.isNull() || size.isEmpty() ? art : Artwork::Toned(Artwork::Cropped(art, size));
}

/// "tile/10/<server>/<path in Base64>": what a server has, with round corners.
Async::Task<QImage> LoadTileAsync(Async::Lock requests, QString id, QSize size, std::stop_token token) {
    const auto turn = co_await requests.Obtain(token);
    const auto client = TavuNet::TavuClient::FromServer(id.section('/', 2, 2));
    if (!client || size.isEmpty()) co_return QImage();
    const auto path = QByteArray::fromBase64(id.section('/', 3).toLatin1(), QByteArray::Base64UrlEncoding);
    const QUrl address = TavuNet::GetPhotoTranscodeUri(*client, {size.width(), size.height()},
                                                       TavuNet::PhotoFit::Covering, QString::fromUtf8(path));
    const auto response = co_await TavuNet::TavuHttpClient().SendAsync({.url = address}, token);
    co_await response->ThrowIfUnsuccessfulAsync(token);
    const QByteArray data = co_await response->ReadContentAsync(maximumSize, token);
    const int corner = id.section('/', 1, 1).toInt();
    co_return co_await Async::RunInBackground([data, size, corner] {
        const auto art = QImage::fromData(data);
        return art.isNull() ? art : Artwork::Rounded(Artwork::Cropped(art, size), corner);
    });
}

Async::Task<> DeliverAsync(std::shared_ptr<Delivery> delivery, Async::Lock requests, QString id, QSize size,
                           std::stop_token end) {
    const std::stop_callback cancel(end, [delivery] { delivery->wanted.request_stop(); });
    QImage art;
    try {
        if (id.startsWith("tile/")) art = co_await LoadTileAsync(requests, id, size, delivery->wanted.get_token());
        else art = co_await Async::RunInBackground([id, size] { return ReadBackdrop(id, size); });
    } catch (...) {  // the tile shows the symbol of its kind
    }
    delivery->Finish(art);
}

}  // namespace

QQuickImageResponse* ArtProvider::requestImageResponse(const QString& id, const QSize& requestedSize) {
    const auto delivery = std::make_shared<Delivery>();
    auto* response = new ArtResponse(delivery);
    static_cast<void>(Async::RunAt(thread_, [=, requests = requests_, end = end_] {
        return DeliverAsync(delivery, requests, id, requestedSize, end);
    }));
    return response;
}

}  // namespace Tavu
