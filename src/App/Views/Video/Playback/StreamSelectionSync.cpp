#include "StreamSelectionSync.h"

#include <Foundation/Library/StreamSelection.h>
#include <Net/TavuException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log syncLog{"StreamSelectionSyncClient"};

using StreamPointer = std::shared_ptr<TavuStream>;

/// Prefers formats with a designed look, such as pictures or styled text, to plain text.
int GetSubtitleFidelityRank(const QString& codec) {
    static const std::map<QString, int> ranks{
        {"vobsub", 100}, {"pgs", 100}, {"bmp", 100},   {"dvb", 100}, {"xsub", 100}, {"ass", 92},
        {"usf", 90},     {"ssa", 90},  {"webvtt", 70}, {"tx3g", 50}, {"ttxt", 50},  {"srt", 10},
    };
    const auto known = ranks.find(codec);
    return known == ranks.end() ? 0 : known->second;
}

std::pair<int, int> Rank(const TavuStream& stream) {
    if (stream.Type() == TavuStreamType::Subtitle) return {GetSubtitleFidelityRank(stream.Get("codec")), 0};
    return {stream.Get<int>("channels"), stream.Get<int>("bitrate")};
}

/// Looks only in the first file, whose streams stand for those of the others.
StreamPointer FindBest(const TavuMedia& media, TavuStreamType type, const QString& language) {
    StreamPointer best;
    if (media.Parts().empty()) return best;
    for (const auto& stream : media.Parts().front()->Streams())
        if (stream->Type() == type && stream->Get("language") == language && (!best || Rank(*stream) > Rank(*best)))
            best = stream;
    return best;
}

bool HasLanguage(const TavuMedia& media, TavuStreamType type, const QString& language) {
    const auto isOther = [&](const StreamPointer& stream) {
        return stream->Type() == type && stream->Get("language") != language;
    };
    return std::ranges::none_of(media.Parts(),
                                [&](const auto& part) { return std::ranges::any_of(part->Streams(), isOther); });
}

StreamPointer GetSelected(const TavuMedia& media, TavuStreamType type) {
    return media.Parts().empty() ? nullptr : media.Parts().front()->GetSelectedStream(type);
}

Async::Task<> EnsureSimilarStreamIsSelectedAsync(std::shared_ptr<TavuMedia> source, std::shared_ptr<TavuItem> item,
                                                 std::shared_ptr<TavuMedia> target, TavuStreamType type,
                                                 std::stop_token token) {
    const QString kind = QString::fromLatin1(EnumName(type)).toLower();
    const auto played = GetSelected(*source, type), selected = GetSelected(*target, type);
    const QString language = played ? played->Get("language") : QString();
    if (selected && !language.isEmpty() && HasLanguage(*target, type, language)) {
        syncLog.Debug("Matching {0} stream was already selected ({1})", kind, language);
        co_return;
    }
    if (language.isEmpty()) {
        const bool wereSubtitlesOff = type == TavuStreamType::Subtitle && !played;
        if (!wereSubtitlesOff) co_return;  // the language is unknown, and no audio at all would be the worst guess
        syncLog.Debug("Deselecting all {0} streams (no source language was selected)", kind);
        co_await SelectStreamAsync(item, target, type, TavuStream::NoStreamId, token);
        co_return;
    }
    const auto best = FindBest(*target, type, language);
    if (!best) {
        syncLog.Debug("No {1} {0} stream found in {2}, leaving {3} as the selected stream", kind, language,
                      item->AbsoluteUrl(), selected ? selected->Get("language") : QString("<none>"));
        co_return;
    }
    syncLog.Debug("Selecting compatible {1} {0} stream (source language was {2})", kind, best->Get("language"),
                  language);
    co_await SelectStreamAsync(item, target, type, best->Id(), token);
}

}  // namespace

Async::Task<> TryKeepLanguagesAsync(std::shared_ptr<TavuMedia> source, std::shared_ptr<TavuItem> item,
                                    std::shared_ptr<TavuMedia> target, std::stop_token token) {
    try {
        for (const auto type : {TavuStreamType::Audio, TavuStreamType::Subtitle})
            co_await EnsureSimilarStreamIsSelectedAsync(source, item, target, type, token);
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        syncLog.Failed("keeping the languages");
    }
}

}  // namespace Tavu
