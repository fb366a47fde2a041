import QtQuick
import Tavu.App

Item {
    required property BlankPage page
}
