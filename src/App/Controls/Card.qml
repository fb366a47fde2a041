import QtQuick
import Tavu.App

// The background of everything that floats above a page.
Rectangle {
    radius: Theme.radiusLarge
    color: Theme.raised
    border { width: 1; color: Theme.hairline }

    Shadow { corner: parent.radius }
}
