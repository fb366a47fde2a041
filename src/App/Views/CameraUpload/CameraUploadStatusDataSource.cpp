#include "CameraUploadStatusDataSource.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <Foundation/CameraUpload/CameraUploadOwner.h>
#include <Foundation/Display/DisplayActiveScope.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/LocalServer/MediaFolder.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Storage/Sqlite.h>

#include <QFileInfo>
#include <QGuiApplication>
#include <QScopeGuard>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log statusLog{"CameraUploadStatusDataSource"};

/// More than a large window shows; people do not look through thousands here.
constexpr std::size_t mostRows = 60;

QString StatusText(const char* name) {
    return Resources::GetString(QStringLiteral("CameraUploadStatusDataSource_") + QLatin1String(name));
}

QString RemainingTime(std::chrono::seconds left) {
    if (left <= std::chrono::minutes(1)) return StatusText("UploadStatus_AlmostDone");
    const auto minutes = std::chrono::floor<std::chrono::minutes>(left).count();
    return minutes == 1 ? StatusText("UploadStatus_OneMinuteRemaining")
                        : StatusText("UploadStatus_MinutesRemaining").arg(minutes);
}

/// What to say when no file waits. Without their folder it must not sound as if the files were safe on the server. The
/// folder of a disk that is not mounted is empty.
QString StatusWithoutFiles(const MediaFolder* folder) {
    if (!folder) return CameraUploadStatusDataSource::tr("Can’t find the “Camera” folder in Pictures");
    if (const QByteArray& path = folder->UnreadableFolder(); !path.isEmpty())
        return CameraUploadStatusDataSource::tr("Couldn’t read %1").arg(QFileInfo(QFile::decodeName(path)).fileName());
    if (folder->Count() == 0) return CameraUploadStatusDataSource::tr("The “Camera” folder is empty");
    return StatusText("UploadStatus_Idle");
}

QString WhyNotUploaded(const TavuException& failure, const QString& server) {
    // The phrase that comes with a status says less than our text for that status.
    if (const auto* answer = dynamic_cast<const TavuHttpException*>(&failure))
        return FailureText(std::make_exception_ptr(TavuHttpException(answer->statusCode)), server);
    if (failure.nested_ptr()) return FailureText(failure.nested_ptr(), server);
    return StatusText("UploadError_UnableToUpload");
}

}  // namespace

QString MediaItemWithOrder::Name() const { return QFileInfo(file_.path).completeBaseName(); }
QString MediaItemWithOrder::Picture() const {
    return TranscodedImageSource::FromFile(file_.diskPath, file_.content.touched).Key();
}

CameraUploadStatusDataSource::CameraUploadStatusDataSource()
    : StatusPane(StatusPivot::CameraUpload, tr("Camera upload"),
                 QUrl("qrc:/qt/qml/Tavu/App/Views/CameraUpload/CameraUploadStatusControl.qml")),
      manager_(Async::Make<CameraUploadManager>(*Preferences::Current())),
      upload_(Async::Make<Command>("cameraUpload", tr("Upload now"), "camera")),
      cancel_(Async::Make<Command>("cancelCameraUpload", tr("Cancel upload"), "x-circle")) {
    const auto settings = Async::Make<Command>("cameraUploadSettings", tr("Settings"), "gear");
    settings->SetToolTip(tr("Camera upload settings"));
    connect(upload_.get(), &Command::triggered, this, &CameraUploadStatusDataSource::UploadPictures);
    connect(cancel_.get(), &Command::triggered, this, &CameraUploadStatusDataSource::CancelUpload);
    connect(settings.get(), &Command::triggered, this, &CameraUploadStatusDataSource::ShowSettings);
    for (const auto& command : {upload_, cancel_, settings}) AddCommand(command);
    connect(manager_.get(), &CameraUploadManager::mediaUploadStarting, this,
            &CameraUploadStatusDataSource::OnUploadStarting);
    connect(manager_.get(), &CameraUploadManager::mediaUploadFinished, this,
            &CameraUploadStatusDataSource::OnUploadFinished);
    connect(manager_.get(), &CameraUploadManager::currentUploadProgressChanged, this, [this](double percent) {
        if (current_) current_->SetUploadProgress(percent / 100);
    });
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, this,
                     [this, last = CameraUploadChoice::Current()]() mutable {
                         const auto choice = CameraUploadChoice::Current();
                         if (choice != std::exchange(last, choice)) OnTargetChanged();
                     });
    UpdateCommands();
}

