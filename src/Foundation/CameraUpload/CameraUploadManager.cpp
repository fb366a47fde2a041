#include "CameraUploadManager.h"

#include "CameraUploadOwner.h"
#include "UploadedFiles.h"

#include <Async/Scope.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Metrics/FeatureReports.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/InnerExceptions.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Storage/FileLock.h>
#include <Platform/Storage/Folders.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// Lets one process at a time upload.
Platform::FileLock TryTakeTurn() { return {Platform::StateFolder() + "/camera-upload.lock", 0ms}; }

Async::Task<Platform::FileLock> TakeTurnAsync(std::stop_token token) {
    while (true) {
        auto turn = co_await Async::RunInBackground(&TryTakeTurn);
        if (!turn.IsTaken()) co_return std::move(turn);
        co_await Async::Clock::Current().DelayAsync(1s, token);
    }
}

/// After this many refused files in a row, the server will hardly take the next one.
constexpr int mostRefusals = 20;

/// Whether the server has refused a single file, and may take others.
bool IsAboutFile(const std::exception_ptr& failure) {
    return IsOrComesOf<TavuHttpException>(failure, [](const TavuHttpException& refusal) {
        const int status = refusal.statusCode;
        return status == 500 || (status / 100 == 4 && status != 401 && status != 403 && status != 408 && status != 429);
    });
}

}  // namespace

Async::Task<> CameraUploadManager::CurrentUploadTask() {
    if (runs_ == 0) co_return;
    const Async::Completion<> end;
    waiting_.push_back(end);
    co_await end.Awaited();
}

Async::Task<bool> CameraUploadManager::IsAnyProcessUploadingAsync() {
    return Async::RunInBackground([] { return TryTakeTurn().IsTaken(); });
}

Async::Task<> CameraUploadManager::UploadMediaListAsync(CameraUploadTarget target,
                                                        std::vector<StorageFileWithPath> files, std::stop_token token) {
    ++runs_;
    const auto end = qScopeGuard([] {
        if (--runs_ > 0) return;
        for (const auto& waiting : std::exchange(waiting_, {})) waiting.Set();
    });
    // The upload stops when the user chooses another target: photos must not go where they are no longer wanted.
    Async::Latest run(token);
    const std::stop_token running = run.Begin();
    const QObject context;
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, &context,
                     [&run, choice = target.choice] {
                         if (choice != CameraUploadChoice::Current()) run.End();
                     });
    co_await UploadAsync(std::move(target), std::move(files), running);
}

Async::Task<> CameraUploadManager::UploadAsync(CameraUploadTarget target, std::vector<StorageFileWithPath> files,
                                               std::stop_token token) {
    const auto turn = co_await TakeTurnAsync(token);
    co_await preferences_.TakenOverAsync().Ended();
    if (target.choice != CameraUploadChoice::Current()) throw Async::OperationCanceled();
    // Another process may have uploaded some of the files while this one waited.
    const UploadedFiles uploaded = co_await GetUploadedFilesAsync();
    co_await Async::RunInBackground([&] {
        std::erase_if(files, [&](const StorageFileWithPath& file) {
            FileContent content = file.content;
            return IsUploaded(uploaded, file.diskPath, file.onDisk, content);
        });
    });
    Async::ThrowIfCanceled(token);
    if (!files.empty()) ReportClientUpload(MetadataType::Photo);
    const int total = int(files.size());
    qint64 lastDate = preferences_.CameraUploadLastDate();
    qint64 next = preferences_.CameraUploadFirst();
    std::exception_ptr refusal;
    int refusals = 0;
    for (int i = 0; i < total; ++i) {
        const StorageFileWithPath& file = files[std::size_t(i)];
        emit mediaUploadStarting(file, i + 1, total);
        auto result = CameraUploadResult::GeneralFailure;
        try {
            result = co_await UploadMediaAsync(target, file, token);
        } catch (const TavuException&) {
            refusal = std::current_exception();
            if (!IsAboutFile(refusal)) throw;
            ++next;
            if (++refusals == mostRefusals) {
                preferences_.CameraUploadFirst.Set(next);  // these files must not hold up the others for good
                throw;
            }
            emit mediaUploadFinished(file, i + 1, total, result);
            continue;
        }
        refusals = 0;
        Async::ThrowIfCanceled(token);
        if (result == CameraUploadResult::GeneralFailure)
            throw TavuException(tr("Failed to upload item"), std::make_exception_ptr(TimeoutException()));
        if (preferences_.CameraUploadLastDate() < lastDate) {  // the user has asked for all files to be uploaded again
            co_await ForgetUploadedFilesAsync();
            throw Async::OperationCanceled();
        }
        if (result == CameraUploadResult::Success) {
            lastDate = std::max(lastDate, file.CreatedSecond());
            preferences_.CameraUploadLastDate.Set(lastDate);
            co_await preferences_.SavedAsync().Ended();  // before another process may begin
        }
        emit mediaUploadFinished(file, i + 1, total, result);
    }
    preferences_.CameraUploadFirst.Reset();
    if (refusal) std::rethrow_exception(refusal);
}

Async::Task<CameraUploadResult> CameraUploadManager::UploadMediaAsync(CameraUploadTarget target,
                                                                      StorageFileWithPath file, std::stop_token token) {
    const auto& server = target.section.server;
    const auto client =
        server->IsAvailable() ? AsOwner(TavuClient::FromDevice(server, Timeouts::CameraUpload)) : nullptr;
    if (!client) co_return CameraUploadResult::GeneralFailure;
    const CameraFileUpload upload{
        .client = client,
        .sectionId = target.section.sectionId,
        .locationId = target.section.locationId,
        .folder = target.folder,
        .file = file,
        .progressed = [this, home = Async::Home::Current(), self = std::weak_ptr(KeepAlive())](double percent) {
            home.Post([this, self, percent] {
                if (!self.expired()) emit currentUploadProgressChanged(percent);
            });
        }};
    if (!thread_) thread_.emplace("camera upload");
    co_return co_await Async::RunAt(thread_->Place(), [upload, token] { return upload.RunAsync(token); });
}

}  // namespace Tavu
