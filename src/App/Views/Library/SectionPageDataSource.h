#pragma once

#include "JumpList.h"
#include "MediaFiltersDataSource.h"
#include "PhotoViewingTime.h"
#include "SectionKind.h"

#include <App/Model/Hubs/TavuHubDataSource.h>
#include <App/Pages/Lists/IncrementalLoadingDataSource.h>
#include <App/Pages/PlayCommands/PlayQueueableDataSource.h>
#include <App/Pages/SyncableContent.h>
#include <Net/Model/SavedItems.h>

#include <QSet>

namespace Tavu {

class WindowedItems;

/// The two tabs of a section.
enum class LibraryPivot {
    Invalid = 0,
    Discover = 1,  ///< the server's hubs
    Browse = 2     ///< the list of all items
};

struct SectionPageState : PageDataSourceState {
    LibraryPivot activePivot = LibraryPivot::Invalid;
    TavuNet::TavuContainerState hubs;
    TavuNet::TavuContainerState items;  ///< the first items of the list
    std::vector<JumpListMapItem> letters;
    MediaFiltersState mediaFilters;
    TavuNet::TavuItemState section;
    int totalLibraryItems = 0;
    int viewType = 0;  ///< an index in `SectionKind::viewTypes`

    void Members(TavuNet::Saved& saved);
};

/// One section of a library: the hubs that its server recommends, and the list of its items with the view type, sort
/// field and filters that the user has chosen. The choice is saved for the next visit. A new choice cancels requests
/// for the one before, so a slow server cannot bring back an old list.
class SectionPageDataSource : public Tavu::IncrementalLoadingDataSource,  // qmllint finds no base without its namespace
                              public IPlayQueueableDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isInBrowseMode READ IsInBrowseMode WRITE SetBrowseMode NOTIFY activePivotChanged)
    Q_PROPERTY(bool areHubsSupported READ AreHubsSupported NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ListModel* hubs READ HubList CONSTANT)

    Q_PROPERTY(Tavu::MediaFiltersDataSource* mediaFilters READ GetMediaFilters CONSTANT)
    Q_PROPERTY(bool canSort READ CanSort NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::PlayQueueableDataSource* playQueue READ GetPlayQueue CONSTANT)
    Q_PROPERTY(bool canHavePlayQueue READ CanHavePlayQueue CONSTANT)
    Q_PROPERTY(QStringList viewTypes READ AvailableViewTypes NOTIFY propertiesChanged)
    Q_PROPERTY(QString viewType READ ViewTypeTitle NOTIFY propertiesChanged)
    Q_PROPERTY(bool isViewTypeButtonChecked READ IsViewTypeButtonChecked NOTIFY propertiesChanged)

    Q_PROPERTY(TileShape tileShape READ GetTileShape NOTIFY propertiesChanged)
    Q_PROPERTY(int tileLines READ TileLines NOTIFY propertiesChanged)
    Q_PROPERTY(QStringList letters MEMBER letters_ NOTIFY lettersChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(bool isEmpty READ IsEmpty NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasFailed READ HasFailed NOTIFY propertiesChanged)
    Q_PROPERTY(QString emptyText READ EmptyText NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)

public:
    /// The aspect ratio of the pictures in the list: 2:3, 16:9, 1:1.
    enum class TileShape { Poster, Scene, Cover };
    Q_ENUM(TileShape)

    SectionPageDataSource();
    void OnPropertiesChanged() override;

    using State = SectionPageState;
    State SaveState() const;
    bool RestoreState(const State& state);

    std::vector<ListModel*> ItemLists() const override;
    /// The section; null before the page opens.
    const std::shared_ptr<TavuNet::TavuItem>& Item() const override { return section_; }
    TavuNet::TavuItemType LibraryType() const override { return Kind().libraryType; }
    const SectionKind& Kind() const { return SectionKind::Of(section_.get()); }
    /// The server's last answer for the visible tab; null before the first.
    std::shared_ptr<TavuNet::TavuContainer> Container() const override;

    LibraryPivot ActivePivot() const { return activePivot_; }
    void SetActivePivot(LibraryPivot pivot);
    bool IsInBrowseMode() const { return activePivot_ == LibraryPivot::Browse; }
    bool AreHubsSupported() const;
    /// The visible tab is loaded and has no items.
    bool IsEmpty() const { return IsInBrowseMode() ? HasNoItems() : HasNoHubs(); }
    /// The section itself is known to have no items, and not only the visible tab, view type or filter.
    bool IsLibraryEmpty() const;

    LibraryViewType ViewType() const override { return View().viewType; }
    TavuNet::MetadataType MetadataType() const { return View().metadataType; }
    /// `title` is one of `viewTypes`.
    Q_INVOKABLE void SelectViewType(const QString& title);

    const std::shared_ptr<MediaFiltersDataSource>& MediaFilters() const { return mediaFilters_; }
    bool IsUnwatchedFilterEnabled() const override { return mediaFilters_->IsUnwatchedFilterEnabled(); }

    /// The row of the first item with this letter; -1 when there is none, or the list has no letters.
    int GetRowByLetter(const QString& letter) const { return HasLetters() ? jumpList_.GetRowByLetter(letter) : -1; }
    /// The same for the letter at this place in `letters`, where a letter may occur twice.
    int GetRowOfPlace(int place) const { return HasLetters() ? jumpList_.GetRowOfPlace(place) : -1; }
    /// The place in `letters` of the letter of the item in this row; -1 when the list has no letters.
    Q_INVOKABLE int GetPlace(int row) const { return HasLetters() ? jumpList_.GetPlace(row) : -1; }
    /// "38 movies"; empty until the list is loaded.
    QString Subtitle() const;
    /// The filtered and sorted list, to be copied to this device; none while the hubs are shown.
    std::optional<SyncableContent> Syncable() const;

    void OnPageLoading(const NavigationParameter& parameter) override;
    void OnNavigatedTo(NavigationMode mode) override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnSaveState() override { photoTime_.Save(); }
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    Async::Task<> RetryLastIncrementalLoad(std::stop_token token) override;

signals:
    void activePivotChanged();
    void viewTypeChanged();
    void lettersChanged();

protected:
    void OnItemWatched(const EventManager::Item& item, int viewCount) override;
    void OnItemViewed(const EventManager::Item& item, std::chrono::milliseconds offset) override;
    void OnItemDeleted(const EventManager::Item& item) override;
    void SetBreadcrumbs() override;
    Async::Task<> ReturnOfServerAsync(std::stop_token visit) override;

private:
    void SetSection(std::shared_ptr<TavuNet::TavuItem> section);
    const Tavu::ViewType& View() const { return Kind().viewTypes[std::size_t(view_)]; }
    bool IsAvailable(const Tavu::ViewType& viewType) const;
    void RestoreChoice();

    Async::Task<> LoadSectionAsync(NavigationParameter parameter, std::stop_token token);
    /// Shows progress and failure on the page, for loads that do not come from navigation.
    Async::Task<> TryLoadViewTypeAsync(std::stop_token run);
    Async::Task<> LoadViewTypeAsync(NavigationParameter parameter, std::stop_token run);
    Async::Task<> LoadFiltersAsync(bool isSynced, std::stop_token run);
    Async::Task<> ApplySelectedFiltersFromParameterAsync(NavigationParameter parameter);
    void LoadNewList();
    Async::Task<> LoadChosenAsync();
    Async::Task<> LoadListAsync(std::stop_token run);
    /// The address of the list for the chosen view type, filters and sort field.
    QString WantedAddress() const { return mediaFilters_->GetLibraryItemAddress(ViewType(), MetadataType()); }
    bool IsListCurrent() const;
    Async::Task<> RefreshListAsync(std::stop_token run);
    void OnPlayed();

    using RowFactory = std::function<std::shared_ptr<SectionItemDataSource>(const std::shared_ptr<TavuNet::TavuItem>&)>;
    RowFactory MakeRowFactory() const;
    /// Whether the page shows synced items, not those of a media server.
    bool ListsCopies() const;
    bool IsIntersection(const QString& address) const;
    std::shared_ptr<Listing> MakeListing(const QString& address) const;
    std::shared_ptr<FetchedList> MakeList(const QString& address);
    std::shared_ptr<WindowedItems> MakeWindowedList(const QString& address);
    FetchedList* List() const { return static_cast<FetchedList*>(ItemList()); }
    void ShowList(const QString& address, std::shared_ptr<FetchedList> list);
    void OnContainerAvailable();

    void SetLetters(JumpList letters);
    bool HasLetters() const { return !letters_.isEmpty(); }

    Async::Task<> RetrieveSectionHubsAsync(std::stop_token token);

    MediaFiltersDataSource* GetMediaFilters() const { return mediaFilters_.get(); }
    PlayQueueableDataSource* GetPlayQueue() const { return playQueue_.get(); }
    ListModel* HubList() const { return hubs_.get(); }
    bool HasNoHubs() const;
    bool HasNoItems() const { return List() && !List()->HasGivenUp() && List()->LastContainer() && !List()->Count(); }
    bool HasFailed() const {
        return IsInBrowseMode() ? List() && List()->HasGivenUp() && !List()->Count() : haveHubsFailed_;
    }
    void SetBrowseMode(bool isBrowsing) { SetActivePivot(isBrowsing ? LibraryPivot::Browse : LibraryPivot::Discover); }
    /// False for lists that are defined by their order, such as "Recently added".
    bool CanSort() const;
    /// Photos have no play queue.
    bool CanHavePlayQueue() const { return LibraryType() != TavuNet::TavuItemType::PhotoSection; }
    QStringList AvailableViewTypes() const;
    QString ViewTypeTitle() const { return Kind().GetTitle(View()); }
    bool IsViewTypeButtonChecked() const { return view_ > 0; }
    TileShape ShapeOfView() const;
    int LinesOfView() const;
    TileShape GetTileShape() const { return listLayout_ ? listLayout_->shape : ShapeOfView(); }
    int TileLines() const { return listLayout_ ? listLayout_->lines : LinesOfView(); }
    /// Shown instead of an empty list.
    QString EmptyText() const;
    QString Glyph() const;

    std::shared_ptr<TavuNet::TavuItem> section_;  ///< null before the page opens
    LibraryPivot activePivot_ = LibraryPivot::Invalid;

    const std::shared_ptr<TavuHubs> hubs_ = Async::Make<TavuHubs>();
    std::shared_ptr<TavuNet::TavuContainer> hubContainer_;  ///< null before the hubs are loaded
    bool haveHubsFailed_ = false;
    bool areHubsStale_ = false;  ///< the hubs have to be loaded again

    int view_ = 0;  ///< index of the present view type in `SectionKind::viewTypes`
    const std::shared_ptr<MediaFiltersDataSource> mediaFilters_ = Async::Make<MediaFiltersDataSource>();
    int filteredView_ = -1;  ///< the `view_` whose filters are loaded in `mediaFilters_`; -1 for none
    int filterLoads_ = 0;    ///< the number of running calls that load filters

    const std::shared_ptr<PlayQueueableDataSource> playQueue_ = Async::Make<PlayQueueableDataSource>(*this, "grid");

    struct TileLayout {
        TileShape shape;
        int lines;
    };

    QString shownAddress_;                  ///< address of the visible list; empty when it has to be replaced
    std::optional<TileLayout> listLayout_;  ///< of the visible list, while that of another view type is loading
    bool isListStale_ = false;              ///< the visible list has to be loaded again
    int totalLibraryItems_ = 0;
    JumpList jumpList_;
    QStringList letters_;                ///< the letters on show; empty for a short list
    QSet<QString> unwindowedAddresses_;  ///< lists whose server ignores the requested range of rows
    PhotoViewingTime photoTime_;         ///< runs while a photo section is open
    Async::Latest run_{Token()};
};

}  // namespace Tavu