bool CameraUploadStatusDataSource::IsSignedIn() const {
    return TavuServerManager::Current()->MyTavuAccount().IsSignedIn();
}
bool CameraUploadStatusDataSource::IsEnabled() const {
    return Preferences::Current()->CameraUploadIsEnabled() && IsOwnedBy(TavuServerManager::Current()->MyTavuAccount());
}
bool CameraUploadStatusDataSource::IsOwnedByDifferentUser() const { return IsForAnotherUser(); }
QString CameraUploadStatusDataSource::AbsenceText() const {
    if (IsOwnedByDifferentUser()) return DifferentUserMessage();
    return IsOwnerGone() ? tr("%1 needs to sign in to upload photos from this device. You can also set up camera "
                              "upload for yourself.")
                               .arg(GetOwnerTitle())
                         : QString();
}

QString CameraUploadStatusDataSource::CameraUploadTaskDescription() {
    const QString condition = HasCellularNIC() ? ' ' + StatusText("TaskDescription_WhenWifiOrWired") : QString();
    return StatusText("TaskDescription_Description").arg(condition + '.');
}

QString CameraUploadStatusDataSource::DifferentUserMessage() {
    return Resources::GetString("CameraUploadPreferencesDataSource_Error_DifferentUserMessage").arg(GetOwnerTitle());
}

void CameraUploadStatusDataSource::ShowSettings() {
    PreferencesPageDataSource::Show(PreferencesPageSection::CameraUpload, PageScope().Token());
}
void CameraUploadStatusDataSource::SignIn() {
    PreferencesPageDataSource::Show(PreferencesPageSection::MyTavu, PageScope().Token());
}

void CameraUploadStatusDataSource::OnPropertiesChanged() {
    StatusPane::OnPropertiesChanged();
    UpdateCommands();
}

void CameraUploadStatusDataSource::UpdateCommands() {
    upload_->SetHidden(isUploading_ || IsOwnedByDifferentUser());
    upload_->SetEnabled(IsSignedIn() && IsEnabled() && !IsUpToDate());
    cancel_->SetHidden(!isUploading_);
    cancel_->SetEnabled(work_.has_value());
}

// The photos that wait.

void CameraUploadStatusDataSource::OnNavigatedTo(NavigationMode mode) {
    StatusPane::OnNavigatedTo(mode);
    QObject* visit = PageScope().Context();
    const auto load = [this] {
        if (!isSending_) LogExceptionIfFaulted(LoadLatestImagesAsync(load_.Begin()));
    };
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, visit,
                     [this, load](AccountChange change) {
                         if (IsAnotherUser(change)) CancelUpload();
                         OnPropertiesChanged();
                         load();  // the owner of the uploads may be back
                     });
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, visit,
                     [this, load](const QString& name) {
                         // Another process has uploaded something, or the user has reset the uploads.
                         if (name == Preferences::Current()->CameraUploadLastDate.key && !isFollowing_)
                             LogExceptionIfFaulted(FollowOtherProcessAsync(PageScope().Token()));
                         if (name != Preferences::Current()->CameraUploadOwner.key) return;
                         OnPropertiesChanged();
                         load();
                     });
    // A photo that is copied over another one leaves its folder unchanged, so look again when the user comes back from
    // the file manager.
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, visit, [load](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive) load();
    });
    if (mode != NavigationMode::New) LogExceptionIfFaulted(RefreshStateAsync(PageScope().Token()));
    LogExceptionIfFaulted(FollowCameraFolderAsync(PageScope().Token()));
}

