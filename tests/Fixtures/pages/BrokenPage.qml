import QtQuick

Item {
    Text { text: "half a page"
