#pragma once

#include <Net/Devices/ConnectionRules.h>
#include <Net/Model/TavuItem.h>
#include <Net/Storage/Saved.h>
#include <Net/Timelines/RepeatType.h>

namespace Tavu {

enum class PlaylistFlag { Repeat = 1, RepeatOne = 2 };
Q_DECLARE_FLAGS(PlaylistFlags, PlaylistFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(PlaylistFlags)

PlaylistFlags ToFlags(TavuNet::RepeatType repeat);

/// What the window asks the player process to play: the source of the tracks, the current track and the position in it.
struct TavuAudioPlayerAgentPlaylistDefinition {
    QUrl mostRecentActiveConnectionUri;
    /// Holds in the player process, too. What a restricted user has allowed is not stored.
    TavuNet::AutoDowngradeToInsecureConnection insecureConnections{};
    QString serverId;
    PlaylistFlags flags;
    QString currentTrackTag;
    std::optional<int> currentTrackId;  ///< the entry in the queue, since a queue may hold the same song twice
    std::chrono::milliseconds playProgress{};
    int playQueueId = 0;
    /// As `ToEntries` writes them; the server may have given the queue's number to another queue meanwhile.
    QString knownEntries;

    // For a queue that exists only on this device.

    bool isLocalPlayQueue = false;
    QString originatingContainerAddress;  ///< the container that is played; empty for a selection of items
    bool mustShuffle = false;
    int shuffleSeed = 0;
    /// Addresses of the selected items, in their order; empty when the whole container is played.
    QStringList multiSelectedItems;

    bool IsMultiSelectedPQ() const { return !multiSelectedItems.isEmpty(); }
    /// True for the same tracks in the same order, whichever of them is current.
    bool HasSameTracks(const TavuAudioPlayerAgentPlaylistDefinition& other) const;

    void Members(TavuNet::Saved& saved);
};

/// Tells the window which track plays.
struct TrackIdentifier {
    QString playQueueItemId;  ///< null when the track has none
    QString tag;              ///< as `GetAudioTag` makes it

    bool IsOf(const TavuNet::TavuItem& track) const;
    void Members(TavuNet::Saved& saved);
};

struct TavuAudioTrack {
    QString Title() const;
    QString Artist() const;
    /// The entry in the server's queue; none in a queue that exists only on this device.
    std::optional<int> Id() const { return item->PlayQueueItemId(); }
    /// Compares the entries, too: a queue may hold the same song twice.
    bool operator==(const TavuAudioTrack& other) const { return tag == other.tag && Id() == other.Id(); }

    std::shared_ptr<TavuNet::TavuItem> item;  ///< the server's item, or its downloaded copy
    QString tag;                              ///< as `GetAudioTag` makes it for the server's item, also for a copy
};

/// The tracks that are played: the whole queue, or the part of a long queue that its server has sent. Immutable: the
/// next part makes a new object.
class TavuAudioPlayerAgentPlaylist {
public:
    using Tracks = std::vector<TavuAudioTrack>;
    using Track = std::optional<TavuAudioTrack>;
    using Window = std::shared_ptr<TavuNet::TavuContainer>;

    /// `center` is the entry around which the server was asked for `window`; none for the beginning.
    TavuAudioPlayerAgentPlaylist(TavuAudioPlayerAgentPlaylistDefinition definition, Tracks tracks, Window window = {},
                                 std::optional<int> center = {})
        : definition_(std::move(definition)), tracks_(std::move(tracks)), window_(std::move(window)), center_(center) {}

    /// The same tracks with another definition, as when the current track or the repeat mode has changed.
    TavuAudioPlayerAgentPlaylist With(TavuAudioPlayerAgentPlaylistDefinition definition) const {
        return {std::move(definition), tracks_, window_, center_};
    }

    const TavuAudioPlayerAgentPlaylistDefinition& Definition() const { return definition_; }
    const Tracks& Playlist() const { return tracks_; }
    /// The part of the queue that its server has sent; null for one that only this device has.
    const Window& ServerWindow() const { return window_; }

    /// The track that the definition names as the current one; none when it is not among these.
    Track GetCurrentTrack() const { return FindTrack(definition_.currentTrackTag, definition_.currentTrackId); }

    /// The track before or after another one.
    struct Neighbour {
        /// The part of the queue that holds the neighbour. Other parts than `Here` have to be loaded from the server.
        enum class Place { Here, AroundTheTrack, AtTheOtherEnd };

        Track track = {};  ///< none at the end of the queue, and when another part holds it
        Place place = Place::Here;

        bool Exists() const { return track || place != Place::Here; }
    };
    /// `force` is for a user who asks for the next track: then it wraps around at the end, and leaves a track that
    /// repeats.
    Neighbour GetNextTrack(const Track& track, bool force) const;
    Neighbour GetPreviousTrack(const Track& track) const;

private:
    bool IsWhole() const;
    /// The neighbour of a track at the edge of this part of the queue.
    Neighbour GetNeighbourElsewhere(const Track& track, bool wraps) const;
    Track FindTrack(const QString& tag, std::optional<int> id) const;
    /// -1 when not found. Without the entry `id`, the first track with this tag is taken.
    std::ptrdiff_t GetPosition(const QString& tag, std::optional<int> id) const;
    std::ptrdiff_t GetPosition(const Track& track) const { return track ? GetPosition(track->tag, track->Id()) : -1; }

    TavuAudioPlayerAgentPlaylistDefinition definition_;
    Tracks tracks_;
    Window window_;
    std::optional<int> center_;
};

/// Steps through the rows of the playlist that the user sees, by the rules that the player applies to its tracks. A
/// track that repeats does so when it ends by itself, but the user's step leads on.
class MusicPlayerPlaylistEnumerator {
public:
    MusicPlayerPlaylistEnumerator(int index, int count, TavuNet::RepeatType repeat)
        : index_(index), count_(count), repeat_(repeat) {}

    int Current() const { return index_; }
    /// False at the end of a list that does not repeat.
    bool MoveNext();
    /// Stays on a track that has played past `restartFrom`: going back then restarts it.
    bool MovePrev(std::chrono::milliseconds position, std::chrono::milliseconds restartFrom);

private:
    int index_;  ///< -1 for none
    const int count_;
    const TavuNet::RepeatType repeat_;
};

}  // namespace Tavu
