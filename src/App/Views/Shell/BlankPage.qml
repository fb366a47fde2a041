import QtQuick
import Tavu.App

Item {
    required property PageBase page
}
