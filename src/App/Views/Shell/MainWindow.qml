import QtQuick
import QtQuick.Templates
import Tavu.App

// The one window of the application.
ApplicationWindow {
    id: window

    required property PopupHost popups
    required property Dialogs dialogs
    required property Toast toast
    property PageFrame rootFrame: null         // null while the application starts
    property string feedbackPage               // empty when the installation has none
    readonly property var root: host.item      // the splash page, or the shell
    // True while the choice of a user or the lock hides the page: nothing of it can be seen, pressed or read aloud
    // then.
    readonly property bool isCovered: popups.cover !== null || (root?.isLocked ?? false)
    // The popup that covers the page, or replaces it in a narrow window. "Back" applies to this popup.
    readonly property ModalDialogBase openPage: popups.cover ?? (Theme.narrow ? popups.top : null)

    minimumWidth: 360
    // A small screen may also be scaled up. Under Wayland, the program ends when its window does not fit between the
    // panels of the desktop.
    minimumHeight: Math.min(480, Screen.height * 0.75)
    title: "Tavu"
    color: Theme.ink
    font: Theme.body
    onIsCoveredChanged: dialogs.isCovered = isCovered

    LayoutMirroring.enabled: Desktop.isRightToLeft
    LayoutMirroring.childrenInherit: true

    palette {
        window: Theme.ink
        windowText: Theme.text
        base: Theme.raised
        text: Theme.text
        toolTipBase: Theme.raised
        toolTipText: Theme.text
        // For the buttons and lines of Qt's own file dialog, which opens where the desktop has none.
        light: Theme.surface
        midlight: Theme.raised
        mid: Theme.textFaint
        dark: Theme.textSoft
        shadow: Theme.ink
        button: Theme.raised
        buttonText: Theme.text
        placeholderText: Theme.textSoft
        highlightedText: Theme.text
    }

    Binding { target: Theme; property: "textScale"; value: Desktop.textScale }
    Binding { target: Theme; property: "reducedMotion"; value: Desktop.reducedMotion }
    Binding { target: Theme; property: "highContrast"; value: Desktop.highContrast }
    Binding { target: Theme; property: "windowWidth"; value: window.width }
    Binding { target: Theme; property: "isFullScreen"; value: window.visibility === Window.FullScreen }
    // "ApplicationShortcut": also while a menu or a dialog is open.
    Shortcut { sequence: "F11"; context: Qt.ApplicationShortcut; onActivated: WindowState.ToggleFullScreenMode() }

    Backdrop {
        anchors.fill: parent
        source: Theme.sessionBackground
        visible: window.isCovered || !(window.root?.hasArt ?? false)
    }
    Logo { anchors.centerIn: parent; height: 88; visible: !window.root && !window.isCovered }

    PageHost {
        id: host
        anchors { fill: parent; topMargin: Theme.titleBar }
        frame: window.rootFrame
        focus: true
        visible: !window.isCovered
    }
    // These layers are loaded for the first popup, dialog and toast: the window shows sooner without them.
    Loader {
        readonly property ModalDialogBase popup: window.popups.top
        anchors { fill: parent; topMargin: Theme.titleBar }
        onPopupChanged: if (popup && !item) setSource("../../Popups/PopupLayer.qml",
            { host: window.popups, menuWidth: Qt.binding(() => window.root?.menuWidth ?? 0) })
    }
    Loader {
        readonly property MessageDialog question: window.dialogs.current
        anchors { fill: parent; topMargin: Theme.titleBar }
        onQuestionChanged: if (question && !item) setSource("../../Popups/DialogLayer.qml", { dialogs: window.dialogs })
    }

    // Lies above everything, dialogs too, so that the window can always be moved, resized and closed. Where an enabled
    // item lies above a modal popup, Qt drops wheel events, so none of these covers more than it has to.
    Item {
        parent: Overlay.overlay.parent
        anchors.fill: parent
        z: Overlay.overlay.z + 1
        containmentMask: titleBar

        Loader {
            readonly property int news: window.toast.messages.count
            // Above the buttons at the bottom of the page.
            anchors { fill: parent; bottomMargin: (window.root?.footHeight ?? 0) + Theme.s5 }
            visible: !window.isCovered && !window.dialogs.current      // they could cover the buttons of a question
            enabled: news > 0
            containmentMask: item
            onNewsChanged: if (news && !item) setSource("../../Popups/ToastLayer.qml", { toast: window.toast })
        }
        // Loaded after the first frame, so that this one shows sooner. With a binding for `active`, Qt would not load
        // it then.
        Loader {
            id: titleBar
            width: parent.width
            active: false
            // qmllint disable unqualified
            sourceComponent: TitleBar {
                name: window.title
                hasMenu: !window.isCovered && !window.openPage && (window.root?.hasMenu ?? false)
                canGoBack: window.openPage ? window.openPage.canGoBack
                    : !window.isCovered && (window.root?.canGoBack ?? false)
                hasFeedback: window.feedbackPage !== "" && !window.isCovered
                isPageBlocked: window.dialogs.current !== null
                staysVisible: window.isCovered || isPageBlocked || !(window.root?.isTitleBarAway ?? false)
                Keys.onDownPressed: InputMode.EnterPart(host)
                onMenuToggled: window.root.toggleMenu()
                onFeedbackRequested: Qt.openUrlExternally(window.feedbackPage)
                onBackRequested: if (window.openPage) window.openPage.OnBackPress(); else window.root.goBack()
            }
            // qmllint enable unqualified
        }
        Connections {
            target: window
            enabled: !titleBar.active
            function onFrameSwapped(): void { titleBar.active = true }
        }
        WindowEdges { anchors.fill: parent; visible: window.visibility === Window.Windowed }
    }
}
