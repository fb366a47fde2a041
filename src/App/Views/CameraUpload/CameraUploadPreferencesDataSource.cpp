#include "CameraUploadPreferencesDataSource.h"

#include "CameraUploadStatusDataSource.h"
#include "CreateLibraryOrAlbumPopup.h"

#include <App/Popups/TryOrTell.h>
#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <Foundation/CameraUpload/CameraUploadOwner.h>
#include <Foundation/CameraUpload/CameraUploadSchedule.h>
#include <Foundation/CameraUpload/UploadedFiles.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Requests/Timeouts.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/UserToken.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/ProtocolText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Storage/Folders.h>
#include <Platform/Storage/Sqlite.h>

#include <QScopeGuard>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log settingsLog{"CameraUploadPreferencesDataSource"};

QString SettingsText(const char* name) {
    return Resources::GetString(QStringLiteral("CameraUploadPreferencesDataSource_") + QLatin1String(name));
}

QString DefaultLibrarySectionName() { return SettingsText("Libraries_DefaultLibrarySectionName"); }

/// Other devices and people write the name in their own way: "Camera roll".
bool IsDefaultLibrary(const CameraUploadSection& library) {
    return library.title.compare(DefaultLibrarySectionName(), Qt::CaseInsensitive) == 0;
}

/// Whether the account lists it as a server of the user or the home. A connection that was found in the local network
/// does not tell, and one that was typed in may lead to a friend's.
bool IsOwn(const TavuServer& server) {
    return !WasTypedInByHand(server) &&
           std::ranges::any_of(server.Connections(), IsOwnedOrInHome, &TavuConnection::ownership);
}

}  // namespace

CameraUploadPreferencesDataSource::CameraUploadPreferencesDataSource()
    : SettingsFlyoutDataSourceBase(PreferencesPageSection::CameraUpload, tr("Camera upload"), "camera"),
      preferences_(*Preferences::Current()) {
    Platform::Listen(EventManager::Current(), &EventManager::preferenceChanged, this, [this](const QString& name) {
        if (name.contains("CameraUpload")) OnPropertiesChanged();
    });
}

bool CameraUploadPreferencesDataSource::IsSignedIn() const {
    return TavuServerManager::Current()->MyTavuAccount().IsSignedIn();
}

bool CameraUploadPreferencesDataSource::IsEnabled() const {
    return preferences_.CameraUploadIsEnabled() && !IsOwnerGone();
}

bool CameraUploadPreferencesDataSource::IsToggleAvailable() const {
    return IsEnabled() || std::ranges::any_of(TavuServerManager::Current()->NonSharedServers(),
                                              [](const Server& server) { return TakesCameraUploads(*server); });
}

bool CameraUploadPreferencesDataSource::IsOwnedByDifferentUser() const { return IsForAnotherUser(); }

QString CameraUploadPreferencesDataSource::DifferentUserMessage() const {
    return CameraUploadStatusDataSource::DifferentUserMessage();
}

bool CameraUploadPreferencesDataSource::HasServersAvailable() const {
    // Somebody who may upload to no server can still find the library of an earlier user in the list.
    return IsToggleAvailable() && !libraries_.empty();
}

QString CameraUploadPreferencesDataSource::ObsoleteServerText() const {
    return HasObsoleteServersForCameraUpload(*TavuServerManager::Current())
               ? tr("Servers must be v%1 or higher").arg(ServerKnowledge::CameraUploadVersion.toString())
               : QString();
}

QString CameraUploadPreferencesDataSource::NextCameraUploadText() const {
    const qint64 date = preferences_.CameraUploadLastDate();
    if (date < 0) return SettingsText("NextCameraUploadText_BeginningOfPhotos");
    return SettingsText("NextCameraUploadText_PhotosTakenSince")
        .arg(QLocale().toString(Time_tToUtcDateTime(date).toLocalTime(), QLocale::ShortFormat));
}

bool CameraUploadPreferencesDataSource::IsResetButtonEnabled() const {
    return preferences_.CameraUploadLastDate() != -1 && IsProtectedPreferenceEnabled();
}

QString CameraUploadPreferencesDataSource::Description() const {
    return CameraUploadStatusDataSource::CameraUploadTaskDescription();
}

void CameraUploadPreferencesDataSource::SignIn() {
    if (auto* panel = PreferencesPageDataSource::Shown()) panel->Select(PreferencesPageSection::MyTavu);
}

// On and off.

