#include "MediaFiltersDataSource.h"

#include <Async/Together.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>

#include <ranges>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The number of filters or sort fields that are read. A library has about a dozen, and each takes a line in a menu.
constexpr int mostDefinitions = 100;

QString ToNumber(MetadataType type) { return QString::number(int(type)); }

/// "filters?type=1" for films; "filters" for lists of mixed or unknown types.
QString GetDefinitionsPath(const QString& name, MetadataType type) {
    return type == MetadataType::Unknown ? name : name + "?type=" + ToNumber(type);
}

SortFieldState ReadSortField(const TavuItem& definition) {
    const QString key = definition.Get("key");
    const QString defaultDirection = definition.Get("defaultDirection");
    const QString direction = definition.Get("default");
    const bool isDefault = !direction.isEmpty();

    SortFieldState field{.isDefault = isDefault, .isSelected = isDefault, .key = key, .title = definition.Get("title")};
    if (defaultDirection.isEmpty()) {  // older servers
        field.defaultIsAscending = direction != "desc";
        field.ascendingKey = key + ":asc";
        field.descendingKey = key + ":desc";
    } else {
        field.defaultIsAscending = defaultDirection == "asc";
        field.ascendingKey = key;
        field.descendingKey = definition.Get("descKey");
    }
    field.isAscending = field.defaultIsAscending;  // for example, ratings begin with the highest, but titles with A
    return field;
}

/// The sort field that defines a view type such as "Recently added"; null for all others.
const char* GetSortOf(LibraryViewType viewType, MetadataType metadataType) {
    switch (viewType) {
        case LibraryViewType::RecentlyAdded: return "addedAt";
        case LibraryViewType::RecentlyReleased: return "originallyAvailableAt";
        case LibraryViewType::RecentlyViewed: return metadataType == MetadataType::Show ? nullptr : "lastViewedAt";
        default: return nullptr;
    }
}

}  // namespace

MediaFiltersState MediaFiltersDataSource::SaveState() const {
    MediaFiltersState state;
    for (const auto& filter : *filters_) state.filters.push_back(filter->SaveState());
    for (const auto& field : *sortFields_) state.sortFields.push_back(field->State());
    return state;
}

void MediaFiltersDataSource::RestoreState(const MediaFiltersState& state) {
    SetFilters(state.filters);
    SetSortFields(state.sortFields);
    OnPropertiesChanged();
}

// Loading filters and sort fields.

Async::Task<> MediaFiltersDataSource::LoadFiltersAndSortsAsync(LibraryViewType viewType, MetadataType metadataType) {
    return LoadFiltersAndSortsAsync(viewType, metadataType, load_.Begin());
}

void MediaFiltersDataSource::GiveUp() {
    StopLoading();
    for (const auto& filter : *filters_) filter->GiveUp();
}

Async::Task<> MediaFiltersDataSource::LoadFiltersAndSortsAsync(LibraryViewType viewType, MetadataType metadataType,
                                                               std::stop_token run) {
    if (viewType != LibraryViewType::All) {
        const auto fields = co_await LoadSortFieldsAsync(metadataType, run);
        SetFilters({});
        SetSortFields(fields);
    } else if (IsSecondary()) {
        SetFilters(co_await LoadDirectoriesAsync(run));
    } else {
        const auto filters = LoadFiltersAsync(metadataType, run);
        const auto fields = LoadSortFieldsAsync(metadataType, run);
        co_await Async::All(filters, fields);
        FilterStates newFilters = co_await filters;
        if (CanBeSynced(metadataType)) newFilters.push_back({.title = tr("Synced")});
        SetSortFields(co_await fields);
        SetFilters(newFilters);
    }
    ResetDefaultSort(viewType, metadataType);
    OnPropertiesChanged();
}

Async::Task<MediaFiltersDataSource::FilterStates> MediaFiltersDataSource::LoadFiltersAsync(MetadataType metadataType,
                                                                                           std::stop_token run) {
    const QString address = CombinePaths(item_->Address(), GetDefinitionsPath("filters", metadataType));
    const auto definitions = co_await TavuClient::FromItem(*item_)->GetContainerAsync(address, run);
    FilterStates filters;
    for (const auto& definition : definitions->Children() | std::views::take(mostDefinitions)) {
        MediaFilterState filter{
            .filter = definition->Get("filter"), .key = definition->Get("key"), .title = definition->Get("title")};
        if (definition->Find("filterType") != "boolean") {
            filter.filterAddress = definition->Address();
            if (filter.filterAddress.isEmpty()) continue;  // there would be no values to choose from
            if (metadataType != MetadataType::Unknown)
                filter.filterAddress = ToFullUrl(filter.filterAddress, {{"type", ToNumber(metadataType)}});
        }
        filters.push_back(std::move(filter));
    }
    co_return filters;
}

