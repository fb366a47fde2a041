#pragma once

#include <App/Binding/ListModel.h>
#include <Async/Task.h>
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
    virtual Async::Task<> LoadMoreItemsAsync(std::stop_token token = {}) = 0;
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
    void SetLastContainer(std::shared_ptr<TavuNet::TavuContainer> container) {
        lastContainer_ = std::move(container);
        emit containerAvailable(lastContainer_);
    }

    bool hasGivenUp_ = false;

private:
    std::shared_ptr<TavuNet::TavuContainer> lastContainer_;
};

}  // namespace Tavu
