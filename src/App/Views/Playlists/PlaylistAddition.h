#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Pages/PlayCommands/IPlaylistEditor.h>
#include <Foundation/Library/ItemKeys.h>
#include <Foundation/PlayQueues/PlayQueueEdits.h>
#include <Net/Library/PlayQueueClient.h>

namespace Tavu {

/// Adds the chosen items to an existing or new playlist, one request after the other. After a failure, another attempt
/// sends only the items that are missing; another playlist gets all of them. Main thread only.
class PlaylistAddition : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(bool isBusy READ IsBusy NOTIFY changed)
    /// Why the last attempt failed; empty when there is no error.
    Q_PROPERTY(QString errorText READ ErrorText NOTIFY changed)
    Q_PROPERTY(bool isCreated READ IsCreated NOTIFY changed)

public:
    using Item = PlayQueue::Item;

    explicit PlaylistAddition(PlaylistContent content);

    bool IsBusy() const { return isBusy_; }
    const QString& ErrorText() const { return errorText_; }
    /// A new playlist was created. Some items may still be missing in it.
    bool IsCreated() const { return created_ != nullptr; }

    // While one of these functions is running, further calls are ignored.

    Q_INVOKABLE void AddTo(Tavu::DetailedItemDataSourceBase* playlist);
    /// Creates the playlist, or adds the missing items when it was created before.
    Q_INVOKABLE void Create(const QString& title);

    /// Ends when the running request ends, whether it fails or not.
    Async::Task<> WaitAsync() const {
        if (run_) co_await run_->Ended();
    }

    /// Removes the error when the user continues, for example with another name.
    Q_INVOKABLE void ForgetError() { Show(isBusy_, {}); }

    /// The playlist, after all items were added; null before.
    const Item& Result() const { return result_; }

signals:
    void changed();
    void completed();

private:
    /// The content of one request.
    struct Piece {
        QString address;                          ///< of an item or of a whole list
        QString section;                          ///< its library section
        std::shared_ptr<BindableBase> tile = {};  ///< null for a list
    };

    Async::Task<> AddToAsync(Item playlist);
    Async::Task<> CreateAsync(QString title);
    Async::Task<> CreatePlaylistAsync(QString title);
    Async::Task<> SendRestAsync(Item playlist);
    /// Starts again with the first piece, unless the last attempt was for the same playlist.
    void SetPlaylist(const ItemKey& playlist);
    TavuNet::PlayQueueClient::LibraryContent NextContent() const;
    void End(const QString& errorText);
    void Show(bool isBusy, const QString& errorText);

    const PlaylistContent content_;
    const OwnClient client_ = MakeOwnClient(content_.container);
    std::vector<Piece> pieces_;
    ItemKey playlist_;            ///< of the last attempt
    std::size_t takenCount_ = 0;  ///< how many pieces `playlist_` already contains
    Item created_;
    Item result_;
    std::optional<Async::Task<>> run_;  ///< the latest attempt
    bool isBusy_ = false;
    QString errorText_;
};

}  // namespace Tavu
