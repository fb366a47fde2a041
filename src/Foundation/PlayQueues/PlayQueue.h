#pragma once

#include <Foundation/Library/ItemKeys.h>
#include <Net/Model/TavuContainer.h>

#include <QCoreApplication>

#include <functional>

namespace Tavu {

struct CreatePlayQueueParameters;

/// What a player works through, in order: the items of a container, one of which is selected. A media server has made
/// the container, keeps the whole queue and sends a window of a long one; or this device has made it, and holds it all.
/// Nobody changes a queue but for its selection: an edit makes another one. Main thread only.
class PlayQueue {
    Q_DECLARE_TR_FUNCTIONS(PlayQueue)
public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;
    using Item = std::shared_ptr<TavuNet::TavuItem>;

    /// The version of an item that the user has chosen, as an index of its media.
    struct Version {
        ItemKey item;
        int mediaIndex;
    };

    /// What the container does not know.
    struct Origin {
        bool isLocal = false;                ///< no server knows the queue
        bool hasBeenEdited = false;          ///< the user put something in, or moved or removed it
        Item sourcePlaylist = {};            ///< null without one
        QStringList selectedAddresses = {};  ///< of what the user had chosen from a longer list; empty when it was all
        /// What photos were asked for: they may be thousands, in an order that no server can be told. Null when the
        /// user has changed it, and for other media.
        std::shared_ptr<const CreatePlayQueueParameters> wish = {};
        std::optional<Version> version = {};  ///< its item may not be the first: trailers come before a film
        /// To its server in the name of who edits it (see `EditTurn`); else of the present user.
        std::function<std::shared_ptr<const TavuNet::TavuClient>()> client = {};
    };

    PlayQueue(Container container, TavuNet::MediaType type, Origin origin);

    TavuNet::MediaType Type() const { return type_; }
    const Container& GetContainer() const { return container_; }
    const Origin& GetOrigin() const { return origin_; }
    /// Where its items come from: "/playQueues/5".
    QString OriginatingContainerAddress() const { return container_->address; }

    /// Of the queue; of the playlist, as long as no queue was made of it.
    std::optional<int> Id() const;
    /// The same queue of the same server, maybe in another version: one that the server has lost goes on here.
    bool IsSameAs(const PlayQueue& other) const;
    /// The identifier of that server; empty without one.
    QString ServerId() const;
    /// Grows with each change, whoever makes it.
    std::optional<int> Version() const { return container_->Get<std::optional<int>>("playQueueVersion"); }

    bool IsLocal() const { return origin_.isLocal; }
    bool HasBeenEdited() const { return origin_.hasBeenEdited; }
    bool IsOnServer() const { return !IsLocal() && !IsSynthetic() && !IsPlaylist() && Id(); }
    /// What another player says that it plays.
    bool IsSynthetic() const { return container_->isSynthetic; }
    /// It is a playlist still, which can be edited, but nobody plays it yet.
    bool IsPlaylist() const { return origin_.sourcePlaylist && !container_->Has("playQueueID"); }
    bool IsShuffled() const { return container_->GetBoolean("playQueueShuffled"); }
    bool HasUpNext() const { return container_->Has("playQueueLastAddedItemID"); }

    std::optional<int> SelectedItemId() const { return container_->Get<std::optional<int>>("playQueueSelectedItemID"); }
    /// Stays as it was when the queue has no such item; none takes the selection away.
    void SetSelectedItemId(std::optional<int> playQueueItemId);
    /// The first one without a selection; null when there is none at all.
    Item SelectedItem() const;

    /// Null when there is none with this address.
    Item GetItem(const QString& address) const;
    /// The place of this very entry, else of the same item; -1 when it is not here.
    int GetIndexOfItem(const TavuNet::TavuItem& item) const;

    /// None when the user has left the choice of a version to the player.
    std::optional<int> GetChosenMediaIndex(const TavuNet::TavuItem& item) const;

    /// Of the whole queue; 0 when a server sent a part of it and does not tell.
    int ItemCount() const;

private:
    /// The container holds all of it.
    bool IsWhole() const { return IsPlaylist() || IsLocal(); }

    Container container_;
    TavuNet::MediaType type_;
    Origin origin_;
};

/// The items of a playlist, to be shown and edited. `playlist` is how a server lists it.
Async::Task<std::shared_ptr<PlayQueue>> LoadPlaylistAsync(PlayQueue::Item playlist, std::stop_token token);

}  // namespace Tavu
