#pragma once

#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>

namespace Tavu {

/// The facet of a page that plays something itself: `page.GetFacet<IMediaPlayerFacet>()`. Main thread only.
class IMediaPlayerFacet {
public:
    virtual ~IMediaPlayerFacet() = default;

    virtual bool CanSkipNext() const = 0;
    virtual bool CanSkipPrevious() const = 0;

    /// Plays something else on the same page.
    virtual Async::Task<> ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) = 0;
};

}  // namespace Tavu
