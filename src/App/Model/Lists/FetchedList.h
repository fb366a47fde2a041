#pragma once

#include <App/Binding/ListModel.h>
#include <Async/Scope.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// A list that fetches its items from a server as people scroll towards them, and signals progress and failure, so that
/// a page can show them. Fetches one piece at a time. After a failure it waits until it is asked again.
class FetchedList : public ListModel {
    Q_OBJECT
    QML_ANONYMOUS

public:
    /// Fetches the next piece, or the one that failed, and ends when the list loads nothing any more. It never fails
    /// itself: `incrementalLoadError` reports failures.
    Async::Task<> LoadMoreItemsAsync(std::stop_token token = {});
    /// The last piece could not be fetched.
    bool HasGivenUp() const { return hasGivenUp_; }
    /// Call this when the user does not want to try again now. Rows that people scroll to later are fetched all the
    /// same.
    void GoOnLater() { hasGivenUp_ = hasGivenUp_ && !Count(); }
    /// The server's last answer; null before the first.
    const std::shared_ptr<TavuNet::TavuContainer>& LastContainer() const { return lastContainer_; }

signals:
    void incrementalLoadStarting();
    // One of these two follows each `incrementalLoadStarting`.
    void incrementalLoadComplete();
    void incrementalLoadError(std::exception_ptr error);

    /// The server has answered.
    void containerAvailable(std::shared_ptr<TavuNet::TavuContainer> container);
    void cameToRest();

protected:
    /// Fetches all that is wanted, beginning in a later event. Does nothing while that is under way.
    void LoadWanted();
    /// Cancels the request that is under way, since its answer is of no use any more.
    void GiveUpLoading();
    void SetLastContainer(std::shared_ptr<TavuNet::TavuContainer> container) {
        lastContainer_ = std::move(container);
        emit containerAvailable(lastContainer_);
    }

    bool hasGivenUp_ = false;

private:
    virtual void WantMore() = 0;
    virtual bool IsMoreWanted() = 0;
    /// Fetches the next piece that is wanted, and adds it to the list.
    virtual Async::Task<> ReadPieceAsync(std::stop_token token) = 0;

    Async::Task<> LoadWantedAsync(std::stop_token token);
    Async::Task<> LoadPieceAsync(std::stop_token token);

    bool isLoading_ = false;
    Async::Latest piece_{Token()};
    std::shared_ptr<TavuNet::TavuContainer> lastContainer_;
};

}  // namespace Tavu
