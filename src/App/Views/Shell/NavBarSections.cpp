#include "NavBarSections.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Lists/ItemRows.h>
#include <App/Pages/ServerReturn.h>
#include <Async/Clock.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <ranges>

namespace Tavu {

using namespace std::chrono_literals;
using namespace TavuNet;

namespace {

/// The menu creates an item for each section, also for those that are scrolled out of view.
constexpr int mostSections = 500;

/// Makes sure that the entries begin with one for `page`, or have none.
void AddOrRemoveSectionItem(NavBarSection::Items& entries, NavigationPage page, bool isAvailable, const QString& title,
                            const char* glyph) {
    const auto found = std::ranges::find(entries, page, [](const auto& entry) { return entry->Page(); });
    const bool isThere = found != entries.end();
    if (isThere && !isAvailable) entries.Remove(int(found - entries.begin()));
    if (!isThere && isAvailable) entries.Insert(0, {Async::Make<LibrarySectionItem>(page, title, glyph)});
}

bool IsSection(const LibrarySectionItem& entry) { return entry.Section() != nullptr; }

/// Identifies an entry that exists or is about to be made, by its fixed page or its section.
using EntryKey = std::pair<int, ItemKey>;
EntryKey ToKey(std::optional<NavigationPage> page, const std::shared_ptr<TavuItem>& section) {
    return {page ? int(*page) : -1, KeyOf(section)};
}

}  // namespace

LibrarySectionItem::LibrarySectionItem(NavigationPage page, QString title, QString glyph)
    : page_(page), title_(std::move(title)), glyph_(std::move(glyph)) {}

LibrarySectionItem::LibrarySectionItem(std::shared_ptr<TavuItem> section)
    : glyph_(ToLibrarySectionIconGlyph(section->Type())), section_(std::move(section)) {}

void LibrarySectionItem::NavigateToSection() {
    auto* page = PageNavigation::Current();
    if (!page) return;
    LogExceptionIfFaulted(page_ ? page->NavigateSafelyAsync(*page_, {}) : NavigateByItemAsync(*page, section_));
}

NavBarSectionsDataSource::NavBarSectionsDataSource() {
    sections_->Append({Async::Make<NavBarSection>(), Async::Make<NavBarSection>(tr("Libraries")),
                       Async::Make<NavBarSection>(tr("Online Content"))});
    (*sections_)[0]->Entries().Append(
        Async::Make<LibrarySectionItem>(NavigationPage::Home, tr("Home"), "house-door-fill"));
}

Async::Task<> NavBarSectionsDataSource::RefreshStateAsync(std::stop_token token) {
    RecreateLibrarySectionStaticContent();
    if (!TavuClient::FromPrimaryServer()) co_return;
    const std::stop_token run = run_.emplace(std::move(token)).Token();
    if (!co_await TryLoadAsync(run) && !HasSections()) LogExceptionIfFaulted(LoadLaterAsync(run));
}

Async::Task<bool> NavBarSectionsDataSource::TryLoadAsync(std::stop_token run) {
    try {
        const auto client = TavuClient::FromPrimaryServer();
        if (!client) co_return false;
        const auto sections = co_await client->GetContainerAsync("/library/sections", run);
        RecreateLibrarySectionStaticContent();  // after this first answer it is known what the server can do
        Show(sections);
        co_return true;
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Trace().Failed(TavuEventLevel::Warning, "loading library sections");
        co_return false;
    }
}

/// A failure would leave the menu without libraries. The server is asked again as soon as it is back, and now and then
/// when it was not away.
Async::Task<> NavBarSectionsDataSource::LoadLaterAsync(std::stop_token run) {
    const auto server = TavuServerManager::Current()->PrimaryServer();
    std::optional<ServerReturn> back(std::in_place, server, run);
    for (auto pause = 2s;; pause = std::min(2 * pause, 30s)) {
        co_await Async::Clock::Current().DelayAsync(pause, back->Token()).Ended();
        Async::ThrowIfCanceled(run);
        back.emplace(server, run);  // before the request, which may fail just as the server comes back
        if (co_await TryLoadAsync(run)) co_return;
    }
}

void NavBarSectionsDataSource::Show(const std::shared_ptr<TavuContainer>& container) {
    library_.Set(container);
    // The fixed entries stay at the head, and the sections have the server's order.
    auto& entries = Libraries().Entries();
    std::vector<std::pair<std::optional<NavigationPage>, std::shared_ptr<TavuItem>>> wanted;
    for (const auto& entry : entries)
        if (!IsSection(*entry)) wanted.emplace_back(entry->Page(), nullptr);
    for (const auto& section : container->Children() | std::views::take(mostSections))
        wanted.emplace_back(std::nullopt, section);
    SmartRefresh(entries, wanted,
                 Merge{
                     .key = [](const auto& entry) { return ToKey(entry.first, entry.second); },
                     .rowKey = [](const LibrarySectionItem& row) { return ToKey(row.Page(), row.Section()); },
                     .make = [](const auto& entry) { return Async::Make<LibrarySectionItem>(entry.second); },
                     .update = [](LibrarySectionItem& row, const auto& entry) { row.SetSection(entry.second); },
                 });
    emit sectionsChanged();
}

bool NavBarSectionsDataSource::HasSections() const {
    const auto client = library_.Get() ? library_.Get()->Client() : nullptr;
    return client && client->DeviceId() == TavuServerManager::Current()->PrimaryServerId();
}

bool NavBarSectionsDataSource::IsOfThisDevice() const {
    const auto client = library_.Get() ? library_.Get()->Client() : nullptr;
    return client && client->Server() && client->Server()->IsSelf();
}

bool NavBarSectionsDataSource::HasSection(const QString& key) const {
    return std::ranges::any_of(Libraries().Entries(), [&](const auto& entry) {
        return entry->Section() && entry->Section()->Get("key") == key;
    });
}

TavuContainerState NavBarSectionsDataSource::SaveSections() const {
    return library_.Get() ? ToState(*library_.Get()) : TavuContainerState();
}

void NavBarSectionsDataSource::RestoreSections(const TavuContainerState& state) {
    RecreateLibrarySectionStaticContent();
    if (const auto container = ToContainer(state)) Show(container);
}

void NavBarSectionsDataSource::RemoveSections() {
    run_.reset();
    library_.Set(nullptr);
    Libraries().Entries().RemoveAll(IsSection);
    RecreateLibrarySectionStaticContent();
}

void NavBarSectionsDataSource::RecreateLibrarySectionStaticContent() {
    const auto* manager = TavuServerManager::Current();
    const auto server = manager->PrimaryServer();
    const auto connection = server ? server->ActiveConnection() : nullptr;
    const bool isLibrary = connection && connection->type != TavuConnectionType::MyTavu &&
                           !IsSupported(*server, ConnectionCapability::Secondary);
    const bool isOnline = manager->MyTavuAccount().IsSignedIn() && manager->MyTavuAccount().MaySeeOnlineContent();

    AddOrRemoveSectionItem(Libraries().Entries(), NavigationPage::PlaylistsPage,
                           isLibrary && server->IsVersionOrGreater(ServerKnowledge::PlaylistVersion), tr("Playlists"),
                           "collection-play");
    auto& online = (*sections_)[2]->Entries();
    AddOrRemoveSectionItem(online, NavigationPage::RecommendedPage, isOnline, tr("Recommended"), "people");
    AddOrRemoveSectionItem(online, NavigationPage::WatchLaterPage, isOnline, tr("Watch Later"), "bookmark");
    AddOrRemoveSectionItem(online, NavigationPage::ChannelsPage,
                           isOnline && isLibrary && IsSupported(*server, ConnectionCapability::Channels),
                           tr("Channels"), "broadcast");
    emit sectionsChanged();
}

bool NavBarSectionsDataSource::CurrentPageChanged(std::optional<NavigationPage> page,
                                                  const std::shared_ptr<TavuItem>& item) {
    std::shared_ptr<LibrarySectionItem> found;
    for (const auto& section : *sections_) {
        for (const auto& entry : section->Entries()) {
            const bool isSection = item && entry->Section() && KeyOf(entry->Section()) == KeyOf(item);
            if (isSection || (!found && page && entry->Page() == page)) found = entry;
            if (isSection) break;
        }
    }
    if (found) SetProperty(selected_, found, &NavBarSectionsDataSource::selectedChanged);
    return found != nullptr;
}

}  // namespace Tavu
