#pragma once

#include "PreplayPageBase.h"
#include "RichMediaFacet.h"

#include <App/Pages/Navigation/PageFrame.h>

namespace Tavu {

/// A page about something that has others below it. `T` is a `RichMediaPageDataSource`.
template <class T>
class RichMediaPageBase : public PreplayPageBase<T> {
public:
    void OnNavigatedTo(NavigationMode mode) override {
        PreplayPageBase<T>::OnNavigatedTo(mode);
        // Nothing is left of it when the user has deleted the last of its children.
        if (mode == NavigationMode::Back && hadChildren_ && !HasChildren())
            QMetaObject::invokeMethod(this, [this] { this->Frame()->GoBackForGood(); }, Qt::QueuedConnection);
    }
    void OnNavigatedFrom(NavigationMode mode) override {
        hadChildren_ = HasChildren();
        PreplayPageBase<T>::OnNavigatedFrom(mode);
    }
    void OnRestoredBehind() override {
        PreplayPageBase<T>::OnRestoredBehind();
        hadChildren_ = HasChildren();
    }

protected:
    RichMediaPageBase(TavuNet::MetadataType type, RichMediaFacet::Kind kind) : PreplayPageBase<T>(type) {
        this->AddCommands(Async::Make<RichMediaFacet>(*this, kind), StandardAppBarButton::Default);
    }

private:
    bool HasChildren() const {
        const auto* list = this->DataSource().ItemList();  // null for albums
        return list && list->Count() > 0;
    }

    bool hadChildren_ = false;  ///< when the user left the page; artists may have only videos
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define RichMediaPageBase Tavu::SuspendResumePageBase, private Data
#endif
