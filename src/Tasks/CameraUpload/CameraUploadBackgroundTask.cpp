#include "CameraUploadBackgroundTask.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Discovery/MyTavuDiscovery.h>
#include <Net/Services/Timeouts.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tracing/ExceptionText.h>
#include <Platform/Process/Battery.h>
#include <Platform/Process/MemoryPressure.h>

#include <QLocale>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto cameraTag = "CameraUploadBackgroundTask";

void LogProgress(const StorageFileWithPath&, int current, int total) {
    constexpr int toMegabytes = 20;
    const quint64 use = Platform::MemoryUsage() >> toMegabytes, limit = Platform::MemorySize() >> toMegabytes;
    TavuTrace::Debug("[{0}] - Uploaded {1} item(s). Items left: {2}. Memory use is {3} MB of {4} MB ({5} MB left)",
                     cameraTag, current, total - current, use, limit, limit - use);
    Platform::ReleaseFreeMemory();
}

}  // namespace

Async::Task<> CameraUploadBackgroundTask::RunAsync(Process* process, std::stop_token token) {
    if (!process->preferences->CameraUploadIsEnabled()) co_return;
    const auto battery = Async::Make<Platform::Battery>();
    co_await battery->AskedAsync();
    co_await process->network->AskedAsync();
    if (battery->IsDischargingAndLow()) {
        TavuTrace::Info("[{0}] - Not uploading items since battery is low and is discharging", cameraTag);
        co_return;
    }
    const auto isNetworkFree = [] { return GetBehavior() == NetworkBehavior::Normal; };
    if (!isNetworkFree()) {
        TavuTrace::Info("[{0}] - Not uploading items since the network is not free", cameraTag);
        co_return;
    }

    Async::Latest run(token);
    const std::stop_token running = run.Begin();
    const QObject context;
    QObject::connect(battery.get(), &Platform::Battery::reportUpdated, &context, [&] {
        if (!battery->IsDischargingAndLow()) return;
        TavuTrace::Info("[{0}] - Cancelling Camera Upload since battery is low and is discharging", cameraTag);
        run.End();
    });
    QObject::connect(process->network.get(), &Platform::NetworkInformation::networkStatusChanged, &context, [&] {
        if (!isNetworkFree()) run.End();
    });
    // Who signs out in the window is still signed in here.
    QObject::connect(EventManager::Current(), &EventManager::preferenceChanged, &context, [&](const QString& name) {
        const auto& ownersToken = process->preferences->CameraUploadEncryptedAccessToken;
        if (name == ownersToken.key && ownersToken.ToString().isEmpty()) run.End();
    });
    try {
        co_await UploadAsync(process, running);
        TavuTrace::Debug("[{0}] - Complete", cameraTag);
    } catch (...) {
        if (!IsOperationCanceledException(std::current_exception())) throw;
        TavuTrace::Info("[{0}] - Operation canceled", cameraTag);
    }
}

Async::Task<> CameraUploadBackgroundTask::UploadAsync(Process* process, std::stop_token token) {
    co_await process->RestoreAsync();
    const Preferences& preferences = *process->preferences;
    const auto files = co_await LoadImagesAsync(co_await LookAtCameraFolderAsync(), token);
    TavuTrace::Debug("[{0}] - {1} file(s) to upload to server {2}, section {3}/{4}, location {5}, album {6}.",
                     cameraTag, files.size(), preferences.CameraUploadServerUuid(), preferences.CameraUploadSectionId(),
                     preferences.CameraUploadSectionTitle(), preferences.CameraUploadLocationId(),
                     preferences.CameraUploadAlbumName());
    TavuTrace::Debug("[{0}] - Last uploaded media from {1} UTC.", cameraTag,
                     QLocale().toString(Time_tToUtcDateTime(preferences.CameraUploadLastDate()), QLocale::LongFormat));
    const auto server = process->serverManager->FindServer(preferences.CameraUploadServerUuid());
    if (files.empty() || !server) co_return;

    const bool isTested =
        co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token);
    Async::ThrowIfCanceled(token);
    TavuTrace::Debug("[{0}] - Finished testing connections. Result was {1}, and is server available {2}.", cameraTag,
                     isTested, server->IsAvailable());
    // It may have moved since the window was open.
    if (!server->IsAvailable())
        co_await Async::Make<MyTavuDiscovery>(*process->serverManager)
            ->DiscoverMyTavuDevicesAsync(TavuNet::Timeouts::MyTavuDefault);
    Async::ThrowIfCanceled(token);
    if (!server->IsAvailable()) co_return;
    CameraUploadTarget target;
    try {
        target = co_await FindCameraUploadTargetAsync(token);
    } catch (const TavuException& failure) {
        Async::ThrowIfCanceled(token);
        TavuTrace::Error("[{0}] - {1} checking library section existence: {2}", cameraTag,
                         GetInnerExceptionChainText(std::current_exception()), failure.what());
        co_return;
    }
    const auto manager = Async::Make<CameraUploadManager>(*process->preferences);
    QObject::connect(manager.get(), &CameraUploadManager::mediaUploadFinished, manager.get(), &LogProgress);
    try {
        co_await manager->UploadMediaListAsync(target, files, token);
    } catch (const TavuException&) {  // it is in the log
        Async::ThrowIfCanceled(token);
    }
}

}  // namespace Tavu
