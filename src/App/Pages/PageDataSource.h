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
    /// Null before the page is shown for the first time, and once it is destroyed.
    PageBase* Page() const { return page_; }
    virtual void SetPage(PageBase* page) { page_ = page; }

    /// The data was loaded at least once, in this run or before a restart.
    bool IsDataLoaded() const { return isDataLoaded_; }
    void SetDataLoaded(bool isLoaded) { SetProperty(isDataLoaded_, isLoaded, &PageDataSource::isDataLoadedChanged); }

    /// The first load has failed, so there is nothing to show, and no other attempt is running.
    void SetLoadFailed(bool hasFailed) {
        SetProperty(hasLoadFailed_, hasFailed, &PageDataSource::hasLoadFailedChanged);
    }

    /// What the page shows again when the user comes back to it, such as the chosen tab. Keyboard and scroll positions
    /// come back by themselves.
    std::any backState;

    // Events that the page passes on. An override of the first three calls the base.

    virtual void OnNavigatedTo(NavigationMode mode);
    virtual void OnNavigatedFrom(NavigationMode mode);
    virtual void OnLoadedState() { SetDataLoaded(true); }
    /// Before the first load.
    virtual void OnPageLoading(const NavigationParameter&) {}
    /// The page is shown again with the data that it had: after `Back`, `Forward` or a restart.
    virtual void OnResumedState() {}
    virtual void OnAppResumed() {}
    /// The user leaves the page, or the application may end while the page is open: pending usage metrics are due.
    virtual void OnSaveState() {}
    virtual void OnPageActivated() {}
    virtual void OnPageDeactivated() {}

    /// The page is about the item or a part of it, as opposed to a page that only lists it.
    bool IsAbout(const TavuNet::TavuItem& item) const;
    /// Refreshes the page because its content has changed. A failure is only logged.
    void RefreshLater();
    /// Call this when the item of this page does not exist any more: lists on other pages load anew, this page closes.
    void LeaveGone();
    /// The main list of items on the page. Null for a page without one.
    virtual ListModel* ItemList() const { return nullptr; }
    /// All lists of items on the page. A change to an item is applied to each of them.
    virtual std::vector<ListModel*> ItemLists() const;

    /// The scope of connections that keep the data fresh, also while the user is on a page that was opened from this
    /// one. It ends when the user goes back from this page, or can never come back to it.
    Async::Scope& PageAndSubPageScope();
    void EndPageAndSubPageScope() { pageAndSubPageScope_.reset(); }

signals:
    void isDataLoadedChanged();
    void hasLoadFailedChanged();

protected:
    /// The scope of work that makes sense only while the page is on the screen: ends whenever the page is left.
    Async::Scope& PageScope();

    /// Override this to connect with `PageAndSubPageScope` whenever one begins. The base follows what the user does
    /// with items anywhere in the application.
    virtual void RegisterPageAndSubPageScope(Async::Scope& scope);

    // These update everything on the page that shows the item, the page itself and the rows of its lists, and the
    // number of episodes in its season and show.
    virtual void OnItemWatched(const EventManager::Item& item, int viewCount);
    virtual void OnItemViewed(const EventManager::Item& item, std::chrono::milliseconds offset);
    virtual void OnItemRated(const EventManager::Item& item, std::optional<double> newRating);
    /// Removes the item from the lists, and loads them again when they had it.
    virtual void OnItemDeleted(const EventManager::Item& item);
    /// Removes the rows of the item and of its parts at once. Returns false when there were none.
    bool RemoveFromLists(const TavuNet::TavuItem& item);

    /// Leaves a page about a synced copy that does not exist any more: copies may be deleted here, on other pages and
    /// by other devices.
    Async::Task<> LeaveDeletedCopyAsync(std::stop_token token);

    /// For `RestoreState`, when others may have changed since what was saved: the page is refreshed once the user is on
    /// it and its server answers. Until then, the saved content stays.
    void RefreshWhenShown() { isFromLastRun_ = true; }
    /// For a page that shows a message, or what was saved before a restart, until its server answers: refreshes then,
    /// unless the user has left the page.
    void RefreshOnReturn();
    /// Ends the wait of `RefreshOnReturn`, because the page is loaded anyway.
    void EndAbsence() { absence_.reset(); }
    /// Ends when the page can be refreshed: when its server answers, unless an override waits for something else.
    virtual Async::Task<> ReturnOfServerAsync(std::stop_token visit);

    /// See `BackgroundArtFacet::SetBackgroundArt`. Does nothing on a page without such a facet.
    void SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object,
                          ImageAttributes attributes) const;

    /// Also shows the details of the item on the player that the user controls, if any. A failure is only logged.
    Async::Task<> TryMirrorDetailsAsync(std::shared_ptr<TavuNet::TavuItem> item);

    /// Override this to call `ShowTrail`. Called when the user comes back, since a restart forgets the trail; on the
    /// first visit the data source calls it as soon as it knows the title.
    virtual void SetBreadcrumbs() {}
    /// See `PageTrail::Show`. Does nothing once the page has gone.
    void ShowTrail(const std::vector<NavigationItem>& places);

private:
    /// The item that the page is about: a film, a folder, a library. Null for other pages.
    std::shared_ptr<TavuNet::TavuItem> Subject() const;
    Async::Task<> RefreshOnReturnAsync(std::stop_token absence);

    PageBase* page_ = nullptr;
    bool isDataLoaded_ = false;
    bool isFromLastRun_ = false;  ///< the content was saved before a restart, and waits for its refresh
    bool hasLoadFailed_ = false;
    std::optional<Async::Scope> pageScope_;
    std::optional<Async::Scope> absence_;  ///< lasts while the page waits for its server to return
    std::optional<Async::Scope> pageAndSubPageScope_;
};

/// What every page data source keeps over a restart.
struct PageDataSourceState {
    bool isDataLoaded = false;

    void Members(TavuNet::Saved& saved) { saved("IsDataLoaded", isDataLoaded); }
};

}  // namespace Tavu
