#pragma once

#include "IPreplayControl.h"

#include <Foundation/Pages/PageFacet.h>

class QKeyEvent;

namespace Tavu {

class PageBase;

/// The keys of pages about one thing: Delete, P for playing, Ctrl+W for watched … They rest while the user types, and
/// while something is open over the page.
class PreplayKeyboardControlFacet : public PageFacet {
public:
    /// Both have this facet.
    PreplayKeyboardControlFacet(IPreplayControl& preplayControl, PageBase& page)
        : preplayControl_(preplayControl), page_(page) {}

    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

private:
    /// True when the key was one of them. P is not: whatever has the focus may want it, too.
    bool HandleKeyDown(const QKeyEvent& event);

    IPreplayControl& preplayControl_;
    PageBase& page_;
};

}  // namespace Tavu
