#include "SearchResultsDataSource.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Model/Lists/ItemRows.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/Timeouts.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

#include <QSet>

#include <set>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto searchAddress = "/search";
/// Only the quick search finds people and genres, and each of its hubs is limited.
constexpr auto quickSearchAddress = "/hubs/search/?limit=100";

/// The number of search providers that are asked on each server, in case a server names new ones without end.
constexpr int mostProviders = 50;

/// With more results than this, none are saved for the next start of the program, and the servers are asked again.
constexpr int mostSavedItems = 200;

using Type = SearchCategory::SearchCategoryType;

/// Names the hub of a person or a genre, which is also the filter that lists their films.
constexpr auto hubAttribute = "hubIdentifier";

/// The results in a hub of the quick search.
std::vector<std::shared_ptr<TavuItem>> ReadHub(const TavuItem& hub) {
    std::vector<std::shared_ptr<TavuItem>> results;
    for (const TavuHubItem& entry : hub.HubItems()) {
        if (entry.item->Has("tag")) {
            entry.item->Set(hubAttribute, hub.Get(hubAttribute));
            entry.item->Set("subtitle", hub.GetTitle());  // tells a director from the actor of the same name
        }
        results.push_back(entry.item);
    }
    return results;
}

/// None for what the page does not show.
std::optional<Type> ToCategory(const TavuItem& item) {
    const QString hub = item.Get(hubAttribute);
    if (hub == "actor" || hub == "director") return Type::People;
    if (hub == "genre") return Type::Genres;
    switch (item.Type()) {
        case TavuItemType::MovieItem: return Type::Movies;
        case TavuItemType::SeasonDirectory:
        case TavuItemType::ShowDirectory: return Type::Shows;
        case TavuItemType::EpisodeItem: return Type::Episodes;
        case TavuItemType::ArtistDirectory: return Type::Artists;
        case TavuItemType::AlbumDirectory: return Type::Albums;
        case TavuItemType::TrackItem: return Type::Tracks;
        case TavuItemType::ClipItem:
        case TavuItemType::GenericVideoItem: return Type::Clips;
        case TavuItemType::PhotoItem:
        case TavuItemType::PhotoDirectory: return Type::Photos;
        case TavuItemType::PlaylistDirectory: return Type::Playlists;
        case TavuItemType::GenreDirectory: return Type::Genres;
        case TavuItemType::SearchProvider:
        case TavuItemType::Person: return {};  // a person without a list of films
        default:
            if (item.IsDirectory()) return Type::Others;
            Invariant::Assert(false,
                              fmt::format("Uncategorized TavuItem ({0}); please categorize", EnumName(item.Type())));
            return {};
    }
}

}  // namespace

// A result.

QString SearchResultsItemDataSource::Title() const {
    if (IsTag()) return Item()->Get("tag");
    const QString artist = Item()->IsMusicItem() ? Item()->Get("grandparentTitle") : QString();
    return artist.isEmpty() ? Item()->GetTitle() : artist;
}

QString SearchResultsItemDataSource::Subtitle() const {
    const QString source = SourceTitle();
    const QString place =
        IsOnThisDevice(*Item()) ? Resources::GetString("TavuServerViewModel_Name_ThisDevice") : Item()->ServerName();
    const QString server = source.isEmpty() ? place : source;
    const QString artist = GetShowOrArtist(*Item());
    const bool isFilm = Item()->Type() == TavuItemType::MovieItem;
    QStringList facts;
    if (IsTag()) facts = {Item()->Get("subtitle"), Item()->Get("librarySectionTitle"), server};
    else if (Item()->IsMusicItem())
        facts = {Item()->GetTitle(), artist == Title() ? QString() : artist, GetAlbum(*Item()), server};
    else if (Item()->IsEpisodeItem()) facts = {ToEpisodeNumberString(*Item()), server, artist};
    else facts = {Item()->Get("subtitle"), isFilm ? Item()->Get("year") : artist, server};
    facts.removeAll(QString());
    return facts.join(QStringLiteral(" · "));
}

