import QtQuick
import QtQuick.Templates
import Tavu.App

// A tool tip: says in words what a symbol means. It hangs below its control, or, where controls stand in a column,
// beside it, and covers no neighbour. A StateLayer with a text makes one while the pointer rests there.
ToolTip {
    id: tip

    required property Item control
    property bool isBeside: false
    readonly property bool isPressed: control?.pressed === true

    function dismiss() { delay.stop(); close() }

    parent: control
    width: Math.min(implicitContentWidth + 2 * horizontalPadding, 320)
    height: implicitContentHeight + 2 * verticalPadding
    margins: Theme.s1                          // from the edges of the window
    horizontalPadding: 10
    verticalPadding: 6
    z: 3                                       // above dialogs, which have such buttons, too
    closePolicy: Popup.NoAutoClose
    onIsPressedChanged: dismiss()
    onAboutToShow: {
        const [before, after, below] = [-width - Theme.s2, control.width + Theme.s2, control.height + Theme.s2]
        const isRoomBelow = control.mapToItem(null, 0, below).y + height <= control.Window.height
        x = !isBeside ? (control.width - width) / 2 : control.LayoutMirroring.enabled ? before : after
        y = isBeside ? (control.height - height) / 2 : isRoomBelow ? below : -height - Theme.s2
    }

    background: Rectangle { radius: Theme.radiusSmall; color: Theme.raised; border { width: 1; color: Theme.hairline } }
    contentItem: PlainText {
        text: tip.text
        font: Theme.caption
        color: Theme.text
        wrapMode: Text.Wrap
        maximumLineCount: 12  // enough for a title of 200 letters
        elide: Text.ElideRight
        horizontalAlignment: Text.AlignLeft
    }
    enter: Transition { NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick } }

    // Closes when the focus moves: the pointer may rest on the control while people go on with the keyboard.
    Connections { target: tip.control?.Window.window ?? null; function onActiveFocusItemChanged() { tip?.dismiss() } }
    Timer { id: delay; interval: 700; running: true; onTriggered: tip.open() }
}
