import QtQuick

// The ground of an overlay: whatever lies behind it, out of focus and tinted. Where the renderer cannot do that, the
// tint has to do.
Item {
    id: backDrop

    required property Item behind      // does not contain this item
    property color tintColor: Qt.rgba(0, 0, 0, 0.5)
    property int blurAmount: 16        // so many pixels become one, in each direction
    readonly property bool isBlurringEnabled: GraphicsInfo.api !== GraphicsInfo.Software

    ShaderEffectSource {
        anchors.fill: parent
        visible: backDrop.isBlurringEnabled
        sourceItem: backDrop.visible && visible ? backDrop.behind : null
        sourceRect: Qt.rect(backDrop.x, backDrop.y, backDrop.width, backDrop.height)
        textureSize { width: Math.ceil(backDrop.width / backDrop.blurAmount); height: Math.ceil(backDrop.height / backDrop.blurAmount) }
        smooth: true
    }
    Rectangle { anchors.fill: parent; color: backDrop.tintColor }
}
