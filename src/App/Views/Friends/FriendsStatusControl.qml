pragma ComponentBehavior: Bound
import QtQuick
import Tavu.App

// The friends and open invitations of the user. A click on a person opens a menu of actions.
FocusScope {
    id: pane

    required property StatusPage page
    required property FriendsPageDataSource dataSource

    TileGrid {
        id: people
        anchors.fill: parent
        focus: true
        clip: true
        topPadding: Theme.s4
        margin: Theme.pageMargin - Theme.s2        // aligns the pictures with the heading
        itemWidth: 360
        rowSpacing: Theme.s4
        model: pane.dataSource.friends
        onItemClicked: item => {
            const tile = people.currentTile()
            pane.dataSource.OpenMenu(item, tile.mapToItem(null, Theme.s2, tile.height))
        }
        onMenuRequested: (item, tile, place) => pane.dataSource.OpenMenu(item, tile.mapToItem(null, place))

        delegate: ItemRow {
            required property FriendItemDataSource item

            implicitHeight: 3 * line.height + Theme.s6
            round: true
            pictureHeight: 56
            glyph: "person"
            picture: item.image
            title: item.username
            subtitle: item.email
            detail: item.invitation
            detailColor: Theme.text
        }

        FontMetrics { id: line; font: Theme.label }
        LoadingShapes { view: people; isList: true; isLoading: !pane.dataSource.isDataLoaded }
    }
    PageMessage {
        anchors.centerIn: parent
        width: Math.min(implicitWidth, parent.width - 2 * Theme.pageMargin)
        visible: pane.dataSource.isDataLoaded && people.model.count === 0
        focus: visible
        glyph: pane.dataSource.hasLoadFailed && pane.dataSource.isSignedIn ? "exclamation-triangle" : "people"
        title: !pane.dataSource.isSignedIn ? qsTr("You’re not signed in")
             : pane.dataSource.hasLoadFailed ? qsTr("Can’t load your friends") : qsTr("No friends yet")
        text: !pane.dataSource.isSignedIn
                ? SigningIn.Explain(qsTr("Sign in to see your friends and what they recommend."))
            : pane.dataSource.hasLoadFailed ? qsTr("Check your connection and try again.")
            : qsTr("Invite friends to recommend movies to each other.")
        action: !pane.dataSource.isSignedIn ? "" : pane.dataSource.hasLoadFailed ? qsTr("Retry") : qsTr("Add friend")
        onActionRequested: {
            if (pane.dataSource.hasLoadFailed) pane.page.OnRefreshPress()
            else pane.dataSource.AddFriend()
        }
    }
}
