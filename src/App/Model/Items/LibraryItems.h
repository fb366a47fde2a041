#pragma once

#include <Net/Model/TavuItem.h>

/// Symbols and texts with which rows and tiles show the items of a library.
namespace Tavu {

/// The symbol for a section of a library; empty for anything else.
QString ToLibrarySectionIconGlyph(TavuNet::TavuItemType type);
/// The title of a section in the menu and on its page; some servers have sections without a name.
QString ToLibrarySectionTitle(const TavuNet::TavuItem& section);
/// The same for the section that `object`, such as an album, belongs to. A device may have copies from several servers,
/// whose sections often have the same `title`. The name of the server tells them apart: "Shows (Cabin)". Main thread
/// only.
QString ToLibrarySectionTitle(const TavuNet::TavuAddressableObject& object, const QString& title);
/// The symbol for the type of an item, shown where its picture is missing.
QString ToIconGlyph(TavuNet::TavuItemType type);
/// The show of an episode, the artist of an album or a song (on a compilation, the song's own artist); empty for most
/// other items.
QString GetShowOrArtist(const TavuNet::TavuItem& item);
/// The album of a song; empty for anything else.
QString GetAlbum(const TavuNet::TavuItem& item);
/// "S2 · E5", or "E5" where seasons have no numbers. Episodes of a daily show have a date instead: "05 Mar 2016". Empty
/// for anything else than an episode.
QString ToEpisodeNumberString(const TavuNet::TavuItem& item);
/// The title of the item; for an episode without one its number or date, and for an album "Album".
QString GetTitleOrNumber(const TavuNet::TavuItem& item);
/// "Episode 5", or the date of an episode without a number; empty for anything else.
QString FormatEpisodeNumber(const TavuNet::TavuItem& item);
/// The text that a list sorted by this field adds to each item: "yesterday" for "addedAt", "1080p" for "mediaHeight".
/// Empty for fields that say nothing more.
QString ToSortedValue(const TavuNet::TavuItem& item, const QString& sortKey);
/// Lists related to the item that can be played as they are: "Similar tracks".
std::vector<TavuNet::TavuDirectory> GetPlayableDirectories(const TavuNet::TavuItem& item);

}  // namespace Tavu
