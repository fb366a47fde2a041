#pragma once

#include <App/Pages/Commands/StandardCommands.h>
#include <App/Pages/Facets/RemoteControlTarget.h>
#include <App/Pages/Navigation/PageWishes.h>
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

/// Base of every page: decides, loads and remembers, and knows no visual item. A QML file of the same name shows it.
///
/// A `PageFrame` makes it when the user goes there, and keeps it until he cannot come back. Its visual items live only
/// while it is the one on show. Main thread only.
class PageBase : public Tavu::BindableBase,  // qmllint finds no base without its namespace
                 public RemoteControlTarget,
                 public IProgressBarControl {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(Tavu::PageWishes* wishes READ GetWishes CONSTANT)

public:
    ~PageBase() override;

    /// Where it is one of the pages; null once the frame has gone.
    PageFrame* Frame() const;
    const PageType& Type() const { return *type_; }

    bool IsInPage() const override { return isInPage_; }
    LayoutAwareState LayoutState() const override;
    QObject* UntypedDataSource() const override { return nullptr; }
    std::optional<NavigationPage> Kind() const override;
    /// What is around all other pages is one, too.
    virtual bool IsTavuShell() const { return false; }
    /// Whether it was opened with the same.
    virtual bool IsOpenedWith(const NavigationParameter&) const { return false; }
    /// For crash reports: the address on its server of what the page was opened with. Nothing that the user has typed.
    virtual QString OpenedAddress() const { return {}; }
    std::vector<std::shared_ptr<PageFacet>> Facets() const override;
    Async::Scope& PageScope() override;

    /// What the page wants around it: trail, commands, art, menu, progress.
    PageWishes& Wishes() const { return *wishes_; }
    std::shared_ptr<ReferenceCountedProgressBar> ProgressBar() const override { return wishes_->ProgressBar(); }

    Async::Task<bool> NavigateSafelyAsync(NavigationPage page, NavigationParameter parameter) override;
    Q_INVOKABLE void GoBack() override;
    Q_INVOKABLE void GoForward();
    /// To the first page of the frame, in one step, and on to the home page when that is another one. The shell sends
    /// the page that it shows.
    Q_INVOKABLE void GoHome();
    /// Brings what the page shows again.
    virtual Async::Task<> RefreshAsync();
    /// Before that, when the user asked for it.
    virtual void OnUserRefresh() {}
    /// After an order that failed: when the server does not know what it was about, the page looks again. True when
    /// that was what the page shows, so that it was left, and the user knows why.
    Async::Task<bool> LeaveIfGoneAsync(std::exception_ptr failure);

    /// Nothing is open over the page that would be covered by another popup, and the user is here.
    bool CanShowPopup() const;
    /// Panels beside the page do not count.
    bool IsPopupOpen() const;
    /// The question who is there hides it. What began to play now would be heard, but not seen.
    bool IsCovered() const;
    /// Where a popup hangs that the button at `button` opens, both in the window: its `buttonOriginPoint`. It belongs
    /// to `HorizontalPosition::LeftOfButton`.
    static QPointF GetDialogLocation(const QRectF& button);

    /// A menu of what can be done now, at the button which is at `place` in the window, or at a point of a tile. It
    /// goes when the user has chosen, and when he leaves.
    void OpenFlyout(TavuMenuFlyout::Commands commands, const QRectF& place);

    /// Where something begins that the user has begun already. He can also leave it alone.
    Async::Task<RestartResumeDecision> ShowRestartResumeDialogAsync(std::shared_ptr<TavuNet::TavuItem> item,
                                                                    std::stop_token token);

    // Where the keyboard is on the page. An item is what a list on it shows, or will within ten seconds.

    /// Makes it the selected one of its list, which the keyboard comes to when it comes there.
    Q_INVOKABLE void SetSelectedItem(Tavu::BindableBase* item) { emit itemSelectionRequested(item); }
    Q_INVOKABLE void FocusItem(Tavu::BindableBase* item) { emit itemFocusRequested(item); }
    Q_INVOKABLE void FocusSelectedItem() { emit selectedItemFocusRequested(); }

    /// What had the keyboard when the user left, and how far everything was scrolled: see `PageFocus`.
    std::any lastPlace;

    // Usage metrics, of a page that has `GetMetricsPageProperties`. Controls with a name report themselves: see
    // `TavuMetricsBehavior`.

    /// The user sees it.
    void ReportPageNavigation() const;
    /// `context` says where on the page, or with what.
    void ReportClick(const QString& action, const QString& context = {}) const;
    /// On a tile.
    void ReportItemClick(const TavuNet::TavuItem& item, const QString& context = {}) const;

    // With the keys of a remote control: the commands behind the dots, or away with them.
    Async::Task<> ChannelUpAsync() override;
    Async::Task<> ChannelDownAsync() override { return ChannelUpAsync(); }

    // What the user wants, by whatever key or button. False when it leads nowhere.

    virtual bool OnBackPress();
    virtual bool OnForwardPress();
    Q_INVOKABLE void OnRefreshPress();
    /// Keys of the page's own, before those that all pages have. True when it took the key.
    virtual bool OnAcceleratorKeyActivated(const QKeyEvent&) { return false; }

    // What happens to the page. Who overrides one of these calls the base, which tells the facets. What a page, a facet
    // or its data throws there is logged, and everything else goes its way.

    virtual void OnNavigatedTo(NavigationMode mode);
    virtual void OnNavigatedFrom(NavigationMode mode);
    /// False when the page cannot be left now; then nothing happens.
    virtual bool OnNavigatingFrom(NavigationMode) { return true; }
    /// Nobody can come back to it.
    virtual void OnDropped();
    /// After a restart the user can go back to it, as if he had come from there.
    virtual void OnRestoredBehind() {}
    /// Its visual items are there, or have gone.
    virtual void OnPageActivated();
    virtual void OnPageDeactivated();
    virtual void OnAppResumed();
    /// The user controls another player from now on, or none, while he is on the page.
    virtual void OnSelectedPlayerChanged(const EventManager::Player& oldPlayer, const EventManager::Player& newPlayer);
    /// What it plays, here or on the player that the user controls, so that it can go on elsewhere. Without a queue
    /// there is nothing.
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

    // What is kept over a restart.

    virtual TavuNet::SavedDictionary SaveState() const { return {}; }
    /// Before the page is shown. False when it makes no sense any more, as without its server.
    virtual bool RestoreState(const TavuNet::SavedDictionary&) { return true; }
    /// So that the thread pool can read it.
    static void RegisterSavedForm() {}

signals:
    // For whoever shows the page.

    void itemSelectionRequested(Tavu::BindableBase* item);
    void itemFocusRequested(Tavu::BindableBase* item);
    void selectedItemFocusRequested();

protected:
    /// In constructors only, so that no facet hears half of a story.
    void AddFacet(std::shared_ptr<PageFacet> facet);
    /// Commands that many pages have. Those of its own the page adds to `Wishes().Commands()`.
    void AddStandardAppBar(StandardAppBarButtons buttons) { AddStandardCommands(*wishes_->Commands(), *this, buttons); }

    /// The visual items are there.
    bool IsPageLoaded() const { return isPageLoaded_; }

    /// The place to connect with `PageScope`, on every arrival.
    virtual void RegisterPageScope(Async::Scope&) {}

    /// Makes the data of a page that was not restored. `parameterKey` is that of what it was opened with (see
    /// `NavigationObjects`).
    virtual void CreateState(const QString& /*parameterKey*/) {}
    /// Gets the data ready, on every arrival.
    virtual void LoadState(NavigationMode) {}

private:
    friend PageFrame;

    void Arrive(NavigationMode mode);
    void Leave(NavigationMode mode);

    PageWishes* GetWishes() const { return wishes_.get(); }

    template <class... Parameters, class... Arguments>
    void TellFacets(void (PageFacet::*what)(Parameters...), Arguments&&... arguments);
    template <class... Parameters, class... Arguments>
    void TellAllFacets(void (PageFacet::*what)(Parameters...), Arguments&&... arguments);
    void FollowServers();
    void FollowSelectedPlayer();

    const std::shared_ptr<PageWishes> wishes_ = Async::Make<PageWishes>(*this);
    std::vector<std::shared_ptr<PageFacet>> facets_;
    std::optional<Async::Scope> pageScope_;
    std::optional<Async::Scope> endedScope_;
    QPointer<PageFrame> frame_;
    const PageType* type_ = nullptr;
    bool isInPage_ = false;
    bool isPageLoaded_ = false;
};

}  // namespace Tavu