void CameraUploadPreferencesDataSource::SetEnabled(bool isEnabled) {
    if (isEnabled == IsEnabled()) return;
    {
        const auto together = preferences_.Together();
        if (isEnabled && !IsLibraryChosen()) {
            preferences_.CameraUploadServerUuid.Reset();  // this user may have no access to it
            preferences_.CameraUploadAlbumName.Reset();
        }
        if (isEnabled && selectedLibrary_ >= 0) {
            const auto& library = libraries_[std::size_t(selectedLibrary_)];
            // What is stored about a known one tells the next upload whether the server still has the same.
            if (!IsCameraUploadLibrary(library.server->id, library.title)) Store(library);
        }
        preferences_.CameraUploadIsEnabled.Set(isEnabled);
        AssignOwner(TavuServerManager::Current()->MyTavuAccount());  // it may have been on for somebody else
    }
    if (isEnabled) LogExceptionIfFaulted(RegisterAsync());
    else LogExceptionIfFaulted(CameraUploadSchedule::Current()->UnregisterAsync());
    // The user's own server may have been found since the panel was opened, as when somebody signs in from here. Takes
    // no token, since a user who closes the settings at once still wants the upload.
    if (isEnabled && selectedLibrary_ < 0) LogExceptionIfFaulted(LoadLibrariesAsync({}));
}

Async::Task<> CameraUploadPreferencesDataSource::RegisterAsync() {
    LogExceptionIfFaulted(KeepOwnersTokenAsync());
    co_await Async::RunInBackground(&Platform::MakeCameraFolder);
    if (!co_await CameraUploadSchedule::Current()->RegisterAsync())
        co_await ShowSimpleDialogAsync(SettingsText("Error_CameraUploadTitle"), SettingsText("Error_BackgroundTask"));
}

// Libraries.

bool CameraUploadPreferencesDataSource::IsLibraryChosen() const {
    const QString uuid = preferences_.CameraUploadServerUuid();
    if (uuid.isEmpty() || IsOwnerGone()) return false;
    // Earlier versions also chose strangers' servers by themselves, before anything was uploaded.
    const auto server = TavuServerManager::Current()->FindServer(uuid);
    return IsEnabled() || preferences_.CameraUploadLastDate() != -1 || (server && IsOwn(*server));
}

void CameraUploadPreferencesDataSource::OnFlyoutLoaded() {
    visit_.emplace(Token());
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, visit_->Context(),
                     [this](AccountChange change) {
                         if (IsAnotherUser(change)) OnFlyoutLoaded();
                     });
    // Only the owner of the uploads sees the libraries.
    if (IsSignedIn() && !IsOwnedByDifferentUser()) LogExceptionIfFaulted(LoadLibrariesAsync(visit_->Token()));
}

void CameraUploadPreferencesDataSource::OnFlyoutUnloaded() {
    visit_.reset();
    albumLoad_.End();
}

Async::Task<> CameraUploadPreferencesDataSource::LoadLibrariesAsync(std::stop_token run) {
    const auto show = [this](bool isLoading) {
        isLoading_ = isLoading;
        OnPropertiesChanged();
    };
    show(true);
    const auto end = qScopeGuard([show] { show(false); });
    const UserSession user;
    std::vector<CameraUploadSection> libraries;
    for (const Server& server : GetServersForCameraUpload(*TavuServerManager::Current())) {
        const auto found = co_await GetLibrariesAsync(server, run);
        libraries.insert(libraries.end(), found.begin(), found.end());
    }
    if (user.IsOver()) co_return;  // the next user has other servers
    ShowLibraries(std::move(libraries));
    co_await LoadAlbumsAsync(albumLoad_.Begin());
}

Async::Task<std::vector<CameraUploadSection>> CameraUploadPreferencesDataSource::GetLibrariesAsync(
    Server server, std::stop_token token) {
    const QString path = "/library/sections";
    std::vector<CameraUploadSection> libraries;
    try {
        const auto client = TavuClient::FromDevice(server, Timeouts::CameraUpload);
        if (!client) co_return libraries;
        const auto sections = co_await client->GetContainerAsync(path, token);
        for (const auto& item : sections->Children())
            if (item->Type() == TavuItemType::PhotoSection)
                libraries.push_back(CameraUploadSection::From(*item, server));
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(token);
        settingsLog.Failed("getting {0}", path);
        co_return libraries;
    }
    // The first upload creates the default library when it is missing.
    if (std::ranges::none_of(libraries, &IsDefaultLibrary))
        libraries.push_back({.server = server, .title = DefaultLibrarySectionName()});
    co_return libraries;
}

