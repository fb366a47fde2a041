import QtQuick

// The name of the application with its sign: a lamp over its reflection. Any height. Its letters are vector shapes, so
// that the first frame of a start need not wait for a font.
Image {
    height: 64
    width: height * 200 / 64
    source: Qt.resolvedUrl("logo.svg")
    sourceSize { width: width; height: height }
    Accessible.role: Accessible.StaticText
    Accessible.name: "Tavu"
}
