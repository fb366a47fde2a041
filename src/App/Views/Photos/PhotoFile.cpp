#include "PhotoFile.h"

#include <App/Pages/Commands/ShareMenu.h>
#include <App/Pages/PageBase.h>
#include <App/Pictures/PictureRequest.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Popups/Toast.h>
#include <Async/Thread.h>
#include <Foundation/LocalServer/LocalLibraryRequestHelper.h>
#include <Net/Http/Paths.h>
#include <Net/Http/PhotoTranscode.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/OpenWith.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/WholeFile.h>

#include <QBuffer>
#include <QClipboard>
#include <QDir>
#include <QGuiApplication>
#include <QImageReader>
#include <QMimeDatabase>

namespace Tavu {

using namespace TavuNet;
using Photo = std::shared_ptr<TavuItem>;

namespace {

constexpr qsizetype longestFileName = 255;  // in bytes
constexpr qint64 largestFile = 256 << 20;
constexpr std::chrono::minutes longestDownload{2};

QString ToFileName(QString text) {
    for (QChar& character : text)
        if (character == '/' || character.category() == QChar::Other_Control) character = '_';
    while (text.startsWith('.')) text.remove(0, 1);  // a leading dot hides the file
    return text;
}

/// This device and others like it send the file itself. Servers convert it.
bool IsSentAsFile(const TavuItem& photo) { return photo.Client() && TavuClient::FromItem(photo)->IsSecondaryServer(); }

QUrl GetPhotoAddress(const TavuItem& photo) {
    const auto& media = photo.Media();
    if (media.empty() || media.front()->Parts().empty()) return {};
    const QString file = media.front()->Parts().front()->GetAbsolute("key");
    if (file.isEmpty()) return {};
    const bool isFile = IsSentAsFile(photo);
    const auto size = MediaResolution::FromWidthAndHeight(*media.front());
    if (!isFile && size.HasValue())
        return GetPhotoTranscodeUri(*TavuClient::FromItem(photo), size, PhotoFit::Within, file);
    const QString address = photo.MakeAbsoluteUrl(file);
    return ParseAddress(isFile ? ToFullUrl(address, {{LocalLibraryRequestHelper::LongestEdge, "0"}}) : address);
}

QString GetEnding(const TavuItem& photo) {
    QString type = IsSentAsFile(photo) ? QFileInfo(GetPhotoAddress(photo).path()).suffix() : QString();
    if (type.isEmpty() && !photo.Media().empty()) type = photo.Media().front()->Get("container");
    type = ToFileName(type);
    return type.isEmpty() ? ".jpeg" : '.' + type.left(16);  // servers convert to JPEG
}

/// Instead of a photo, a server may send nothing, or a page about an error. Neither may replace a photo on the disk.
bool IsNothingOrPage(const QByteArray& file) {
    const QByteArray begin = file.left(64).trimmed();
    return begin.isEmpty() || begin.startsWith('<');
}

/// The address may lead to any host, so the request does not identify the user or this device.
Async::Task<QByteArray> DownloadAsync(Photo photo, std::stop_token token) {
    if (photo->Client()) co_await TavuClient::FromItem(*photo)->IdentifyServerAsync(token);
    const QUrl address = GetPhotoAddress(*photo);
    if (address.isEmpty()) throw TavuException(QObject::tr("The server doesn’t have this photo’s file"));
    Async::Scope exchange(token);
    exchange.EndAfter(longestDownload);
    const auto response =
        co_await TavuHttpClient{.sendTavuHeaders = false}.SendAsync({.url = address}, exchange.Token());
    co_await response->ThrowIfUnsuccessfulAsync(exchange.Token());
    const QByteArray file = co_await response->ReadContentAsync(largestFile, exchange.Token());
    if (IsNothingOrPage(file)) throw TavuException(QObject::tr("The server didn’t send an image"));
    co_return file;
}

qint64 CountPixels(QIODevice& file) {
    const QSize size = QImageReader(&file).size();
    return qint64(size.width()) * size.height();
}

/// The file at `path` may be the photo itself. The same photo is not written again, and a small version does not
/// replace a larger one.
void WriteFile(const QString& path, QByteArray photo, qint64 wholePixels) {
    QFile before(path);
    if (before.open(QIODevice::ReadOnly)) {
        if (before.size() == photo.size() && before.readAll() == photo) return;
        before.seek(0);
        QBuffer buffer(&photo);
        buffer.open(QIODevice::ReadOnly);
        const qint64 pixels = CountPixels(buffer);
        if (pixels < wholePixels * 9 / 10 && pixels < CountPixels(before))
            throw TavuException(QObject::tr("The server sent only a smaller version, so “%1” was kept")
                                    .arg(QFileInfo(path).fileName()));
    }
    Platform::WriteWholeFile(path, photo, Platform::Readers::Everybody);
}

// The ways to share a photo, once it is downloaded.

using Way = Async::Task<> (*)(Photo photo, QByteArray file, std::stop_token token);

/// Copies the photo to the clipboard: upright, and no larger than Qt can read it and other programs show it.
Async::Task<> CopyAsync(Photo, QByteArray file, std::stop_token) {
    constexpr int longest = LocalLibraryRequestHelper::LargestPhoto;
    const PictureRequest preview{.size = {longest, longest}, .fit = PhotoFit::Within};
    const QImage picture = co_await Async::RunInBackground([file, preview] { return preview.Draw(file); });
    if (picture.isNull()) throw TavuException(QObject::tr("The server didn’t send an image"));
    QGuiApplication::clipboard()->setImage(picture);
    Toast::Show({.content = QObject::tr("Copied")});
}

/// Writes the photo to a file for other programs. They may read it for as long as they are open, so it stays until the
/// next photo is shared, or until the user signs out, which removes all cached pictures. The file name decides which
/// program opens it, so the extension follows from the content, not from what a server says.
Async::Task<QString> WriteSharedFileAsync(QByteArray file) {
    return Async::RunInBackground([file]() mutable {
        QBuffer buffer(&file);
        const QByteArray format = QImageReader(&buffer).format();
        QDir folder(Platform::CacheFolder() + "/Pictures/Shared");
        folder.removeRecursively();
        folder.mkpath(".");
        const QString path = folder.filePath("photo." + (format.isEmpty() ? "jpeg" : format));
        Platform::WriteWholeFile(path, file, Platform::Readers::Everybody);
        return path;
    });
}

Async::Task<> OpenWithAsync(Photo, QByteArray file, std::stop_token token) {
    const QString path = co_await WriteSharedFileAsync(file);
    try {
        co_await Platform::OpenWithAsync(path, token);
    } catch (const std::runtime_error&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        throw TavuException(QObject::tr("No app on this device opened the photo."), std::current_exception());
    }
}

Async::Task<> MailAsync(Photo photo, QByteArray file, std::stop_token token) {
    const QString path = co_await WriteSharedFileAsync(file);
    co_await SendByMailAsync({.recipient = {}, .subject = photo->GetTitle(), .body = {}, .attachment = path}, token);
}

Async::Task<QByteArray> DownloadAsync(Photo photo, PageBase* page) {
    const ProgressBarScope busy(page);
    co_return co_await DownloadAsync(photo, page->Token());
}

Async::Task<> ShareAsync(PageBase* page, Photo photo, Way way) {
    QString failure = QObject::tr("Select a photo you would like to share and try again.");
    try {
        if (photo) co_return co_await way(photo, co_await DownloadAsync(photo, page), page->Token());
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText();
        page->Trace().Failed("sharing a photo");
    }
    co_await ShowSimpleDialogAsync(QObject::tr("Share"), failure);
}

}  // namespace

QString SuggestFileName(const TavuItem& photo) {
    const QString extension = GetEnding(photo);
    QString name = ToFileName(photo.GetTitle());
    while ((name + extension).toUtf8().size() > longestFileName) name.chop(name.back().isLowSurrogate() ? 2 : 1);
    return (name.isEmpty() ? QObject::tr("Photo") : name) + extension;
}

QString AddEnding(const QString& name, const TavuItem& photo) {
    const QString ending = GetEnding(photo);
    const QMimeType type = QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension);
    return type.name().startsWith("image/") || name.endsWith(ending, Qt::CaseInsensitive) ? name : name + ending;
}

Async::Task<> SavePhotoAsync(Photo photo, QString path, std::stop_token token) {
    const QByteArray file = co_await DownloadAsync(photo, token);
    const auto size = MediaResolution::FromWidthAndHeight(*photo->Media().front());
    const qint64 pixels = qint64(size.x.value_or(0)) * size.y.value_or(0);
    co_await Async::RunInBackground([path, file, pixels] { WriteFile(path, file, pixels); });
}

TavuMenuFlyout::Commands MakePhotoShareMenu(PageBase& page, const Photo& photo) {
    const auto make = [&](const char* name, const QString& text, const char* glyph, Way way) {
        const auto command = Async::Make<Command>(name, text, glyph);
        QObject::connect(command.get(), &Command::triggered, &page,
                         [&page, photo, way] { LogExceptionIfFaulted(ShareAsync(&page, photo, way)); });
        return command;
    };
    return {make("copy", QObject::tr("Copy"), "clipboard", CopyAsync),
            make("openWith", QObject::tr("Open with…"), "box-arrow-up-right", OpenWithAsync),
            make("mail", QObject::tr("Send by email"), "envelope", MailAsync)};
}

}  // namespace Tavu
