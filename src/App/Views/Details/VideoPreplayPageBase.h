#pragma once

#include "PreplayKeyboardControlFacet.h"
#include "VideoPreplayFacet.h"

#include <App/Pages/BackgroundArtFacet.h>
#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// A page about a film or an episode. `T` is a `VideoPreplayPageDataSource`.
template <class T>
class VideoPreplayPageBase : public SuspendResumePage<T> {
public:
    /// The key or button for playing plays what the page is about.
    Async::Task<> TogglePlayPauseAsync() override {
        preplay_->Play();
        co_return;
    }

    void OnSelectedPlayerChanged(const EventManager::Player& oldPlayer, const EventManager::Player& newPlayer,
                                 const Async::Deferral& deferral) override {
        SuspendResumePage<T>::OnSelectedPlayerChanged(oldPlayer, newPlayer, deferral);
        if (newPlayer) this->DataSource().MirrorDetails();
    }

protected:
    explicit VideoPreplayPageBase(VideoPreplayFacet::HasTrailer hasTrailer)
        : preplay_(Async::Make<VideoPreplayFacet>(*this, hasTrailer)) {
        using enum StandardAppBarButton;
        this->AddStandardAppBar(Sync | Players | NowPlaying);
        this->AddFacet(Async::Make<BackgroundArtFacet>());
        this->AddFacet(preplay_);
        this->AddFacet(Async::Make<PreplayKeyboardControlFacet>(*preplay_, *this));
    }

    const std::shared_ptr<VideoPreplayFacet> preplay_;
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define VideoPreplayPageBase Tavu::SuspendResumePageBase, private Data
#endif
