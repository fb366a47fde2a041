#pragma once

#include "NavigationPage.h"

#include <Async/Scope.h>
#include <Net/Metrics/MetricsRecord.h>

#include <optional>

class QObject;

namespace Tavu {

class PageFacet;

/// How the user came to a page, or left it.
enum class NavigationMode { New, Back, Forward };

/// The shape of the window. `None` while nobody can tell.
enum class LayoutAwareState { FullScreenLandscape = 0, FullScreenPortrait = 1, Thin = 2, None = 3 };

/// A page as those see it who know nothing of windows. Main thread only.
class IPageBase {
public:
    virtual ~IPageBase() = default;

    /// The user is there.
    virtual bool IsInPage() const = 0;
    virtual LayoutAwareState LayoutState() const = 0;
    /// The data that it shows; null for a page without.
    virtual QObject* UntypedDataSource() const = 0;
    /// None for pages that nobody opens by name.
    virtual std::optional<NavigationPage> Kind() const = 0;

    bool IsVideoPlayerPage() const { return Kind() == NavigationPage::VideoPlayerPage; }
    bool IsMusicPlayerPage() const { return Kind() == NavigationPage::MusicPlayerPage; }
    bool IsPhotoGalleryPage() const { return Kind() == NavigationPage::PhotoGalleryPage; }
    bool IsMediaPlayerPage() const { return IsVideoPlayerPage() || IsMusicPlayerPage() || IsPhotoGalleryPage(); }
    /// People choose there what comes next, so Space presses what has the keyboard.
    virtual bool HasChoice() const { return false; }
    /// It controls another player. Pages that can do both say what they do now.
    virtual bool IsRemoteControlPage() const { return Kind() == NavigationPage::RemoteVideoPlayerPage; }

    /// What the page says of itself in the usage metrics: its name as "page", and what matters there beside that. Empty
    /// for a page that nobody counts.
    virtual TavuNet::MetricsRecord GetMetricsPageProperties() const { return {}; }

    /// In the order in which they were added. The shell answers for the page that it shows.
    virtual std::vector<std::shared_ptr<PageFacet>> Facets() const = 0;
    /// The first of this type; null when there is none.
    template <class Facet>
    std::shared_ptr<Facet> GetFacet() const {
        const auto facets = GetFacets<Facet>();
        return facets.empty() ? nullptr : facets.front();
    }
    template <class Facet>
    std::vector<std::shared_ptr<Facet>> GetFacets() const {
        std::vector<std::shared_ptr<Facet>> found;
        for (const auto& facet : Facets())
            if (auto wanted = std::dynamic_pointer_cast<Facet>(facet)) found.push_back(std::move(wanted));
        return found;
    }

    /// False when nobody goes there: there is no such page yet, or this one cannot be left now.
    virtual Async::Task<bool> NavigateSafelyAsync(NavigationPage page, NavigationParameter parameter) = 0;
    virtual void GoBack() = 0;

    /// For connections and work that end when the user leaves, those of the page's facets too. Who asks for it after
    /// that gets one that has ended.
    virtual Async::Scope& PageScope() = 0;
};

}  // namespace Tavu