void CameraUploadStatusDataSource::OnNavigatedFrom(NavigationMode mode) {
    StatusPane::OnNavigatedFrom(mode);
    if (mode == NavigationMode::Back) CancelUpload();
}

void CameraUploadStatusDataSource::OnAppResumed() {
    StatusPane::OnAppResumed();
    if (!isSending_) LogExceptionIfFaulted(LoadLatestImagesAsync(load_.Begin()));
}

Async::Task<> CameraUploadStatusDataSource::RefreshStateAsync(std::stop_token token) {
    if (!isSending_) co_await AwaitAndIgnoreCancellation(LoadLatestImagesAsync(load_.Begin()));
    Async::ThrowIfCanceled(token);
}

Async::Task<> CameraUploadStatusDataSource::LoadLatestImagesAsync(std::stop_token run) {
    const bool isEnabled = IsEnabled();
    const auto folder = isEnabled ? co_await ScanCameraFolderAsync() : nullptr;
    QString status = StatusText("UploadStatus_Idle");
    try {
        ShowMediaItems(co_await LoadImagesAsync(folder, run));
        isUnknown_ = false;
        if (!IsUpToDate()) status = StatusText("UploadStatus_NumberPending").arg(mediaItems_.size());
        else if (isEnabled) status = StatusWithoutFiles(folder.get());
    } catch (const Platform::SqliteException& failure) {
        ShowMediaItems({});
        isUnknown_ = true;
        status = failure.isDiskFull ? tr("This device’s disk is full") : tr("Can’t check what has been uploaded");
    }
    SetUploadStatus(status, {}, 0);
    // The program that uploads in the background has sent what failed here before.
    if (IsUpToDate()) SetProperty(errorText_, {}, &CameraUploadStatusDataSource::errorTextChanged);
}

Async::Task<> CameraUploadStatusDataSource::FollowOtherProcessAsync(std::stop_token visit) {
    isFollowing_ = true;
    const auto end = qScopeGuard([this] { isFollowing_ = false; });
    // Photos that were taken together have the same date, so the preference does not change for each upload. Reload
    // until no process uploads any more.
    for (bool isOver = false; !isOver;) {
        co_await Async::Clock::Current().DelayAsync(1s, visit);
        isOver = !co_await CameraUploadManager::IsAnyProcessUploadingAsync();
        if (!isSending_) co_await AwaitAndIgnoreCancellation(LoadLatestImagesAsync(load_.Begin()));
    }
}

/// Looks for new photos while the page is open.
Async::Task<> CameraUploadStatusDataSource::FollowCameraFolderAsync(std::stop_token visit) {
    auto seen = co_await ScanCameraFolderAsync();
    for (bool wasSame = false;;) {
        co_await Async::Clock::Current().DelayAsync(3s, visit);
        const auto now = co_await ScanCameraFolderAsync(seen);
        Async::ThrowIfCanceled(visit);
        const bool isSame = now == seen;
        // Load once more after a change, and after the page has opened: a photo may not have been written completely.
        const bool isSettled = std::exchange(wasSame, isSame) && isSame;
        seen = now;
        if ((!isSettled || isUnknown_) && !isSending_)
            co_await AwaitAndIgnoreCancellation(LoadLatestImagesAsync(load_.Begin()));
    }
}

