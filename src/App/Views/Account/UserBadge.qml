import QtQuick
import QtQuick.Templates
import Tavu.App

// The picture of a user, with the name below. A lock means that the user has a PIN, a shield that they manage the home.
AbstractButton {
    id: badge

    property UserDataSource user
    property int size: 144

    width: size
    height: size + 48
    text: user?.title ?? ""
    Accessible.name: [text, user?.isAdmin ? qsTr("administrator") : "",
        user?.isProtected ? qsTr("PIN required") : ""].filter(Boolean).join(", ")

    Picture {
        width: badge.size
        height: badge.size
        source: badge.user?.image ?? ""
        glyph: "person"
        radius: badge.size / 2
    }
    Item { width: badge.size; height: badge.size; StateLayer { control: badge; radius: badge.size / 2 } }
    Rectangle {
        anchors { right: parent.right; rightMargin: 4 }
        y: badge.size - height - 4
        width: 36
        height: 36
        radius: 18
        color: Theme.ink
        visible: badge.user?.isProtected ?? false
        Icon { anchors.centerIn: parent; glyph: "lock-fill"; size: 16 }
    }
    Row {
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom }
        spacing: 6
        InnerText {
            width: Math.min(implicitWidth, badge.size)
            text: badge.text
            font: Theme.strong
            color: Theme.text
            elide: Text.ElideRight
        }
        Icon {
            anchors.verticalCenter: parent.verticalCenter
            visible: badge.user?.isAdmin ?? false
            glyph: "shield-fill-check"
            size: 14
            color: Theme.textSoft
        }
    }
}