QString SearchResultsItemDataSource::Image() const {
    return Item()->Type() == TavuItemType::PlaylistDirectory ? CompositeImage() : DetailedItemDataSourceBase::Image();
}

QString SearchResultsItemDataSource::Glyph() const {
    const auto category = ToCategory(*Item());
    if (category == Type::People) return QStringLiteral("person");
    return category == Type::Genres ? QStringLiteral("tag") : DetailedItemDataSourceBase::Glyph();
}

QString SearchResultsItemDataSource::HubIdentifier() const { return Item()->Get(hubAttribute); }

// A tab.

SearchCategory::SearchCategory(SearchCategoryType type) : type_(type) {
    connect(items_.get(), &ListModel::countChanged, this, &SearchCategory::descriptionChanged);
}

QString SearchCategory::Name() const {
    switch (type_) {
        case SearchCategoryType::Movies: return tr("Movies");
        case SearchCategoryType::Shows: return tr("Shows");
        case SearchCategoryType::Episodes: return tr("Episodes");
        case SearchCategoryType::Artists: return tr("Artists");
        case SearchCategoryType::Albums: return tr("Albums");
        case SearchCategoryType::Tracks: return tr("Tracks");
        case SearchCategoryType::Clips: return tr("Clips");
        case SearchCategoryType::Photos: return tr("Photos");
        case SearchCategoryType::Playlists: return tr("Playlists");
        case SearchCategoryType::People: return tr("People");
        case SearchCategoryType::Genres: return tr("Genres");
        case SearchCategoryType::Others: return tr("Others");
    }
    return {};
}

QString SearchCategory::Description() const { return QStringLiteral("%1 (%2)").arg(Name()).arg(items_->Count()); }

// The state of the page.

SearchResultsState SearchResultsDataSource::SaveState() const {
    State state;
    state.queryText = queryText_;
    if (activeCategory_) state.activeCategory = activeCategory_->Type();
    for (const auto& category : *categories_)
        for (const auto& tile : category->Items()) {
            if (state.items.size() == mostSavedItems) return {};
            state.items << ToState(*tile->Item());
        }
    return state;
}

bool SearchResultsDataSource::RestoreState(const State& state) {
    if (state.items.isEmpty()) return false;
    queryText_ = state.queryText;
    wantedCategory_ = state.activeCategory;
    std::vector<std::shared_ptr<TavuItem>> items;
    for (const auto& item : state.items)
        if (auto restored = ToItem(item)) items.push_back(std::move(restored));
    AddResults(items);
    return !items.empty();
}

void SearchResultsDataSource::SetBreadcrumbs() { ShowTrail({NavigationItem(tr("Results for “%1”").arg(queryText_))}); }

int SearchResultsDataSource::ActiveIndex() const {
    const auto active = std::ranges::find(*categories_, activeCategory_);
    return active == categories_->end() ? -1 : int(active - categories_->begin());
}

/// Ignores invalid indices, which the tabs report while their model changes. They also report the index of the active
/// category when it has moved.
void SearchResultsDataSource::SetActiveIndex(int index) {
    if (index < 0 || index >= categories_->Count() || index == ActiveIndex()) return;
    const bool isChoice = activeCategory_ != nullptr;
    ApplyCategory((*categories_)[index]);
    if (isChoice) StayInCategory();
}

void SearchResultsDataSource::StayInCategory() {
    if (activeCategory_) wantedCategory_ = activeCategory_->Type();
}

void SearchResultsDataSource::ApplyCategory(std::shared_ptr<SearchCategory> category) {
    SetProperty(activeCategory_, std::move(category), &SearchResultsDataSource::activeCategoryChanged);
}

std::vector<ListModel*> SearchResultsDataSource::ItemLists() const {
    std::vector<ListModel*> lists;
    for (const auto& category : *categories_) lists.push_back(&category->Items());
    return lists;
}

// Searching.

Async::Task<> SearchResultsDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token) {
    const auto* text = std::any_cast<QString>(&parameter);
    return StartSearchAsync(text ? *text : queryText_, run_.Begin());
}

Async::Task<> SearchResultsDataSource::RefreshStateAsync(std::stop_token) {
    return StartSearchAsync(queryText_, run_.Begin());
}

