#include "TavuHub.h"

#include "TavuItem.h"

namespace TavuNet {

TavuDirectory::TavuDirectory(const std::shared_ptr<const Document>& document, Document::Element element)
    : TavuObject(document, element) {
    for (const auto child : document->Children(element)) tags_.emplace_back(document, child);
}

TavuHub::TavuHub(const TavuItem& parent, Document::Element element) : TavuObject(parent.SourceDocument(), element) {
    const auto& document = SourceDocument();
    for (const auto child : document->Children(element)) {
        const std::string_view name = document->Name(child);
        if (name == "Directory") {
            items.push_back({{}, std::make_shared<TavuDirectory>(document, child), TavuHubItemType::Directory});
        } else if (name == "Video" || name == "Photo") {
            const auto type = name == "Video" ? TavuHubItemType::Video : TavuHubItemType::Photo;
            items.push_back({parent.ReadItem(child), {}, type});
        }
    }
}

void TavuHub::ToXml(XmlWriter& writer) const {
    writer.Start("Hub");
    writer.Attributes(*this);
    for (const auto& [item, directory, type] : items) {
        if (item) item->ToXml(writer);
        else directory->ToXml(writer);
    }
    writer.End();
}

TavuRelated::TavuRelated(const TavuItem& parent, Document::Element element)
    : TavuObject(parent.SourceDocument(), element) {
    const auto& document = SourceDocument();
    for (const auto child : document->Children(element)) {
        if (document->Name(child) == "Directory") directories.emplace_back(document, child);
        else if (document->Name(child) == "Hub") hubs.emplace_back(parent, child);
    }
}

TavuExtras::TavuExtras(const TavuItem& parent, Document::Element element)
    : TavuObject(parent.SourceDocument(), element) {
    for (const auto child : SourceDocument()->Children(element))
        if (SourceDocument()->Name(child) == "Video") videos.push_back(parent.ReadItem(child));
}

TavuVideo::TavuVideo(const std::shared_ptr<const Document>& document, Document::Element element)
    : TavuObject(document, element) {
    for (const auto child : document->Children(element)) {
        if (document->Name(child) == "Media") media = TavuMedia::FromXml(document, child);
        else tags_.emplace_back(document, child);
    }
}

void TavuVideo::ToXml(XmlWriter& writer) const {
    writer.Start("Video");
    writer.Attributes(*this);
    if (media) media->ToXml(writer);
    writer.End();
}

TavuOnDeck::TavuOnDeck(const std::shared_ptr<const Document>& document, Document::Element element)
    : TavuObject(document, element) {
    for (const auto child : document->Children(element))
        if (document->Name(child) == "Video") video.emplace(document, child);
}

void TavuOnDeck::ToXml(XmlWriter& writer) const {
    writer.Start("OnDeck");
    writer.Attributes(*this);
    if (video) video->ToXml(writer);
    writer.End();
}

}  // namespace TavuNet
