#include "TavuContainer.h"

#include "CheckContainer.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tracing/Log.h>

namespace TavuNet {

std::shared_ptr<TavuContainer> TavuContainer::FromXml(std::shared_ptr<const TavuClient> client, QString address,
                                                      QByteArray text, DocumentSender sender) {
    const auto document = Document::Read(std::move(text), sender);
    CheckContainer(*document);
    return std::shared_ptr<TavuContainer>(new TavuContainer(std::move(client), std::move(address), document));
}

TavuContainer::TavuContainer(std::shared_ptr<const TavuClient> client, QString address,
                             const std::shared_ptr<const Document>& document)
    : TavuAddressableObject(document, Document::Root),
      type(GetItemType(*document, Document::Root)),
      address(std::move(address)),
      client_(std::move(client)) {
    UseClientOfMediaNode();
}

TavuContainer::TavuContainer(std::shared_ptr<const TavuClient> client, TavuItemType type, QString address)
    : type(type), address(std::move(address)), client_(std::move(client)), children_(Items()) {
    UseClientOfMediaNode();
}

TavuContainer::TavuContainer(const TavuContainer& source, Items children)
    : TavuAddressableObject(source),
      type(source.type),
      address(source.address),
      isArtificial(source.isArtificial),
      isSynthetic(source.isSynthetic),
      client_(source.Client() ? TavuClient::FromItem(source) : nullptr),
      children_(std::move(children)) {
    const int count = static_cast<int>(children_->size());
    Set("size", count);
    Set("totalSize", count);
}

void TavuContainer::UseClientOfMediaNode() {
    if (!MyTavuHosts::IsTheNodeHost(QUrl(address).host())) return;
    client_ = client_ ? TavuClient::FromMyTavuNode(client_->Timeout()) : TavuClient::FromMyTavuNode();
    address = ToRelativeUri(address);
}

void TavuContainer::ToXml(XmlWriter& writer, FailedItems failedItems) const {
    writer.Start("MediaContainer");
    writer.Attributes(*this);
    for (const auto& item : Children()) {
        const auto before = writer.CurrentPosition();
        try {
            item->ToXml(writer);
        } catch (const XmlException&) {
            if (failedItems == FailedItems::EndTheWrite) throw;
            writer.DiscardAfter(before);
            Log("TavuContainer").Failed("serializing item");
        }
    }
    writer.End();
}

TavuContainer::Items& TavuContainer::ReadItems() const {
    if (!children_) {
        children_.emplace();
        const auto& document = SourceDocument();
        const PropertyContainer properties(document, Document::Root);  // as the server sent them
        for (const auto element : document->Children(Document::Root))
            children_->push_back(std::make_shared<TavuItem>(document, element, client_, address, properties));
    }
    return *children_;
}

QString TavuContainer::GetFullPath(std::string_view attribute) const {
    const QString path = Get(attribute);
    return path.isEmpty() ? path : MakeFullPath(path);
}

QString TavuContainer::MakeFullPath(const QString& path) const { return CombinePaths(address, path); }

void TavuContainer::SetLibraryContainer(bool isLibrary) {
    if (isLibrary) Set("identifier", LibraryIdentifier);
    else Delete("identifier");
}

}  // namespace TavuNet