void SearchResultsDataSource::OnNavigatedFrom(NavigationMode mode) {
    if (mode == NavigationMode::Back) run_.End();
    PageDataSource::OnNavigatedFrom(mode);
}

/// A server, and the addresses at which it was searched.
struct SearchResultsDataSource::Source {
    explicit Source(Client client) : client(std::move(client)) {}

    /// A server lists most items both in the search and in the quick search.
    bool IsNew(const TavuItem& item) {
        const auto before = foundAddresses.size();
        foundAddresses.insert(item.Address());
        return item.Get("key").isEmpty() || foundAddresses.size() > before;
    }

    const Client client;
    bool isThisDevice = false;
    bool followsProviders = false;
    bool includesChannels = false;
    QSet<QString> askedAddresses = {};  ///< providers may name each other
    QSet<QString> foundAddresses = {};
};

Async::Task<> SearchResultsDataSource::StartSearchAsync(QString queryText, std::stop_token run) {
    wantedCategory_ = activeCategory_ ? std::optional(activeCategory_->Type()) : std::nullopt;
    queryText_ = queryText.trimmed();
    SetStatusText({});
    ApplyCategory(nullptr);
    categories_->Clear();
    SetBreadcrumbs();
    if (queryText_.isEmpty()) co_return;

    const auto* preferences = Preferences::Current();
    const auto* manager = TavuServerManager::Current();
    const auto isLeftOut = [&](const std::shared_ptr<TavuServer>& server) {
        return server->Ownership() == ConnectionOwnership::Shared && server != manager->PrimaryServer() &&
               !preferences->EnableSharedSearch();
    };
    isAnswered_ = std::ranges::all_of(manager->AllServers(), [&](const auto& server) {  // nobody else could
        return server->IsSelf() || isLeftOut(server);
    });
    QStringList knownServers;
    std::vector<Async::Task<>> searches;
    for (const auto& server : manager->AllServers()) {
        const auto client = TavuClient::FromDevice(server);
        if (!client || !server->IsAvailable() || !manager->CanUseServer(*server) || isLeftOut(server)) continue;
        const auto source = std::make_shared<Source>(client);
        source->isThisDevice = server->IsSelf();
        source->followsProviders = true;
        source->includesChannels = preferences->EnableChannelSearch() && manager->MyTavuAccount().MaySeeOnlineContent();
        searches.push_back(SearchAsync(source, searchAddress, run));
        if (server->IsVersionOrGreater(ServerKnowledge::HubsSearchVersion))
            searches.push_back(SearchAsync(source, quickSearchAddress, run));
        knownServers << server->id;
    }
    if (preferences->EnableSharedSearch()) searches.push_back(SearchSharedAsync(knownServers, run));
    for (const auto& search : searches) co_await search;
    ExplainEmptiness();
}

void SearchResultsDataSource::ExplainEmptiness() {
    if (!categories_->IsEmpty()) return;
    if (!isAnswered_) RefreshOnReturn();
    SetStatusText(isAnswered_ ? tr("no results for %1").arg(QStringLiteral("“%1”").arg(queryText_))
                              : tr("no server responded"));
}

/// Searches at `address`, and at the search providers that the answer names. Failures are logged.
Async::Task<> SearchResultsDataSource::SearchAsync(std::shared_ptr<Source> source, QString address,
                                                   std::stop_token run) {
    if (source->askedAddresses.contains(address) || source->askedAddresses.size() > mostProviders) co_return;
    source->askedAddresses.insert(address);
    std::vector<Async::Task<>> searches;
    try {
        const auto answer =
            co_await source->client->GetContainerAsync(ToFullUrl(address, {{"query", queryText_}}), run);
        std::vector<std::shared_ptr<TavuItem>> results;
        const auto add = [&](const std::shared_ptr<TavuItem>& item) {
            if (source->IsNew(*item)) results.push_back(item);
        };
        for (const auto& item : answer->Children()) {
            if (!item->Get("machineIdentifier").isEmpty()) continue;
            if (item->Type() == TavuItemType::Hub) std::ranges::for_each(ReadHub(*item), add);
            else if (item->Type() != TavuItemType::SearchProvider) add(item);
            else if (source->followsProviders &&
                     (source->includesChannels || !item->Address().contains("/system/search")))
                searches.push_back(SearchAsync(source, item->Address(), run));
        }
        // That nothing is on this device does not tell what the servers have.
        const bool isWhole = address != quickSearchAddress && !source->isThisDevice;
        if (isWhole || !results.empty()) AddResults(results);
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Trace().Failed("getting search vectors");
    }
    for (const auto& search : searches) co_await search;
}

