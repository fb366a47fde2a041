#pragma once

class QKeyEvent;
class QObject;

namespace Tavu {

/// Whether the key presses the focused item, or opens its menu.
bool IsPress(const QKeyEvent& event);

/// Adapts Qt's controls to remote controls and game pads, whose arrows move the focus and whose accept button arrives
/// as Enter: Enter presses a button as Space does, and a closed `ComboBox` leaves all keys but Enter, Space and Tab to
/// the page. Shift+F10 becomes the Menu key. True when `event` is dealt with; `receiver` may be any object.
bool HandleControlKey(QObject& receiver, QKeyEvent& event);

}  // namespace Tavu
