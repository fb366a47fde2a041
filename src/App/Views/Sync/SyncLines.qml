import Tavu.App

// A list of what the user takes along, under a word about all of it.
TileGrid {
    topPadding: Theme.s4
    margin: Theme.pageMargin - Theme.s2        // the pictures stand below the heading
    itemWidth: 360
    rowSpacing: Theme.s4
    delegate: SyncLine {}
}
