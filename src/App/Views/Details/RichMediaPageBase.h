#pragma once

#include "PreplayKeyboardControlFacet.h"
#include "RichMediaFacet.h"

#include <App/Pages/BackgroundArtFacet.h>
#include <App/Pages/PageFrame.h>
#include <App/Pages/SelectedItem.h>
#include <App/Pages/SuspendResumePage.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

/// A page about something that has others below it. `T` is a `RichMediaPageDataSource`.
template <class T>
class RichMediaPageBase : public SuspendResumePage<T> {
public:
    /// The key or button for playing plays what the page is about.
    Async::Task<> TogglePlayPauseAsync() override {
        preplay_->Play();
        co_return;
    }

    TavuNet::MetricsRecord GetMetricsPageProperties() const override {
        return {{"page", "preplay"}, {"type", TavuNet::ToMetricsType(type_)}, {"context", this->DataSource().Origin()}};
    }

    /// Who comes back may have deleted the last of its children. Then nothing is left of it, either.
    void OnNavigatedTo(NavigationMode mode) override {
        SuspendResumePage<T>::OnNavigatedTo(mode);
        const ListModel* list = this->DataSource().ItemList();
        if (mode != NavigationMode::Back || !this->DataSource().Container() || !list) return;
        const auto leaveWhenEmpty = [this, list] {
            if (list->Count() == 0) this->Frame()->GoBackForGood();
        };
        QObject* const visit = this->PageScope().Context();
        QObject::connect(list, &ListModel::countChanged, visit, leaveWhenEmpty, Qt::QueuedConnection);
        QMetaObject::invokeMethod(visit, leaveWhenEmpty, Qt::QueuedConnection);
    }

    void OnSelectedPlayerChanged(const EventManager::Player& oldPlayer, const EventManager::Player& newPlayer,
                                 const Async::Deferral& deferral) override {
        SuspendResumePage<T>::OnSelectedPlayerChanged(oldPlayer, newPlayer, deferral);
        if (newPlayer) this->DataSource().MirrorDetails();
    }

protected:
    RichMediaPageBase(TavuNet::MetadataType type, RichMediaFacet::Kind kind)
        : preplay_(Async::Make<RichMediaFacet>(*this, kind)), type_(type) {
        using enum StandardAppBarButton;
        this->AddStandardAppBar(Default | Sync);
        this->AddFacet(Async::Make<BackgroundArtFacet>());
        this->AddFacet(preplay_);
        this->AddFacet(Async::Make<PreplayKeyboardControlFacet>(*preplay_, *this));
    }

    void OpenChild(BindableBase* tile) {
        const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile);
        if (shown) TavuNet::LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, tile, shown->Item()));
    }

    const std::shared_ptr<RichMediaFacet> preplay_;

private:
    const TavuNet::MetadataType type_;
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define RichMediaPageBase Tavu::SuspendResumePageBase, private Data
#endif
