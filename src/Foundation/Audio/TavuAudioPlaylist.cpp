#include "TavuAudioPlaylist.h"

#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Model/TavuContainer.h>

#include <QCoreApplication>

namespace Tavu {

using namespace TavuNet;

PlaylistFlags ToFlags(RepeatType repeat) {
    if (repeat == RepeatType::All) return PlaylistFlag::Repeat;
    return repeat == RepeatType::One ? PlaylistFlag::RepeatOne : PlaylistFlags();
}

void TavuAudioPlayerAgentPlaylistDefinition::Members(Saved& saved) {
    saved("CurrentTrackId", currentTrackId);
    saved("CurrentTrackTag", currentTrackTag);
    saved("Flags", flags);
    saved("InsecureConnections", insecureConnections);
    saved("IsLocalPlayQueue", isLocalPlayQueue);
    saved("KnownEntries", knownEntries);
    saved("MostRecentActiveConnectionUri", mostRecentActiveConnectionUri);
    saved("MultiSelectedItems", multiSelectedItems);
    saved("MustShuffle", mustShuffle);
    saved("OriginatingContainerAddress", originatingContainerAddress);
    saved("PlayProgress", playProgress);
    saved("PlayQueueId", playQueueId);
    saved("ServerId", serverId);
    saved("ShuffleSeed", shuffleSeed);
}

bool TavuAudioPlayerAgentPlaylistDefinition::HasSameTracks(const TavuAudioPlayerAgentPlaylistDefinition& other) const {
    const auto queue = [](const TavuAudioPlayerAgentPlaylistDefinition& one) {
        return std::tie(one.serverId, one.playQueueId, one.isLocalPlayQueue);
    };
    const auto tracks = [](const TavuAudioPlayerAgentPlaylistDefinition& one) {
        return std::tie(one.originatingContainerAddress, one.mustShuffle, one.shuffleSeed, one.multiSelectedItems);
    };
    // Two loads of the same server queue can have different container addresses, so these count only for local queues.
    return queue(*this) == queue(other) && (!isLocalPlayQueue || tracks(*this) == tracks(other));
}

/// Compares audio tags when the queue is only on this device, since its entries have no numbers.
bool TrackIdentifier::IsOf(const TavuItem& track) const {
    return playQueueItemId.isEmpty() ? GetAudioTag(track) == tag : track.Get("playQueueItemID") == playQueueItemId;
}

void TrackIdentifier::Members(Saved& saved) {
    saved("PlayQueueItemId", playQueueItemId);
    saved("Tag", tag);
}

QString TavuAudioTrack::Title() const {
    const QString title = item->Get("title");
    return title.isEmpty() ? QCoreApplication::translate("TavuAudioTrack", "Unknown Track") : title;
}

QString TavuAudioTrack::Artist() const { return GetArtist(*item); }

std::ptrdiff_t TavuAudioPlayerAgentPlaylist::GetPosition(const QString& tag, std::optional<int> id) const {
    auto found = std::ranges::find_if(
        tracks_, [&](const TavuAudioTrack& track) { return id && track.tag == tag && track.Id() == id; });
    if (found == tracks_.end()) found = std::ranges::find(tracks_, tag, &TavuAudioTrack::tag);
    return found == tracks_.end() ? -1 : found - tracks_.begin();
}

TavuAudioPlayerAgentPlaylist::Track TavuAudioPlayerAgentPlaylist::FindTrack(const QString& tag,
                                                                            std::optional<int> id) const {
    const auto place = GetPosition(tag, id);
    return place < 0 ? Track() : tracks_[std::size_t(place)];
}

/// Some servers do not report the length of the queue: then what they have sent counts as all of it.
bool TavuAudioPlayerAgentPlaylist::IsWhole() const {
    const auto count = window_ ? window_->Get<std::optional<int>>("playQueueTotalCount") : std::nullopt;
    return !count || *count <= std::ssize(window_->Children());
}

TavuAudioPlayerAgentPlaylist::Neighbour TavuAudioPlayerAgentPlaylist::GetNeighbourElsewhere(const Track& track,
                                                                                            bool wraps) const {
    // The part that a server sends around a track ends at this track only where the queue itself ends.
    if (track && track->Id() != center_) return {.place = Neighbour::Place::AroundTheTrack};
    return {.place = wraps ? Neighbour::Place::AtTheOtherEnd : Neighbour::Place::Here};
}

TavuAudioPlayerAgentPlaylist::Neighbour TavuAudioPlayerAgentPlaylist::GetNextTrack(const Track& track,
                                                                                   bool force) const {
    const auto place = GetPosition(track), next = place + 1;
    const bool isPlaceKnown = place >= 0 || IsWhole();
    if (!force && definition_.flags.testFlag(PlaylistFlag::RepeatOne))
        return {place >= 0 ? tracks_[std::size_t(place)] : isPlaceKnown ? Track() : track};
    const bool wraps = force || definition_.flags.testFlag(PlaylistFlag::Repeat);
    if (isPlaceKnown && next < std::ssize(tracks_)) return {tracks_[std::size_t(next)]};
    if (!IsWhole()) return GetNeighbourElsewhere(track, wraps || !isPlaceKnown);
    return {wraps && !tracks_.empty() ? tracks_.front() : Track()};
}

TavuAudioPlayerAgentPlaylist::Neighbour TavuAudioPlayerAgentPlaylist::GetPreviousTrack(const Track& track) const {
    if (const auto place = GetPosition(track); place > 0) return {tracks_[std::size_t(place - 1)]};
    const bool wraps = definition_.flags.testFlag(PlaylistFlag::Repeat);
    if (!IsWhole()) return GetNeighbourElsewhere(track, wraps);
    return {wraps && !tracks_.empty() ? tracks_.back() : Track()};
}

bool MusicPlayerPlaylistEnumerator::MoveNext() {
    if (index_ < 0) return false;
    if (++index_ < count_) return true;
    if (repeat_ == RepeatType::None) return false;
    index_ = 0;
    return true;
}

bool MusicPlayerPlaylistEnumerator::MovePrev(std::chrono::milliseconds position,
                                             std::chrono::milliseconds restartFrom) {
    if (index_ < 0) return false;
    if (position > restartFrom || (repeat_ == RepeatType::One && index_ == 0)) return true;
    if (--index_ >= 0) return true;
    if (repeat_ != RepeatType::All) return false;
    index_ = count_ - 1;
    return true;
}

}  // namespace Tavu
