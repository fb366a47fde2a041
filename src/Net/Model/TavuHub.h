#pragma once

#include "TavuMedia.h"
#include "TavuObject.h"

namespace TavuNet {

class TavuItem;

/// What an item leads to without being it: "All albums", "Similar artists".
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

    /// Whether both are entries for the same thing, as that of a refreshed list is for that of the old one.
    bool operator==(const TavuHubItem& other) const;
};

/// A row of things that belong together. Home pages get theirs as items of the type `Hub`; this one stands among what
/// is related to an item.
class TavuHub : public TavuObject {
public:
    TavuHub(const TavuItem& parent, Document::Element element);
    void ToXml(XmlWriter& writer) const;

    std::vector<TavuHubItem> items;
};

class TavuRelated : public TavuObject {
public:
    TavuRelated(const TavuItem& parent, Document::Element element);
    /// Its directories; the hubs stay out.
    void ToXml(XmlWriter& writer) const;

    std::vector<TavuDirectory> directories;
    std::vector<TavuHub> hubs;
};

/// Trailers, interviews and their like.
class TavuExtras : public TavuObject {
public:
    TavuExtras(const TavuItem& parent, Document::Element element);

    std::vector<std::shared_ptr<TavuItem>> videos;
};

/// The video of an on-deck element, which has less than an item.
class TavuVideo : public TavuObject {
public:
    TavuVideo(const std::shared_ptr<const Document>& document, Document::Element element);
    /// Without its tags.
    void ToXml(XmlWriter& writer) const;

    std::shared_ptr<TavuMedia> media;  ///< null when there is none
};

/// What to go on with: the next episode of a show.
class TavuOnDeck : public TavuObject {
public:
    TavuOnDeck(const std::shared_ptr<const Document>& document, Document::Element element);
    void ToXml(XmlWriter& writer) const;

    std::optional<TavuVideo> video;
};

}  // namespace TavuNet
