import QtQuick
import Tavu.App

PageHost {
    width: 900
    height: 500
}
