#pragma once

#include "BindableBase.h"

#include <Async/Scope.h>
#include <Foundation/Pages/PageFacet.h>

namespace Tavu {

class PageFrame;

/// Base of every page: decides, loads and remembers, and knows no visual item. A QML file of the same name shows it.
///
/// A `PageFrame` makes it when the user goes there, and keeps it until he cannot come back. Its visual items live only
/// while it is the one on show. Main thread only.
class PageBase : public BindableBase, public IPageBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    PageBase();
    ~PageBase() override;

    /// Null before the first `OnNavigatedTo`.
    PageFrame* Frame() const { return frame_; }

    bool IsInPage() const override { return isInPage_; }
    LayoutAwareState LayoutState() const override;
    QObject* UntypedDataSource() const override { return nullptr; }
    std::optional<NavigationPage> Kind() const override;
    std::vector<std::shared_ptr<PageFacet>> Facets() const override { return facets_; }

    Async::Task<bool> NavigateSafelyAsync(NavigationPage page, NavigationParameter parameter) override;
    Q_INVOKABLE void GoBack() override;
    Q_INVOKABLE void GoForward();
    /// To the first page of the frame, in one step, and to the home page when that is another one.
    Q_INVOKABLE void GoHome();
    /// Brings what the page shows again.
    virtual Async::Task<> RefreshAsync();

    // What happens to the page. Who overrides one of these calls the base, which tells the facets.

    /// False when the page cannot be left now; then nothing happens.
    virtual bool OnNavigatingFrom(NavigationMode) { return true; }
    virtual void OnNavigatedTo(NavigationMode mode);
    virtual void OnNavigatedFrom(NavigationMode mode);
    /// Its visual items are there, or have gone.
    virtual void OnPageActivated();
    virtual void OnPageDeactivated();
    virtual void OnAppResumed();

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

signals:
    void layoutStateChanged(Tavu::LayoutAwareState oldState, Tavu::LayoutAwareState newState);

protected:
    /// In constructors only: nobody hears half of a story.
    void AddFacet(std::shared_ptr<PageFacet> facet);

    /// For connections and work that end when the page is left.
    Async::Scope& PageScope();
    /// The place to connect with it, on every arrival.
    virtual void RegisterPageScope(Async::Scope&) {}

private:
    std::vector<std::shared_ptr<PageFacet>> facets_;
    std::optional<Async::Scope> pageScope_;
    PageFrame* frame_ = nullptr;
    bool isInPage_ = false;
};

}  // namespace Tavu