/// Searches the servers that other people share with the user.
Async::Task<> SearchResultsDataSource::SearchSharedAsync(QStringList knownServers, std::stop_token run) {
    const auto account = TavuClient::FromMyTavuAccessToken(Timeouts::DownloadMyTavuContent);
    if (!account) co_return;
    std::vector<Async::Task<>> searches;
    try {
        const auto servers = co_await account->GetContainerAsync("/tms/servers.xml?includeLite=1", run);
        for (const auto& server : servers->Children()) {
            const auto client = server->GetBoolean("owned") ? nullptr : TavuClient::FromItem(*server);
            if (client && !knownServers.contains(client->DeviceId()))
                searches.push_back(SearchAsync(std::make_shared<Source>(client), searchAddress, run));
        }
    } catch (const std::exception& failure) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Trace().Error("searching for '{0}': {1}", queryText_, failure.what());
    }
    for (const auto& search : searches) co_await search;
}

// Results.

void SearchResultsDataSource::AddResults(const std::vector<std::shared_ptr<TavuItem>>& items) {
    isAnswered_ = true;
    using Tiles = std::vector<std::shared_ptr<SearchResultsItemDataSource>>;
    std::vector<std::pair<Type, Tiles>> found;  // in the order of the answer
    for (const auto& item : items) {
        const auto type = ToCategory(*item);
        if (!type) continue;
        auto tiles = std::ranges::find(found, *type, &std::pair<Type, Tiles>::first);
        if (tiles == found.end()) tiles = found.insert(found.end(), {*type, {}});
        tiles->second.push_back(Async::Make<SearchResultsItemDataSource>(item));
    }
    for (auto& [type, tiles] : found) AddToCategory(type, std::move(tiles));
    RemoveRepeatedCopies();
}

/// A copy on this device is a result only while the server that it comes from has not answered.
void SearchResultsDataSource::RemoveRepeatedCopies() {
    for (const auto& category : *categories_) {
        std::set<ItemKey> originals;
        for (const auto& tile : category->Items())
            if (!IsLocallySyncedItem(*tile->Item())) originals.insert(KeyOf(*tile->Item()));
        category->Items().RemoveAll([&](const SearchResultsItemDataSource& tile) {
            return IsLocallySyncedItem(*tile.Item()) && originals.contains(OriginalKeyOf(*tile.Item()));
        });
    }
}

/// The category that gets results first is selected, until there are some for the one that the user has chosen before
/// a refresh.
void SearchResultsDataSource::AddToCategory(Type type,
                                            std::vector<std::shared_ptr<SearchResultsItemDataSource>> tiles) {
    const auto place =
        std::ranges::lower_bound(*categories_, type, {}, [](const auto& other) { return other->Type(); });
    if (place != categories_->end() && (*place)->Type() == type) return (*place)->Items().Append(std::move(tiles));

    const auto category = Async::Make<SearchCategory>(type);
    category->Items().Append(std::move(tiles));
    categories_->Insert(int(place - categories_->begin()), {category});
    if (!activeCategory_ || wantedCategory_ == type) ApplyCategory(category);
    SetStatusText({});
}

/// Removes only the deleted item: a new search would clear the other results until the servers answer.
void SearchResultsDataSource::OnItemDeleted(const EventManager::Item& item) {
    if (!RemoveFromLists(*item)) return;
    categories_->RemoveAll([](const SearchCategory& category) { return category.Items().IsEmpty(); });
    if (ActiveIndex() < 0) ApplyCategory(categories_->IsEmpty() ? nullptr : *categories_->begin());
    ExplainEmptiness();
}

}  // namespace Tavu
