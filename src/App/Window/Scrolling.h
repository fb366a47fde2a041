#pragma once

class QKeyEvent;
class QObject;
class QQuickItem;
class QWheelEvent;

namespace Tavu {

/// Scrolls any Flickable, Qt's own lists too: by the same distance for each notch of a wheel, however fast it turns,
/// and pixel by pixel for a touchpad. True when `event` is dealt with; `receiver` may be any object.
bool HandleWheel(QObject& receiver, QWheelEvent& event);

/// Scrolls the view below the pointer when the pointer rests beside it, on a part of `page` that does not scroll, such
/// as the bar over a list.
void ScrollBelow(QQuickItem& page, QWheelEvent& event);

/// Deals with a key that arrives while the focused item is scrolled out of sight, so that nobody presses or types into
/// a control unseen. Enter, Space and Menu only scroll the item back into sight; a text field is scrolled back and gets
/// the key. An arrow moves the focus to the rows in sight instead, Home and End to the ends of the page. True when the
/// focused item must not get `event` any more; `receiver` may be any object.
bool BringFocusIntoSight(QObject& receiver, const QKeyEvent& event);

/// Gives the focus to this part of the window: to the item that had it there last or, when that is scrolled out of
/// sight, to the rows in sight.
void FocusItemInSight(QQuickItem& part);

}  // namespace Tavu
