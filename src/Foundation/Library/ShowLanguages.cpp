#include "ShowLanguages.h"

#include "StreamSelection.h"

#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/TavuServerManager.h>

#include <map>
#include <mutex>

namespace Tavu {

using namespace TavuNet;

namespace {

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

/// The user, the server, the show on it, and the kind of stream.
using ShowKey = std::tuple<qint64, QString, QString, TavuStreamType>;

ShowKey ToShowKey(const TavuItem& episode, TavuStreamType type) {
    return {TavuServerManager::Published()->MyTavuAccount().id, OriginalKeyOf(episode).first,
            episode.Get("grandparentRatingKey"), type};
}

struct {
    std::mutex mutex;
    std::map<ShowKey, QString> languages;  ///< empty for no subtitles
} lastChoices;

}  // namespace

std::shared_ptr<TavuStream> FindBestStream(const TavuMedia& media, TavuStreamType type, const QString& language) {
    std::shared_ptr<TavuStream> best;
    if (media.Parts().empty()) return best;
    for (const auto& stream : media.Parts().front()->Streams())
        if (stream->Type() == type && stream->Get("language") == language && (!best || Rank(*stream) > Rank(*best)))
            best = stream;
    return best;
}

void RememberShowLanguage(const TavuItem& item, const TavuMedia& media, TavuStreamType type) {
    if (!item.IsEpisodeItem() || media.Parts().empty()) return;
    const auto stream = media.Parts().front()->GetSelectedStream(type);
    const QString language = stream ? stream->Get("language") : QString();
    const std::scoped_lock lock(lastChoices.mutex);
    // Other episodes cannot follow the choice of a stream whose language is unknown.
    if (stream && language.isEmpty()) lastChoices.languages.erase(ToShowKey(item, type));
    else lastChoices.languages[ToShowKey(item, type)] = language;
}

void ApplyShowLanguages(const TavuItem& copy) {
    if (!copy.IsEpisodeItem() || copy.Media().empty() || copy.Media().front()->Parts().empty()) return;
    const TavuMedia& media = *copy.Media().front();
    const std::scoped_lock lock(lastChoices.mutex);
    for (const auto type : {TavuStreamType::Audio, TavuStreamType::Subtitle}) {
        const auto wanted = lastChoices.languages.find(ToShowKey(copy, type));
        if (wanted == lastChoices.languages.end()) continue;
        const QString& language = wanted->second;
        const auto selected = media.Parts().front()->GetSelectedStream(type);
        if (selected && selected->Get("language") == language) continue;  // it may be this episode's own choice
        const auto best = language.isEmpty() ? nullptr : FindBestStream(media, type, language);
        if (best || language.isEmpty())
            MarkSelectedStream(copy, media, type, best ? best->Id() : TavuStream::NoStreamId);
    }
}

}  // namespace Tavu
