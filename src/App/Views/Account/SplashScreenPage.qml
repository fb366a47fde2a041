import QtQuick
import QtQuick.Templates
import Tavu.App

// The first page, over the window's art. On the first run the logo moves up to make room for the welcome.
FocusScope {
    id: splash

    required property SplashScreenPage page
    readonly property bool isWelcome: page.isFirstRun
    readonly property bool isShare: page.isShareTarget
    readonly property real middle: height / 2 - Theme.titleBar / 2      // of the window

    focus: true
    onIsWelcomeChanged: if (isWelcome) signIn.forceActiveFocus(Qt.OtherFocusReason)
    Keys.onEscapePressed: event => {
        event.accepted = isShare || WindowState.LeaveFullScreenWithEscape()
        if (isShare) page.Close()
    }
    Keys.onPressed: event => event.accepted = !(event.modifiers & ~Qt.KeypadModifier) &&
        TwoDimensionalKeyboardNavigation.Move(splash, event.key)

    BusyLine {
        anchors { left: parent.left; right: parent.right; top: parent.top }
        running: splash.page.chrome.progressBar.isBusy
    }

    // A low window scrolls.
    KeyboardScroller {
        id: scroller
        anchors.fill: parent
        flickableDirection: Flickable.VerticalFlick
        contentHeight: foot.visible ? foot.y + foot.height + Theme.s6 : height
        interactive: contentHeight > height
        ScrollBar.vertical: SlimScrollBar {}

        Logo {
            id: logo
            anchors.horizontalCenter: parent.horizontalCenter
            y: Math.round(splash.isWelcome ? welcome.y - height - Theme.s5 : splash.middle - height / 2)
            height: 88

            Behavior on y {
                enabled: splash.isWelcome
                NumberAnimation { duration: Theme.slow; easing.type: Theme.travel }
            }
        }

        Column {
            id: welcome
            anchors.horizontalCenter: parent.horizontalCenter
            y: Math.max(logo.height + Theme.s6, splash.middle + (logo.height - height - Theme.s5) / 2)
            spacing: Theme.s7 + Theme.s2
            visible: opacity > 0
            opacity: splash.isWelcome ? 1 : 0

            Behavior on opacity { NumberAnimation { duration: Theme.slow } }

            PlainText {
                anchors.horizontalCenter: parent.horizontalCenter
                width: Math.min(560, splash.width - 2 * Theme.s6)
                text: splash.isShare ? qsTr("Sign in to save this video to Watch Later.")
                    : qsTr("Your own movies, shows, music and photos, wherever you are.")
                font: Theme.face(18, Font.Medium, 0)
                color: Theme.textSoft
                lineHeight: 1.4
                wrapMode: Text.Wrap
                horizontalAlignment: Text.AlignHCenter
            }
            Column {
                anchors.horizontalCenter: parent.horizontalCenter
                spacing: Theme.s3

                ActionButton {
                    id: signIn
                    width: 320
                    implicitHeight: 52
                    highlighted: true
                    focus: true
                    text: qsTr("Sign in")
                    onClicked: splash.page.SignIn()
                }
                ActionButton {
                    width: 320
                    implicitHeight: 52
                    text: qsTr("Create an account")
                    onClicked: splash.page.CreateAccount()
                }
            }
        }
        PlainText {
            anchors { top: logo.bottom; left: parent.left; right: parent.right; margins: Theme.s5 }
            text: splash.page.activityText
            font: Theme.body
            color: splash.page.activityFailed ? Theme.danger : Theme.text
            wrapMode: Text.Wrap
            maximumLineCount: 4
            elide: Text.ElideRight
            horizontalAlignment: Text.AlignHCenter
            visible: text
            Accessible.role: Accessible.Notification
        }
        // Both buttons stand side by side or, where that is too wide, one below the other.
        Grid {
            id: foot
            anchors.horizontalCenter: parent.horizontalCenter
            y: Math.max(scroller.height - Theme.s6 - height, welcome.y + welcome.height + Theme.s5)
            columns: without.width + spacing + later.width <= splash.width ? 2 : 1
            spacing: Theme.s3
            horizontalItemAlignment: Grid.AlignHCenter
            visible: welcome.visible && !splash.isShare
            opacity: welcome.opacity

            ActionButton {
                id: without
                flat: true
                foreground: Theme.textSoft
                text: qsTr("Continue without an account")
                onClicked: splash.page.Skip()
            }
            ActionButton {
                id: later
                flat: true
                foreground: Theme.textSoft
                text: qsTr("Ask me next time")
                onClicked: splash.page.Close()
            }
        }
    }
    ActionButton {
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: Theme.s6 }
        flat: !splash.page.activityFailed
        text: splash.page.isShared || splash.page.activityFailed ? qsTr("Close") : qsTr("Cancel")
        visible: splash.isShare
        onFlatChanged: if (!flat) forceActiveFocus(Qt.OtherFocusReason)
        onClicked: splash.page.Close()
    }
}
