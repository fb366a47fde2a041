pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// A combo box: one value out of a list that opens below. `flat` is for where the value matters less.
ComboBox {
    id: select

    readonly property real signRoom: indicator.width + Theme.s1

    implicitWidth: 216
    implicitHeight: 40
    leftPadding: Theme.s4 + (mirrored ? signRoom : 0)
    rightPadding: Theme.s4 + (mirrored ? 0 : signRoom)
    font: Theme.label
    opacity: enabled ? 1 : Theme.disabledOpacity

    background: Rectangle {
        radius: height / 2
        color: select.flat ? "transparent" : Theme.glass

        StateLayer { control: select; radius: parent.radius; focused: select.activeFocus && !select.popup.visible }
    }
    contentItem: InnerText {
        text: select.displayText
        font: select.font
        color: Theme.text
        elide: Text.ElideRight
        verticalAlignment: Text.AlignVCenter
    }
    indicator: Icon {
        x: select.mirrored ? Theme.s4 : select.width - width - Theme.s4
        y: (select.height - height) / 2
        glyph: "chevron-down"
        size: 14
        color: Theme.textSoft
    }
    delegate: ListRow {
        required property int index
        width: ListView.view ? ListView.view.width : 0
        text: select.textAt(index)
        chosen: select.currentIndex === index
        highlighted: select.highlightedIndex === index
        hoverEnabled: !InputMode.isPointerResting      // or the value below it would be the highlighted one
        Accessible.focused: highlighted
    }
    // The keyboard stays here while the list is open. Screen readers follow it through the list, and back.
    Accessible.focused: activeFocus && !popup.visible
    onVisibleChanged: if (!visible) popup.close()
    // While the list is open, these keys must not reach the page around it.
    Keys.onPressed: event => event.accepted = popup.visible &&
        [Qt.Key_PageUp, Qt.Key_PageDown, Qt.Key_Left, Qt.Key_Right].includes(event.key)

    popup: Popup {
        // The list is wide enough for every value, also where the control is not.
        readonly property real widest: Math.max(0,
            ...Array.from({ length: select.count }, (_, row) => metrics.advanceWidth(select.textAt(row))))

        Component.onCompleted: contentItem.parent.Accessible.name = Qt.binding(() => select.displayText)
        Component.onDestruction: close()       // or PressBeside would stay and take all presses
        closePolicy: Popup.CloseOnEscape | Popup.CloseOnPressOutside
        dim: true
        Overlay.modeless: PressBeside {}
        x: select.mirrored ? 0 : select.width - width
        y: select.height + Theme.s1
        width: Math.max(select.width, Math.min(widest + 64 + 2 * padding, select.Window.width - 2 * Theme.s3))
        height: Math.min(contentItem.implicitHeight + 2 * padding, 320, select.Window.height - topMargin - bottomMargin)
        topMargin: Theme.titleBar + Theme.s1
        bottomMargin: Theme.s1
        padding: Theme.s2
        background: Card {}
        contentItem: ListView {
            clip: true
            implicitHeight: contentHeight
            model: select.popup.visible ? select.delegateModel : null
            currentIndex: select.highlightedIndex
            highlightMoveDuration: 0
            boundsBehavior: Flickable.StopAtBounds
            ScrollBar.vertical: CardScrollBar { card: select.popup.contentItem.parent }
        }
        enter: Transition { NumberAnimation { property: "opacity"; from: 0; to: 1; duration: Theme.quick } }
        exit: null     // an Enter that comes while it fades away would choose once more
    }

    FontMetrics { id: metrics; font: Theme.label }
}
