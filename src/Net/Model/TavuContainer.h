#pragma once

#include "TavuItem.h"

namespace TavuNet {

enum class FailedItems { EndTheWrite, LogAndSkip };

/// A server's answer: a list of items, with attributes of its own. Like everything that hangs on it, it belongs to one
/// thread at a time: the thread pool reads it and hands it over.
///
/// Behind it stands a `Document`, which holds the whole answer in a few flat arrays, and nothing else: items are
/// objects that look into it, made when somebody first asks for them, and so is what stands below an item. That cannot
/// fail, because `FromXml` finds whatever makes an answer unreadable.
class TavuContainer : public TavuAddressableObject {
public:
    using Items = std::vector<std::shared_ptr<TavuItem>>;

    /// Reads an answer that came by `client` from `address`. Fails with a `TavuException` when the server reports an
    /// error or sends what we do not know, with an `XmlException` for everything else that is wrong. For the thread
    /// pool.
    static std::shared_ptr<TavuContainer> FromXml(std::shared_ptr<const TavuClient> client, QString address,
                                                  QByteArray text, DocumentSender sender = DocumentSender::Anybody);

    /// An empty one.
    TavuContainer(std::shared_ptr<const TavuClient> client, TavuItemType type, QString address);
    /// `source` with other items.
    TavuContainer(const TavuContainer& source, Items children);

    /// As a `MediaContainer`, whatever it was.
    void ToXml(XmlWriter& writer, FailedItems failedItems) const;

    TavuItemType type;
    QString address;            ///< relative addresses of the items begin here
    bool isArtificial = false;  ///< put together by us
    bool isSynthetic = false;   ///< stands for something that another player reported

    Items& Children() { return ReadItems(); }
    const Items& Children() const { return ReadItems(); }

    std::shared_ptr<const TavuClient> Client() const override { return client_; }
    QString GetAddress() const override { return address; }
    QString GetFullPath(std::string_view attribute) const override;
    QString MakeFullPath(const QString& path) const;
    /// Complete where the client is known, with the access token where the rules allow it.
    QString MakeAbsoluteUrl(const QString& path) const;

    bool IsLibraryContainer() const { return Find("identifier") == LibraryIdentifier; }
    void SetLibraryContainer(bool isLibrary);
    std::optional<MediaType> LeafMediaType() const { return ToMediaType(ToLeafType(type)); }

private:
    TavuContainer(std::shared_ptr<const TavuClient> client, QString address,
                  const std::shared_ptr<const Document>& document);

    /// What was fetched from the account's media node, whoever fetched it, belongs to the node's own client.
    void ComeByNode();
    Items& ReadItems() const;

    std::shared_ptr<const TavuClient> client_;
    mutable std::optional<Items> children_;  ///< none until somebody asks
};

}  // namespace TavuNet
