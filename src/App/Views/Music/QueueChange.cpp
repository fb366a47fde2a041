#include "QueueChange.h"

namespace Tavu {

using namespace TavuNet;

QueueChange FollowSong(int song, const PlayQueue& before, const PlayQueue& after) {
    const auto& former = before.GetContainer()->Children();
    const auto& latest = after.GetContainer()->Children();
    const auto isLeft = [&](std::optional<int> id) {
        return std::ranges::find(latest, id, &TavuItem::PlayQueueItemId) != latest.end();
    };
    // A server may still report an entry as selected that it has removed.
    if (const auto selected = after.SelectedItem(); selected && selected->PlayQueueItemId() == song) return {};
    if (isLeft(song)) return {.selection = song};

    // The next song that is left follows; after the last song, the one before it.
    const auto place = std::ranges::find(former, song, &TavuItem::PlayQueueItemId);
    auto next = std::ranges::find_if(place, former.end(), isLeft, &TavuItem::PlayQueueItemId);
    const bool wasLast = former.end() - place == 1;
    if (wasLast && former.size() > 1 && isLeft((*(place - 1))->PlayQueueItemId())) next = place - 1;

    const bool isNextHere = next != former.end();
    const bool isShorter = after.ItemCount() < before.ItemCount();
    const bool isWhole = after.ItemCount() <= std::ssize(latest);
    if (!isWhole && !(isShorter && isNextHere)) return {.song = QueueChange::Song::InOtherPart};
    return {.song = QueueChange::Song::Removed, .selection = isNextHere ? (*next)->PlayQueueItemId() : std::nullopt};
}

}  // namespace Tavu