/// A secondary server defines no filters, but has directories of its films by genre, by year and so on.
Async::Task<MediaFiltersDataSource::FilterStates> MediaFiltersDataSource::LoadDirectoriesAsync(std::stop_token run) {
    const auto section = co_await TavuClient::FromItem(*item_)->GetContainerAsync(item_->Address(), run);
    FilterStates filters;
    for (const auto& directory : section->Children() | std::views::take(mostDefinitions))
        if (directory->GetBoolean("secondary") && !directory->Address().isEmpty())
            filters.push_back({.filterAddress = directory->Address(),
                               .key = directory->Get("key"),
                               .title = directory->Get("title")});
    co_return filters;
}

Async::Task<MediaFiltersDataSource::SortFieldStates> MediaFiltersDataSource::LoadSortFieldsAsync(
    MetadataType metadataType, std::stop_token run) {
    SortFieldStates fields;
    if (IsSecondary()) co_return fields;
    const QString path = GetDefinitionsPath("sorts", metadataType);
    const auto definitions =
        co_await TavuClient::FromItem(*item_)->GetContainerAsync(CombinePaths(item_->Address(), path), run);
    for (const auto& definition : definitions->Children() | std::views::take(mostDefinitions))
        fields.push_back(ReadSortField(*definition));

    if (fields.empty()) Trace().Crumb("No sort fields loaded at {0}", path);
    else Trace().Crumb("Loaded {0} sort fields", fields.size());
    co_return fields;
}

void MediaFiltersDataSource::SetFilters(const FilterStates& states) {
    std::vector<Filters::Pointer> filters;
    for (const auto& state : states) filters.push_back(MakeFilter(state));
    filters_->Clear();
    filters_->Append(std::move(filters));
}

std::shared_ptr<MediaFilterDataSource> MediaFiltersDataSource::MakeFilter(const MediaFilterState& state) {
    const auto filter = Async::Make<MediaFilterDataSource>(item_, state);
    connect(filter.get(), &BindableBase::propertiesChanged, this, &BindableBase::OnPropertiesChanged);
    return filter;
}

void MediaFiltersDataSource::OfferSyncedFilter() {
    const SyncableStatus status = GetSyncableStatusFor(*item_);
    const bool isOffered = std::ranges::any_of(*filters_, &MediaFilterDataSource::IsSyncedFilter);
    // The copies can be listed without their server, so the filter is offered for an unknown server, too.
    if (!isOffered && (status == SyncableStatus::Syncable || status == SyncableStatus::UnknownServer))
        filters_->Append(MakeFilter({.title = tr("Synced")}));
}

void MediaFiltersDataSource::SetSortFields(const SortFieldStates& states) {
    std::vector<SortFields::Pointer> fields;
    for (const auto& state : states) fields.push_back(Async::Make<SortFieldDataSource>(state));
    sortFields_->Clear();
    sortFields_->Append(std::move(fields));
}

void MediaFiltersDataSource::ResetDefaultSort(LibraryViewType viewType, MetadataType metadataType) {
    const auto select = [this](SortFieldDataSource& field, bool isAscending) {
        Trace().Debug("setting default sort field: {0}", field.Key());
        field.SetAscending(isAscending);
        SetSortField(field);
    };
    if (const char* key = IsSecondary() ? nullptr : GetSortOf(viewType, metadataType)) {
        const auto field = std::ranges::find(*sortFields_, key, &SortFieldDataSource::Key);
        if (field != sortFields_->end()) return select(**field, false);
        CrashReportHelper::LogMessage("Default sort field not found!", CrashReportLogLevel::Warning);
    }
    const auto field = std::ranges::find_if(*sortFields_, &SortFieldDataSource::IsDefault);
    if (field != sortFields_->end()) select(**field, (*field)->DefaultIsAscending());
}

// The user's choice.

std::vector<MediaFiltersDataSource::Value> MediaFiltersDataSource::GetEnabledFilters() const {
    std::vector<Value> enabled;
    for (const auto& filter : *filters_)
        std::ranges::copy_if(filter->CachedValues(), std::back_inserter(enabled),
                             &MediaFilterValueDataSource::IsEnabled);
    return enabled;
}

