pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// Whether new photos and videos are uploaded, and where to.
PreferencesContent {
    id: content

    readonly property CameraUploadPreferencesDataSource upload: section as CameraUploadPreferencesDataSource
    readonly property bool isMine: upload.isSignedIn && !upload.isOwnedByDifferentUser
    readonly property bool isOn: isMine && upload.isEnabled && !upload.isProgressVisible

    component Line: PlainText {
        width: parent.width
        topPadding: Theme.s2
        font: Theme.body
        color: Theme.textSoft
        wrapMode: Text.Wrap
        horizontalAlignment: Text.AlignLeft
        visible: text
    }
    component Choice: Select {
        width: Math.min(288, Math.round(content.width * 0.45))
        anchors.verticalCenter: parent.verticalCenter
    }

    Column {
        width: parent.width

        BusyLine { width: parent.width; running: content.isMine && content.upload.isProgressVisible }
        Line {
            bottomPadding: Theme.s4
            text: content.upload.isSignedIn ? ""
                : SigningIn.Explain(qsTr("Sign in to upload new photos and videos to your own server."))
        }
        ActionButton {
            highlighted: true
            text: qsTr("Sign in")
            visible: !content.upload.isSignedIn && SigningIn.isPossible
            onClicked: content.upload.SignIn()
        }
        Line {
            text: content.upload.isSignedIn && content.upload.isOwnedByDifferentUser
                ? content.upload.differentUserMessage
                : ""
        }

        Setting {
            width: parent.width
            title: qsTr("Upload new photos and videos")
            hint: content.upload.description
            visible: content.isMine && content.upload.isToggleAvailable

            Toggle { checked: content.upload.isEnabled; onToggled: content.upload.isEnabled = checked }
        }
        Line {
            text: content.isMine && !content.upload.isProgressVisible && !content.upload.hasServersAvailable
                ? qsTr("None of your servers that accept photos is available right now.")
                : ""
        }
        Line { text: content.isMine ? content.upload.obsoleteServerText : "" }
        Setting {
            width: parent.width
            title: qsTr("Library")
            visible: content.isOn && content.upload.hasServersAvailable

            Choice {
                model: content.upload.libraries
                currentIndex: content.upload.selectedLibrary
                onActivated: index => content.upload.selectedLibrary = index
            }
            IconButton {
                glyph: "plus-lg"
                text: qsTr("New library")
                enabled: content.upload.isCreateLibraryButtonEnabled
                visible: content.upload.isProtectedPreferenceEnabled
                onClicked: content.upload.CreateLibrary()
            }
        }
        Setting {
            width: parent.width
            title: qsTr("Album")
            visible: content.isOn && content.upload.hasServersAvailable

            Choice {
                model: content.upload.albums
                currentIndex: content.upload.selectedAlbum
                enabled: content.upload.isProtectedPreferenceEnabled
                onActivated: index => content.upload.selectedAlbum = index
            }
            IconButton {
                glyph: "plus-lg"
                text: qsTr("New album")
                visible: content.upload.isProtectedPreferenceEnabled
                onClicked: content.upload.CreateAlbum()
            }
        }
        Setting {
            width: parent.width
            title: qsTr("Next upload")
            hint: content.upload.nextCameraUploadText
            visible: content.isOn

            ActionButton {
                text: qsTr("Start over")
                enabled: content.upload.isResetButtonEnabled
                visible: content.upload.isProtectedPreferenceEnabled
                onClicked: content.upload.Reset()
            }
        }
    }
}
