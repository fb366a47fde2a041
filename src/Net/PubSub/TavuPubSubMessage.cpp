#include "TavuPubSubMessage.h"

#include <Net/Model/PropertyContainer.h>
#include <Net/Tools/Text.h>

namespace TavuNet {

namespace {

QString ToQString(std::string_view text) { return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())); }

TavuPubSubCommand ReadCommand(const std::shared_ptr<const Document>& document, Document::Element element) {
    if (document->End(element) != element + 1 || !document->Text(element).empty())
        throw XmlException("A command has nothing in it");
    const PropertyContainer attributes(document, element);
    TavuPubSubCommand command{.commandId = attributes.Get("commandID"),
                              .path = attributes.Get("path"),
                              .clientIdentifier = attributes.Get("clientIdentifier"),
                              .deviceName = attributes.Get("deviceName"),
                              .replyEndpoint = attributes.Get("replyEndpoint"),
                              .query = {}};
    constexpr std::string_view prefix = "query";  // "queryMediaIndex" is the parameter "mediaIndex"
    for (const auto& [name, value] : attributes.Properties())
        if (name.starts_with(prefix) && name != prefix)
            command.query.Set(ToCamelCaseInvariant(ToQString(name.substr(prefix.size()))), ToQString(value));
    return command;
}

}  // namespace

TavuPubSubMessage TavuPubSubMessage::FromXml(const QByteArray& text) {
    const auto document = Document::Read(text);
    if (document->Name(Document::Root) != "Message") throw XmlException("Expected a Message starting XML element.");
    TavuPubSubMessage message;
    for (const auto& [name, value] : document->Attributes(Document::Root))
        if (name != "command") message.attributes.insert(ToQString(name), ToQString(value));
        else message.command = ParseEnum<TavuPubSubCommandId>(value).value_or(TavuPubSubCommandId::Unknown);
    for (const auto child : document->Children(Document::Root))
        if (document->Name(child) == "Command") message.children.push_back(ReadCommand(document, child));
    return message;
}

}  // namespace TavuNet
