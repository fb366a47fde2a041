pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The progress of the camera upload: the photo that is being uploaded, and those that wait behind it.
FocusScope {
    id: pane

    required property StatusPage page
    required property CameraUploadStatusDataSource dataSource
    readonly property bool isWaiting: dataSource.isSignedIn && dataSource.isEnabled && !dataSource.isUpToDate
    readonly property bool isWide: width >= 700
    readonly property Item scrollingImage: ActiveImage { width: waiting.width - 2 * waiting.margin }

    component Line: PlainText { width: parent.width; wrapMode: Text.Wrap; horizontalAlignment: Text.AlignLeft }
    component ActiveImage: MediaLibraryThumbnail {
        mediaItem: pane.dataSource.currentlyUploadingMediaItem
        heightToWidth: 2 / 3

        ProgressLine {
            anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: Theme.s4 }
            value: pane.dataSource.currentlyUploadingMediaItem?.uploadProgress ?? 0
            visible: pane.dataSource.isUploading
        }
    }

    Column {
        id: summary
        anchors {
            left: parent.left
            right: parent.right
            top: parent.top
            leftMargin: Theme.pageMargin
            rightMargin: Theme.pageMargin
            topMargin: Theme.s4
        }
        spacing: Theme.s4
        visible: pane.dataSource.isSignedIn && pane.dataSource.isEnabled

        ProgressHead {
            width: parent.width
            visible: pane.isWaiting
            value: pane.dataSource.totalUploadProgress
            hasRing: pane.dataSource.isUploading
            title: pane.dataSource.uploadStatus
            text: pane.dataSource.isUploading ? pane.dataSource.uploadTimeStatus : pane.dataSource.description
        }
        Row {
            width: parent.width
            spacing: Theme.s3
            visible: problem.text

            Icon { id: sign; glyph: "exclamation-triangle"; color: Theme.warning }
            Line {
                id: problem
                width: parent.width - sign.width - parent.spacing
                text: pane.dataSource.errorText
                font: Theme.body
                color: Theme.text
                Accessible.role: Accessible.Notification
            }
        }
    }
    ActiveImage {
        id: large
        anchors { left: parent.left; leftMargin: Theme.pageMargin; top: summary.bottom; topMargin: Theme.s6 }
        width: Math.round((parent.width - 2 * Theme.pageMargin) * 0.425)
        visible: pane.isWaiting && pane.isWide
    }
    TileGrid {
        id: waiting
        anchors {
            left: pane.isWide ? large.right : parent.left
            leftMargin: pane.isWide ? Theme.s4 - Theme.s2 : 0
            right: parent.right
            rightMargin: pane.isWide ? Theme.pageMargin - Theme.s2 : 0
            top: summary.bottom
            topMargin: Theme.s6 - Theme.s2
            bottom: parent.bottom
        }
        focus: true
        clip: true
        visible: pane.isWaiting
        topPadding: Theme.s2                           // room for the focus ring of the first row
        margin: pane.isWide ? Theme.s2 : Theme.pageMargin
        itemWidth: 152
        rowSpacing: columnSpacing
        model: pane.dataSource.mediaItemSubsetForUi
        head: pane.isWide ? null : pane.scrollingImage
        delegate: MediaLibraryTile {}
    }
    PageMessage {
        anchors.centerIn: parent
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: pane.dataSource.isDataLoaded && !pane.isWaiting
        focus: visible
        glyph: "camera"
        title: !pane.dataSource.isSignedIn ? qsTr("You’re not signed in")
             : pane.dataSource.isOwnedByDifferentUser ? qsTr("Camera upload is on")
             : !pane.dataSource.isEnabled ? qsTr("Camera upload is off")
             : pane.dataSource.uploadStatus
        text: !pane.dataSource.isSignedIn
                ? SigningIn.Explain(qsTr("Sign in to upload new photos and videos to your own server."))
            : !pane.dataSource.isEnabled
                ? pane.dataSource.absenceText ||
                  qsTr("Turn it on to upload new photos and videos from the “Camera” folder in " +
                       "Pictures automatically.")
            : pane.dataSource.description
        action: !pane.dataSource.isSignedIn ? (SigningIn.isPossible ? qsTr("Sign in") : "")
              : !pane.dataSource.isEnabled && !pane.dataSource.isOwnedByDifferentUser ? qsTr("Set up")
              : ""
        onActionRequested: pane.dataSource.isSignedIn ? pane.dataSource.ShowSettings() : pane.dataSource.SignIn()
    }
}
