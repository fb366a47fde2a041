#pragma once

#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>

namespace Tavu {

/// What a list reads from a server, piece by piece. Each reads it once: a list that starts over gets a new one. Made
/// with `Async::Make`. Main thread only.
class Listing : public Async::Object {
public:
    using Container = std::shared_ptr<TavuNet::TavuContainer>;

    virtual ~Listing() = default;

    /// The next items, `count` or about as many; none only at the end. When it fails, the next call asks for the same.
    virtual Async::Task<Container> ReadAsync(int count, std::stop_token token) = 0;
    /// Whether there is nothing more to read.
    bool IsComplete() const { return isComplete_; }
    /// One of those that it has read. All behind it have moved up on the server.
    virtual void OnItemDeleted() {}

protected:
    explicit Listing(bool isComplete) : isComplete_(isComplete) {}

    bool isComplete_;
};

/// What the server sends in windows: a library section, a folder, what a search has found.
class IncrementalLoadingContainer : public Listing {
public:
    /// `start` is for who has the first items already.
    IncrementalLoadingContainer(TavuNet::TavuClient::Pointer client, QString address, int start = 0);
    Async::Task<Container> ReadAsync(int count, std::stop_token token) override;
    void OnItemDeleted() override { --start_; }

private:
    const TavuNet::TavuClient::Pointer client_;
    const QString address_;
    int start_;
};

/// What several conditions have in common that the server cannot join. Each condition is a group of addresses, and
/// holds for the items of any of them. It comes in one piece.
class IntersectingContainer : public Listing {
public:
    using Addresses = std::vector<QStringList>;

    IntersectingContainer(TavuNet::TavuClient::Pointer client, Addresses addresses);
    Async::Task<Container> ReadAsync(int count, std::stop_token token) override;

private:
    const TavuNet::TavuClient::Pointer client_;
    const Addresses addresses_;
};

/// What the server divides into pages itself, as channels do: the last item of a page leads to the next.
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
