// The formats in which timelines are sent: XML, read and written by one list of attributes, and request parameters.
#include "TimelineData.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/CheckContainer.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/LenientNumber.h>
#include <Net/Tools/Text.h>
#include <Net/Tracing/Invariant.h>

namespace TavuNet {

namespace {

/// All attributes of a timeline in their order. `Timeline` is const when writing.
template <class Timeline>
void Visit(auto&& attribute, Timeline& timeline) {
    attribute("key", timeline.key);
    attribute("guid", timeline.guid);
    attribute("ratingKey", timeline.ratingKey);
    attribute("url", timeline.url);
    attribute("containerKey", timeline.containerKey);
    attribute("playQueueID", timeline.playQueueId);
    attribute("playQueueItemID", timeline.playQueueItemId);
    attribute("playQueueVersion", timeline.playQueueVersion);
    attribute("state", timeline.playState);
    attribute("time", timeline.position);
    attribute("duration", timeline.duration);
    attribute("videoStreamID", timeline.videoStreamId);
    attribute("audioStreamID", timeline.audioStreamId);
    attribute("subtitleStreamID", timeline.subtitleStreamId);
    attribute("machineIdentifier", timeline.machineIdentifier);
    attribute("address", timeline.address);
    attribute("port", timeline.port);
    attribute("protocol", timeline.protocol);
    attribute("token", timeline.token);
    attribute("status", timeline.status);
    attribute("code", timeline.code);
    attribute("type", timeline.type);
    attribute("itemType", timeline.itemType);
    attribute("mediaIndex", timeline.mediaIndex);
    attribute("partIndex", timeline.partIndex);
    attribute("partCount", timeline.partCount);
    attribute("continuing", timeline.continuing);
    attribute("controllable", timeline.controllable);
    attribute("seekRange", timeline.seekRange);
    attribute("volume", timeline.volume);
    attribute("shuffle", timeline.shuffle);
    attribute("repeat", timeline.repeat);
}

template <class Container>
void VisitRoot(auto&& attribute, Container& container) {
    attribute("location", container.location);
    attribute("commandID", container.commandId);
    attribute("disconnected", container.disconnected);
}

QString ToText(std::integral auto value) { return QString::number(value); }
QString ToText(bool value) { return ToTavuBoolean(value); }
QString ToText(TimelineData::Time time) { return QString::number(time.count()); }
QString ToText(double fraction) { return QString::number(std::llrint(100 * fraction)); }
QString ToText(RepeatType repeat) { return QString::number(static_cast<int>(repeat)); }
QString ToText(const TimelineData::Range& range) { return ToText(range.begin) + '-' + ToText(range.end); }

template <class Enum>
    requires std::is_enum_v<Enum>
QString ToText(Enum value) {
    const std::string_view name = EnumName(value);
    return name.empty() ? QString::number(static_cast<int>(value))
                        : ToCamelCaseInvariant(QString::fromLatin1(name.data(), qsizetype(name.size())));
}

QString ToText(PlayerControllable commands) {
    QStringList names;
    for (int bit = 1; bit <= static_cast<int>(PlayerControl::PlayPause); bit <<= 1)
        if (const PlayerControl command{bit}; commands.testFlag(command)) names += ToText(command);
    return names.isEmpty() ? "none" : names.join(',');
}

struct Writer {
    XmlWriter& xml;

    void operator()(std::string_view name, const QString& text) {
        if (!text.isEmpty()) xml.Attribute(name, text.toStdString());
    }
    template <class Value>
    void operator()(std::string_view name, const std::optional<Value>& value) {
        if (value) (*this)(name, ToText(*value));
    }
};

void WriteTimeline(XmlWriter& xml, TimelineData timeline, TimelineDataContainer::XmlOptions options) {
    // The receiver needs the part of the queue around the present item.
    if (timeline.playQueueItemId && PathParser(timeline.containerKey).IsPlayQueuePath())
        timeline.containerKey =
            StripQueryString(timeline.containerKey) +
            QueryStringBuilder{{"window", "200"}, {"center", QString::number(*timeline.playQueueItemId)}}.ToString();
    if (!options.isSecure) timeline.token.clear();
    if (timeline.continuing == false) timeline.continuing.reset();
    if (timeline.partCount)
        Invariant::Assert(timeline.partIndex && *timeline.partIndex < *timeline.partCount, "A part is one of them");

    xml.Start("Timeline");
    Visit(Writer{xml}, timeline);
    if (options.includeMetadata && timeline.item) timeline.item->ToXml(xml);
    xml.End();
}

/// Leaves out a value that cannot be parsed. Only a boolean fails then, and it is false when it is missing.
struct Reader {
    const Document& document;
    Document::Element element;

    void operator()(std::string_view name, auto& value) {
        Read(document.Find(element, name).value_or(std::string_view()), value);
    }

