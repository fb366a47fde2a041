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

/// How one section of a library can be filtered and sorted, what is chosen of it, and the addresses that come of this.
/// The server says what there is for each form of the section's list. Choosing something loads nothing: whoever does so
/// loads the list again. Main thread only.
class MediaFiltersDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* filters READ FilterList CONSTANT)
    Q_PROPERTY(bool hasEnabledFilters READ HasEnabledFilters NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSyncFilterEnabled READ IsSyncFilterEnabled NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* sortFields READ SortFieldList CONSTANT)
    Q_PROPERTY(Tavu::SortFieldDataSource* sortField READ GetSortField NOTIFY propertiesChanged)

public:
    using Filters = ObservableCollection<MediaFilterDataSource>;
    using SortFields = ObservableCollection<SortFieldDataSource>;
    using Value = std::shared_ptr<MediaFilterValueDataSource>;

    /// The section; before anything else.
    void SetItem(std::shared_ptr<TavuNet::TavuItem> section) { item_ = std::move(section); }
    MediaFiltersState SaveState() const;
    void RestoreState(const MediaFiltersState& state);

    /// Fetches what there is to choose, with nothing chosen but the order that belongs to such a list. A newer call
    /// ends the one before with a cancellation; a failed one changes nothing.
    Async::Task<> LoadFiltersAndSortsAsync(LibraryViewType viewType, TavuNet::MetadataType metadataType);
    /// The call ends with a cancellation.
    void StopLoading() { load_.End(); }
    /// The same, and nobody wants the values of the filters either.
    void GiveUp();
    /// Only the whole list has filters. The one for the copies on this device counts in others, too, and it can be
    /// switched off there.
    void OfferSyncedFilter();

    const Filters& AllFilters() const { return *filters_; }
    ListModel* FilterList() const { return filters_.get(); }
    std::vector<Value> GetEnabledFilters() const;
    bool HasEnabledFilters() const { return !GetEnabledFilters().empty(); }
    bool IsUnwatchedFilterEnabled() const;
    /// Only the copies on this device. No other filter and no sort counts meanwhile: they come as a whole.
    bool IsSyncFilterEnabled() const;
    /// "Drama, Unwatched"; empty when nothing is chosen.
    QString EnabledFilterTitles() const;
    /// The first with this parameter ("genre"); null when there is none.
    std::shared_ptr<MediaFilterDataSource> FindFilter(const QString& filter) const;
    /// Of all filters.
    void RemoveFilters();

    ListModel* SortFieldList() const { return sortFields_.get(); }
    /// Null when the server offers none.
    std::shared_ptr<SortFieldDataSource> SortField() const;
    void SetSortField(const SortFieldDataSource& field);

    // What the user does, which is told by `filtersChosen` and `sortFieldChosen`.

    Q_INVOKABLE void ToggleValue(Tavu::MediaFilterValueDataSource* value);
    /// One that is on or off.
    Q_INVOKABLE void ToggleFilter(Tavu::MediaFilterDataSource* filter);
    Q_INVOKABLE void ClearFilter(Tavu::MediaFilterDataSource* filter);
    /// The one that is chosen already turns round.
    Q_INVOKABLE void ChooseSortField(Tavu::SortFieldDataSource* field);

    // The choice as it is kept for the next visit.

    /// "genre::12|unwatched::1"; empty when nothing is chosen.
    QString EnabledFilterFields() const;
    /// The copies on this device are among what is chosen there.
    static bool HasSyncedFilter(const QString& fields) { return fields.split('|').contains("::1"); }
    /// Chooses exactly these, without those that the server has no more.
    Async::Task<> SetEnabledFilterFieldsAsync(QString fields);
    /// "titleSort|True"; empty without a sort.
    QString SortFieldText() const;
    /// Leaves everything as it is when the server has no such sort.
    void SetSortFieldText(const QString& text);

    // The addresses.

    /// Where the server lists the section in this form, as it is filtered and sorted. `folderName` is another list
    /// below the section, of the same items: "firstCharacter".
    QString GetLibraryItemAddress(LibraryViewType viewType, TavuNet::MetadataType metadataType,
                                  const QString& folderName = {}) const;
    /// Small servers have a list for each value of a filter instead. What is in a list of every group is shown; without
    /// a choice that is what `address` lists.
    std::vector<QStringList> GetFilterAddresses(const QString& address) const;

signals:
    // Time to load the list again, and to keep the choice for the next visit.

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
