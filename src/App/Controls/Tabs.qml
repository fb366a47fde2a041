pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Templates
import Tavu.App

// The views of a page. The first word stands in line with what is above and below it.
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
        preferredHighlightBegin: 40                // so much of the next one stays in sight
        preferredHighlightEnd: width - 40
    }

    // Others may come before the one on show, and names grow.
    function showCurrent() { (contentItem as ListView).positionViewAtIndex(currentIndex, ListView.Contain) }
    onContentWidthChanged: () => Qt.callLater(showCurrent)

    Repeater {
        model: tabs.labels
        TabPill { required property string modelData; text: modelData }
    }
}
