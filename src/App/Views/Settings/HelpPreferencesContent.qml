import QtQuick
import Tavu.App

// The version of Tavu, and the licences of work by others in it.
PreferencesContent {
    id: content

    readonly property HelpFlyoutDataSource help: section as HelpFlyoutDataSource

    Column {
        width: parent.width
        spacing: Theme.s2

        component Line: PlainText {
            width: parent.width
            font: Theme.body
            color: Theme.textSoft
            wrapMode: Text.Wrap
            horizontalAlignment: Text.AlignLeft
        }

        Logo { height: 56 }
        Line { topPadding: Theme.s2; text: content.help.version; font: Theme.strong; color: Theme.text }
        Line { text: content.help.architecture }
        Line { text: content.help.copyright }
        ActionButton {
            text: qsTr("Send feedback")
            visible: content.help.feedbackPage
            onClicked: Qt.openUrlExternally(content.help.feedbackPage)
        }
        Line {
            topPadding: Theme.s5
            text: qsTr("Third-party software")
            font: Theme.badge
            color: Theme.textFaint
            Accessible.role: Accessible.Heading
        }
        Paragraphs { width: parent.width; text: content.help.notices; font: Theme.caption; color: Theme.textSoft }
    }
}
