#pragma once

#include "IPreplayControl.h"

#include <Foundation/Pages/PageFacet.h>

class QKeyEvent;

namespace Tavu {

class PageBase;

/// The keyboard shortcuts of an item's page: Delete, P to play, Ctrl+W to mark as watched … They are off while the user
/// types in a text field, and while a popup is open.
class PreplayKeyboardControlFacet : public PageFacet {
public:
    /// Both own this facet.
    PreplayKeyboardControlFacet(IPreplayControl& preplayControl, PageBase& page)
        : preplayControl_(preplayControl), page_(page) {}

    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

private:
    /// True when the key was a shortcut and must not be handled any further. P is passed on, because the focused
    /// control may need it.
    bool HandleKeyDown(const QKeyEvent& event);

    IPreplayControl& preplayControl_;
    PageBase& page_;
};

}  // namespace Tavu