void CameraUploadStatusDataSource::ShowMediaItems(std::vector<StorageFileWithPath> files) {
    mediaItems_ = std::move(files);
    const auto isShown = [](const std::shared_ptr<MediaItemWithOrder>& item, const StorageFileWithPath& file) {
        return item && item->File().diskPath == file.diskPath && item->File().content == file.content;
    };
    if (mediaItems_.empty()) current_.reset();
    else if (!isShown(current_, mediaItems_.front())) current_ = Async::Make<MediaItemWithOrder>(mediaItems_.front());

    const std::size_t count = std::min(mediaItems_.size(), mostRows + 1);
    for (std::size_t i = 1; i < count; ++i) {
        const int row = int(i) - 1;
        while (row < subset_->Count() && !isShown((*subset_)[row], mediaItems_[i])) subset_->Remove(row);
        if (row == subset_->Count()) subset_->Append(Async::Make<MediaItemWithOrder>(mediaItems_[i]));
    }
    const int rows = int(std::max<std::size_t>(count, 1)) - 1;
    subset_->Remove(rows, subset_->Count() - rows);
    emit mediaItemsChanged();
    UpdateCommands();
}

void CameraUploadStatusDataSource::SetUploadStatus(const QString& status, const QString& timeStatus, double progress) {
    uploadStatus_ = status;
    uploadTimeStatus_ = timeStatus;
    totalUploadProgress_ = progress;
    emit uploadStatusChanged();
}

// The upload.

void CameraUploadStatusDataSource::UploadPictures() {
    if (!isUploading_ && IsEnabled()) LogExceptionIfFaulted(UploadPicturesAsync());
}

void CameraUploadStatusDataSource::CancelUpload() {
    work_.reset();
    UpdateCommands();
}

Async::Task<> CameraUploadStatusDataSource::UploadPicturesAsync() {
    SetProperty(isUploading_, true, &CameraUploadStatusDataSource::isUploadingChanged);
    const std::stop_callback gone(Token(), [this] { work_.reset(); });
    const auto& lifetime = *AppLifetimeStatus::Current();
    QString error;
    bool isCutOff = false;  // by opening the window again, which cancels what went on without it
    do {
        const std::stop_token token = work_.emplace(lifetime.ExtendedExecutionCancellationToken()).Token();
        UpdateCommands();
        SetProperty(errorText_, {}, &CameraUploadStatusDataSource::errorTextChanged);
        try {
            error = co_await TryUploadAsync(token);
        } catch (...) {
            if (!IsOperationCanceledException(std::current_exception()))
                error = StatusText("UploadError_UnableToUpload");
        }
        isCutOff = work_ && token.stop_requested() && !lifetime.IsSuspending();
    } while (isCutOff);
    work_.reset();
    isSending_ = false;
    SetProperty(errorText_, error, &CameraUploadStatusDataSource::errorTextChanged);
    SetProperty(isUploading_, false, &CameraUploadStatusDataSource::isUploadingChanged);
    UpdateCommands();
    co_await LoadLatestImagesAsync(load_.Begin());
}

/// What kept the last target from taking the photos says nothing about the new one.
void CameraUploadStatusDataSource::OnTargetChanged() {
    SetProperty(errorText_, {}, &CameraUploadStatusDataSource::errorTextChanged);
    LogExceptionIfFaulted(RefreshStateAsync(Token()));
}

