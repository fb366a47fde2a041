#pragma once

#include "PreplayPageBase.h"
#include "RichMediaFacet.h"

#include <App/Pages/Navigation/PageFrame.h>

namespace Tavu {

/// A page about something that has others below it. `T` is a `RichMediaPageDataSource`.
template <class T>
class RichMediaPageBase : public PreplayPageBase<T> {
public:
    /// Nothing is left of it, since the user has deleted the last of its children.
    void OnNavigatedTo(NavigationMode mode) override {
        PreplayPageBase<T>::OnNavigatedTo(mode);
        const auto* list = this->DataSource().ItemList();
        if (mode == NavigationMode::Back && this->DataSource().Container() && list && list->Count() == 0)
            QMetaObject::invokeMethod(this, [this] { this->Frame()->GoBackForGood(); }, Qt::QueuedConnection);
    }

protected:
    RichMediaPageBase(TavuNet::MetadataType type, RichMediaFacet::Kind kind) : PreplayPageBase<T>(type) {
        this->AddCommands(Async::Make<RichMediaFacet>(*this, kind), StandardAppBarButton::Default);
    }
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define RichMediaPageBase Tavu::SuspendResumePageBase, private Data
#endif
