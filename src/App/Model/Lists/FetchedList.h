#pragma once

#include <App/Binding/ListModel.h>
#include <Async/Task.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// A list that fetches its items from a server when people come near them, and says how that goes, so that a page can
/// show it. One piece is fetched at a time. After a failure the list waits until somebody asks it again.
class FetchedList : public ListModel {
    Q_OBJECT
    QML_ANONYMOUS

public:
    /// Fetches what comes next, or what failed, and is over when the list has come to rest. It never fails:
    /// `incrementalLoadError` has told of that.
    virtual Async::Task<> LoadMoreItemsAsync(std::stop_token token = {}) = 0;
    /// The last piece could not be fetched.
    bool HasGivenUp() const { return hasGivenUp_; }
    /// The user does not want to try again now. What he comes to from now on is fetched all the same.
    void GoOnLater() { hasGivenUp_ = hasGivenUp_ && !Count(); }
    /// The server's last answer; null before the first.
    const std::shared_ptr<TavuNet::TavuContainer>& LastContainer() const { return lastContainer_; }

signals:
    void incrementalLoadStarting();
    // One of these follows.
    void incrementalLoadComplete();
    void incrementalLoadError(std::exception_ptr error);

    /// An answer of the server.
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