void CameraUploadPreferencesDataSource::ShowLibraries(std::vector<CameraUploadSection> libraries) {
    libraries_ = std::move(libraries);
    const auto find = [this](auto isWanted) {
        const auto found = std::ranges::find_if(libraries_, isWanted);
        return found == libraries_.end() ? -1 : int(found - libraries_.begin());
    };
    if (!IsLibraryChosen()) {
        // Anybody in the network can announce a server that takes photos.
        selectedLibrary_ =
            find([](const auto& library) { return IsDefaultLibrary(library) && IsOwn(*library.server); });
        if (IsOwnerGone()) return;
        if (selectedLibrary_ >= 0) return Store(libraries_[std::size_t(selectedLibrary_)]);
        // The user's own server is off. The first upload finds or creates the library when it is back. Of several, this
        // is the chosen one: the account may still list others that never come back.
        const Server chosen = TavuServerManager::Current()->ChosenServer();
        auto servers = TavuServerManager::Current()->NonSharedServers();
        servers.removeIf([](const Server& server) { return !TakesCameraUploads(*server) || !IsOwn(*server); });
        if (servers.size() != 1 && !servers.contains(chosen)) return;
        Store({.server = servers.size() == 1 ? servers.front() : chosen, .title = DefaultLibrarySectionName()});
    }
    const QString uuid = preferences_.CameraUploadServerUuid(), title = preferences_.CameraUploadSectionTitle();
    // Compare the server, too: many servers have the same section ids.
    const QString id = preferences_.CameraUploadSectionId();
    selectedLibrary_ = find([&](const auto& library) { return library.server->id == uuid && library.sectionId == id; });
    if (selectedLibrary_ < 0)
        selectedLibrary_ =
            find([&](const auto& library) { return library.server->id == uuid && library.title == title; });
    if (selectedLibrary_ >= 0) return;
    // The server of the chosen library is off, or the library was deleted there. It stays chosen.
    const auto server = std::make_shared<TavuServer>(QString());
    const auto known = TavuServerManager::Current()->FindServer(uuid);
    const QString name = preferences_.CameraUploadServerName();
    server->name = known && known->IsAvailable() ? name : tr("%1 (offline)").arg(name);
    libraries_.insert(libraries_.begin(), {.server = server, .title = title});
    selectedLibrary_ = 0;
}

QStringList CameraUploadPreferencesDataSource::Libraries() const {
    QStringList titles;
    for (const auto& library : libraries_)
        titles << tr("%1 on %2", "library, server").arg(library.title, library.server->name);
    return titles;
}

void CameraUploadPreferencesDataSource::SelectLibrary(int index) {
    if (index < 0 || index >= int(libraries_.size()) || index == selectedLibrary_) return OnPropertiesChanged();
    lastChoice_ = ++choices_;
    selectedLibrary_ = index;
    Store(libraries_[std::size_t(index)]);
    // The entry for a library that is not available has no data to choose it again.
    if (libraries_.front().server->id.isEmpty()) {
        libraries_.erase(libraries_.begin());
        --selectedLibrary_;
    }
    albums_.clear();
    OnPropertiesChanged();
    LogExceptionIfFaulted(LoadAlbumsAsync(albumLoad_.Begin()));
}

void CameraUploadPreferencesDataSource::Store(const CameraUploadSection& section) {
    if (section.server->id.isEmpty()) return;
    {
        const auto together = preferences_.Together();
        preferences_.CameraUploadServerName.Set(section.server->name);
        preferences_.CameraUploadServerUuid.Set(section.server->id);
        preferences_.CameraUploadLocationId.Set(section.locationId);
        preferences_.CameraUploadSectionId.Set(section.sectionId);
        preferences_.CameraUploadSectionTitle.Set(section.title);
    }
    if (IsEnabled()) LogExceptionIfFaulted(KeepOwnersTokenAsync());
}

bool CameraUploadPreferencesDataSource::IsCreateLibraryButtonEnabled() const {
    return IsEnabled() && IsProtectedPreferenceEnabled() &&
           HasOwnedServerForCameraUpload(*TavuServerManager::Current());
}

void CameraUploadPreferencesDataSource::CreateLibrary() { LogExceptionIfFaulted(CreateLibraryAsync(visit_->Token())); }

Async::Task<> CameraUploadPreferencesDataSource::CreateLibraryAsync(std::stop_token token) {
    auto servers = GetServersForCameraUpload(*TavuServerManager::Current());
    servers.removeIf([](const Server& server) { return server->Ownership() != ConnectionOwnership::Owned; });
    if (servers.isEmpty()) co_return;
    const auto popup = Async::Make<CreateLibraryOrAlbumPopup>(DefaultLibrarySectionName(), servers);
    const QString name = co_await popup->ShowAsync(token);
    if (!name.isEmpty()) co_await CreateLibraryAsync(popup->SelectedServer(), name, popup->EnablePhotoAutoTags());
}

