#pragma once

class QKeyEvent;
class QObject;

namespace Tavu {

/// Makes Qt's controls fit for remote controls and game pads, whose arrows move the focus and whose accept button
/// arrives as Enter: buttons take Enter for Space, and a closed `ComboBox` leaves all keys but these and Tab to the
/// page. True when `event` is dealt with; `receiver` may be anything.
bool HandleControlKey(QObject& receiver, QKeyEvent& event);

}  // namespace Tavu
