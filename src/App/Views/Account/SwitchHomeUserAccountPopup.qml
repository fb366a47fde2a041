pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// "Who's watching?" over the window's art. The badge of the chosen user moves up from the list, above the cells for the
// PIN.
FocusScope {
    id: view

    required property var popup
    // Screen readers say it before "Incorrect PIN", so it must not change to that, too.
    readonly property string heading: isPinVisible ? qsTr("Enter your PIN") : popup.header
    readonly property bool isSmall: Theme.narrow || height < 600
    readonly property int uiState: popup.uiState
    readonly property bool isList: uiState === SwitchHomeUserAccountPopupDataSource.AccountSelection
    readonly property bool isLoading: uiState === SwitchHomeUserAccountPopupDataSource.Invalid
    readonly property bool isWrong: uiState === SwitchHomeUserAccountPopupDataSource.WrongPinEntered
    readonly property bool isPinVisible: isWrong || uiState === SwitchHomeUserAccountPopupDataSource.PinEntry ||
        uiState === SwitchHomeUserAccountPopupDataSource.SwitchingToProtectedAccount

    property bool isRefused                    // follows `isWrong` when the heading has changed, too
    Binding on isRefused { value: view.isWrong; delayed: true }

    component Heading: PlainText {
        anchors.horizontalCenter: parent.horizontalCenter
        width: view.width - 2 * Theme.pageMargin
        text: view.popup.header
        font: view.isSmall ? Theme.headline : Theme.display
        color: Theme.text
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignHCenter
        Accessible.role: Accessible.Heading
    }

    onIsListChanged: if (isList) users.forceActiveFocus(Qt.OtherFocusReason)
    onIsPinVisibleChanged: if (isPinVisible) pin.forceActiveFocus(Qt.OtherFocusReason)

    // Takes digits wherever the focus is.
    Keys.onPressed: event => {
        event.accepted = /^[0-9]$/.test(event.text)
        if (!event.accepted || event.isAutoRepeat)
            return
        if (isList) {
            popup.GoToPinEntry(event.text)
        } else if (isPinVisible) {
            pin.forceActiveFocus(Qt.OtherFocusReason)
            popup.pin += event.text
        }
    }

    // A click beside the cells must not count as one outside the popup.
    MouseArea {
        anchors { fill: parent; topMargin: Theme.titleBar }
        acceptedButtons: Qt.AllButtons
        onClicked: mouse => { if (mouse.button === Qt.BackButton) view.popup.OnBackPress() }
    }
    BusyLine {
        anchors { left: parent.left; right: parent.right; top: parent.top; topMargin: Theme.titleBar }
        running: view.isLoading || view.uiState === SwitchHomeUserAccountPopupDataSource.SwitchingAccount ||
            view.uiState === SwitchHomeUserAccountPopupDataSource.SwitchingToProtectedAccount
    }
    Logo { anchors.centerIn: parent; height: 88; visible: view.isLoading }

    Column {
        readonly property real middle: (view.height - height + (view.isSmall ? Theme.titleBar : -2 * Theme.s4)) / 2
        anchors.horizontalCenter: parent.horizontalCenter
        y: Math.min(middle, view.height - height - Theme.s3)           // keeps the PIN above an on-screen keyboard
        spacing: view.isSmall ? Theme.s6 : Theme.s7

        Heading { visible: !view.isRefused }
        // Screen readers announce a notification when it appears, but not a heading whose text changes.
        Heading { visible: view.isRefused; Accessible.role: Accessible.Notification }
        GridView {
            id: users
            readonly property int size: view.isSmall ? 112 : 144
            readonly property int columns: Math.max(1,
                Math.min(count, Math.floor((view.width - 2 * Theme.s5) / cellWidth)))

            anchors.horizontalCenter: parent.horizontalCenter
            width: columns * cellWidth
            height: Math.min(contentHeight, view.height - Theme.titleBar - (view.isSmall ? 120 : 200))
            cellWidth: size + Theme.s6
            cellHeight: size + 48 + Theme.s5
            visible: view.isList
            model: view.popup.users
            currentIndex: view.popup.selectedIndex
            highlightMoveDuration: 0
            keyNavigationEnabled: true
            boundsBehavior: Flickable.StopAtBounds
            interactive: contentHeight > height
            clip: interactive
            onWidthChanged: showCurrent()
            onHeightChanged: showCurrent()
            onCurrentIndexChanged: if (view.isList) view.popup.selectedIndex = currentIndex

            function showCurrent() { positionViewAtIndex(currentIndex, GridView.Contain) }

            // Tab moves through the users as the arrow keys do, and leaves the list after the last one.
            function step(by: int, event: KeyEvent) {
                event.accepted = currentIndex + by >= 0 && currentIndex + by < count
                if (event.accepted && !InputMode.HasJustShownFocus()) view.popup.selectedIndex += by
            }
            Keys.onTabPressed: event => step(1, event)
            Keys.onBacktabPressed: event => step(-1, event)
            // Nobody has seen yet where the focus is, so the first arrow key only shows it.
            Keys.onPressed: event =>
                event.accepted = event.key >= Qt.Key_Left && event.key <= Qt.Key_Down && InputMode.HasJustShownFocus()

            ScrollBar.vertical: SlimScrollBar {}

            delegate: FocusScope {
                id: place
                required property UserDataSource item
                required property int index

                width: users.cellWidth
                height: users.cellHeight

                UserBadge {
                    x: Theme.s4
                    y: Theme.s2
                    size: users.size
                    user: place.item
                    focus: true
                    activeFocusOnTab: false
                    onClicked: {
                        chosen.comeFrom(this)
                        view.popup.SelectUser(place.index)
                    }
                }
            }
        }
        UserBadge {
            id: chosen

            // Animates the badge from the place of `other` in the list.
            function comeFrom(other: UserBadge) {
                start = other.mapToItem(view, other.width / 2, other.size / 2)
            }
            property point start

            anchors.horizontalCenter: parent.horizontalCenter
            size: view.isSmall ? 144 : 176
            user: view.popup.selectedUser
            enabled: false
            visible: !view.isList && !view.isLoading
            onVisibleChanged: if (visible && start !== Qt.point(0, 0)) settled.start()
            transform: Translate { id: way }

            Timer {
                id: settled            // waits until the layout is complete
                interval: 0
                onTriggered: {
                    const end = chosen.mapToItem(view, chosen.width / 2, chosen.size / 2)
                    way.x = chosen.start.x - end.x
                    way.y = chosen.start.y - end.y
                    chosen.start = Qt.point(0, 0)
                    arrival.restart()
                }
            }
            NumberAnimation {
                id: arrival
                target: way
                properties: "x,y"
                to: 0
                duration: Theme.calm
                easing.type: Theme.travel
            }
        }
        PinEntryControl {
            id: pin
            anchors.horizontalCenter: parent.horizontalCenter
            visible: view.isPinVisible
            pin: view.popup.pin
            isReadOnly: view.uiState !== SwitchHomeUserAccountPopupDataSource.PinEntry
            isWrong: view.isWrong
            onTyped: pin => view.popup.pin = pin
        }
    }
}
