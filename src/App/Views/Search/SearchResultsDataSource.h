#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Pages/PageDataSource.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// The tile of a search result.
class SearchResultsItemDataSource : public DetailedItemDataSourceBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    using DetailedItemDataSourceBase::DetailedItemDataSourceBase;

    /// The title of the item; for a track the name of its artist, for a person or a genre their own name.
    QString Title() const override;
    /// Details and server: "S2 · E4 · Attic · Night Tram". Posters name the show, so it may be cut off.
    QString Subtitle() const override;
    QString Image() const override;
    QString Glyph() const override;

    /// Whether this is a person, a genre or the like, which filters a section.
    bool IsTag() const { return !HubIdentifier().isEmpty(); }
    /// The hub of the quick search that had the tag: "actor".
    QString HubIdentifier() const;
};

/// Results of one kind: a tab of the page.
class SearchCategory : public Tavu::BindableBase {  // qmllint finds no base without its namespace
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString description READ Description NOTIFY descriptionChanged)
    Q_PROPERTY(SearchCategoryType type READ Type CONSTANT)
    Q_PROPERTY(Tavu::ListModel* items READ ItemList CONSTANT)

public:
    /// In the order of the tabs.
    enum class SearchCategoryType {
        Movies = 0,
        Shows = 1,
        Episodes = 2,
        Artists = 3,
        Albums = 4,
        Tracks = 5,
        Clips = 6,
        Photos = 7,  ///< and their albums
        Playlists = 8,
        People = 9,
        Genres = 10,
        Others = 11  ///< such as folders of channels
    };
    Q_ENUM(SearchCategoryType)

    using Tiles = ObservableCollection<SearchResultsItemDataSource>;

    explicit SearchCategory(SearchCategoryType type);

    SearchCategoryType Type() const { return type_; }
    /// "Movies".
    QString Name() const;
    /// "Movies (8)".
    QString Description() const;
    Tiles& Items() const { return *items_; }

signals:
    void descriptionChanged();

private:
    ListModel* ItemList() const { return items_.get(); }

    const SearchCategoryType type_;
    const std::shared_ptr<Tiles> items_ = Async::Make<Tiles>();
};

struct SearchResultsState : PageDataSourceState {
    QString queryText;
    QList<TavuNet::TavuItemState> items;
    std::optional<SearchCategory::SearchCategoryType> activeCategory;

    void Members(TavuNet::Saved& saved) {
        PageDataSourceState::Members(saved);
        saved("ActiveCategory", activeCategory);
        saved("Items", items);
        saved("QueryText", queryText);
    }
};

/// The results of a search on all servers, grouped by kind. Each server's results are added as soon as it answers.
///
/// The search continues while the user looks at a result, so that the list is complete when the user returns. It is
/// cancelled when the user goes back from this page or starts another search.
class SearchResultsDataSource : public Tavu::PageDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* categories READ CategoryList CONSTANT)
    Q_PROPERTY(Tavu::SearchCategory* activeCategory READ ActiveCategory NOTIFY activeCategoryChanged)
    Q_PROPERTY(int activeIndex READ ActiveIndex WRITE SetActiveIndex NOTIFY activeCategoryChanged)
    Q_PROPERTY(QString statusText READ StatusText NOTIFY statusTextChanged)
    Q_PROPERTY(bool hasFailed READ HasFailed NOTIFY statusTextChanged)

public:
    using State = SearchResultsState;
    State SaveState() const;
    bool RestoreState(const State& state);

    using Categories = ObservableCollection<SearchCategory>;
    const Categories& AllCategories() const { return *categories_; }
    std::vector<ListModel*> ItemLists() const override;
    /// Null without results.
    SearchCategory* ActiveCategory() const { return activeCategory_.get(); }
    /// The user has opened a result in the active category, so no other one is selected when it gets results.
    void StayInCategory();
    const QString& QueryText() const { return queryText_; }
    /// Explains why there are no results; empty when there are any, and while searching.
    const QString& StatusText() const { return statusText_; }
    /// The search has ended without an answer from any server.
    bool HasFailed() const { return !statusText_.isEmpty() && !isAnswered_; }

    /// `parameter` is the text, a `QString`. Ends when every server has answered or failed.
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token token) override;
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    void OnNavigatedFrom(NavigationMode mode) override;

signals:
    void activeCategoryChanged();
    void statusTextChanged();

protected:
    void SetBreadcrumbs() override;
    void OnItemDeleted(const EventManager::Item& item) override;

private:
    using Client = TavuNet::TavuClient::Pointer;
    using Type = SearchCategory::SearchCategoryType;
    struct Source;

    ListModel* CategoryList() const { return categories_.get(); }
    int ActiveIndex() const;
    void SetActiveIndex(int index);
    void ApplyCategory(std::shared_ptr<SearchCategory> category);
    void SetStatusText(const QString& text) {
        SetProperty(statusText_, text, &SearchResultsDataSource::statusTextChanged);
    }
    void ExplainEmptiness();

    Async::Task<> StartSearchAsync(QString queryText, std::stop_token run);
    Async::Task<> SearchAsync(std::shared_ptr<Source> source, QString address, std::stop_token run);
    Async::Task<> SearchSharedAsync(QStringList knownServers, std::stop_token run);
    void AddResults(const std::vector<std::shared_ptr<TavuNet::TavuItem>>& items);
    void AddToCategory(Type type, std::vector<std::shared_ptr<SearchResultsItemDataSource>> tiles);
    void RemoveRepeatedCopies();

    QString queryText_;
    QString statusText_;
    bool isAnswered_ = false;  ///< by one server at least
    const std::shared_ptr<Categories> categories_ = Async::Make<Categories>();
    std::shared_ptr<SearchCategory> activeCategory_;
    std::optional<Type> wantedCategory_;  ///< chosen by the user, or selected before this search
    Async::Latest run_{Token()};
};

}  // namespace Tavu
