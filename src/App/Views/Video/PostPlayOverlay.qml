import QtQuick
import QtQuick.Templates
import Tavu.App

// The post-play screen. The next video starts when the ring is full, unless the user moves the focus or looks around.
FocusScope {
    id: screen

    required property VideoPlayerPage page
    property PostPlayDataSource postPlay
    readonly property bool isShowing: postPlay?.isShowing ?? false
    readonly property PostPlayItem next: postPlay?.nextItem ?? null
    readonly property PostPlayItem previous: postPlay?.previousItem ?? null
    readonly property real margin: Theme.narrow ? Theme.pageMargin : Theme.s8

    onIsShowingChanged: {
        if (isShowing) {
            nextTile.focus = true
            isLookingAround = false
            scroller.jumpTo(0)
            leave.stop()
            arrive.start()
        } else {
            cancelCountdown()
            arrive.stop()
            leave.start()
        }
    }

    readonly property bool hasCountdown: postPlay?.hasCountdown ?? false
    onHasCountdownChanged: if (!hasCountdown) cancelCountdown()

    property bool isLookingAround: false       // the user has scrolled, or used the suggestions
    onIsLookingAroundChanged: if (isLookingAround) cancelCountdown()

    // The page runs the countdown; the ring only shows it.
    function countDown() {
        countdown.duration = page.StartPostPlayCountdown()
        countdown.start()
    }
    function cancelCountdown() {
        countdown.stop()
        page.StopPostPlayCountdown()
    }

    component Still: AbstractButton {
        id: still
        property string picture
        height: Math.round(width / Theme.sceneRatio)
        Accessible.name: text

        Picture { anchors.fill: parent; source: still.picture; glyph: "tv" }
        StateLayer { control: still }
    }
    component Heading: PlainText { font: Theme.title; color: Theme.text; Accessible.role: Accessible.Heading }
    component Words: PlainText {
        width: parent?.width ?? 0
        font: Theme.body
        color: Theme.textSoft
        elide: Text.ElideRight
        visible: text
    }

    opacity: 0
    visible: opacity > 0

    SequentialAnimation {
        id: arrive
        NumberAnimation { target: screen; property: "opacity"; to: 1; duration: Theme.slow; easing.type: Theme.arrive }
        ScriptAction { script: {
            if (screen.hasCountdown && nextTile.focus && !screen.isLookingAround) screen.countDown()
        } }
    }
    NumberAnimation {
        id: leave
        target: screen
        property: "opacity"
        to: 0
        duration: Theme.calm
        onFinished: screen.page.OnPostPlayHidden()
    }
    NumberAnimation { id: countdown; target: ring; property: "value"; from: 0; to: 1 }

    Rectangle { anchors.fill: parent; color: Theme.ink }
    Backdrop { anchors.fill: parent; source: screen.previous?.backgroundImage ?? "" }
    // Outside of full screen, the title bar has the Back button.
    IconButton {
        id: back
        anchors { left: parent.left; top: parent.top; topMargin: Theme.s2 }
        anchors.leftMargin: screen.margin - Theme.s3       // its symbol stands above the heading
        implicitWidth: 48
        implicitHeight: 48
        glyphSize: 22
        glyph: "arrow-left"
        text: qsTr("Back")
        visible: Theme.isFullScreen
        onClicked: screen.page.GoBack()
    }
    KeyboardScroller {
        id: scroller
        anchors { fill: parent; topMargin: Theme.titleBar || back.y + back.height }
        contentHeight: Math.max(height, choice.height + related.height + 2 * Theme.s6)
        interactive: contentHeight > height
        clip: interactive                      // or the content would scroll below the buttons of the title bar
        onMovementStarted: screen.isLookingAround = true

        Grid {
            id: choice
            x: screen.margin
            width: parent.width - 2 * screen.margin
            topPadding: Theme.isFullScreen ? Theme.s2 : Theme.wide ? Theme.s8 : Theme.s5
            columns: Theme.wide ? 3 : Theme.narrow ? 1 : 2
            columnSpacing: Theme.s6
            rowSpacing: Theme.s4

            Column {
                spacing: Theme.s3

                Heading { text: qsTr("Up next") }
                Still {
                    id: nextTile
                    width: Math.min(560, !Theme.narrow ? (choice.width - choice.columnSpacing) / 2 : choice.width)
                    text: [screen.next?.title, screen.next?.episodeName].filter(words => words).join(", ")
                    picture: screen.next?.image ?? ""
                    focus: true
                    onClicked: screen.page.ChoosePostPlayItem(screen.next)
                    onFocusChanged: if (!focus) screen.cancelCountdown()

                    Rectangle {
                        anchors.centerIn: parent
                        width: 96
                        height: 96
                        radius: 48
                        color: Theme.scrim

                        ProgressRing {
                            id: ring
                            anchors.centerIn: parent
                            width: 84
                            height: 84
                            hasText: false
                            opacity: countdown.running ? 1 : 0
                            visible: opacity > 0

                            Behavior on opacity { NumberAnimation { duration: Theme.calm } }
                        }
                        Icon { anchors.centerIn: parent; glyph: "play-fill"; size: 32; color: Theme.text }
                    }
                }
            }
            Column {
                width: Theme.wide ? choice.width - nextTile.width - previousTile.width - 2 * choice.columnSpacing
                    : nextTile.width
                topPadding: Theme.narrow ? 0 : 40
                spacing: Theme.s2

                Words { text: screen.next?.title ?? ""; font: Theme.headline; color: Theme.text; wrapMode: Text.Wrap }
                Words { text: screen.next?.subtitle ?? "" }
                Words { text: screen.next?.episodeName ?? ""; font: Theme.strong; color: Theme.text }
                Words {
                    topPadding: Theme.s1
                    text: screen.next?.summary ?? ""
                    lineHeight: 1.4
                    wrapMode: Text.Wrap
                    maximumLineCount: Theme.wide ? 7 : 4
                }
            }
            Column {
                spacing: Theme.s3

                Heading {
                    text: screen.postPlay?.hasPlayed ? qsTr("Watched") : qsTr("Not played")
                    color: Theme.textSoft
                }
                Still {
                    id: previousTile
                    width: Math.min(288, choice.width)
                    text: (screen.postPlay?.hasPlayed ? qsTr("Watch %1 again") : qsTr("Try %1 again"))
                        .arg(screen.previous?.title ?? "")
                    picture: screen.previous?.image ?? ""
                    onClicked: screen.page.ChoosePostPlayItem(screen.previous)
                }
                Column {
                    width: previousTile.width

                    Words { text: screen.previous?.title ?? ""; font: Theme.label; color: Theme.text }
                    Words { text: screen.previous?.episode ?? ""; font: Theme.caption }
                }
            }
        }
        HubRow {
            id: related
            y: Math.max(choice.height + Theme.s6, parent.height - height - Theme.s6)
            width: parent.width
            margin: screen.margin
            heading: qsTr("Related")
            model: screen.postPlay?.suggestions ?? null
            delegate: MediaTile {
                required property PostPlayItem item
                title: item.title
                subtitle: item.subtitle
                picture: item.coverArt || item.image
            }
            onItemClicked: item => screen.page.ChoosePostPlayItem(item)

            PointHandler { onActiveChanged: screen.isLookingAround = true }
        }
    }
    // Lies above the scroller, which takes every turn of the wheel.
    Item {
        anchors.fill: parent

        WheelHandler { blocking: false; onWheel: screen.isLookingAround = true }
    }
}
