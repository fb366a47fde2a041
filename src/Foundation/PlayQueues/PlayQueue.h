#pragma once

#include <Foundation/Library/ItemKeys.h>
#include <Net/Model/TavuContainer.h>

#include <QCoreApplication>

#include <functional>

namespace Tavu {

struct CreatePlayQueueParameters;

/// The items that a player plays in order, one of which is selected. Either a media server keeps the whole queue and
/// sends a part of a long one, or this device has made it and holds all of it. Immutable but for the selection: an edit
/// makes a new queue. Main thread only.
class PlayQueue {
    Q_DECLARE_TR_FUNCTIONS(PlayQueue)
public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;
    using Item = std::shared_ptr<TavuNet::TavuItem>;

    /// What the user has chosen for the item that he wanted to play. Trailers may come before it.
    struct Choice {
        ItemKey item;
        std::optional<int> mediaIndex = {};  ///< the version
        bool startsOver = false;             ///< until it has begun
    };

    /// What the container does not say about the queue.
    struct Origin {
        bool isLocal = false;        ///< no server knows the queue
        bool hasBeenEdited = false;  ///< the user has added, moved or removed an item
        Item sourcePlaylist = {};    ///< null without one
        /// Addresses of the items that the user had selected from a longer list; empty when all were queued.
        QStringList selectedAddresses = {};
        /// The parameters with which a queue of photos was created: it may have thousands, in an order that cannot be
        /// described to a server. Null after the user has edited the queue, and for other media.
        std::shared_ptr<const CreatePlayQueueParameters> request = {};
        std::optional<Choice> choice = {};
        /// Makes a client for the queue's server in the name of the user who edits it (see `EditTurn`). When empty,
        /// requests are made in the name of the present user.
        std::function<std::shared_ptr<const TavuNet::TavuClient>()> client = {};
    };

    PlayQueue(Container container, TavuNet::MediaType type, Origin origin);

    TavuNet::MediaType Type() const { return type_; }
    const Container& GetContainer() const { return container_; }
    const Origin& GetOrigin() const { return origin_; }
    /// The address of its container: "/playQueues/5".
    QString OriginatingContainerAddress() const { return container_->address; }

    /// The number of the queue; for a playlist from which no queue was made yet, the number of the playlist.
    std::optional<int> Id() const;
    /// The same queue of the same server, maybe in another version. Also true when the server has lost the queue, and
    /// it goes on here.
    bool IsSameAs(const PlayQueue& other) const;
    /// The identifier of the server; empty without one.
    QString ServerId() const;
    /// Increases with each change, whoever makes it.
    std::optional<int> Version() const { return container_->Get<std::optional<int>>("playQueueVersion"); }

    bool IsLocal() const { return origin_.isLocal; }
    bool HasBeenEdited() const { return origin_.hasBeenEdited; }
    bool IsOnServer() const { return !IsLocal() && !IsSynthetic() && !IsPlaylist() && Id(); }
    /// The queue was made from what another player reports to play.
    bool IsSynthetic() const { return container_->isSynthetic; }
    /// A playlist that is shown and can be edited, but from which no queue was made yet.
    bool IsPlaylist() const { return origin_.sourcePlaylist && !container_->Has("playQueueID"); }
    bool IsShuffled() const { return container_->GetBoolean("playQueueShuffled"); }
    bool HasUpNext() const { return container_->Has("playQueueLastAddedItemID"); }

    std::optional<int> SelectedItemId() const { return container_->Get<std::optional<int>>("playQueueSelectedItemID"); }
    /// Does nothing when the queue has no such item. None clears the selection.
    void SetSelectedItemId(std::optional<int> playQueueItemId);
    /// The first item when none is selected; null for an empty queue.
    Item SelectedItem() const;

    /// Null when the queue does not have it. Another server's item may have the same address.
    Item GetItem(const ItemKey& key) const;
    /// The index of this very entry or, without it, of the same item; -1 when neither is here.
    int GetIndexOfItem(const TavuNet::TavuItem& item) const;

    /// None when the user has not chosen a version.
    std::optional<int> GetChosenMediaIndex(const TavuNet::TavuItem& item) const;
    /// Where the item that begins now starts: where the user left it, unless he has chosen to start over.
    std::chrono::milliseconds TakeStartPosition(const TavuNet::TavuItem& item);

    /// The length of the whole queue; 0 when a server has sent a part and does not tell.
    int ItemCount() const;

private:
    /// The container holds the whole queue.
    bool IsWhole() const { return IsPlaylist() || IsLocal(); }

    Container container_;
    TavuNet::MediaType type_;
    Origin origin_;
};

/// Loads the items of a playlist, to show and edit them. `playlist` is an entry of a server's list of playlists.
Async::Task<std::shared_ptr<PlayQueue>> LoadPlaylistAsync(PlayQueue::Item playlist, std::stop_token token);

}  // namespace Tavu
