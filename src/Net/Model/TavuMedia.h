#pragma once

#include "MediaResolution.h"
#include "XmlWriter.h"

#include <Async/Task.h>

#include <chrono>

namespace TavuNet {

class TavuItem;
class TavuMedia;

enum class TavuStreamType { Unknown = 0, Video = 1, Audio = 2, Subtitle = 3, Lyric = 4 };

/// One track of a file.
class TavuStream : public PropertyContainer {
public:
    static constexpr int NoStreamId = 0;  ///< stands for "no stream" in a selection

    using PropertyContainer::PropertyContainer;
    TavuStream(TavuStreamType type, bool isSelected);

    int Id() const { return Get<int>("id"); }
    TavuStreamType Type() const { return static_cast<TavuStreamType>(Get<int>("streamType")); }
    int Index() const { return Get<int>("index"); }
    bool IsSelected() const { return GetBoolean("selected"); }
    void SetSelected(bool isSelected) { Set("selected", isSelected); }
    bool IsForced() const { return GetBoolean("forced"); }
    QString SubtitleFormat() const { return GetFirstOf({"format", "codec"}); }
    MediaResolution GetResolution() const { return MediaResolution::FromWidthAndHeight(*this); }
};

/// The streams of a file that are played; null for a type without one.
struct SelectedStreams {
    std::shared_ptr<TavuStream> video;
    std::shared_ptr<TavuStream> audio;
    std::shared_ptr<TavuStream> subtitle;
    std::shared_ptr<TavuStream> lyric;

    const std::shared_ptr<TavuStream>& GetStream(TavuStreamType type) const;
};

/// One file of a medium. Parts and media do not own what they belong to: whoever uses a part has to keep its item
/// alive, too.
class TavuPart : public PropertyContainer {
public:
    using PropertyContainer::PropertyContainer;
    /// Reads a part with its streams.
    static std::shared_ptr<TavuPart> FromXml(const std::shared_ptr<const Document>& document,
                                             Document::Element element);
    void ToXml(XmlWriter& writer) const;

    std::shared_ptr<TavuMedia> Parent() const { return parent_.lock(); }
    /// The item that the medium belongs to.
    std::shared_ptr<TavuItem> Item() const;
    /// The index in the medium; -1 without a medium.
    int PartIndex() const;
    const std::vector<std::shared_ptr<TavuStream>>& Streams() const { return streams_; }
    void AddStream(std::shared_ptr<TavuStream> stream) { streams_.push_back(std::move(stream)); }

    int Id() const { return Get<int>("id"); }
    std::chrono::milliseconds Duration() const { return std::chrono::milliseconds(Get<int>("duration")); }
    /// The title of the item, followed by "(2 of 3)" when there is more than one part.
    QString GetTitle() const;

    QString Address() const { return GetFullPath("key"); }
    QString GetFullPath(std::string_view attribute) const;
    /// The complete address in an attribute, with the access token if the rules allow it. An address that is complete
    /// already is returned unchanged.
    QString GetAbsolute(std::string_view attribute) const;

    bool IsVideo() const;
    bool IsMusic() const;
    /// Whether the server can read the file.
    bool IsAccessible() const { return GetBoolean("accessible"); }
    bool IsAccessibilityKnown() const { return Has("accessible"); }

    /// The selected stream of each type, else the first one. Subtitles have no such default: they are only shown when
    /// selected.
    SelectedStreams GetSelectedStreams() const;
    std::shared_ptr<TavuStream> GetSelectedStream(TavuStreamType type) const {
        return GetSelectedStreams().GetStream(type);
    }
    int GetStreamCount(TavuStreamType type) const;

private:
    friend TavuMedia;

    std::weak_ptr<TavuMedia> parent_;
    std::vector<std::shared_ptr<TavuStream>> streams_;
};

/// One playable version of an item, in one file or more.
class TavuMedia : public PropertyContainer, public std::enable_shared_from_this<TavuMedia> {
public:
    static constexpr int StandardDefinitionHeight = 360;  ///< what "sd" stands for

    using PropertyContainer::PropertyContainer;
    /// Reads a medium with its parts.
    static std::shared_ptr<TavuMedia> FromXml(const std::shared_ptr<const Document>& document,
                                              Document::Element element);
    void ToXml(XmlWriter& writer) const;

    /// Null for the medium of an on-deck video.
    std::shared_ptr<TavuItem> Parent() const { return parent_.lock(); }
    const std::vector<std::shared_ptr<TavuPart>>& Parts() const { return parts_; }
    void AddPart(std::shared_ptr<TavuPart> part);

    int Id() const { return Get<int>("id"); }
    /// The duration that the server sent, or else the sum of all parts.
    std::chrono::milliseconds Duration() const;
    /// The sum of all file sizes that are known.
    std::optional<quint64> GetTotalSize() const;
    MediaResolution GetVideoResolution() const;

    /// Whether the medium only contains the address of the real one (`IndirectMedia.h`).
    bool IsIndirect() const { return GetBoolean("indirect"); }
    bool IsAccessible() const;
    bool IsAccessibilityKnown() const;

    struct PartPosition {
        int partIndex;
        std::chrono::milliseconds initialPosition;
    };
    /// Which part plays at `position` of the medium, and the corresponding position in that part; none behind the end.
    std::optional<PartPosition> GetPartIndexAndInitialPosition(std::chrono::milliseconds position) const;
    /// The position in the medium that corresponds to a position in one of its parts.
    std::chrono::milliseconds GetPosition(const PartPosition& inPart) const;

private:
    friend TavuItem;

    std::weak_ptr<TavuItem> parent_;
    std::vector<std::shared_ptr<TavuPart>> parts_;
};

}  // namespace TavuNet
