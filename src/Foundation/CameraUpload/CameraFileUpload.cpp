#include "CameraFileUpload.h"

#include <Async/Cancellation.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

#include <QFile>
#include <QFileInfo>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr auto uploadTag = "CameraUploadManager";

/// A server that takes nothing and says nothing for so long has gone.
constexpr auto patience = 12min;

/// Whoever copies a video here, or records it, is not done yet while it was changed just now.
Async::Task<> RestsAsync(QString path, std::stop_token token) {
    constexpr qint64 pause = 2000;
    while (true) {
        const QDateTime changed = QFileInfo(path).lastModified();
        const qint64 age = changed.msecsTo(QDateTime::currentDateTime());
        if (!changed.isValid() || age < 0 || age >= pause) co_return;
        co_await Async::Delay(std::chrono::milliseconds(pause - age), token);
    }
}

QString FileName(const StorageFileWithPath& file) {
    const QString name = QFileInfo(file.path).fileName().section('\\', -1);  // there it may separate folders
    return QFileInfo(name).suffix().isEmpty() ? name + ".jpg" : name;
}

QString PathOf(const CameraFileUpload& upload) {
    QueryStringBuilder query{{"sectionID", upload.sectionId},
                             {"locationID", upload.locationId},
                             {"filename", FileName(upload.file)},
                             {"type", QString::number(int(upload.file.fileType))},
                             {"createdAt", QString::number(upload.file.CreatedSecond())}};
    const QString folder =
        upload.folder.trimmed().isEmpty() ? upload.file.relativePath : upload.folder + '/' + upload.file.relativePath;
    if (!folder.trimmed().isEmpty()) query.Set("subdirectory", folder);
    return "/library/metadata" + query.ToString();
}

/// Where "0-99" says that the server has the first 100 bytes: 100. 0 for anything else.
qint64 SizeThere(const TavuHttpResponse& response) {
    const QByteArrayList ends = response.Headers().Get("Range").split('-');
    bool isNumber = false;
    const qint64 last = ends.value(1).toLongLong(&isNumber);
    return ends.size() == 2 && ends.first() == "0" && isNumber && last >= 0 ? last + 1 : 0;
}

void LogFailure(std::string_view doing) {
    const auto failure = std::current_exception();
    TavuTrace::Error("[{0}] - {1} {2}: {3}", uploadTag, GetInnerExceptionChainText(failure), doing,
                     GetMessage(failure));
}

/// Asks what the server has of the file already. None when it will not take it.
Async::Task<std::optional<qint64>> AskSizeThereAsync(CameraFileUpload upload, QString path, qint64 size,
                                                     std::stop_token token) {
    RequestOptions question{.timeout = patience, .followRedirects = false};
    question.headers.Set("Content-Range", "bytes */" + QByteArray::number(size));
    try {
        const auto response = co_await upload.client->SendAsync(HttpVerb::Post, path, question, token);
        const int status = response->StatusCode();
        if (status == 400 || status == 409 || status == 500) {
            TavuTrace::Error("[{0}] - {1} error checking item on server ({2}): {3}", uploadTag, StatusName(status),
                             path, response->StatusReason());
            co_return std::nullopt;
        }
        const qint64 there = status == 308 ? SizeThere(*response) : 0;
        if (there > size) co_return 0;  // another file
        if (there > 0)
            TavuTrace::Debug(
                "[{0}] - Bytes 0 to {1} of {2} already exists on the server, so we're going to only send the rest",
                uploadTag, there - 1, upload.file.path);
        co_return there;
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
        LogFailure("error checking item on server");
        co_return std::nullopt;
    }
}

Async::Task<CameraUploadResult> SendAsync(CameraFileUpload upload, QString path, std::shared_ptr<QFile> file,
                                          qint64 begin, std::stop_token token) {
    const qint64 size = file->size();
    file->seek(begin);
    RequestOptions options{.body = file, .timeout = patience, .followRedirects = false};
    if (begin > 0)
        options.headers.Set("Content-Range",
                            QStringLiteral("bytes %1-%2/%3").arg(begin).arg(size - 1).arg(size).toLatin1());
    if (upload.progressed)
        options.bodySent = [progressed = upload.progressed, begin, size](qint64 sent, qint64) {
            progressed(double(begin + sent) / double(size) * 100);
        };
    TavuClient::Response response;
    try {
        response = co_await upload.client->SendAsync(HttpVerb::Post, path, options, token);
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
        LogFailure("uploading image");
        co_return CameraUploadResult::GeneralFailure;
    }
    if (response->IsSuccessStatusCode()) co_return CameraUploadResult::Success;
    TavuTrace::Error("[{0}] - {1} error uploading image to server ({2}): {3}", uploadTag,
                     StatusName(response->StatusCode()), path, response->StatusReason());
    if (response->StatusReason().isEmpty()) throw TavuHttpException(response->StatusCode());
    throw TavuHttpException(response->StatusCode(), response->StatusReason());
}

Async::Task<CameraUploadResult> Run(CameraFileUpload upload, std::stop_token token) {
    co_await RestsAsync(upload.file.path, token);
    const auto file = std::make_shared<QFile>(upload.file.path);
    if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered)) {
        TavuTrace::Error("[{0}] - opening {1}: {2}", uploadTag, upload.file.path, file->errorString());
        co_return CameraUploadResult::FileMissingOrCorrupt;
    }
    if (file->size() == 0) {
        TavuTrace::Error("[{0}] - File stream size of {1} is zero, which may indicate that the file is corrupt",
                         uploadTag, upload.file.path);
        co_return CameraUploadResult::FileMissingOrCorrupt;
    }
    const QString path = PathOf(upload);
    TavuTrace::Debug("[{0}] - Posting image {1} to {2}", uploadTag, upload.file.path, path);
    const auto there = co_await AskSizeThereAsync(upload, path, file->size(), token);
    if (!there) co_return CameraUploadResult::GeneralFailure;
    if (*there == file->size()) co_return CameraUploadResult::Success;
    co_return co_await SendAsync(upload, path, file, *there, token);
}

}  // namespace

Async::Task<CameraUploadResult> CameraFileUpload::RunAsync(std::stop_token token) const {
    return Run(*this, std::move(token));
}

}  // namespace Tavu