bool MediaFiltersDataSource::IsUnwatchedFilterEnabled() const {
    const auto filter = FindFilter("unwatchedLeaves");
    return filter && filter->IsEnabled();
}

bool MediaFiltersDataSource::DependsOnPlayback() const {
    static const QStringList dependentFilters{"unwatched", "unwatchedLeaves", "inProgress"};
    static const QStringList dependentSortFields{"lastViewedAt", "viewCount", "viewOffset"};
    const auto field = SortField();
    return (field && dependentSortFields.contains(field->Key())) ||
           std::ranges::any_of(*filters_, [](const auto& filter) {
               return filter->IsEnabled() && dependentFilters.contains(filter->Filter());
           });
}

std::shared_ptr<MediaFilterDataSource> MediaFiltersDataSource::FindFilter(const QString& filter) const {
    const auto found = std::ranges::find(*filters_, filter, &MediaFilterDataSource::Filter);
    return found == filters_->end() ? nullptr : *found;
}

bool MediaFiltersDataSource::IsSyncFilterEnabled() const {
    return std::ranges::any_of(*filters_,
                               [](const auto& filter) { return filter->IsSyncedFilter() && filter->IsEnabled(); });
}

QString MediaFiltersDataSource::EnabledFilterTitles() const {
    QStringList titles;
    for (const auto& filter : *filters_)
        if (filter->IsEnabled()) titles << (filter->IsBoolean() ? filter->Title() : filter->Subtitle());
    return titles.join(", ");
}

void MediaFiltersDataSource::RemoveFilters() {
    for (const auto& filter : *filters_) filter->Clear();
}

std::shared_ptr<SortFieldDataSource> MediaFiltersDataSource::SortField() const {
    const auto found = std::ranges::find_if(*sortFields_, &SortFieldDataSource::IsSelected);
    return found == sortFields_->end() ? nullptr : *found;
}

void MediaFiltersDataSource::SetSortField(const SortFieldDataSource& selected) {
    for (const auto& field : *sortFields_) field->SetSelected(field.get() == &selected);
    OnPropertiesChanged();
}

void MediaFiltersDataSource::ToggleValue(MediaFilterValueDataSource* value) {
    Trace().Crumb(TavuEventLevel::Debug, "{0} filter {1}", value->IsEnabled() ? "Removing" : "Adding", value->Title());
    value->SetEnabled(!value->IsEnabled());
    emit filtersChosen();
}

void MediaFiltersDataSource::ToggleFilter(MediaFilterDataSource* filter) {
    ToggleValue(filter->CachedValues()[0].get());
}

void MediaFiltersDataSource::ClearFilter(MediaFilterDataSource* filter) {
    filter->Clear();
    emit filtersChosen();
}

void MediaFiltersDataSource::ChooseSortField(SortFieldDataSource* field) {
    if (field->IsSelected()) field->SetAscending(!field->IsAscending());
    Trace().Crumb(TavuEventLevel::Debug, "Setting sort field {0}", field->ToString());
    SetSortField(*field);
    emit sortFieldChosen();
}

QString MediaFiltersDataSource::EnabledFilterFields() const {
    QStringList fields;
    for (const auto& filter : *filters_)
        for (const auto& value : filter->CachedValues())
            if (value->IsEnabled()) fields << filter->Key() + "::" + value->Key();
    return fields.join('|');
}

Async::Task<> MediaFiltersDataSource::SetEnabledFilterFieldsAsync(QString fields) {
    std::vector<std::pair<std::shared_ptr<MediaFilterDataSource>, QString>> choice;
    std::vector<Async::Task<>> loads;
    for (const QString& field : fields.split('|', Qt::SkipEmptyParts)) {
        const QStringList keys = field.split("::");
        const auto filter = std::ranges::find(*filters_, keys.first(), &MediaFilterDataSource::Key);
        if (filter == filters_->end()) continue;
        choice.emplace_back(*filter, keys.last());
        loads.push_back((*filter)->LoadValuesAsync());
    }
    RemoveFilters();
    co_await Async::All(std::move(loads));
    for (const auto& [filter, key] : choice) {
        const auto value = std::ranges::find(filter->CachedValues(), key, &MediaFilterValueDataSource::Key);
        if (value != filter->CachedValues().end()) (*value)->SetEnabled(true);
    }
}

QString MediaFiltersDataSource::SortFieldText() const {
    const auto field = SortField();
    return field ? field->Key() + (field->IsAscending() ? "|True" : "|False") : QString();
}

