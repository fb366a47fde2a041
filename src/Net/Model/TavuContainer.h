#pragma once

#include "TavuItem.h"

namespace TavuNet {

enum class FailedItems { EndTheWrite, LogAndSkip };

/// A server's answer: a list of items, with attributes of its own. Like all objects in it, it belongs to one thread at
/// a time: the thread pool parses it and hands it over.
///
/// A `Document` holds the whole answer in a few flat arrays. Items, and the objects below an item, are views into it
/// that are created on first access. That cannot fail, because `FromXml` has validated the whole answer.
class TavuContainer : public TavuAddressableObject {
public:
    using Items = std::vector<std::shared_ptr<TavuItem>>;

    /// Parses an answer that `client` received from `address`. Fails with a `TavuException` when the server reports an
    /// error or sends an unknown element, and with an `XmlException` for everything else that is wrong. For the thread
    /// pool.
    static std::shared_ptr<TavuContainer> FromXml(std::shared_ptr<const TavuClient> client, QString address,
                                                  QByteArray text, DocumentSender sender = DocumentSender::Anybody);

    /// An empty container.
    TavuContainer(std::shared_ptr<const TavuClient> client, TavuItemType type, QString address);
    /// `source` with other items.
    TavuContainer(const TavuContainer& source, Items children);

    /// Writes the container as a "MediaContainer" element, whatever its original name was.
    void ToXml(XmlWriter& writer, FailedItems failedItems) const;

    TavuItemType type;
    QString address;            ///< the base for relative addresses of the items
    bool isArtificial = false;  ///< put together by us
    bool isSynthetic = false;   ///< stands for something that another player reported

    Items& Children() { return ReadItems(); }
    const Items& Children() const { return ReadItems(); }

    std::shared_ptr<const TavuClient> Client() const override { return client_; }
    QString GetAddress() const override { return address; }
    QString GetFullPath(std::string_view attribute) const override;
    QString MakeFullPath(const QString& path) const;

    bool IsLibraryContainer() const { return Find("identifier") == LibraryIdentifier; }
    void SetLibraryContainer(bool isLibrary);
    std::optional<MediaType> LeafMediaType() const { return ToMediaType(ToLeafType(type)); }

private:
    TavuContainer(std::shared_ptr<const TavuClient> client, QString address,
                  const std::shared_ptr<const Document>& document);

    /// Replaces the client when the container came from the account service's media node: whichever client fetched it,
    /// it then belongs to the client for the node.
    void UseClientOfMediaNode();
    Items& ReadItems() const;

    std::shared_ptr<const TavuClient> client_;
    mutable std::optional<Items> children_;  ///< created on first access
};

}  // namespace TavuNet
