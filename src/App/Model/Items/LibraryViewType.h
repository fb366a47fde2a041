#pragma once

namespace Tavu {

/// The forms in which the section of a library can be listed. The numbers are stored in files.
enum class LibraryViewType {
    None = 0,
    RecentlyAdded = 1,
    RecentlyReleased = 2,
    RecentlyViewed = 3,
    Folder = 4,
    OnDeck = 5,
    All = 6,
};

}  // namespace Tavu
