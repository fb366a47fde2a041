#include "CameraFileUpload.h"

#include "UploadedFiles.h"

#include <Async/Cancellation.h>
#include <Async/Scope.h>
#include <Net/Http/HttpStatus.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>

#include <QFile>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <limits>

#include <fcntl.h>
#include <sys/inotify.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log uploadLog{"CameraUploadManager"};

/// A server that neither accepts nor sends anything for this long counts as gone: a router that was restarted swallows
/// what belongs to older connections.
constexpr auto longestSilence = 2min;
/// But it may take this long to store a large video.
constexpr auto storingTimeout = 12min;
constexpr qint64 largeSize = 50'000'000;

/// Whether another program has the file open for writing. None on file systems that do not tell.
std::optional<bool> IsBeingWritten(const QFile& file) {
    const int handle = file.handle();
    // The kernel refuses a read lease on a file that is open for writing. If a program opens it for writing while we
    // hold the lease, the kernel sends a signal, and the default one would end this process.
    ::fcntl(handle, F_SETSIG, SIGURG);
    const int refusal = ::fcntl(handle, F_SETLEASE, F_RDLCK) == 0 ? 0 : errno;
    ::fcntl(handle, F_SETLEASE, F_UNLCK);
    return refusal == 0 || refusal == EAGAIN ? std::optional(refusal == EAGAIN) : std::nullopt;
}

/// Tells whether the content of a file has changed since this object was made. Renaming a file or changing its
/// permissions also changes its times, so then only a write that was noticed meanwhile counts.
class ContentWatch {
public:
    explicit ContentWatch(const QFile& file) : file_(file) {}
    ContentWatch(const ContentWatch&) = delete;
    ~ContentWatch() { ::close(events_); }

    const FileContent& Content() const { return content_; }
    /// Also true when it cannot be determined.
    bool HasChanged() const {
        FileContent now(file_);
        if (now == content_) return false;
        now.touched = content_.touched;
        int written = 0;
        return now != content_ || !isWatching_ || IsBeingWritten(file_) != false ||
               ::ioctl(events_, FIONREAD, &written) != 0 || written > 0;
    }

private:
    const QFile& file_;
    const int events_ = ::inotify_init1(IN_CLOEXEC);
    const bool isWatching_ = ::inotify_add_watch(events_, ("/proc/self/fd/" + std::to_string(file_.handle())).c_str(),
                                                 IN_MODIFY | IN_CLOSE_WRITE) >= 0;
    const FileContent content_{file_};
};

/// Waits until no program is writing to the file, as when a video is being copied or recorded. False when that takes
/// too long.
Async::Task<bool> WaitUntilWrittenAsync(std::shared_ptr<QFile> file, std::stop_token token) {
    constexpr int attempts = 10;
    for (int i = 0; i < attempts; ++i) {
        const auto age = std::chrono::system_clock::now().time_since_epoch() - FileContent(*file).lastChange;
        if ((age < 0s || age >= 2s) && IsBeingWritten(*file) != true) co_return true;
        co_await Async::Delay(1s, token);
    }
    uploadLog.Info("Somebody is still writing {0}", file->fileName());
    co_return false;
}

QString PathOf(const CameraFileUpload& upload) {
    QString folder = upload.file.relativePath.section('/', 0, -2);
    QueryStringBuilder query{{"sectionID", upload.sectionId},
                             {"locationID", upload.locationId},
                             {"filename", upload.file.relativePath.section('/', -1)},
                             {"type", QString::number(int(upload.file.fileType))},
                             {"createdAt", QString::number(upload.file.CreatedSecond())}};
    if (!upload.folder.trimmed().isEmpty()) folder.prepend(upload.folder + '/');
    if (!folder.trimmed().isEmpty()) query.Set("subdirectory", folder);
    return "/library/metadata" + query.ToString();
}

/// How many bytes of the file the server has: 100 when it answers "0-99", and 0 for any other answer.
qint64 SizeThere(const TavuHttpResponse& response) {
    const QByteArrayList ends = response.Headers().Get("Range").split('-');
    bool isNumber = false;
    const qint64 last = ends.value(1).toLongLong(&isNumber);
    const bool isRange = ends.size() == 2 && ends.first() == "0" && isNumber && last >= 0;
    return isRange && last < std::numeric_limits<qint64>::max() ? last + 1 : 0;
}

void LogFailure(std::string_view doing) {
    const auto failure = std::current_exception();
    uploadLog.Failed(failure, "{0}", doing);
}

TavuException UploadFailure(const std::exception_ptr& reason) { return {QObject::tr("Failed to upload item"), reason}; }

