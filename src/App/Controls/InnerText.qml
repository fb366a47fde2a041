import QtQuick

// Text inside a control or a tile, which says it to the screen reader as its own name. Text that may come from outside
// is shown as it is, never read as markup. It has one line unless it may wrap.
Text {
    textFormat: Text.PlainText
    horizontalAlignment: Text.AlignLeft        // set, so that it is mirrored for languages from right to left
    maximumLineCount: wrapMode === Text.NoWrap ? 1 : undefined
}
