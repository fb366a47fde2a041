#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Pages/PlayCommands/IPlaylistEditor.h>
#include <Foundation/Library/ItemKeys.h>
#include <Foundation/PlayQueues/PlayQueueEdits.h>
#include <Net/Library/PlayQueueClient.h>

namespace Tavu {

/// The way of what the user chose into a playlist. What a playlist has taken is not sent to it again: after a failure
/// he goes on with the rest, or with everything into another one. Main thread only.
class PlaylistAddition : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isBusy READ IsBusy NOTIFY changed)
    /// Why the last attempt failed; empty while there is nothing to say.
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY changed)
    Q_PROPERTY(bool isCreated READ IsCreated NOTIFY changed)

public:
    using Item = PlayQueue::Item;

    explicit PlaylistAddition(PlaylistContent content);

    bool IsBusy() const { return isBusy_; }
    const QString& ErrorText() const { return errorText_; }
    /// There is a new playlist, which may still lack something.
    bool IsCreated() const { return created_ != nullptr; }

    // While one of these runs, others are ignored.

    Q_INVOKABLE void AddTo(Tavu::DetailedItemDataSourceBase* playlist);
    /// Makes the playlist, or goes on with it when it lacks something.
    Q_INVOKABLE void Create(const QString& title);

    /// Ends with what is under way.
    Async::Task<> WaitAsync() const {
        if (run_) co_await run_->Ended();
    }

    /// The user goes on in another way.
    Q_INVOKABLE void ForgetError() { Show(isBusy_, {}); }

    /// The playlist that has everything, as the server knows it; null before that.
    const Item& Result() const { return result_; }

signals:
    void changed();
    void completed();

private:
    /// What goes with one request.
    struct Piece {
        QString address;                          ///< of an item or a list
        QString section;                          ///< its library section
        std::shared_ptr<BindableBase> tile = {};  ///< null for a list
    };

    Async::Task<> AddToAsync(Item playlist);
    Async::Task<> CreateAsync(QString title);
    Async::Task<> CreatePlaylistAsync(QString title);
    Async::Task<> SendRestAsync(Item playlist);
    /// From the beginning, unless that was the last one, too.
    void SetPlaylist(const ItemKey& playlist);
    TavuNet::PlayQueueClient::LibraryContent NextContent() const;
    void OnNextTaken();
    void Show(bool isBusy, const QString& errorText);

    const PlaylistContent content_;
    const OwnClient client_ = MakeOwnClient(content_.container);
    std::vector<Piece> pieces_;
    ItemKey playlist_;            ///< the one that was tried last
    std::size_t takenCount_ = 0;  ///< how many pieces it has
    Item created_;
    Item result_;
    std::optional<Async::Task<>> run_;  ///< the latest attempt
    bool isBusy_ = false;
    QString errorText_;
};

}  // namespace Tavu
