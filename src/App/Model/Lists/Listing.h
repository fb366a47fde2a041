#pragma once

#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// A source from which a list reads its items, piece by piece. Each listing is read once: a list that starts over gets
/// a new one. Made with `Async::Make`. Main thread only.
class Listing : public Async::Object {
public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    virtual ~Listing() = default;

    /// The next items, `count` or about as many; none only at the end. When it fails, the next call asks for the same.
    virtual Async::Task<Container> ReadAsync(int count, std::stop_token token) = 0;
    /// Whether there is nothing more to read.
    bool IsComplete() const { return isComplete_; }
    /// Call this when an item that was read is deleted: all items after it have moved up on the server.
    virtual void OnItemDeleted() {}

protected:
    explicit Listing(bool isComplete) : isComplete_(isComplete) {}

    bool isComplete_;
};

/// Reads a list that the server sends in windows of a given start and size: a library section, a folder, the results of
/// a search.
class IncrementalLoadingContainer : public Listing {
public:
    /// `start` is the number of items that the caller has already.
    IncrementalLoadingContainer(TavuNet::TavuClient::Pointer client, QString address, int start = 0);
    Async::Task<Container> ReadAsync(int count, std::stop_token token) override;
    void OnItemDeleted() override { --start_; }

private:
    const TavuNet::TavuClient::Pointer client_;
    const QString address_;
    int start_;
};

/// Reads the items that meet several conditions, which the server cannot combine. Each condition is a group of
/// addresses, and holds for the items of any of them. All items come in one piece.
class IntersectingContainer : public Listing {
public:
    using Addresses = std::vector<QStringList>;

    IntersectingContainer(TavuNet::TavuClient::Pointer client, Addresses addresses);
    Async::Task<Container> ReadAsync(int count, std::stop_token token) override;

private:
    const TavuNet::TavuClient::Pointer client_;
    const Addresses addresses_;
};

/// Reads a list that the server itself divides into pages, as channels do: the last item of a page has the address of
/// the next.
class IncrementalLoadingPagedContainer : public Listing {
public:
    IncrementalLoadingPagedContainer(TavuNet::TavuClient::Pointer client, Container firstPage);
    Async::Task<Container> ReadAsync(int count, std::stop_token token) override;

private:
    const TavuNet::TavuClient::Pointer client_;
    Container firstPage_;  ///< null once it has been read
    QString nextPageAddress_;
};

}  // namespace Tavu
