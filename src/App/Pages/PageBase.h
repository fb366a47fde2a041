#pragma once

#include <App/Pages/Commands/StandardCommands.h>
#include <App/Pages/Navigation/PageChrome.h>
#include <App/Pages/Playback/RemoteControlTarget.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Pages/PageFacet.h>
#include <Net/Storage/SavedAny.h>

#include <QPointer>
#include <QRectF>

class QKeyEvent;

namespace Tavu {

class PageFrame;
struct PlayQueuePageNavigationParams;
struct PageType;
enum class RestartResumeDecision;

/// Base class of every page: has its logic and data, and knows no visual item. The QML file of the same name shows it.
///
/// A `PageFrame` creates the page when the user opens it, and keeps it until the user can no longer come back. The
/// visual items exist only while it is the current page. Main thread only.
class PageBase : public Tavu::BindableBase,  // qmllint finds no base without its namespace
                 public RemoteControlTarget,
                 public IProgressBarControl {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(Tavu::PageChrome* chrome READ GetChrome CONSTANT)

public:
    ~PageBase() override;

    /// The frame that has this page; null once the frame is destroyed.
    PageFrame* Frame() const;
    const PageType& Type() const { return *type_; }

    bool IsInPage() const override { return isInPage_; }
    LayoutAwareState LayoutState() const override;
    QObject* UntypedDataSource() const override { return nullptr; }
    std::optional<NavigationPage> Kind() const override;
    /// True for the shell, the page around all other pages.
    virtual bool IsTavuShell() const { return false; }
    /// Whether the page was opened with the same parameter.
    virtual bool IsOpenedWith(const NavigationParameter&) const { return false; }
    /// For crash reports: the address on its server of the item that the page was opened with. Never a text that the
    /// user has typed.
    virtual QString OpenedAddress() const { return {}; }
    std::vector<std::shared_ptr<PageFacet>> Facets() const override;
    Async::Scope& PageScope() override;

    /// What the shell shows around the page: trail, commands, background art, menu, progress.
    PageChrome& Chrome() const { return *chrome_; }
    std::shared_ptr<ReferenceCountedProgressBar> ProgressBar() const override { return chrome_->ProgressBar(); }

    Async::Task<bool> NavigateSafelyAsync(NavigationPage page, NavigationParameter parameter) override;
    Q_INVOKABLE void GoBack() override;
    /// Goes back to the first page of the frame in one step, and on to the home page when that is another one. Called
    /// on the shell, this moves the page that the shell shows.
    void GoHome();
    /// Loads the content of the page again.
    virtual Async::Task<> RefreshAsync();
    /// Called before `RefreshAsync` when the user asked for it.
    virtual void OnUserRefresh() {}
    /// Call this after a request that failed. When the server answered "not found", the page refreshes. If the item of
    /// the page itself is gone, that tells the user and closes the page. Returns whether the page was left.
    Async::Task<bool> LeaveIfGoneAsync(std::exception_ptr failure);

    /// The user is on this page, and no popup is open that another one would cover.
    bool CanShowPopup() const;
    /// Panels beside the page do not count as popups.
    bool IsPopupOpen() const;
    /// The choice of a user, or the question for a PIN, hides the page. A video that started now would be heard, but
    /// not seen.
    bool IsCovered() const;
    /// Where to show a popup that the button at `button` opens, both in window coordinates. This is the popup's
    /// `buttonOriginPoint`, together with `HorizontalPosition::LeftOfButton`.
    static QPointF GetDialogLocation(const QRectF& button);

    /// Opens a menu at `place` in the window: the rectangle of a button, or a point of a tile. The menu closes when the
    /// user chooses a command or leaves the page.
    void OpenFlyout(TavuMenuFlyout::Commands commands, const QRectF& place);

    /// Asks whether to start an item over that the user has begun already, or to resume it. The user can also cancel.
    Async::Task<RestartResumeDecision> ShowRestartResumeDialogAsync(std::shared_ptr<TavuNet::TavuItem> item,
                                                                    std::stop_token token);

    // Keyboard focus on the page. `item` is an object that a list on the page shows, or will show within ten seconds.

    /// Makes `item` the current one of its list, so that it gets the focus when the list does.
    Q_INVOKABLE void SetSelectedItem(Tavu::BindableBase* item) { emit itemSelectionRequested(item); }
    void FocusItem(Tavu::BindableBase* item) { emit itemFocusRequested(item); }
    void FocusSelectedItem() { emit selectedItemFocusRequested(); }

    /// Focus and scroll positions at the moment when the user left the page: see `PageFocus`.
    std::any lastPlace;

    // Usage metrics, only for pages that have `GetMetricsPageProperties`. Controls with a name report their clicks
    // themselves: see `TavuMetricsBehavior`.

    /// Reports that the user sees the page.
    void ReportPageNavigation() const;
    /// `context` says where on the page the user clicked, or on what.
    void ReportClick(const QString& action, const QString& context = {}) const;
    /// Reports a click on a tile.
    void ReportItemClick(const TavuNet::TavuItem& item, const QString& context = {}) const;

    // The channel keys of a remote control open and close the menu behind the dots.
    Async::Task<> ChannelUpAsync() override;
    Async::Task<> ChannelDownAsync() override { return ChannelUpAsync(); }

    // Navigation by any key or button. Returns false when it leads nowhere.

    virtual bool OnBackPress();
    virtual bool OnForwardPress();
    Q_INVOKABLE void OnRefreshPress();
    /// Handles the page's own shortcuts, before those that all pages have. Returns true when it has handled the key.
    virtual bool OnAcceleratorKeyActivated(const QKeyEvent&) { return false; }

    // Events of the page. An override calls the base, which passes the event to the facets. An exception from a page, a
    // facet or its data is logged, and does not stop the others.

    virtual void OnNavigatedTo(NavigationMode mode);
    virtual void OnNavigatedFrom(NavigationMode mode);
    /// Returns false when the page cannot be left now; the user stays on it then.
    virtual bool OnNavigatingFrom(NavigationMode) { return true; }
    /// The page was removed from the history: nobody can come back to it.
    virtual void OnDropped();
    /// After a restart, the page was restored into the back stack, without being shown.
    virtual void OnRestoredBehind() {}
    /// The visual items are about to be created, or were destroyed.
    virtual void OnPageActivated();
    virtual void OnPageDeactivated();
    virtual void OnAppResumed();
    /// The user selected another player to control, or none, while on this page.
    virtual void OnSelectedPlayerChanged(const EventManager::Player& oldPlayer, const EventManager::Player& newPlayer);
    /// What the page plays, here or on the controlled player, so that playback can go on elsewhere. Empty without a
    /// play queue.
    virtual PlayQueuePageNavigationParams GetPlaying() const;

    virtual void OnLoadingState();
    virtual void OnLoadedState();
    virtual void OnLoadedStateError();
    virtual void OnRefreshingState();
    virtual void OnRefreshedState();
    virtual void OnRefreshedStateError();
    virtual void OnResumedState();
    virtual void OnLoadingStateOutOfBand();
    virtual void OnLoadedStateOutOfBand();
    virtual void OnLoadedStateOutOfBandError(std::exception_ptr error);

    // State that is kept over a restart.

    virtual TavuNet::SavedDictionary SaveState() const { return {}; }
    /// Called before the page is shown. Returns false when the state is of no use any more, for example without its
    /// server.
    virtual bool RestoreState(const TavuNet::SavedDictionary&) { return true; }
    /// Registers the types of the saved state, so that the thread pool can read them.
    static void RegisterSavedForm() {}

signals:
    // For `PageHost`, which shows the page.

    void itemSelectionRequested(Tavu::BindableBase* item);
    void itemFocusRequested(Tavu::BindableBase* item);
    void selectedItemFocusRequested();

protected:
    /// Call this in constructors only, so that each facet hears of all events.
    void AddFacet(std::shared_ptr<PageFacet> facet);
    /// Adds commands that many pages have. The page adds its own to `Chrome().Commands()`.
    void AddStandardAppBar(StandardAppBarButtons buttons) { AddStandardCommands(*chrome_->Commands(), *this, buttons); }

    /// The visual items exist, or are being created.
    bool IsPageLoaded() const { return isPageLoaded_; }

    /// Override this to connect with `PageScope`; called on every arrival.
    virtual void RegisterPageScope(Async::Scope&) {}

    /// Creates the data of a page that was not restored. `parameterKey` is the key of its parameter in
    /// `NavigationObjects`.
    virtual void CreateState(const QString& /*parameterKey*/) {}
    /// Prepares the data; called on every arrival.
    virtual void LoadState(NavigationMode) {}

private:
    friend PageFrame;

    void Arrive(NavigationMode mode);
    void Leave(NavigationMode mode);

    PageBase& ThisPage() override { return *this; }
    PageChrome* GetChrome() const { return chrome_.get(); }

    template <class... Parameters, class... Arguments>
    void TellFacets(void (PageFacet::*what)(Parameters...), Arguments&&... arguments);
    template <class... Parameters, class... Arguments>
    void TellOfLoad(void (PageFacet::*what)(Parameters...), Arguments&&... arguments);
    template <class... Parameters, class... Arguments>
    void TellAllFacets(void (PageFacet::*what)(Parameters...), Arguments&&... arguments);
    void FollowServers();
    void FollowSelectedPlayer();

    const std::shared_ptr<PageChrome> chrome_ = Async::Make<PageChrome>(*this);
    std::vector<std::shared_ptr<PageFacet>> facets_;
    std::optional<Async::Scope> pageScope_;
    std::optional<Async::Scope> endedScope_;
    QPointer<PageFrame> frame_;
    const PageType* type_ = nullptr;
    bool isInPage_ = false;
    bool isPageLoaded_ = false;
};

}  // namespace Tavu