    static void Read(std::string_view text, QString& value) {
        value = QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
    }
    template <std::integral Integer>
    static void Read(std::string_view text, std::optional<Integer>& value) {
        value = ParseLenient<Integer>(text);
    }
    static void Read(std::string_view text, std::optional<bool>& value) { value = FromTavuBoolean(text); }
    static void Read(std::string_view text, std::optional<TimelineData::Time>& value) {
        if (const auto time = ParseLenientInteger(text)) value.emplace(*time);
    }
    static void Read(std::string_view text, std::optional<double>& value) {
        if (const auto percentage = ParseLenient<int>(text)) value = *percentage / 100.0;
    }
    static void Read(std::string_view text, std::optional<RepeatType>& value) {
        if (const auto repeat = ParseLenient<int>(text)) value = static_cast<RepeatType>(*repeat);
    }
    template <class Enum>
        requires std::is_enum_v<Enum>
    static void Read(std::string_view text, std::optional<Enum>& value) {
        value = ParseEnum<Enum>(text);
    }
    static void Read(std::string_view text, std::optional<PlayerControllable>& value) {
        if (!text.empty()) value = ToFlags<PlayerControl>(QString::fromUtf8(text.data(), qsizetype(text.size())));
    }
    static void Read(std::string_view text, std::optional<TimelineData::Range>& value) {
        const auto middle = text.find('-');
        if (middle == text.npos) return;
        const auto begin = ParseNumber<qint64>(text.substr(0, middle));
        const auto end = ParseNumber<qint64>(text.substr(middle + 1));
        if (begin && end && *end >= 0) value = {TimelineData::Time(*begin), TimelineData::Time(*end)};
    }
};

TimelineData ReadTimeline(const std::shared_ptr<const Document>& document, Document::Element element,
                          const TavuContainer* container) {
    TimelineData timeline;
    Visit(Reader{*document, element}, timeline);
    const Document::Element item = element + 1;
    if (!container || item == document->End(element)) return timeline;
    CheckItem(*document, item);
    if (document->End(item) != document->End(element)) throw XmlException("A timeline has one item at most");
    timeline.item = std::make_shared<TavuItem>(document, item, container->Client(), container->address, *container);
    return timeline;
}

}  // namespace

QByteArray TimelineDataContainer::ToXml(XmlOptions options) const {
    XmlWriter xml;
    xml.Start("MediaContainer");
    VisitRoot(Writer{xml}, *this);
    for (const MediaType mediaType : SupportedMediaTypes)
        if (const auto& timeline = GetTimeline(mediaType)) WriteTimeline(xml, *timeline, options);
    xml.End();
    return xml.Text();
}

TimelineDataContainer TimelineDataContainer::FromXml(QByteArray text, const TavuContainer* container) try {
    const auto document = Document::Read(std::move(text));
    if (document->Name(Document::Root) != "MediaContainer") throw XmlException("These are no timelines");
    TimelineDataContainer timelines;
    VisitRoot(Reader{*document, Document::Root}, timelines);
    for (const auto element : document->Children(Document::Root)) {
        if (document->Name(element) != "Timeline") continue;
        const TimelineData timeline = ReadTimeline(document, element, container);
        if (timeline.type) timelines.GetTimeline(*timeline.type) = timeline;
    }
    return timelines;
} catch (const std::out_of_range& error) {  // an invalid boolean, or a kind of media that has no timeline
    throw XmlException(error.what());
}

void TimelineData::ToTimelineParameters(QueryStringBuilder& parameters) const {
    const auto set = [&](const char* name, const QString& text) {
        if (!text.isEmpty()) parameters.Set(name, text);
    };
    if (isOffline) set("offline", "1");
    if (updatedAt) set("updatedAt", ToText(*updatedAt));
    set("key", key);
    set("guid", guid);
    set("ratingKey", ratingKey);
    set("url", url);
    set("containerKey", containerKey);
    if (playState) set("state", ToText(*playState));
    if (position) set("time", ToText(*position));
    if (duration) set("duration", ToText(*duration));
}

std::optional<TimelineData> TimelineData::FromTimelineParameters(const QueryStringBuilder& parameters) {
    bool isRight = true;
    const auto get = [&]<class Value>(const char* name, std::optional<Value>& value) {
        const std::string text = parameters.Get(name).toStdString();
        if (text.empty()) return;
        Reader::Read(text, value);
        isRight = isRight && value;
    };
    TimelineData timeline;
    get("updatedAt", timeline.updatedAt);
    timeline.key = parameters.Get("key");
    timeline.guid = parameters.Get("guid");
    timeline.ratingKey = parameters.Get("ratingKey");
    timeline.url = parameters.Get("url");
    timeline.containerKey = parameters.Get("containerKey");
    get("state", timeline.playState);
    get("time", timeline.position);
    get("duration", timeline.duration);
    const auto isNegative = [](const std::optional<Time>& time) { return time && time->count() < 0; };
    if (!isRight || isNegative(timeline.position)) return std::nullopt;
    if (isNegative(timeline.duration)) timeline.duration.reset();
    return timeline;
}

}  // namespace TavuNet
