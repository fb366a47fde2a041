#pragma once

#include "PreplayFacet.h"
#include "PreplayKeyboardControlFacet.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/SelectedItem.h>
#include <App/Pages/SuspendResumePage.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

/// The page of a single library item. `T` is a `TavuItemPageDataSource`.
template <class T>
class PreplayPageBase : public SuspendResumePage<T> {
public:
    /// Play/Pause plays the film or show of the page. On the pages of artists and albums it goes to the music player,
    /// which may be playing something else.
    OrderRules Rules() const override {
        const bool isMusic = type_ == TavuNet::MetadataType::Artist || type_ == TavuNet::MetadataType::Album;
        return isMusic ? OrderRules() : PageOrders::details;
    }
    Async::Task<> ObeyItselfAsync(PlayerOrder::Any) override {
        preplay_->Play();
        co_return;
    }

    TavuNet::MetricsRecord GetMetricsPageProperties() const override {
        return {{"page", "preplay"}, {"type", TavuNet::ToMetricsType(type_)}, {"context", this->DataSource().Origin()}};
    }

    void OnSelectedPlayerChanged(const EventManager::Player& oldPlayer,
                                 const EventManager::Player& newPlayer) override {
        SuspendResumePage<T>::OnSelectedPlayerChanged(oldPlayer, newPlayer);
        if (newPlayer) this->DataSource().MirrorDetails();
    }

protected:
    explicit PreplayPageBase(TavuNet::MetadataType type) : type_(type) {}

    /// For constructors. Adds the commands of the item, and after them `others`, the standard ones of all pages.
    void AddCommands(std::shared_ptr<PreplayFacet> preplay, StandardAppBarButtons others) {
        preplay_ = std::move(preplay);
        this->AddStandardAppBar(others);
        this->AddFacet(Async::Make<BackgroundArtFacet>());
        this->AddFacet(preplay_);
        this->AddFacet(Async::Make<PreplayKeyboardControlFacet>(*preplay_, *this));
    }

    void OpenTile(BindableBase* tile) {
        const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile);
        if (shown) TavuNet::LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, tile, shown->Item()));
    }
    /// Plays a film or an episode, from where the user left off.
    void ResumeTile(BindableBase* tile) {
        const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile);
        if (shown) TavuNet::LogExceptionIfFaulted(PlayOnDeckVideoAsync(*this, shown->Item(), "preplay"));
    }

    std::shared_ptr<PreplayFacet> preplay_;

private:
    const TavuNet::MetadataType type_;
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define PreplayPageBase Tavu::SuspendResumePageBase, private Data
#endif
