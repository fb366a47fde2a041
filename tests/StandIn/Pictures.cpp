#include "Pictures.h"

#include "Files.h"

#include <Support/Places.h>

#include <QBuffer>
#include <QCache>
#include <QImageReader>
#include <QPainter>
#include <QRegularExpression>

#include <bit>

namespace StandIn {

namespace {

/// The file behind "/library/pictures/posters/amber.jpg", on whichever host; empty for anything else.
QString PictureFile(const QByteArray& address) {
    static const QRegularExpression form("/library/pictures/([a-z]+/[a-z0-9-]+\\.(jpg|png))(\\?|$)");
    const QString name = form.match(QString::fromUtf8(address)).captured(1);
    return name.isEmpty() ? QString() : SourceFile("tests/StandIn/library/" + name);
}

QByteArray Jpeg(const QImage& picture) {
    QBuffer bytes;
    picture.save(&bytes, "jpg", 90);
    return bytes.data();
}

/// Scales the picture down and up again in steps of two, which leaves no blocks.
QImage Blurred(QImage picture, unsigned radius) {
    const int steps = int(std::bit_width(radius)) - 1;
    const QSize size = picture.size();
    const auto scale = [&](int step) {
        const QSize smaller = QSize(size.width() >> step, size.height() >> step).expandedTo({2, 2});
        picture = picture.scaled(smaller, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    };
    for (int step = 1; step <= steps; ++step) scale(step);
    for (int step = steps - 1; step >= 0; --step) scale(step);
    return picture;
}

/// The picture at an address, in the size that `scale` makes of its own; null when there is none.
template <class Scale>
QImage Read(const Library* library, const QByteArray& address, const Scale& scale) {
    static const QRegularExpression previews("/library/parts/(\\d+)/indexes/sd/(\\d+)");
    if (const auto preview = previews.match(QString::fromUtf8(address)); library && preview.hasMatch()) {
        const MediaPart part(*library, preview.captured(1).toLatin1());
        if (!part) return {};
        const QImage picture = part.Preview(std::chrono::milliseconds(preview.captured(2).toLongLong()));
        return picture.scaled(scale(picture.size()), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    static const QRegularExpression photos("/library/parts/(\\d+)/file\\.jpeg");
    QString file = PictureFile(address);
    if (const auto photo = photos.match(QString::fromUtf8(address)); library && photo.hasMatch())
        file = PictureOf(MediaPart(*library, photo.captured(1).toLatin1()).Owner());
    QImageReader reader(file);
    reader.setScaledSize(scale(reader.size()));
    return reader.read();
}

/// The picture for the requested box: with "minSize" it fills the box, else it fits inside.
QByteArray Transcoded(const Library* library, const Address& address) {
    const QSize box(address.Value("width").toInt(), address.Value("height").toInt());
    const auto mode = address.IsSet("minSize") ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio;
    QImage picture = Read(library, address.Value("url"), [&](QSize size) { return size.scaled(box, mode); });
    if (picture.isNull()) return {};

    const auto share = [&](const char* name) {
        return address.Value(name).isEmpty() ? 1 : address.Value(name).toInt() / 100.0;
    };
    if (const unsigned blur = address.Value("blur").toUInt()) picture = Blurred(picture, blur);
    QImage result(picture.size(), QImage::Format_RGB32);
    result.fill(QColor(QString("#" + address.Value("background"))));
    QPainter painter(&result);
    painter.setOpacity(share("opacity"));
    painter.drawImage(0, 0, picture);
    painter.setOpacity(painter.opacity() * (1 - share("saturation")));
    if (painter.opacity() > 0) painter.drawImage(0, 0, picture.convertToFormat(QImage::Format_Grayscale8));
    painter.end();

    return Jpeg(result);
}

}  // namespace

void ServePictures(HttpServer& server, std::shared_ptr<Library> library) {
    server.On("/library/pictures/**", [](const HttpRequest& request) {
        const QString file = PictureFile(request.target);
        return file.isEmpty() ? HttpAnswer{.status = 404} : HttpAnswer{.file = file};
    });
    // "Lantern Row" is lanternrow.png.
    server.On("/system/bundle/media/flags/*/*", [](const HttpRequest& request) {
        QString name = QString::fromUtf8(request.wildcards[1]).toLower();
        name.remove(QRegularExpression("%20|\\?.*|[^a-z0-9]"));
        const QString file = SourceFile("tests/StandIn/library/flags/" + name + ".png");
        return QFile::exists(file) ? HttpAnswer{.file = file} : HttpAnswer{.status = 404};
    });
    server.On("/library/parts/*/indexes/sd/*", [=](const HttpRequest& request) {
        const QImage picture = Read(library.get(), request.target, std::identity());
        return picture.isNull() ? HttpAnswer{.status = 404}
                                : HttpAnswer{.headers = {{"Content-Type", "image/jpeg"}}, .body = Jpeg(picture)};
    });
    const auto cache = std::make_shared<QCache<QByteArray, QByteArray>>(64 << 20);
    server.On("/photo/:/transcode", [=](const HttpRequest& request) {
        if (!cache->contains(request.target)) {
            auto picture = std::make_unique<QByteArray>(Transcoded(library.get(), Address(request.target)));
            const qsizetype size = picture->size();
            if (!size) return HttpAnswer{.status = 404};
            cache->insert(request.target, picture.release(), size);
        }
        return HttpAnswer{.headers = {{"Content-Type", "image/jpeg"}}, .body = *cache->object(request.target)};
    });
}

}  // namespace StandIn
