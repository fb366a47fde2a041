pragma Singleton
import QtQuick
import Tavu.App

// Every colour, size and duration of the user interface.
// Pages take them from here and never write a number of their own.
QtObject {
    // The desktop's accessibility settings; we have no settings of our own for these.
    property real textScale: 1.0
    property bool reducedMotion: false
    property bool highContrast: false

    // True from a key press until the pointer is pressed.
    readonly property bool keyboardInUse: InputMode.keyboardInUse

    // Surfaces, from the window up to what floats above it.
    readonly property color ink: "#0B0D10"
    readonly property color surface: "#14171B"
    readonly property color raised: "#1E2227"
    readonly property color glass: Qt.rgba(1, 1, 1, highContrast ? 0.22 : 0.12)
    readonly property color hairline: Qt.rgba(1, 1, 1, highContrast ? 0.50 : 0.10)
    readonly property color scrim: Qt.rgba(0.03, 0.035, 0.045, 0.72)

    // Text and icons.
    readonly property color text: "#F4F3EF"
    readonly property color textSoft: highContrast ? "#DEDFE0" : "#B3B7BC"
    readonly property color textFaint: highContrast ? "#C4C7CA" : "#888E96"

    // The accent says "this plays" or "this is chosen"; white says "the keyboard is here".
    readonly property color accent: "#C8EE6E"
    readonly property color accentInk: "#151B05"
    readonly property color focus: "#FFFFFF"
    readonly property color danger: "#FF8A7A"
    readonly property color warning: "#FFC56E"
    readonly property real disabledOpacity: 0.38

    // Type. A page assigns the whole font: PlainText { font: Theme.title }
    readonly property string family: "Manrope"
    readonly property font display: face(48, Font.ExtraBold, -1.2)
    readonly property font headline: face(30, Font.Bold, -0.5)
    readonly property font title: face(20, Font.Bold, -0.2)
    readonly property font body: face(16, Font.Medium, 0)
    readonly property font strong: face(16, Font.Bold, 0)
    readonly property font label: face(14, Font.Bold, 0)
    readonly property font caption: face(14, Font.Medium, 0)
    readonly property font badge: face(12, Font.ExtraBold, 0.2)

    // Distances, all on a grid of four.
    readonly property int s1: 4
    readonly property int s2: 8
    readonly property int s3: 12
    readonly property int s4: 16
    readonly property int s5: 24
    readonly property int s6: 32
    readonly property int s7: 48
    readonly property int s8: 64

    // Pictures and surfaces have soft corners, buttons are pills.
    readonly property int radiusSmall: 6
    readonly property int radius: 10
    readonly property int radiusLarge: 18
    readonly property int control: Math.max(44, Math.round(28 * textScale))
    readonly property int titleBar: isFullScreen ? 0 : 40      // its height

    // Three shapes of a page; the window keeps the width up to date.
    property int windowWidth: 1440
    property bool isFullScreen: false
    readonly property bool narrow: windowWidth < 600
    readonly property bool wide: windowWidth >= 1200
    readonly property int pageMargin: narrow ? 16 : 40

    // Tiles: the width of one; its height follows from the ratio of its picture.
    readonly property int posterWidth: narrow ? 112 : 156
    readonly property int sceneWidth: narrow ? 232 : 288
    readonly property int coverWidth: narrow ? 140 : 176
    readonly property int personWidth: narrow ? 84 : 112
    readonly property real posterRatio: 2 / 3
    readonly property real sceneRatio: 16 / 9

    // Motion: short, and none at all for those who switched it off.
    readonly property int quick: reducedMotion ? 0 : 120
    readonly property int calm: reducedMotion ? 0 : 240
    readonly property int slow: reducedMotion ? 0 : 600
    readonly property int arrive: Easing.OutCubic
    readonly property int travel: Easing.InOutCubic

    // Where people read from right to left, "chevron-left" and its like become their opposites.
    function icon(name: string, mirrored: bool): url {
        const turned = mirrored ? name.replace(/left|right/, side => side === "left" ? "right" : "left") : name
        return Qt.resolvedUrl("icons/" + turned + ".svg")
    }

    // Behind pages without art of their own; another one in each run.
    readonly property url sessionBackground: background(1 + Math.floor(Math.random() * 4))

    // Art for pages without any of their own, 1 to 4.
    function background(number: int): url {
        return Qt.resolvedUrl("backgrounds/tavu-blur-bg-" + number + ".png")
    }

    function face(size: int, weight: int, spacing: real): font {
        return Qt.font({ family: family, pixelSize: Math.round(size * textScale), weight: weight,
            letterSpacing: spacing })
    }
}