/// Asks how many bytes of the file the server has. Negative when the server does not say. Fails when it refuses the
/// file.
Async::Task<qint64> AskSizeThereAsync(CameraFileUpload upload, QString path, qint64 size, std::stop_token token) {
    RequestOptions question{.timeout = longestSilence, .followRedirects = false};
    question.headers.Set("Content-Range", "bytes */" + QByteArray::number(size));
    TavuClient::Response response;
    try {
        response = co_await upload.client->SendAsync(HttpVerb::Post, path, question, token);
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
        LogFailure("error checking item on server");
        throw UploadFailure(std::current_exception());
    }
    const int status = response->StatusCode();
    if (status == 400 || status == 409 || status >= 500) {
        uploadLog.Error("{0} error checking item on server ({1}): {2}", StatusName(status), path,
                        response->StatusReason());
        throw UploadFailure(std::make_exception_ptr(TavuHttpException(status)));
    }
    const qint64 there = status == 308 ? SizeThere(*response) : -1;
    if (there > size) co_return 0;  // the server has another file at this path
    if (there > 0)
        uploadLog.Debug("Bytes 0 to {0} of {1} already exists on the server, so we're going to only send the rest",
                        there - 1, upload.file.path);
    co_return there;
}

Async::Task<CameraUploadResult> SendAsync(CameraFileUpload upload, QString path, std::shared_ptr<QFile> file,
                                          qint64 begin, std::stop_token token) {
    const qint64 size = file->size();
    file->seek(begin);
    Async::Scope line(token);
    line.EndAfter(longestSilence);
    RequestOptions options{.body = file, .timeout = storingTimeout, .followRedirects = false};
    if (begin > 0)
        options.headers.Set("Content-Range",
                            QStringLiteral("bytes %1-%2/%3").arg(begin).arg(size - 1).arg(size).toLatin1());
    options.bodySent = [&](qint64 sent, qint64) {
        const bool isStoring = begin + sent >= size && size > largeSize;
        line.EndAfter(isStoring ? storingTimeout : longestSilence);
        if (upload.progressed) upload.progressed(double(begin + sent) / double(size) * 100);
    };
    TavuClient::Response response;
    try {
        response = co_await upload.client->SendAsync(HttpVerb::Post, path, options, line.Token());
    } catch (const std::exception&) {
        Async::ThrowIfCanceled(token);
        LogFailure("uploading image");
        if (line.Token().stop_requested()) throw UploadFailure(std::make_exception_ptr(TimeoutException()));
        // A file that cannot be read, as on a damaged disk, must not keep the others from being uploaded.
        const bool isReadable = file->pos() == size || file->getChar(nullptr);
        if (!isReadable) co_return CameraUploadResult::FileMissingOrCorrupt;
        throw UploadFailure(std::current_exception());
    }
    if (response->IsSuccessStatusCode() && file->pos() < size) {
        uploadLog.Error("The server took only {0} of {1} bytes of {2}", file->pos(), size, upload.file.path);
        throw UploadFailure({});
    }
    if (response->IsSuccessStatusCode()) co_return CameraUploadResult::Success;
    uploadLog.Error("{0} error uploading image to server ({1}): {2}", StatusName(response->StatusCode()), path,
                    response->StatusReason());
    if (response->StatusReason().isEmpty()) throw TavuHttpException(response->StatusCode());
    throw TavuHttpException(response->StatusCode(), response->StatusReason());
}

Async::Task<CameraUploadResult> Run(CameraFileUpload upload, std::stop_token token) {
    const auto file = std::make_shared<QFile>(upload.file.path);
    const int handle = ::open(upload.file.diskPath.constData(), O_RDONLY | O_CLOEXEC);
    if (handle < 0 || !file->open(handle, QIODevice::ReadOnly | QIODevice::Unbuffered, QFile::AutoCloseHandle)) {
        uploadLog.Error("opening {0}: {1}", upload.file.path, std::strerror(errno));
        co_return CameraUploadResult::FileMissingOrCorrupt;
    }
    if (FindOnDisk(upload.file.diskPath) != upload.file.onDisk) {
        uploadLog.Info("{0} is another file now", upload.file.path);
        co_return CameraUploadResult::FileMissingOrCorrupt;
    }
    const CameraAlbum album{upload.client->DeviceId() + '/' + upload.sectionId, upload.folder};
    while (co_await WaitUntilWrittenAsync(file, token) && file->size() > 0) {
        const ContentWatch watch(*file);
        upload.file.content = watch.Content();
        upload.file.content.fingerprint = FindFingerprint(*file);
        upload.file.relativePath = co_await FindPathAsync(upload.file, album);
        const QString path = PathOf(upload);
        uploadLog.Debug("Posting image {0} to {1}", upload.file.path, path);
        const qint64 there = co_await AskSizeThereAsync(upload, path, file->size(), token);
        const qint64 begin = co_await TakePathAsync(upload.file, album, there);
        auto result = CameraUploadResult::Success;
        std::exception_ptr failure;
        try {
            if (begin < file->size()) result = co_await SendAsync(upload, path, file, begin, token);
        } catch (const TavuException&) {
            failure = std::current_exception();
        }
        if (watch.HasChanged()) continue;
        if (failure) std::rethrow_exception(failure);
        if (result == CameraUploadResult::Success) co_await AddUploadedFileAsync(upload.file, album);
        co_return result;
    }
    co_return CameraUploadResult::FileMissingOrCorrupt;
}

}  // namespace

Async::Task<CameraUploadResult> CameraFileUpload::RunAsync(std::stop_token token) const {
    return Run(*this, std::move(token));
}

}  // namespace Tavu