/// Takes no token, since a user who closes the settings at once still wants the library.
Async::Task<> CameraUploadPreferencesDataSource::CreateLibraryAsync(Server server, QString name,
                                                                    bool enablePhotoAutoTags) {
    const int choice = ++choices_;
    const auto library = CreateLibrarySectionAsync(server->id, name, ExistingSection::Refused, enablePhotoAutoTags, {});
    if (!co_await TryOrTellAsync(tr("Error"), library)) co_return;
    if (IsOwnedByDifferentUser()) co_return;  // who has signed in meanwhile
    // The list may have offered this library already, for the first upload to create it.
    const auto isPlaceholder = [&](const CameraUploadSection& known) {
        return known.server->id == server->id && known.sectionId.isEmpty() && known.title == library.Get().title;
    };
    const auto place = std::ranges::find_if(libraries_, isPlaceholder);
    const int index = int(place - libraries_.begin());
    if (place == libraries_.end()) libraries_.push_back(library.Get());
    else *place = library.Get();
    const bool isChosen = selectedLibrary_ == index;
    if (choice < lastChoice_ && !isChosen) co_return OnPropertiesChanged();  // the user has chosen another since

    selectedLibrary_ = -1;  // so that `SelectLibrary` stores the new library
    SelectLibrary(index);
    lastChoice_ = choice;
}

// Albums.

Async::Task<> CameraUploadPreferencesDataSource::LoadAlbumsAsync(std::stop_token run) {
    albums_.clear();
    const auto library = selectedLibrary_ < 0 ? CameraUploadSection() : libraries_[std::size_t(selectedLibrary_)];
    const auto client = library.sectionId.isEmpty() ? nullptr : TavuClient::FromDevice(library.server);
    if (!client) co_return OnPropertiesChanged();
    QString path = QStringLiteral("/library/sections/%1/all").arg(library.sectionId);
    if (library.server->IsVersionOrGreater(ServerKnowledge::ExcludeFieldsVersion)) path += "?excludeFields=summary";
    try {
        const auto items = co_await client->GetContainerAsync(path, run);
        for (const auto& item : items->Children())
            if (item->Type() == TavuItemType::PhotoDirectory) albums_ << item->GetTitle();
    } catch (const TavuException&) {
        Async::ThrowIfCanceled(run);
        settingsLog.Failed("getting {0}", path);
    }
    OnPropertiesChanged();
}

QStringList CameraUploadPreferencesDataSource::Albums() const {
    QStringList albums = albums_;
    // The first upload creates the chosen album when it is missing.
    const QString chosen = preferences_.CameraUploadAlbumName();
    if (!chosen.isEmpty() && !albums.contains(chosen)) albums << chosen;
    return QStringList(tr("None (add directly to library)")) + albums;
}

int CameraUploadPreferencesDataSource::SelectedAlbum() const {
    const QString chosen = preferences_.CameraUploadAlbumName();
    return chosen.isEmpty() ? 0 : int(Albums().indexOf(chosen, 1));
}

void CameraUploadPreferencesDataSource::SelectAlbum(int index) {
    const QStringList albums = Albums();
    if (index >= 0 && index < albums.size() && IsProtectedPreferenceEnabled())
        preferences_.CameraUploadAlbumName.Set(index == 0 ? QString("") : albums[index]);
    OnPropertiesChanged();
}

void CameraUploadPreferencesDataSource::CreateAlbum() { LogExceptionIfFaulted(CreateAlbumAsync(visit_->Token())); }

Async::Task<> CameraUploadPreferencesDataSource::CreateAlbumAsync(std::stop_token token) {
    const auto popup = Async::Make<CreateLibraryOrAlbumPopup>(tr("%1 Photos").arg(preferences_.DeviceName()));
    const QString name = co_await popup->ShowAsync(token);
    if (!name.isEmpty()) preferences_.CameraUploadAlbumName.Set(name);
}

// Reset.

void CameraUploadPreferencesDataSource::Reset() { LogExceptionIfFaulted(ResetAsync(visit_->Token())); }

Async::Task<> CameraUploadPreferencesDataSource::ResetAsync(std::stop_token token) {
    auto question = SimpleYesNoDialog(tr("Start over?"),
                                      tr("Tavu checks all photos and videos again, and uploads what is missing."));
    question.token = token;
    if (co_await Dialogs::AskAsync(question) != SimpleYesNoDialogOutcome::Yes) co_return;
    try {
        co_await ForgetUploadedFilesAsync();
        co_return;
    } catch (const Platform::SqliteException&) {  // the log says why
    }
    co_await ShowSimpleDialogAsync(tr("Error"),
                                   tr("Couldn’t start over. Check that this device’s disk has free space."));
}

}  // namespace Tavu
