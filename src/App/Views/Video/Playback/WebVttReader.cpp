#include "WebVttReader.h"

#include <QRegularExpression>

#include <optional>

namespace Tavu {

namespace {

/// The limit for a block that does not end; hundreds of times longer than any readable text.
constexpr qsizetype largestBlock = 1 << 20;

/// "01:02:03.400"; the hours may be missing.
std::optional<std::chrono::milliseconds> ToTime(const QByteArray& text) {
    static const QRegularExpression form("^(?:(\\d{1,4}):)?(\\d\\d):(\\d\\d)\\.(\\d{3})$");
    const auto match = form.match(QLatin1StringView(text));
    if (!match.hasMatch()) return {};
    const auto number = [&](int group) { return match.captured(group).toLongLong(); };
    return std::chrono::hours(number(1)) + std::chrono::minutes(number(2)) + std::chrono::seconds(number(3)) +
           std::chrono::milliseconds(number(4));
}

/// "<v Bram>Law &amp; order</v>" says "Law & order".
QString ToPlainText(const QByteArray& markup) {
    static const QRegularExpression tag("<[^>]*>");
    QString text = QString::fromUtf8(markup).remove(tag);
    constexpr std::pair<const char*, char16_t> characters[] = {{"&lt;", '<'},     {"&gt;", '>'},     {"&nbsp;", 0xA0},
                                                               {"&lrm;", 0x200E}, {"&rlm;", 0x200F}, {"&amp;", '&'}};
    for (const auto& [name, character] : characters) text.replace(QLatin1StringView(name), QChar(character));
    return text.trimmed();
}

/// None for notes and styles, which have no times.
std::optional<SubtitleCue> ReadCue(const QByteArray& block) {
    qsizetype place = 0;
    for (int line = 0; line < 2; ++line) {  // the first line may be the name of the cue
        const qsizetype lineEnd = block.indexOf('\n', place);
        const QList<QByteArray> words = block.mid(place, lineEnd - place).simplified().split(' ');
        if (words.size() >= 3 && words[1] == "-->") {
            const auto begin = ToTime(words[0]), end = ToTime(words[2]);
            const QString text = lineEnd < 0 ? QString() : ToPlainText(block.mid(lineEnd));
            if (!begin || !end || text.isEmpty()) return {};
            return SubtitleCue{*begin, *end, text};
        }
        if (lineEnd < 0) return {};
        place = lineEnd + 1;
    }
    return {};
}

}  // namespace

std::vector<SubtitleCue> WebVttReader::Read(const QByteArray& piece) {
    rest_ += QByteArray(piece).replace('\r', "");
    std::vector<SubtitleCue> cues;
    qsizetype place = 0;
    for (qsizetype end = 0; (end = rest_.indexOf("\n\n", place)) >= 0; place = end + 2) {
        const QByteArray block = rest_.mid(place, end - place).trimmed();
        if (!hasBegun_ && !block.startsWith("WEBVTT") && !block.startsWith("\xEF\xBB\xBFWEBVTT"))
            throw MalformedSubtitles("These subtitles are no WebVTT");
        hasBegun_ = true;
        if (auto cue = ReadCue(block)) cues.push_back(*std::move(cue));
    }
    rest_.remove(0, place);
    if (rest_.size() > largestBlock) throw MalformedSubtitles("These subtitles do not come to an end");
    return cues;
}

}  // namespace Tavu
