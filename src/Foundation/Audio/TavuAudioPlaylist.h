#pragma once

#include <Net/Model/TavuItem.h>
#include <Net/Storage/Saved.h>
#include <Net/Timelines/RepeatType.h>

namespace Tavu {

enum class PlaylistFlag { Repeat = 1, RepeatOne = 2 };
Q_DECLARE_FLAGS(PlaylistFlags, PlaylistFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(PlaylistFlags)

PlaylistFlags ToFlags(TavuNet::RepeatType repeat);

/// The music that the window wants to be played: where the tracks come from, which one is current, and where in it.
struct TavuAudioPlayerAgentPlaylistDefinition {
    QUrl mostRecentActiveConnectionUri;
    QString serverId;
    PlaylistFlags flags;
    QString currentTrackTag;
    std::optional<int> currentTrackId;  ///< its place in the queue, which may have the same song twice
    std::chrono::milliseconds playProgress{};
    int playQueueId = 0;
    QString knownEntries;  ///< as `ToEntries` writes them: the number may be that of another queue by now

    // For a queue that only this device has.

    bool isLocalPlayQueue = false;
    QString originatingContainerAddress;  ///< empty for a selection
    bool mustShuffle = false;
    int shuffleSeed = 0;
    QStringList multiSelectedItems;  ///< addresses, in their order; empty when it is the whole container

    bool IsMultiSelectedPQ() const { return !multiSelectedItems.isEmpty(); }
    /// The same tracks in the same order, whichever of them is current.
    bool HasSameTracks(const TavuAudioPlayerAgentPlaylistDefinition& other) const;

    void Members(TavuNet::Saved& saved);
};

/// Tells the window which track plays.
struct TrackIdentifier {
    QString playQueueItemId;  ///< null without one
    QString tag;              ///< as `GetAudioTag` makes it

    void Members(TavuNet::Saved& saved);
};

struct TavuAudioTrack {
    QString Title() const;
    QString Artist() const;
    /// Of the entry in the queue; none in one that only this device has.
    std::optional<int> Id() const { return item->PlayQueueItemId(); }
    /// The same entry: a song may be in the queue twice.
    bool operator==(const TavuAudioTrack& other) const { return tag == other.tag && Id() == other.Id(); }

    std::shared_ptr<TavuNet::TavuItem> item;  ///< of the server, or its copy on this device
    QString tag;                              ///< of the server's item
};

/// The tracks that are played: all of a queue, or that part of a long one which its server has sent. Nobody changes
/// one: the next part makes another.
class TavuAudioPlayerAgentPlaylist {
public:
    using Tracks = std::vector<TavuAudioTrack>;
    using Track = std::optional<TavuAudioTrack>;
    using Window = std::shared_ptr<TavuNet::TavuContainer>;

    /// `center` is the entry around which the server was asked for `window`; none for the beginning.
    TavuAudioPlayerAgentPlaylist(TavuAudioPlayerAgentPlaylistDefinition definition, Tracks tracks, Window window = {},
                                 std::optional<int> center = {})
        : definition_(std::move(definition)), tracks_(std::move(tracks)), window_(std::move(window)), center_(center) {}

    /// The same tracks, of which the window wants something else.
    TavuAudioPlayerAgentPlaylist With(TavuAudioPlayerAgentPlaylistDefinition definition) const {
        return {std::move(definition), tracks_, window_, center_};
    }

    const TavuAudioPlayerAgentPlaylistDefinition& Definition() const { return definition_; }
    const Tracks& Playlist() const { return tracks_; }
    /// The part of the queue that its server has sent; null for one that only this device has.
    const Window& ServerWindow() const { return window_; }

    /// The one that the window wants to be current; none when it is not here.
    Track GetCurrentTrack() const { return FindTrack(definition_.currentTrackTag, definition_.currentTrackId); }

    /// What comes before or after a track.
    struct Neighbour {
        /// In which part of the queue. What is not here can be had from the server.
        enum class Place { Here, AroundTheTrack, AtTheOtherEnd };

        Track track = {};  ///< none when there is none, and when it is not here
        Place place = Place::Here;

        bool Exists() const { return track || place != Place::Here; }
    };
    /// `force` for somebody who wants another track: it wraps, and goes on from one that repeats.
    Neighbour GetNextTrack(const Track& track, bool force) const;
    Neighbour GetPreviousTrack(const Track& track) const;

private:
    bool IsWhole() const;
    /// Where this part ends.
    Neighbour GetNeighbourElsewhere(const Track& track, bool wraps) const;
    Track FindTrack(const QString& tag, std::optional<int> id) const;
    /// -1 when it is not there. Without the entry `id`, it is the first one with this song.
    std::ptrdiff_t GetPosition(const QString& tag, std::optional<int> id) const;
    std::ptrdiff_t GetPosition(const Track& track) const { return track ? GetPosition(track->tag, track->Id()) : -1; }

    TavuAudioPlayerAgentPlaylistDefinition definition_;
    Tracks tracks_;
    Window window_;
    std::optional<int> center_;
};

/// Goes over the places of the list that the user sees, as the player does over its tracks.
class MusicPlayerPlaylistEnumerator {
public:
    MusicPlayerPlaylistEnumerator(int index, int count, TavuNet::RepeatType repeat)
        : index_(index), count_(count), repeat_(repeat) {}

    int Current() const { return index_; }
    /// False at the end; true and on the same place for a track that repeats.
    bool MoveNext();
    /// Stays on a track that is past `restartFrom`: who goes back wants to hear it again.
    bool MovePrev(std::chrono::milliseconds position, std::chrono::milliseconds restartFrom);

private:
    int index_;  ///< -1 for none
    const int count_;
    const TavuNet::RepeatType repeat_;
};

}  // namespace Tavu
