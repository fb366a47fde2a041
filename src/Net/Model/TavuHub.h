#pragma once

#include "TavuMedia.h"
#include "TavuObject.h"

namespace TavuNet {

class TavuItem;

/// A link from an item to a list: "All albums", "Similar artists".
class TavuDirectory : public TavuObject {
public:
    TavuDirectory(const std::shared_ptr<const Document>& document, Document::Element element);
    void ToXml(XmlWriter& writer) const { writer.Element("Directory", *this); }

    QString Key() const { return Get("key"); }
    QString Title() const { return Get("title"); }
    bool IsBrowseable() const { return Get<int>("browse") == 1; }
};

enum class TavuHubItemType { Hub = 0, Video = 1, Photo = 2, Directory = 3, Playlist = 4, Track = 5 };

/// An entry of a hub: an item or a directory.
struct TavuHubItem {
    std::shared_ptr<TavuItem> item;
    std::shared_ptr<TavuDirectory> directory;
    TavuHubItemType itemType;
};

/// A row of related content below an item. (The rows of home pages are items of the type `Hub` instead.)
class TavuHub : public TavuObject {
public:
    TavuHub(const TavuItem& parent, Document::Element element);
    void ToXml(XmlWriter& writer) const;

    std::vector<TavuHubItem> items;
};

class TavuRelated : public TavuObject {
public:
    TavuRelated(const TavuItem& parent, Document::Element element);

    std::vector<TavuDirectory> directories;
    std::vector<TavuHub> hubs;
};

/// Trailers, interviews and their like.
class TavuExtras : public TavuObject {
public:
    TavuExtras(const TavuItem& parent, Document::Element element);

    std::vector<std::shared_ptr<TavuItem>> videos;
};

/// The video of an on-deck element, which has fewer properties than an item.
class TavuVideo : public TavuObject {
public:
    TavuVideo(const std::shared_ptr<const Document>& document, Document::Element element);
    /// Writes the video without its tags.
    void ToXml(XmlWriter& writer) const;

    std::shared_ptr<TavuMedia> media;  ///< null when there is none
};

/// What to watch next: the next episode of a show.
class TavuOnDeck : public TavuObject {
public:
    TavuOnDeck(const std::shared_ptr<const Document>& document, Document::Element element);
    void ToXml(XmlWriter& writer) const;

    std::optional<TavuVideo> video;
};

}  // namespace TavuNet
