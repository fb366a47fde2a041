#pragma once

class QKeyEvent;
class QObject;
class QQuickItem;
class QWheelEvent;

namespace Tavu {

/// Turns whatever scrolls, Qt's own lists too: by the same distance for each notch of a wheel, however fast it comes,
/// and pixel by pixel for a touchpad. True when `event` is dealt with; `receiver` may be anything.
bool HandleWheel(QObject& receiver, QWheelEvent& event);

/// Nobody presses or types into what he cannot see: when scrolling has left the keyboard behind, such a key brings it
/// back into sight, and presses nothing. An arrow brings it to the rows that people see instead, Home and End to the
/// ends of the page. True when `event` is used up so; `receiver` may be anything.
bool BringFocusIntoSight(QObject& receiver, const QKeyEvent& event);

/// Gives the keyboard back to this part of the window: to what had it there or, when that was scrolled away, to the
/// rows that people see.
void FocusWherePeopleLook(QQuickItem& part);

}  // namespace Tavu
