#pragma once

#include "MediaFilterDataSource.h"
#include "SortFieldDataSource.h"

#include <App/Model/Items/LibraryViewType.h>
#include <Async/Scope.h>

namespace Tavu {

struct MediaFiltersState {
    std::vector<MediaFilterState> filters;
    std::vector<SortFieldState> sortFields;

    void Members(TavuNet::Saved& saved) {
        saved("Filters", filters);
        saved("SortFields", sortFields);
    }
};

/// The filters and sort fields of one library section, the user's choice, and the addresses of the resulting lists. The
/// server defines filters and sort fields for each view type of the section. A choice does not load the list again:
/// that is up to the receivers of `filtersChosen` and `sortFieldChosen`. Main thread only.
class MediaFiltersDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* filters READ FilterList CONSTANT)
    Q_PROPERTY(bool hasEnabledFilters READ HasEnabledFilters NOTIFY propertiesChanged)
    Q_PROPERTY(QString enabledTitles READ EnabledFilterTitles NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSyncFilterEnabled READ IsSyncFilterEnabled NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* sortFields READ SortFieldList CONSTANT)
    Q_PROPERTY(Tavu::SortFieldDataSource* sortField READ GetSortField NOTIFY propertiesChanged)

public:
    using Filters = ObservableCollection<MediaFilterDataSource>;
    using SortFields = ObservableCollection<SortFieldDataSource>;
    using Value = std::shared_ptr<MediaFilterValueDataSource>;

    /// Sets the section. Has to be called before anything else.
    void SetItem(std::shared_ptr<TavuNet::TavuItem> section) { item_ = std::move(section); }
    MediaFiltersState SaveState() const;
    void RestoreState(const MediaFiltersState& state);

    /// Loads the filters and sort fields for a view type. Afterwards no filter is active, and the list has the default
    /// order of the view type. A newer call cancels the one before; a failed call changes nothing.
    Async::Task<> LoadFiltersAndSortsAsync(LibraryViewType viewType, TavuNet::MetadataType metadataType);
    /// Cancels `LoadFiltersAndSortsAsync`.
    void StopLoading() { load_.End(); }
    /// Cancels `LoadFiltersAndSortsAsync` and the loading of the filters' values.
    void GiveUp();
    /// Adds the filter "Synced" if it is missing. The server defines filters only for the view type `All`, but "Synced"
    /// applies to the other view types as well, and the user must be able to switch it off there.
    void OfferSyncedFilter();

    const Filters& AllFilters() const { return *filters_; }
    ListModel* FilterList() const { return filters_.get(); }
    std::vector<Value> GetEnabledFilters() const;
    bool HasEnabledFilters() const { return !GetEnabledFilters().empty(); }
    bool IsUnwatchedFilterEnabled() const;
    /// Whether playing an item changes which items the choice leads to, or their order.
    bool DependsOnPlayback() const;
    /// Whether only the copies on this device are listed. Other filters and the sort field have no effect then, because
    /// that list is always complete.
    bool IsSyncFilterEnabled() const;
    /// "Drama, Unwatched"; empty when nothing is chosen.
    QString EnabledFilterTitles() const;
    /// The first filter with this query parameter ("genre"); null when there is none.
    std::shared_ptr<MediaFilterDataSource> FindFilter(const QString& filter) const;
    /// Clears the chosen values of all filters.
    void RemoveFilters();

    ListModel* SortFieldList() const { return sortFields_.get(); }
    /// The chosen sort field; null when the server offers none.
    std::shared_ptr<SortFieldDataSource> SortField() const;
    void SetSortField(const SortFieldDataSource& field);

    // Actions of the user. They emit `filtersChosen` or `sortFieldChosen`.

    Q_INVOKABLE void ToggleValue(Tavu::MediaFilterValueDataSource* value);
    /// Switches a boolean filter on or off.
    Q_INVOKABLE void ToggleFilter(Tavu::MediaFilterDataSource* filter);
    Q_INVOKABLE void ClearFilter(Tavu::MediaFilterDataSource* filter);
    /// Reverses the order if `field` is chosen already.
    Q_INVOKABLE void ChooseSortField(Tavu::SortFieldDataSource* field);

    // The choice as text, as it is saved for the next visit.

    /// "genre::12|unwatched::1"; empty when nothing is chosen.
    QString EnabledFilterFields() const;
    /// Whether the filter "Synced" is among the chosen ones in `fields`.
    static bool HasSyncedFilter(const QString& fields) { return fields.split('|').contains("::1"); }
    /// Chooses exactly the values in `fields`, except those that the server no longer has.
    Async::Task<> SetEnabledFilterFieldsAsync(QString fields);
    /// "titleSort|True"; empty without a sort.
    QString SortFieldText() const;
    /// Changes nothing when the server has no such sort field.
    void SetSortFieldText(const QString& text);

    // Addresses of the lists.

    /// The address of the section's list for this view type, with filters and sort field. `folderName` is the name of
    /// another list below the section that is about the same items: "firstCharacter".
    QString GetLibraryItemAddress(LibraryViewType viewType, TavuNet::MetadataType metadataType,
                                  const QString& folderName = {}) const;
    /// Secondary servers take no filters in a query: they have a list for each value of a filter. Returns the addresses
    /// of these lists, one group for each active filter. The section shows the items that are in at least one list of
    /// every group. Without an active filter, `address` is the only one.
    std::vector<QStringList> GetFilterAddresses(const QString& address) const;

signals:
    // The receiver loads the list again and saves the choice for the next visit.

    void filtersChosen();
    void sortFieldChosen();

private:
    SortFieldDataSource* GetSortField() const { return SortField().get(); }

    bool IsSecondary() const;
    bool CanBeSynced(TavuNet::MetadataType metadataType) const;
    QString GetListName(LibraryViewType viewType, TavuNet::MetadataType metadataType, const QString& folderName) const;
    TavuNet::QueryStringBuilder ToQueryStringBuilder(TavuNet::MetadataType metadataType) const;

    using FilterStates = std::vector<MediaFilterState>;
    using SortFieldStates = std::vector<SortFieldState>;
    Async::Task<> LoadFiltersAndSortsAsync(LibraryViewType viewType, TavuNet::MetadataType metadataType,
                                           std::stop_token run);
    Async::Task<FilterStates> LoadFiltersAsync(TavuNet::MetadataType metadataType, std::stop_token run);
    Async::Task<FilterStates> LoadDirectoriesAsync(std::stop_token run);
    Async::Task<SortFieldStates> LoadSortFieldsAsync(TavuNet::MetadataType metadataType, std::stop_token run);
    void SetFilters(const FilterStates& filters);
    std::shared_ptr<MediaFilterDataSource> MakeFilter(const MediaFilterState& state);
    void SetSortFields(const SortFieldStates& fields);
    void ResetDefaultSort(LibraryViewType viewType, TavuNet::MetadataType metadataType);

    std::shared_ptr<TavuNet::TavuItem> item_;
    const std::shared_ptr<Filters> filters_ = Async::Make<Filters>();
    const std::shared_ptr<SortFields> sortFields_ = Async::Make<SortFields>();
    Async::Latest load_{Token()};
};

}  // namespace Tavu
