#include "TavuMedia.h"

#include "TavuItem.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>

#include <ranges>

namespace TavuNet {

TavuStream::TavuStream(TavuStreamType type, bool isSelected) {
    Set("streamType", static_cast<int>(type));
    SetSelected(isSelected);
}

const std::shared_ptr<TavuStream>& SelectedStreams::GetStream(TavuStreamType type) const {
    static const std::shared_ptr<TavuStream> none;
    switch (type) {
        case TavuStreamType::Video: return video;
        case TavuStreamType::Audio: return audio;
        case TavuStreamType::Subtitle: return subtitle;
        case TavuStreamType::Lyric: return lyric;
        default: return none;
    }
}

std::shared_ptr<TavuPart> TavuPart::FromXml(const std::shared_ptr<const Document>& document,
                                            Document::Element element) {
    const auto part = std::make_shared<TavuPart>(document, element);
    for (const auto child : document->Children(element))
        if (document->Name(child) == "Stream") part->AddStream(std::make_shared<TavuStream>(document, child));
    return part;
}

void TavuPart::ToXml(XmlWriter& writer) const {
    writer.Start("Part");
    writer.Attributes(*this);
    for (const auto& stream : streams_) writer.Element("Stream", *stream);
    writer.End();
}

std::shared_ptr<TavuItem> TavuPart::Item() const {
    const auto media = Parent();
    return media ? media->Parent() : nullptr;
}

int TavuPart::PartIndex() const {
    const auto media = Parent();
    if (!media) return -1;
    const auto self = std::ranges::find(media->Parts(), this, &std::shared_ptr<TavuPart>::get);
    return self == media->Parts().end() ? -1 : static_cast<int>(self - media->Parts().begin());
}

QString TavuPart::GetTitle() const {
    const auto item = Item();
    if (!item) return {};
    const std::size_t count = Parent()->Parts().size();
    if (count == 1) return item->GetTitle();
    return QStringLiteral("%1 (%2 of %3)")
        .arg(item->GetTitle(), QString::number(PartIndex() + 1), QString::number(count));
}

QString TavuPart::GetFullPath(std::string_view attribute) const {
    const auto item = Item();
    return item ? item->MakeFullPath(Get(attribute)) : Get(attribute);
}

QString TavuPart::GetAbsolute(std::string_view attribute) const {
    const auto item = Item();
    const QString value = Get(attribute);
    return value.isEmpty() || PathHasScheme(value) || !item ? value : item->MakeAbsoluteUrl(value);
}

bool TavuPart::IsVideo() const { return Item() && Item()->IsVideoItem(); }
bool TavuPart::IsMusic() const { return Item() && Item()->IsMusicItem(); }

SelectedStreams TavuPart::GetSelectedStreams() const {
    SelectedStreams selected;
    SelectedStreams first;
    for (const auto& stream : streams_) {
        const auto choose = [&](std::shared_ptr<TavuStream> SelectedStreams::* type) {
            if (!(first.*type)) first.*type = stream;
            if (stream->IsSelected()) selected.*type = stream;
        };
        switch (stream->Type()) {
            case TavuStreamType::Video: choose(&SelectedStreams::video); break;
            case TavuStreamType::Audio: choose(&SelectedStreams::audio); break;
            case TavuStreamType::Subtitle: choose(&SelectedStreams::subtitle); break;
            case TavuStreamType::Lyric: choose(&SelectedStreams::lyric); break;
            default: break;
        }
    }
    if (!selected.video) selected.video = first.video;
    if (!selected.audio) selected.audio = first.audio;
    if (!selected.lyric) selected.lyric = first.lyric;
    return selected;
}

int TavuPart::GetStreamCount(TavuStreamType type) const {
    return static_cast<int>(std::ranges::count(streams_, type, [](const auto& stream) { return stream->Type(); }));
}

std::shared_ptr<TavuMedia> TavuMedia::FromXml(const std::shared_ptr<const Document>& document,
                                              Document::Element element) {
    const auto media = std::make_shared<TavuMedia>(document, element);
    for (const auto child : document->Children(element))
        if (document->Name(child) == "Part") media->AddPart(TavuPart::FromXml(document, child));
    return media;
}

void TavuMedia::ToXml(XmlWriter& writer) const {
    writer.Start("Media");
    writer.Attributes(*this);
    for (const auto& part : parts_) part->ToXml(writer);
    writer.End();
}

void TavuMedia::AddPart(std::shared_ptr<TavuPart> part) {
    part->parent_ = weak_from_this();
    parts_.push_back(std::move(part));
}

std::chrono::milliseconds TavuMedia::Duration() const {
    if (const auto duration = Get<qint64>("duration"); duration > 0) return std::chrono::milliseconds(duration);
    std::chrono::milliseconds sum{};
    for (const auto& part : parts_) sum += part->Duration();
    return sum;
}

std::optional<quint64> TavuMedia::GetTotalSize() const {
    std::optional<quint64> total;
    for (const auto& part : parts_)
        if (part->Has("size")) total = total.value_or(0) + part->Get<quint64>("size");
    return total;
}

MediaResolution TavuMedia::GetVideoResolution() const {
    if (const auto size = MediaResolution::FromWidthAndHeight(*this); size.HasValue()) return size;
    const QString lines = Get("videoResolution");
    int height = Get<int>("height");
    if (!lines.isEmpty()) height = lines.toLower() == "sd" ? StandardDefinitionHeight : Get<int>("videoResolution");
    const auto ratio = Get<std::optional<float>>("aspectRatio");
    const int width = height && ratio ? static_cast<int>(std::clamp(static_cast<float>(height) * *ratio, 0.f, 1e6f))
                                      : Get<int>("width");
    return width > 0 && height > 0 ? MediaResolution{width, height} : MediaResolution();
}

bool TavuMedia::IsAccessible() const {
    return std::ranges::all_of(parts_, [](const auto& part) { return part->IsAccessible(); });
}

bool TavuMedia::IsAccessibilityKnown() const {
    return std::ranges::all_of(parts_, [](const auto& part) { return part->IsAccessibilityKnown(); });
}

std::optional<TavuMedia::PartPosition> TavuMedia::GetPartIndexAndInitialPosition(
    std::chrono::milliseconds position) const {
    std::chrono::milliseconds begin{};
    for (int index = 0; const auto& part : parts_) {
        auto duration = part->Duration();
        if (duration == duration.zero() && parts_.size() == 1) duration = Duration();
        if (duration == duration.zero() && parts_.size() == 1 && Parent()) duration = Parent()->Duration();
        if (position < begin + duration) return PartPosition{index, position - begin};
        begin += duration;
        ++index;
    }
    return std::nullopt;
}

std::chrono::milliseconds TavuMedia::GetPosition(const PartPosition& inPart) const {
    auto position = inPart.initialPosition;
    for (const auto& part : parts_ | std::views::take(std::max(inPart.partIndex, 0))) position += part->Duration();
    return position;
}

}  // namespace TavuNet
