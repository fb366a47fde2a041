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

/// The two sides of a section.
enum class LibraryPivot {
    Invalid = 0,
    Discover = 1,  ///< rows that the server has put together
    Browse = 2     ///< everything in it
};

struct SectionPageState : PageDataSourceState {
    LibraryPivot activePivot = LibraryPivot::Invalid;
    TavuNet::TavuContainerState hubs;
    TavuNet::TavuContainerState items;  ///< the first ones
    std::vector<JumpListMapItem> letters;
    MediaFiltersState mediaFilters;
    TavuNet::TavuItemState section;
    int totalLibraryItems = 0;
    int viewType = 0;  ///< its place in the kind's list

    void Members(TavuNet::Saved& saved);
};

/// One section of a library: what its server recommends of it, and everything in it, in the form, order and choice that
/// the user wants. All of that is kept for the next visit. The newest wish wins, however slow the server is.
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
    /// Of the pictures in the list: 2:3, 16:9, 1:1.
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
    /// What the server has answered last of what is on show; null before that.
    std::shared_ptr<TavuNet::TavuContainer> Container() const override;

    LibraryPivot ActivePivot() const { return activePivot_; }
    void SetActivePivot(LibraryPivot pivot);
    bool IsInBrowseMode() const { return activePivot_ == LibraryPivot::Browse; }
    bool AreHubsSupported() const;
    /// There is nothing to show on this side of the section.
    bool IsEmpty() const { return IsInBrowseMode() ? HasNoItems() : HasNoHubs(); }

    LibraryViewType ViewType() const override { return View().viewType; }
    TavuNet::MetadataType MetadataType() const { return View().metadataType; }
    /// By its title, as `viewTypes` has it.
    Q_INVOKABLE void SelectViewType(const QString& title);

    const std::shared_ptr<MediaFiltersDataSource>& MediaFilters() const { return mediaFilters_; }
    bool IsUnwatchedFilterEnabled() const override { return mediaFilters_->IsUnwatchedFilterEnabled(); }

    /// Of the first item with this letter; -1 when there is none, or the list has no letters.
    int GetRowByLetter(const QString& letter) const { return HasLetters() ? jumpList_.GetRowByLetter(letter) : -1; }
    /// Of the item in this row; empty without letters.
    Q_INVOKABLE QString GetLetter(int row) const { return HasLetters() ? jumpList_.GetLetter(row) : QString(); }
    /// "38 movies"; empty while nobody has counted.
    QString Subtitle() const;
    /// The list, as it is filtered and sorted; none on the other side of the section.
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

private:
    void SetSection(std::shared_ptr<TavuNet::TavuItem> section);
    const Tavu::ViewType& View() const { return Kind().viewTypes[std::size_t(view_)]; }
    bool IsAvailable(const Tavu::ViewType& viewType) const;
    void RestoreChoice();

    Async::Task<> LoadSectionAsync(NavigationParameter parameter, std::stop_token token);
    /// Tells the page how it goes.
    Async::Task<> TryLoadViewTypeAsync(std::stop_token run);
    Async::Task<> LoadViewTypeAsync(NavigationParameter parameter, std::stop_token run);
    Async::Task<> LoadFiltersAsync(bool isSynced, std::stop_token run);
    Async::Task<> ApplySelectedFiltersFromParameterAsync(NavigationParameter parameter);
    void LoadNewList();
    Async::Task<> LoadChosenAsync();
    Async::Task<> LoadListAsync(std::stop_token run);
    /// Of the list that the user has chosen by its form and its filters.
    QString WantedAddress() const { return mediaFilters_->GetLibraryItemAddress(ViewType(), MetadataType()); }
    bool IsListCurrent() const;
    Async::Task<> RefreshListAsync(std::stop_token run);

    using RowFactory = std::function<std::shared_ptr<SectionItemDataSource>(const std::shared_ptr<TavuNet::TavuItem>&)>;
    RowFactory MakeRowFactory() const;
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
    /// Some lists are what they are by their order.
    bool CanSort() const;
    /// Photos are looked at, not queued.
    bool CanHavePlayQueue() const { return LibraryType() != TavuNet::TavuItemType::PhotoSection; }
    QStringList AvailableViewTypes() const;
    QString ViewTypeTitle() const { return Kind().GetTitle(View()); }
    bool IsViewTypeButtonChecked() const { return view_ > 0; }
    TileShape ShapeOfView() const;
    int LinesOfView() const;
    TileShape GetTileShape() const { return listLook_ ? listLook_->shape : ShapeOfView(); }
    int TileLines() const { return listLook_ ? listLook_->lines : LinesOfView(); }
    /// What belongs there.
    QString EmptyText() const;
    QString Glyph() const;

    std::shared_ptr<TavuNet::TavuItem> section_;  ///< null before the page opens
    LibraryPivot activePivot_ = LibraryPivot::Invalid;

    const std::shared_ptr<TavuHubs> hubs_ = Async::Make<TavuHubs>();
    std::shared_ptr<TavuNet::TavuContainer> hubContainer_;  ///< null before the first answer
    bool haveHubsFailed_ = false;
    bool hasPlayed_ = false;  ///< since the hubs came: what to watch next is something else by now

    int view_ = 0;  ///< the place of the present view type in the kind's list
    const std::shared_ptr<MediaFiltersDataSource> mediaFilters_ = Async::Make<MediaFiltersDataSource>();
    int filteredView_ = -1;  ///< the one for which they are here
    int filterLoads_ = 0;    ///< under way

    const std::shared_ptr<PlayQueueableDataSource> playQueue_ = Async::Make<PlayQueueableDataSource>(*this, "grid");

    struct Look {
        TileShape shape;
        int lines;
    };

    QString shownAddress_;          ///< of the list on show; empty when another one has to take its place
    std::optional<Look> listLook_;  ///< its own, until the next list is there
    bool isListStale_ = false;      ///< it is to be fetched again
    int totalLibraryItems_ = 0;
    JumpList jumpList_;
    QStringList letters_;                ///< those that are offered
    QSet<QString> unwindowedAddresses_;  ///< of lists that the server does not send in the windows it is asked for
    PhotoViewingTime photoTime_;         ///< runs in a section of photos
    Async::Latest run_{Token()};
};

}  // namespace Tavu