void MediaFiltersDataSource::SetSortFieldText(const QString& text) {
    const QStringList parts = text.split('|');
    if (parts.size() != 2) return;
    const bool isAscending = parts.last().compare("True", Qt::CaseInsensitive) == 0;
    if (!isAscending && parts.last().compare("False", Qt::CaseInsensitive) != 0) return;
    const auto field = std::ranges::find(*sortFields_, parts.first(), &SortFieldDataSource::Key);
    if (field == sortFields_->end()) return;
    (*field)->SetAscending(isAscending);
    SetSortField(**field);
}

// Addresses of the lists.

bool MediaFiltersDataSource::IsSecondary() const { return TavuClient::FromItem(*item_)->IsSecondaryServer(); }

/// The copies on this device are not listed by track.
bool MediaFiltersDataSource::CanBeSynced(TavuNet::MetadataType metadataType) const {
    return metadataType != TavuNet::MetadataType::Track && IsSyncable(*item_);
}

QString MediaFiltersDataSource::GetLibraryItemAddress(LibraryViewType viewType, MetadataType metadataType,
                                                      const QString& folderName) const {
    const QString list = GetListName(viewType, metadataType, folderName);
    const QString address = CombinePaths(item_->Address(), list);
    if (IsSecondary()) return address;

    QueryStringBuilder query = ToQueryStringBuilder(metadataType);
    if (viewType == LibraryViewType::RecentlyAdded) query.Set("sort", "addedAt:desc");
    if (viewType == LibraryViewType::RecentlyReleased) query.Set("sort", "originallyAvailableAt:desc");
    if (list == "recentlyViewedShows") query.Delete("sort");  // by last viewing, which is no sort field of shows
    if (metadataType != MetadataType::Unknown) query.Set("type", ToNumber(metadataType));
    const auto server = TavuClient::FromItem(*item_)->Server();
    if (list == "all" && item_->Type() != TavuItemType::PhotoSection && server &&
        server->IsVersionOrGreater(ServerKnowledge::ExcludeFieldsVersion))
        query.Set("excludeFields", "summary");
    return address + query.ToString();
}

QString MediaFiltersDataSource::GetListName(LibraryViewType viewType, MetadataType metadataType,
                                            const QString& folderName) const {
    using enum LibraryViewType;
    if (IsSecondary() || IsSyncFilterEnabled()) {
        if (viewType == RecentlyAdded) return "recentlyAdded";
        if (viewType == RecentlyReleased) return "newest";
        if (viewType == All && metadataType == MetadataType::Album) return "albums";
        const bool isTracks = viewType == All && metadataType == MetadataType::Track;
        Invariant::Assert(!isTracks, "Tracks are not available in secondary servers");
        return isTracks ? folderName : "all";
    }
    switch (viewType) {
        case RecentlyViewed: return metadataType == MetadataType::Show ? "recentlyViewedShows" : "recentlyViewed";
        case Folder: return "folder";
        case OnDeck: return "onDeck";
        default: return folderName.isNull() ? "all" : folderName;
    }
}

/// The filters and the sort field as a query.
QueryStringBuilder MediaFiltersDataSource::ToQueryStringBuilder(MetadataType metadataType) const {
    QueryStringBuilder query;
    if (const auto field = SortField()) query.Set("sort", UnescapeDataString(field->GetSortKey()));
    bool isFiltered = false;
    for (const auto& filter : *filters_) {
        if (filter->Filter().isEmpty()) continue;
        for (const auto& value : filter->CachedValues()) {
            if (!value->IsEnabled() || value->Key().isEmpty()) continue;
            const QString key = UnescapeDataString(value->Key());
            const QString& name = filter->Filter();
            query.Set(name, query.Has(name) ? query.Get(name) + ',' + key : key);
            isFiltered = true;
        }
    }
    if (isFiltered) query.Set("sourceType", ToNumber(metadataType));
    return query;
}

std::vector<QStringList> MediaFiltersDataSource::GetFilterAddresses(const QString& address) const {
    Invariant::Assert(IsSecondary(), "a secondary server");
    std::vector<QStringList> groups;
    for (const auto& filter : *filters_) {
        QStringList group;
        for (const auto& value : filter->CachedValues())
            if (value->IsEnabled()) group << CombinePaths(item_->Address(), value->Key());
        if (!group.isEmpty()) groups.push_back(std::move(group));
    }
    if (groups.empty()) groups.push_back({address});
    return groups;
}

}  // namespace Tavu
