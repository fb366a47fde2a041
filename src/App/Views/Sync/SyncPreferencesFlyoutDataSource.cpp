#include "SyncPreferencesFlyoutDataSource.h"

#include "SyncStorageManagement.h"

#include <App/Pages/Playback/IMusicPlayer.h>
#include <App/Popups/Dialogs.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Http/TavuClient.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr quint64 MiB = 1 << 20;
constexpr quint64 leastLimit = 100;  // MiB

/// Stops music that plays from the storage, since its files are about to move.
void StopLocalMusic() {
    auto* player = IMusicPlayer::Current();
    if (!player || !player->IsAvailable()) return;
    const auto client = TavuClient::FromTimeline(player->GetMediaTimelineData(TimelineDataTarget::Controller));
    if (client && client->IsSelf()) player->Obey(PlayerOrder::Stop());
}

bool IsInDataFolder() { return SyncStorage::Current()->IsSyncStorageOnDefaultLocation(); }

/// Whether the synced content belongs to the user, or to nobody.
bool CanDeleteAllContent() {
    return TavuServerManager::Current()->MyTavuAccount().IsSignedIn() && SyncListManager::IsOwnerSignedIn();
}

}  // namespace

SyncPreferencesFlyoutDataSource::SyncPreferencesFlyoutDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::Sync, tr("Sync"), "cloud-arrow-down") {
    auto& preferences = *Preferences::Current();
    using Section = SyncPreferencesFlyoutDataSource;

    AddHeading(tr("Storage"));
    AddLimit();
    AddChange(tr("Custom location"), tr("Choose"), &Section::MoveAsync)
        .Explain(tr("For example on another disk. Synced media is moved there."))
        .ShowWhile(&IsInDataFolder);
    chosenFolder_ = &AddChange(tr("Custom location"), tr("Move back"), &Section::ResetAsync);
    chosenFolder_->ShowWhile([] { return !IsInDataFolder(); });
    AddChange(tr("Delete all synced content"), tr("Delete"), &Section::DeleteAllAsync).ShowWhile(&CanDeleteAllContent);

    AddHeading(tr("Sync automatically"));
    Add(tr("When new items are ready"), preferences.SyncWhenItemsReadyOnServer);
    Add(tr("When Tavu starts"), preferences.SyncWhenAppStarts);
    Add(tr("Use mobile data"), preferences.SyncUseCellularData);

    AddHeading(tr("Playback"));
    Add(tr("Prefer synced copies"), preferences.SyncPreferSyncedContentForPlayback);
}

void SyncPreferencesFlyoutDataSource::AddLimit() {
    auto& preference = Preferences::Current()->SyncStorageLimit;
    const SettingValue::Binding binding{
        [&preference] { return QVariant(int(preference() / MiB)); },
        [&preference](const QVariant& value) {
            const quint64 before = preference();
            preference.Set(quint64(value.toInt()) * MiB);
            if (preference() > before) SyncStorage::Current()->ClearDiskObstacles();
        },
    };
    const int limit = int(preference() / MiB);
    limit_ = &AddLine(Async::Make<SettingRange>(QString(), binding, 0, limit));
    limit_->Protect();
    preference.Follow(this, [this] { limit_->OnPropertiesChanged(); });
    connect(limit_, &SettingLine::propertiesChanged, this, [this] {
        const quint64 size = quint64(std::min(limit_->Value().toInt(), limit_->To())) * MiB;
        limit_->SetTitle(tr("Storage limit: %1").arg(ToFriendlyFileSize(qint64(size))));
    });
    limit_->OnPropertiesChanged();
}

Async::Task<> SyncPreferencesFlyoutDataSource::LoadStateAsync(NavigationParameter, std::stop_token) {
    const auto* storage = SyncStorage::Current();
    chosenFolder_->Explain(storage->BaseFolder());
    limit_->Explain(tr("Calculating…"));
    const quint64 free = co_await Async::RunInBackground([storage] { return storage->GetBufferedFreeDiskSpace(); });
    if (free == SyncStorage::Unavailable) {
        limit_->Explain(tr("Sync location not available"));
        co_return;
    }
    const auto used = storage->UsedSyncStorageSpace();
    const QString freeSize = ToFriendlyFileSize(qint64(free));
    limit_->Explain(used ? tr("%1 used, %2 free").arg(ToFriendlyFileSize(qint64(*used)), freeSize)
                         : tr("%1 free (sync to find used space)").arg(freeSize));
    const quint64 most = (used.value_or(0) + free) / MiB;
    limit_->SetLimits(int(std::min(leastLimit, most)), int(most));
}

// Changes of the storage.

SettingLine& SyncPreferencesFlyoutDataSource::AddChange(const QString& title, const QString& label, Change change) {
    const auto act = [this, change](std::stop_token) { return ChangeStorageAsync(change); };
    return AddLine(Async::Make<SettingButton>(title, label, act))
        .EnableWhile([this] { return !isStorageChanging_; })
        .Protect();
}

Async::Task<> SyncPreferencesFlyoutDataSource::ChangeStorageAsync(Change change) {
    isStorageChanging_ = true;
    OnPropertiesChanged();
    const auto end = qScopeGuard([this] {
        isStorageChanging_ = false;
        OnPropertiesChanged();
    });
    co_await (this->*change)();
    co_await LoadStateAsync({}, Token());
}

Async::Task<> SyncPreferencesFlyoutDataSource::MoveAsync() {
    folder_.emplace();
    emit folderWanted();
    const QUrl folder = co_await folder_->Awaited(Token());
    if (folder.isEmpty()) co_return;
    if (!folder.isLocalFile())
        co_return co_await ShowSimpleDialogAsync(tr("Error"), tr("Failed to access selected folder!"));
    StopLocalMusic();
    co_await MoveSyncStorageFolderAsync(folder.toLocalFile());
}

void SyncPreferencesFlyoutDataSource::OnFolderPicked(const QUrl& folder) {
    if (folder_) folder_->Set(folder);
}

Async::Task<> SyncPreferencesFlyoutDataSource::ResetAsync() {
    const auto question =
        SimpleYesNoDialog(tr("Move synced media back?"), tr("Synced media will be moved back to Tavu’s own folder."));
    // When the disk with the media is missing, nothing can be moved, and `ResetSyncStorageFolderAsync` asks about that.
    const bool isDiskThere =
        co_await Async::RunInBackground([storage = SyncStorage::Current()] { return storage->IsDiskThere(); });
    if (isDiskThere && co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::No) co_return;
    StopLocalMusic();
    co_await ResetSyncStorageFolderAsync();
}

Async::Task<> SyncPreferencesFlyoutDataSource::DeleteAllAsync() {
    auto question = SimpleYesNoDialog(Resources::GetString("DeleteAllSyncContent_Dialog_Title"),
                                      Resources::GetString("DeleteAllSyncContent_Dialog_Message"));
    question.destructive = SimpleYesNoDialogOutcome::Yes;
    if (co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::Yes && CanDeleteAllContent())
        co_await DeleteAllSyncContentAsync();
}

}  // namespace Tavu
