import Tavu.App

// A list of sync items or of their media, below a summary.
TileGrid {
    topPadding: Theme.s4
    margin: Theme.pageMargin - Theme.s2        // aligns the pictures with the heading
    itemWidth: 360
    rowSpacing: Theme.s4
    delegate: SyncLine {}
}
