#include "CameraUploadBackgroundTask.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/LocalServer/MediaFolder.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Discovery/MyTavuDiscovery.h>
#include <Net/Services/Timeouts.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Process/Battery.h>
#include <Platform/Process/MemoryPressure.h>

#include <QLocale>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log cameraLog{"CameraUploadBackgroundTask"};

void LogProgress(const StorageFileWithPath&, int current, int total) {
    constexpr int toMegabytes = 20;
    const quint64 use = Platform::MemoryUsage() >> toMegabytes, limit = Platform::MemorySize() >> toMegabytes;
    cameraLog.Debug("Uploaded {0} item(s). Items left: {1}. Memory use is {2} MB of {3} MB ({4} MB left)", current,
                    total - current, use, limit, limit - use);
    Platform::ReleaseFreeMemory();
}

}  // namespace

Async::Task<> CameraUploadBackgroundTask::RunAsync(Process* process, std::stop_token token) {
    if (!process->preferences->CameraUploadIsEnabled()) co_return;
    const auto battery = Async::Make<Platform::Battery>();
    co_await battery->AskedAsync();
    co_await process->network->AskedAsync();
    if (battery->IsDischargingAndLow()) {
        cameraLog.Info("Not uploading items since battery is low and is discharging");
        co_return;
    }
    if (IsNetworkMetered()) {
        cameraLog.Info("Not uploading items since the network is not free");
        co_return;
    }

    Async::Latest run(token);
    const std::stop_token running = run.Begin();
    const QObject context;
    QObject::connect(battery.get(), &Platform::Battery::reportUpdated, &context, [&] {
        if (!battery->IsDischargingAndLow()) return;
        cameraLog.Info("Cancelling Camera Upload since battery is low and is discharging");
        run.End();
    });
    QObject::connect(process->network.get(), &Platform::NetworkInformation::networkStatusChanged, &context, [&] {
        if (IsNetworkMetered()) run.End();
    });
    // A sign-out in the window does not sign out this process, but removes the owner's token from the preferences.
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, &context, [&](const QString& name) {
        const auto& ownersToken = process->preferences->CameraUploadEncryptedAccessToken;
        if (name == ownersToken.key && ownersToken.ToString().isEmpty()) run.End();
    });
    try {
        co_await UploadAsync(process, running);
        cameraLog.Debug("Complete");
    } catch (...) {
        if (!IsOperationCanceledException(std::current_exception())) throw;
        cameraLog.Info("Operation canceled");
    }
}

Async::Task<> CameraUploadBackgroundTask::UploadAsync(Process* process, std::stop_token token) {
    co_await process->RestoreAsync();
    const Preferences& preferences = *process->preferences;
    const auto folder = co_await ScanCameraFolderAsync();
    if (!folder) cameraLog.Error("There is no camera folder");
    const auto files = co_await LoadImagesAsync(folder, token);
    cameraLog.Debug("{0} file(s) to upload to server {1}, section {2}/{3}, location {4}, album {5}.", files.size(),
                    preferences.CameraUploadServerUuid(), preferences.CameraUploadSectionId(),
                    preferences.CameraUploadSectionTitle(), preferences.CameraUploadLocationId(),
                    preferences.CameraUploadAlbumName());
    cameraLog.Debug("Last uploaded media from {0} UTC.",
                    QLocale().toString(Time_tToUtcDateTime(preferences.CameraUploadLastDate()), QLocale::LongFormat));
    const auto server = process->serverManager->FindServer(preferences.CameraUploadServerUuid());
    if (!folder || folder->Count() == 0 || !server) co_return;
    // Ask the server now and then also when nothing is new: it may have lost the library, and then all files are
    // missing there. Not each time, since that may wake it up.
    const qint64 now = QDateTime::currentSecsSinceEpoch(), checked = preferences.CameraUploadLibraryChecked();
    if (files.empty() && checked <= now && now - checked < 24 * 60 * 60) co_return;

    const bool isTested =
        co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token);
    Async::ThrowIfCanceled(token);
    cameraLog.Debug("Finished testing connections. Result was {0}, and is server available {1}.", isTested,
                    server->IsAvailable());
    // The server may have moved to another address since the window was open.
    if (!server->IsAvailable() && !files.empty())
        co_await Async::Make<MyTavuDiscovery>(*process->serverManager)
            ->DiscoverMyTavuDevicesAsync(TavuNet::Timeouts::MyTavuDefault);
    Async::ThrowIfCanceled(token);
    if (!server->IsAvailable()) co_return;
    CameraUploadTarget target;
    try {
        target = co_await FindCameraUploadTargetAsync(token);
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
        cameraLog.Failed("checking library section existence");
        co_return;
    }
    process->preferences->CameraUploadLibraryChecked.Set(now);
    const auto manager = Async::Make<CameraUploadManager>(*process->preferences);
    QObject::connect(manager.get(), &CameraUploadManager::mediaUploadFinished, manager.get(), &LogProgress);
    try {
        // More files than before may be missing, since the library may have been created again.
        co_await manager->UploadMediaListAsync(target, co_await LoadImagesAsync(folder, token), token);
    } catch (const TavuException&) {  // already logged
        Async::ThrowIfCanceled(token);
    }
}

}  // namespace Tavu
