#pragma once

#include "PreplayPageBase.h"
#include "RichMediaFacet.h"

#include <App/Pages/Navigation/PageFrame.h>

namespace Tavu {

/// The page of an item with children: a show, a season, an artist or an album. `T` is a `RichMediaPageDataSource`.
template <class T>
class RichMediaPageBase : public PreplayPageBase<T> {
public:
    void OnNavigatedTo(NavigationMode mode) override {
        PreplayPageBase<T>::OnNavigatedTo(mode);
        // Deleting the last child also deletes the parent on the server, so its page is left for good.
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

    bool hadChildren_ = false;  ///< when the user left the page; an artist may have videos but no albums
};

}  // namespace Tavu

#ifdef Q_MOC_RUN  // see SuspendResumePage.h
#define RichMediaPageBase Tavu::SuspendResumePageBase, private Data
#endif
