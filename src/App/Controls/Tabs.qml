pragma ComponentBehavior: Bound
import QtQuick
import QtQuick.Controls.Basic
import Tavu.App

// The views of a page. The first word stands in line with what is above and below it.
TabBar {
    id: tabs

    property var labels: []

    leftPadding: Theme.pageMargin - (Theme.narrow ? 12 : 18)
    rightPadding: leftPadding
    spacing: Theme.narrow ? 0 : Theme.s1
    background: null

    // Others may come before the one on show, and names grow.
    function showCurrent() { (contentItem as ListView).positionViewAtIndex(currentIndex, ListView.Contain) }
    onContentWidthChanged: () => Qt.callLater(showCurrent)

    Repeater {
        model: tabs.labels
        TabPill { required property string modelData; text: modelData }
    }
}
