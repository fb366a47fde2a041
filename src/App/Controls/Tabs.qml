pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The tabs for the views of a page. The first label is aligned with the content above and below.
TabBar {
    id: tabs

    property var labels: []

    Accessible.name: qsTr("Views")
    implicitWidth: contentWidth + leftPadding + rightPadding
    implicitHeight: contentHeight + topPadding + bottomPadding
    leftPadding: Theme.pageMargin - (Theme.narrow ? 12 : 18)
    rightPadding: leftPadding
    spacing: Theme.narrow ? 0 : Theme.s1
    contentItem: ListView {
        model: tabs.contentModel
        currentIndex: tabs.currentIndex
        spacing: tabs.spacing
        orientation: ListView.Horizontal
        boundsBehavior: Flickable.StopAtBounds
        highlightMoveDuration: 0
        highlightRangeMode: ListView.ApplyRange
        preferredHighlightBegin: 40                // this much of the next tab stays in sight
        preferredHighlightEnd: width - 40
    }

    // Tabs may be added before the current one, and names may become longer.
    function showCurrent() { (contentItem as ListView).positionViewAtIndex(currentIndex, ListView.Contain) }
    onContentWidthChanged: () => Qt.callLater(showCurrent)

    Repeater {
        model: tabs.labels
        TabPill { required property string modelData; text: modelData }
    }
}
