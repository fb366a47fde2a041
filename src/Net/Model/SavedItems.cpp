#include "SavedItems.h"

#include <Net/Devices/Addresses.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tracing/Log.h>

#include <algorithm>

namespace TavuNet {

namespace {

// Unlike `ToXml`, which writes a selection for servers and players, these functions write everything that we know of an
// item.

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

/// Leaves out an item that has a text which XML cannot hold.
void TryWriteItem(XmlWriter& writer, const TavuItem& item) {
    const auto before = writer.CurrentPosition();
    try {
        WriteItem(writer, item);
    } catch (const XmlException&) {
        writer.DiscardAfter(before);
        Log("SavedItems").Failed("saving {0}", item.Address());
    }
}

TavuSourceState ToSource(const TavuAddressableObject& object, const QString& address) {
    const auto& client = object.Client();
    if (!client) return {.address = address};
    const bool isStranger = client->DeviceId().isEmpty() && !client->IsMyTavu();
    return {.connectionDeviceId = isStranger ? QString() : client->ConnectionDeviceId(),
            .sender = object.Sender(),
            .strangerAddress = isStranger ? SafeToString(client->Address()) : QString(),
            .timeout = client->Timeout(),
            .address = address};
}

TavuClient::Pointer RestoreClient(const TavuSourceState& source) {
    if (!source.strangerAddress.isEmpty()) return TavuClient::FromAbsoluteUrl(source.strangerAddress, source.timeout);
    if (source.connectionDeviceId.isEmpty()) return nullptr;
    return TavuClient::Restore(source.connectionDeviceId, source.timeout);
}

/// Null when the saved state is damaged, or its server is no longer known.
std::shared_ptr<TavuContainer> ReadContainer(const TavuSourceState& source, const QByteArray& xml) {
    try {
        return TavuContainer::FromXml(RestoreClient(source), source.address, xml, source.sender);
    } catch (const std::exception&) {
        Log("SavedItems").Failed(TavuEventLevel::Warning, "reading what was saved from {0}", source.address);
        return nullptr;
    }
}

bool AreEqual(const PropertyContainer& some, const PropertyContainer& others) {
    return std::ranges::equal(some.Properties(), others.Properties(), [](const Property& one, const Property& other) {
        return one.name == other.name && one.value == other.value;
    });
}

/// The saved states of a list of items. The items may come from many servers and libraries, as in a play queue;
/// adjacent items from the same container share one state.
QList<TavuItemState> ToStates(const std::vector<const TavuItem*>& items) {
    QList<TavuItemState> states;
    XmlWriter writer;
    const PropertyContainer* container = nullptr;
    const auto finish = [&] {
        if (!container) return;
        writer.End();
        states.back().xml = writer.Text();
    };
    for (const TavuItem* item : items) {
        const TavuItemState state{.source = ToSource(*item, item->containerAddress),
                                  .addressParameters = item->addressParameters.Pairs(),
                                  .isDetailedItem = item->isDetailedItem,
                                  .type = item->Type()};
        if (!container || state != states.back() || !AreEqual(*container, item->containerProperties)) {
            finish();
            writer = XmlWriter();
            container = &item->containerProperties;
            StartElement(writer, "MediaContainer", *container);
            states.push_back(state);
        }
        TryWriteItem(writer, *item);
    }
    finish();
    return states;
}

/// The items of a saved state; none when it is damaged, or its server is no longer known.
TavuContainer::Items ToItems(const TavuItemState& state) {
    const auto container = ReadContainer(state.source, state.xml);
    if (!container) return {};
    for (auto& item : container->Children()) {
        if (item->Type() != state.type) {  // an item that no server sent, but that we created
            const auto made = std::make_shared<TavuItem>(*container, state.type);
            made->CopyProperties(*item);
            if (!item->IsMediaSynthesized())
                for (const auto& media : item->Media()) made->AddMedia(media);
            item = made;
        }
        for (const auto& [name, value] : state.addressParameters) item->addressParameters.Set(name, value);
        item->isDetailedItem = state.isDetailedItem;
    }
    return container->Children();
}

}  // namespace

TavuItemState ToState(const TavuItem& item) { return ToStates({&item}).front(); }

std::shared_ptr<TavuItem> ToItem(const TavuItemState& state) {
    const auto items = ToItems(state);
    return items.empty() ? nullptr : items.front();
}

TavuContainerState ToState(const TavuContainer& container) {
    XmlWriter writer;
    StartElement(writer, "MediaContainer", container);
    writer.End();
    std::vector<const TavuItem*> items;
    for (const auto& item : container.Children()) items.push_back(item.get());
    return {.source = ToSource(container, container.address),
            .isArtificial = container.isArtificial,
            .isSynthetic = container.isSynthetic,
            .type = container.type,
            .xml = writer.Text(),
            .items = ToStates(items)};
}

std::shared_ptr<TavuContainer> ToContainer(const TavuContainerState& state) {
    const auto container = ReadContainer(state.source, state.xml);
    if (!container) return nullptr;
    container->isArtificial = state.isArtificial;
    container->isSynthetic = state.isSynthetic;
    container->type = state.type;
    for (const TavuItemState& items : state.items)
        std::ranges::copy(ToItems(items), std::back_inserter(container->Children()));
    return container;
}

// The file format wants the members in alphabetical order (`Saved.h`).

void TavuSourceState::Members(Saved& saved) {
    saved("Address", address);
    saved("ConnectionDeviceId", connectionDeviceId);
    saved("Sender", sender);
    saved("StrangerAddress", strangerAddress);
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
    saved("IsSynthetic", isSynthetic);
    saved("Items", items);
    saved("Source", source);
    saved("Type", type);
    saved("Xml", xml);
}

}  // namespace TavuNet
