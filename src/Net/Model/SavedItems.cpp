#include "SavedItems.h"

#include <Net/Http/TavuClient.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/TavuTrace.h>

namespace TavuNet {

namespace {

// Servers and players get a selection of what we know (`ToXml`); this is all of it.

void WriteItem(XmlWriter& writer, const TavuItem& item);

void StartElement(XmlWriter& writer, std::string_view name, const PropertyContainer& properties) {
    writer.Start(name);
    writer.Attributes(properties);
}

void WriteRelated(XmlWriter& writer, const TavuRelated& related) {
    StartElement(writer, "Related", related);
    for (const TavuDirectory& directory : related.directories) directory.ToXml(writer);
    for (const TavuHub& hub : related.hubs) hub.ToXml(writer);
    writer.End();
}

void WriteExtras(XmlWriter& writer, const TavuExtras& extras) {
    StartElement(writer, "Extras", extras);
    for (const auto& video : extras.videos) WriteItem(writer, *video);
    writer.End();
}

void WriteItem(XmlWriter& writer, const TavuItem& item) {
    const auto& document = item.SourceDocument();
    StartElement(writer, document ? document->Name(item.SourceElement()) : GetElementName(item.Type()), item);
    if (const auto libraryType = item.Find("libraryType")) writer.Attribute("libraryType", *libraryType);
    if (!item.IsMediaSynthesized())
        for (const auto& media : item.Media()) media->ToXml(writer);
    for (const TavuThumb& thumb : item.Thumbs()) writer.Element("Thumb", thumb);
    for (const TavuLocation& location : item.Locations()) writer.Element("Location", location);
    for (const TavuTag& tag : item.Tags()) writer.Element(tag.name, tag);
    for (const TavuLyricLine& line : item.LyricLines()) line.ToXml(writer);
    for (const TavuHubItem& entry : item.HubItems()) WriteItem(writer, *entry.item);
    for (const TavuRelated& related : item.Related()) WriteRelated(writer, related);
    if (item.Extras()) WriteExtras(writer, *item.Extras());
    if (item.OnDeck()) item.OnDeck()->ToXml(writer);
    for (const TavuNetworkConnection& connection : item.NetworkConnections()) writer.Element("Connection", connection);
    writer.End();
}

/// An item with a text that XML cannot hold is left out.
void TryWriteItem(XmlWriter& writer, const TavuItem& item) {
    const auto before = writer.Now();
    try {
        WriteItem(writer, item);
    } catch (const XmlException& failure) {
        writer.GoBackTo(before);
        TavuTrace::Error("[{0}] - {1} saving {2}: {3}", "SavedItems",
                         GetInnerExceptionChainText(std::current_exception()), item.Address(), failure.what());
    }
}

TavuSourceState ToSource(const TavuAddressableObject& object, const QString& address) {
    const auto& client = object.Client();
    if (!client) return {.address = address};
    return {.connectionDeviceId = client->ConnectionDeviceId(),
            .sender = object.Sender(),
            .timeout = client->Timeout(),
            .address = address};
}

/// Null when the state is of no use (any more).
std::shared_ptr<TavuContainer> ReadContainer(const TavuSourceState& source, const QByteArray& xml) {
    try {
        const auto client = source.connectionDeviceId.isEmpty()
                                ? nullptr
                                : TavuClient::Restore(source.connectionDeviceId, source.timeout);
        return TavuContainer::FromXml(client, source.address, xml, source.sender);
    } catch (const std::exception& failure) {
        TavuTrace::Warning("[{0}] - {1} reading what was saved from {2}: {3}", "SavedItems",
                           GetInnerExceptionChainText(std::current_exception()), source.address, failure.what());
        return nullptr;
    }
}

}  // namespace

TavuItemState ToState(const TavuItem& item) {
    XmlWriter writer;
    StartElement(writer, "MediaContainer", item.containerProperties);
    TryWriteItem(writer, item);
    writer.End();
    return {.source = ToSource(item, item.containerAddress),
            .addressParameters = item.addressParameters.Pairs(),
            .isDetailedItem = item.isDetailedItem,
            .type = item.Type(),
            .xml = writer.Text()};
}

std::shared_ptr<TavuItem> ToItem(const TavuItemState& state) {
    const auto container = ReadContainer(state.source, state.xml);
    if (!container || container->Children().empty()) return nullptr;
    auto item = container->Children().front();
    if (item->Type() != state.type) {  // one that we had made ourselves
        const auto made = std::make_shared<TavuItem>(*container, state.type);
        made->CopyProperties(*item);
        for (const auto& media : item->Media()) made->AddMedia(media);
        item = made;
    }
    for (const auto& [name, value] : state.addressParameters) item->addressParameters.Set(name, value);
    item->isDetailedItem = state.isDetailedItem;
    return item;
}

TavuContainerState ToState(const TavuContainer& container) {
    XmlWriter writer;
    StartElement(writer, "MediaContainer", container);
    for (const auto& item : container.Children()) TryWriteItem(writer, *item);
    writer.End();
    return {.source = ToSource(container, container.address),
            .isArtificial = container.isArtificial,
            .type = container.type,
            .xml = writer.Text()};
}

std::shared_ptr<TavuContainer> ToContainer(const TavuContainerState& state) {
    const auto container = ReadContainer(state.source, state.xml);
    if (!container) return nullptr;
    container->isArtificial = state.isArtificial;
    container->type = state.type;
    return container;
}

// By the alphabet.

void TavuSourceState::Members(Saved& saved) {
    saved("Address", address);
    saved("ConnectionDeviceId", connectionDeviceId);
    saved("Sender", sender);
    saved("Timeout", timeout);
}

void TavuItemState::Members(Saved& saved) {
    saved("AddressParameters", addressParameters);
    saved("IsDetailedItem", isDetailedItem);
    saved("Source", source);
    saved("Type", type);
    saved("Xml", xml);
}

void TavuContainerState::Members(Saved& saved) {
    saved("IsArtificial", isArtificial);
    saved("Source", source);
    saved("Type", type);
    saved("Xml", xml);
}

}  // namespace TavuNet
