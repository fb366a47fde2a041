#include "VoiceCommandsBehavior.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/StopwatchTrace.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Desktop/VoiceCommands.h>

#include <QFile>
#include <QLocale>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log voiceLog{"VoiceCommandsApplicationBehavior"};

/// The definitions of every language have this name.
const QString commandSet = QStringLiteral("TavuCommandSet_en-us");

/// "en-gb". English where the desktop has no language set.
QString InputLanguage() {
    const QLocale locale;
    return locale.language() == QLocale::C ? "en-us" : locale.name().replace('_', '-').toLower();
}

void Install(const QString& language) {
    voiceLog.Info("Installing VCD - Language [{0}]", language);
    QFile definitions(":/VoiceCommandDefinitions/TavuVoiceCommands_" + language + ".xml");
    if (!definitions.open(QIODevice::ReadOnly))
        return voiceLog.Info("VCD - Unsupported Language. Skipping install [{0}]", language);
    const StopwatchTrace trace(voiceLog, TavuEventLevel::Info, "VCD install took {0}");
    Platform::VoiceCommandDefinitions::Install(definitions.readAll());
}

void SetPhraseLists(const QStringList& libraries, const QStringList& playlists) {
    using Definitions = Platform::VoiceCommandDefinitions;
    if (Definitions::Read().CommandSet() != commandSet) return;
    Definitions::SetPhraseList("libraryName", libraries);
    Definitions::SetPhraseList("playlistTitle", playlists);
}

/// A failure, as on a full disk, is only logged: voice commands are not essential.
Async::Task<> TryWriteAsync(std::function<void()> write) {
    try {
        co_await Async::RunInBackground(std::move(write));
    } catch (const std::runtime_error&) {
        voiceLog.Failed("writing voice commands");
    }
}

QStringList TitlesIn(const TavuContainer& container) {
    QStringList titles;
    for (const auto& item : container.Children()) titles << item->GetTitle();
    titles.removeDuplicates();
    return titles;
}

}  // namespace

void VoiceCommandsApplicationBehavior::OnInitializingProcess() {
    Platform::Listen(EventManager::Current(), &EventManager::applicationLaunched, this,
                     [this] { LogExceptionIfFaulted(SetUpAsync(Token())); });
}

Async::Task<> VoiceCommandsApplicationBehavior::SetUpAsync(std::stop_token) {
    const bool isUpdated = preferences_.MigratedVersion() != Preferences::Version();  // also at the first run
    co_await TryWriteAsync([isUpdated, language = InputLanguage()] {
        // The definitions are missing when installing them failed the last time, or the user had an unsupported
        // language then.
        if (isUpdated || Platform::VoiceCommandDefinitions::Read().CommandSet() != commandSet) Install(language);
    });
    isSetUp_ = true;
    Platform::Listen(EventManager::Current(), &EventManager::playlistCreated, this,
                     &VoiceCommandsApplicationBehavior::RefreshPhraseLists);
    Platform::Listen(&manager_, &TavuServerManager::activeConnectionStateChanged, this,
                     &VoiceCommandsApplicationBehavior::RefreshIfDue);
    Platform::Listen(&manager_, &TavuServerManager::primaryServerChanged, this,
                     [this](const auto& previous, auto reason) {
                         const bool isOther = previous && reason != PrimaryServerChangeReason::Startup;
                         isRefreshDue_ = isRefreshDue_ || isOther;
                         RefreshIfDue();
                     });
    RefreshForUser();
}

void VoiceCommandsApplicationBehavior::OnCurrentUserChanged() {
    if (isSetUp_) LogExceptionIfFaulted(ForgetUserAsync(Token()));
}

/// Removes the names of the last user's playlists, which the next user should not learn.
Async::Task<> VoiceCommandsApplicationBehavior::ForgetUserAsync(std::stop_token) {
    refresh_.reset();
    if (const auto last = std::exchange(refreshing_, {})) co_await last->Ended();  // it may be writing them right now
    co_await TryWriteAsync([] { SetPhraseLists({}, {}); });
    RefreshForUser();
}

void VoiceCommandsApplicationBehavior::RefreshForUser() {
    if (manager_.MyTavuAccount().IsSignedIn()) RefreshPhraseLists();
}

void VoiceCommandsApplicationBehavior::RefreshPhraseLists() {
    isRefreshDue_ = true;
    RefreshIfDue();
}

void VoiceCommandsApplicationBehavior::RefreshIfDue() {
    const auto server = manager_.PrimaryServer();
    if (!isRefreshDue_ || !server || !server->IsAvailable() || server->IsSecondary()) return;
    isRefreshDue_ = false;
    refresh_.emplace(manager_.AccountToken());
    refreshing_ = RefreshPhraseListsAsync(TavuClient::FromDevice(server), refresh_->Token());
    LogExceptionIfFaulted(*refreshing_);
}

Async::Task<> VoiceCommandsApplicationBehavior::RefreshPhraseListsAsync(std::shared_ptr<const TavuClient> client,
                                                                        std::stop_token token) {
    voiceLog.Info("Primary server available. Attempting to refresh phrase lists");
    try {
        const QStringList libraries = TitlesIn(*co_await client->GetContainerAsync("/library/sections", token));
        const QStringList playlists = TitlesIn(*co_await client->GetContainerAsync("/playlists/all", token));
        co_await TryWriteAsync([libraries, playlists] { SetPhraseLists(libraries, playlists); });
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
        voiceLog.Failed("installing voice command phrase lists");
    }
}

}  // namespace Tavu