Async::Task<QString> CameraUploadStatusDataSource::TryUploadAsync(std::stop_token work) {
    const bool isMetered = IsNetworkMetered();
    if (isMetered) {
        auto question = SimpleYesNoDialog(tr("Device is Using Cellular Data"),
                                          tr("Are you sure you want to upload photos over a cellular network?"));
        question.token = work;
        if (co_await Dialogs::AskAsync(question) != SimpleYesNoDialogOutcome::Yes) co_return QString();
    }
    // Nobody was asked about a network that begins to cost money meanwhile.
    Async::Latest run(work);
    const std::stop_token token = run.Begin();
    const QObject context;
    if (const auto* network = Platform::NetworkInformation::Current())
        connect(network, &Platform::NetworkInformation::networkStatusChanged, &context, [&] {
            if (!isMetered && IsNetworkMetered()) run.End();
        });
    QStringList left;
    connect(manager_.get(), &CameraUploadManager::mediaUploadFinished, &context,
            [&left](const StorageFileWithPath& file, int, int, CameraUploadResult result) {
                if (result != CameraUploadResult::Success) left << QFileInfo(file.path).fileName();
            });
    CameraUploadTarget target;
    try {
        if (const QString error = co_await TryFindTargetAsync(&target, token); !error.isEmpty()) co_return error;
        // The files may have been renamed since they were listed.
        ShowMediaItems(co_await LoadImagesAsync(co_await ScanCameraFolderAsync(), token));
        co_await manager_->UploadMediaListAsync(target, mediaItems_, token);
    } catch (const TavuException& failure) {
        Async::ThrowIfCanceled(work);
        co_return WhyNotUploaded(failure, target.section.server->name);
    } catch (const Platform::SqliteException& failure) {
        if (!failure.isDiskFull) throw;
        co_return tr("This device’s disk is full. Free up some space to continue uploading.");
    } catch (const Async::OperationCanceled&) {
        if (work.stop_requested() || isMetered || !IsNetworkMetered()) throw;
        co_return tr("Device is Using Cellular Data");
    }
    if (left.isEmpty()) co_return QString();
    constexpr int mostNames = 3;
    if (left.size() > mostNames) left = left.first(mostNames) << "…";
    co_return tr("Couldn’t read, or still being written: %1").arg(left.join(", "));
}

Async::Task<QString> CameraUploadStatusDataSource::TryFindTargetAsync(CameraUploadTarget* target,
                                                                      std::stop_token token) {
    const DisplayActiveScope display;
    const QString serverId = Preferences::Current()->CameraUploadServerUuid();
    if (serverId.isEmpty()) co_return tr("Choose a library for your photos in the settings.");
    const auto server = TavuServerManager::Current()->FindServer(serverId);
    if (!server || !co_await server->IsReachableAsync(token)) co_return StatusText("UploadError_ServerUnavailable");
    if (!AsOwner(TavuClient::FromDevice(server)))
        co_return tr("This device uploads photos for %1. %1 needs to sign in.").arg(GetOwnerTitle());
    try {
        *target = co_await FindCameraUploadTargetAsync(token);
        co_return QString();
    } catch (const TavuException& failure) {
        Async::ThrowIfCanceled(token);
        statusLog.Failed("checking library section existence");
        const auto* answer = dynamic_cast<const TavuHttpException*>(&failure);
        co_return answer && answer->statusCode == 403 ? StatusText("UploadError_UploadNotAllowed")
                                                      : FailureText(std::current_exception(), server->name);
    }
}

void CameraUploadStatusDataSource::OnUploadStarting(const StorageFileWithPath& file, int current, int total) {
    if (!std::exchange(isSending_, true)) {
        uploadBegin_ = Async::Clock::Current().Uptime();
        load_.End();
        // The program in the background has sent the files before this one while this upload waited for its turn.
        auto left = std::exchange(mediaItems_, {});
        const auto first = std::ranges::find(left, file.diskPath, &StorageFileWithPath::diskPath);
        if (first != left.end()) left.erase(left.begin(), first);
        ShowMediaItems(std::move(left));
    }
    SetUploadStatus(StatusText("UploadStatus_Uploading").arg(current - 1).arg(total), uploadTimeStatus_,
                    double(current - 1) / total);
}

void CameraUploadStatusDataSource::OnUploadFinished(const StorageFileWithPath& file, int current, int total) {
    auto left = std::exchange(mediaItems_, {});
    std::erase_if(left, [&](const StorageFileWithPath& other) { return other.diskPath == file.diskPath; });
    ShowMediaItems(std::move(left));
    const auto each = (Async::Clock::Current().Uptime() - uploadBegin_) / current;
    const QString time = RemainingTime(std::chrono::floor<std::chrono::seconds>(each * (total - current)));
    SetUploadStatus(StatusText("UploadStatus_Uploading").arg(current).arg(total), time, double(current) / total);
    statusLog.Debug("Uploaded {0} item(s). Items left: {1}.", current, total - current);
}

}  // namespace Tavu
