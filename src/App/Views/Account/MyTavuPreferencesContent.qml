import QtQuick
import Tavu.App

// The signed-in user, or the buttons for signing in.
PreferencesContent {
    id: content

    readonly property MyTavuFlyoutDataSource account: section as MyTavuFlyoutDataSource

    Column {
        width: parent.width
        spacing: Theme.s4
        visible: !content.account.isSignedIn

        PlainText {
            width: parent.width
            text: SigningIn.Explain(
                qsTr("Sign in to reach your servers from anywhere, and the servers that friends share with you."))
            font: Theme.body
            color: Theme.textSoft
            lineHeight: 1.35
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignLeft
        }
        Flow {
            width: parent.width
            spacing: Theme.s3
            visible: SigningIn.isPossible

            ActionButton { highlighted: true; text: qsTr("Sign in"); onClicked: content.account.SignIn() }
            ActionButton { text: qsTr("Create an account"); onClicked: content.account.CreateAccount() }
        }
    }
    Column {
        width: parent.width
        spacing: Theme.s5
        visible: content.account.isSignedIn

        Item {
            width: parent.width
            height: Math.max(face.height, names.height)

            Picture {
                id: face
                anchors { left: parent.left; verticalCenter: parent.verticalCenter }
                width: 72
                height: 72
                source: content.account.user?.image ?? ""
                glyph: "person"
                radius: 36
            }
            Column {
                id: names
                anchors {
                    left: face.right
                    leftMargin: Theme.s4
                    right: parent.right
                    verticalCenter: parent.verticalCenter
                }
                spacing: 2

                component Line: PlainText {
                    width: parent.width
                    font: Theme.caption
                    color: Theme.textSoft
                    elide: Text.ElideRight
                    horizontalAlignment: Text.AlignLeft
                }

                Line { text: content.account.user?.title ?? ""; font: Theme.title; color: Theme.text }
                Line { text: content.account.username }
                Line { text: content.account.emailAddress; visible: content.account.hasEmailAddress }
            }
        }
        Flow {
            width: parent.width
            spacing: Theme.s3

            ActionButton {
                text: qsTr("Switch user")
                visible: content.account.isInHome
                onClicked: content.account.SwitchUser()
            }
            ActionButton {
                text: qsTr("Sign out")
                visible: content.account.isProtectedPreferenceEnabled
                onClicked: content.account.SignOut()
            }
        }
        Setting {
            width: parent.width
            visible: content.account.isProtectedPreferenceEnabled
            title: qsTr("Sign in automatically")
            hint: qsTr("Start without asking for the PIN.")

            Toggle {
                checked: content.account.myTavuAutomaticSignIn
                onToggled: content.account.myTavuAutomaticSignIn = checked
            }
        }
    }
    ActionButton {
        flat: true
        text: qsTr("View in the app store")
        visible: content.account.storePage
        onClicked: Qt.openUrlExternally(content.account.storePage)
    }
}
