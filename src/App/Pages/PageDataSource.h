#pragma once

#include <App/Binding/ListModel.h>
#include <App/Pages/Navigation/NavigationItem.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Async/Scope.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Pages/IPageBase.h>
#include <Net/Storage/Saved.h>

namespace Tavu {

class PageBase;

/// The data of a page. It lives as long as somebody can come back to the page, and survives a restart when it has a
/// saved form (see `SuspendResumePage`). Made with `Async::Make`, without arguments. Main thread only.
class PageDataSource : public Tavu::BindableBase {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(bool isDataLoaded READ IsDataLoaded NOTIFY isDataLoadedChanged)
    Q_PROPERTY(bool hasLoadFailed MEMBER hasLoadFailed_ NOTIFY hasLoadFailedChanged)

public:
    /// Null before it is shown the first time, and once the page has gone.
    PageBase* Page() const { return page_; }
    virtual void SetPage(PageBase* page) { page_ = page; }

    /// It was loaded once, in this run or in the one before.
    bool IsDataLoaded() const { return isDataLoaded_; }
    void SetDataLoaded(bool isLoaded) { SetProperty(isDataLoaded_, isLoaded, &PageDataSource::isDataLoadedChanged); }

    /// There has been nothing to show so far, and the user does not try again at the moment.
    void SetLoadFailed(bool hasFailed) {
        SetProperty(hasLoadFailed_, hasFailed, &PageDataSource::hasLoadFailedChanged);
    }

    /// What the page shows again when the user comes back to it, such as the chosen tab. Keyboard and scroll positions
    /// come back by themselves.
    std::any backState;

    // What the page tells. Who overrides the first three calls the base.

    virtual void OnNavigatedTo(NavigationMode mode);
    virtual void OnNavigatedFrom(NavigationMode mode);
    virtual void OnLoadedState() { SetDataLoaded(true); }
    /// Before the first load.
    virtual void OnPageLoading(const NavigationParameter&) {}
    /// The page is there again with the data that it had: after `Back`, `Forward` or a restart.
    virtual void OnResumedState() {}
    virtual void OnAppResumed() {}
    /// The user leaves the page, or the application may end with him on it: the time to note down figures.
    virtual void OnSaveState() {}
    virtual void OnPageActivated() {}
    virtual void OnPageDeactivated() {}

    /// The page is about the item or a part of it, rather than that one stands in a list.
    bool IsAbout(const TavuNet::TavuItem& item) const;
    /// Something has changed what the page shows. When the new state cannot be had, the log says so.
    void RefreshLater();
    /// What the page is about does not exist any more: lists load anew, and the page goes.
    void LeaveGone();
    /// The items that the page shows, for those who look for one of them. Null for a page without a list.
    virtual ListModel* ItemList() const { return nullptr; }
    /// All lists of items on the page. What happens to an item is seen in each of them.
    virtual std::vector<ListModel*> ItemLists() const;

    /// For what keeps the data fresh while the user is on a page that he opened from this one: ends when he goes back
    /// off this page, or can never come back to it.
    Async::Scope& PageAndSubPageScope();
    void EndPageAndSubPageScope() { pageAndSubPageScope_.reset(); }

signals:
    void isDataLoadedChanged();
    void hasLoadFailedChanged();

protected:
    /// For what makes sense only while the page is on the screen: ends whenever the page is left.
    Async::Scope& PageScope();

    /// The place to connect with the longer scope, whenever one begins. The base follows what the user does with items,
    /// wherever that is.
    virtual void RegisterPageAndSubPageScope(Async::Scope& scope);

    // These change what the page shows of the item: the page itself, the rows of its lists, and what counts its
    // episodes.
    virtual void OnItemWatched(const EventManager::Item& item, int viewCount);
    virtual void OnItemViewed(const EventManager::Item& item, std::chrono::milliseconds offset);
    virtual void OnItemRated(const EventManager::Item& item, std::optional<double> newRating);
    /// Loads the lists again when they had it.
    virtual void OnItemDeleted(const EventManager::Item& item);
    /// Takes away its rows and those of its parts, at once. False when there are none.
    bool RemoveFromLists(const TavuNet::TavuItem& item);

    /// When the page is about what was taken along: that may be deleted here, on other pages and by other devices.
    Async::Task<> LeaveDeletedCopyAsync(std::stop_token token);

    /// For a page that says in itself that its server did not answer: refreshes when that can be asked again, unless
    /// the user has gone.
    void RefreshOnReturn();
    /// Not any more, since it is loaded anyway.
    void EndAbsence() { absence_.reset(); }
    /// Ends when it can. Here it is the primary server.
    virtual Async::Task<> ReturnOfServerAsync(std::stop_token visit);

    /// See `BackgroundArtFacet::SetBackgroundArt`. Does nothing on a page without such a facet.
    void SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object,
                          ImageAttributes attributes) const;

    /// Shows them on the player that the user controls, too, if any. Logs what goes wrong.
    Async::Task<> TryMirrorDetailsAsync(std::shared_ptr<TavuNet::TavuItem> item);

    /// The place to call `ShowTrail`. Called when the user comes back, since a restart forgets the trail; before that
    /// the data source calls it as soon as it knows its name.
    virtual void SetBreadcrumbs() {}
    /// See `PageTrail::Show`. Does nothing once the page has gone.
    void ShowTrail(const std::vector<NavigationItem>& places);

private:
    /// What the page is about: a film, a folder, a library. Null for others.
    std::shared_ptr<TavuNet::TavuItem> Subject() const;
    Async::Task<> RefreshOnReturnAsync(std::stop_token absence);

    PageBase* page_ = nullptr;
    bool isDataLoaded_ = false;
    bool hasLoadFailed_ = false;
    std::optional<Async::Scope> pageScope_;
    std::optional<Async::Scope> absence_;  ///< of the server for which the page waits
    std::optional<Async::Scope> pageAndSubPageScope_;
};

/// What every page data source keeps over a restart.
struct PageDataSourceState {
    bool isDataLoaded = false;

    void Members(TavuNet::Saved& saved) { saved("IsDataLoaded", isDataLoaded); }
};

}  // namespace Tavu
