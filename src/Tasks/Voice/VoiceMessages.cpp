#include "VoiceMessages.h"

#include <Net/Services/Resources.h>

#include <QObject>

namespace Tavu {

using namespace TavuNet;
using Platform::VoiceMessage;
using Platform::VoiceQuestion;
using Platform::VoiceTile;

namespace {

constexpr std::size_t maxTitlesToSpeak = 3;

QString GetText(const QString& key, const QStringList& arguments = {}) {
    QString text = TavuNet::Resources::GetString(key);
    for (qsizetype i = 0; i < arguments.size(); ++i) text.replace('%' + QString::number(i + 1), arguments[i]);
    return text;
}

VoiceQuestion GetQuestion(const QString& name) {
    return {.message = GetVoiceMessage(name),
            .repeatMessage = {GetText(name + "TextReprompt"), GetText(name + "VoiceReprompt")}};
}

/// "Which one? Harbour, Small Harbours, or Harbour Lights"
QString BuildVocalResponseString(const QString& question, const TavuContainer::Items& items) {
    QString text = question;
    for (const auto& item : items)
        text += item == items.back() ? QObject::tr(" or %1").arg(item->GetTitle()) : ' ' + item->GetTitle() + ',';
    return text;
}

/// The details that tell the item from others with the same title.
VoiceTile BuildContentTile(std::size_t position, const TavuItem& item) {
    VoiceTile tile{.title = QStringLiteral("%1. %2").arg(QString::number(position), item.GetTitle())};
    switch (item.Type()) {
        case TavuItemType::MovieItem:
            tile.firstLine = item.GetFirstTag("Director");
            tile.secondLine = item.Get("year");
            break;
        case TavuItemType::EpisodeItem:
            tile.firstLine = item.Get("grandparentTitle");
            tile.secondLine = item.Get("originallyAvailableAt");
            break;
        case TavuItemType::TrackItem:
            tile.firstLine = item.Get("grandparentTitle");
            tile.secondLine = item.Get("parentTitle");
            break;
        case TavuItemType::ShowDirectory: tile.secondLine = item.Get("year"); break;
        case TavuItemType::ArtistDirectory: break;
        case TavuItemType::AlbumDirectory:
            tile.firstLine = item.Get("year");
            tile.secondLine = item.Get("parentTitle");
            break;
        default:
            if (const QString count = item.Get("leafCount"); !count.isEmpty())
                tile.firstLine = QObject::tr("%1 Items").arg(count);
    }
    return tile;
}

}  // namespace

VoiceMessage GetVoiceMessage(const QString& name, const QStringList& arguments) {
    return {.text = GetText(name + "Text", arguments), .voice = GetText(name + "Voice", arguments)};
}

VoiceQuestion DisambiguateByTitle(const TavuContainer::Items& items) {
    VoiceQuestion question = GetQuestion("TitleDisambiguation");
    if (items.size() <= maxTitlesToSpeak)
        question.message.voice = BuildVocalResponseString(question.message.voice, items);
    for (const auto& item : items) question.tiles << BuildContentTile(question.tiles.size() + 1, *item);
    return question;
}

VoiceQuestion ContinueWatching() { return GetQuestion("ContinueWatching"); }

}  // namespace Tavu
