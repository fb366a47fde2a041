#include "VoiceCommands.h"

#include <Platform/Storage/Folders.h>
#include <Platform/Storage/WholeFile.h>

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QXmlStreamReader>

#include <algorithm>

namespace Platform {

namespace {

QString Folder() { return DataFolder() + "/VoiceCommands/"; }
QString DefinitionsFile() { return Folder() + "Definitions.xml"; }
QString PhrasesFile(const QString& list) { return Folder() + list + ".json"; }

void Write(const QString& path, const QByteArray& content) {
    QDir().mkpath(Folder());
    WriteWholeFile(path, content);
}

QStringList ReadPhrases(const QString& list) {
    QFile file(PhrasesFile(list));
    if (!file.open(QIODevice::ReadOnly)) return {};
    return QJsonDocument::fromJson(file.readAll()).toVariant().toStringList();
}

/// The rest of `text` after the words of `phrase`; none when it does not begin with them.
std::optional<QStringView> Behind(QStringView text, QStringView phrase, Qt::CaseSensitivity letters) {
    if (phrase.isEmpty() || !text.startsWith(phrase, letters)) return std::nullopt;
    text = text.sliced(phrase.size());
    if (text.isEmpty()) return text;
    return text.front() == ' ' ? std::optional(text.sliced(1)) : std::nullopt;
}

QString Unwrapped(const QString& word) { return word.sliced(1).chopped(1); }

}  // namespace

QString WithOtherAnd(const QString& words) {
    QString others = words;
    others.replace(" and ", " & ", Qt::CaseInsensitive);
    return others != words ? others : others.replace(" & ", " and ");
}

QString WithoutEndMark(const QString& words) {
    const bool hasMark = words.size() > 1 && QStringView(u".!?").contains(words.back());
    return hasMark ? words.chopped(1) : words;
}

void VoiceCommandDefinitions::Install(const QByteArray& definitions) { Write(DefinitionsFile(), definitions); }

void VoiceCommandDefinitions::SetPhraseList(const QString& name, const QStringList& phrases) {
    if (phrases.isEmpty()) return void(QFile::remove(PhrasesFile(name)));  // works on a full disk, too
    Write(PhrasesFile(name), QJsonDocument(QJsonArray::fromStringList(phrases)).toJson());
}

VoiceCommandDefinitions VoiceCommandDefinitions::Read() {
    VoiceCommandDefinitions definitions;
    QFile file(DefinitionsFile());
    if (!file.open(QIODevice::ReadOnly)) return definitions;

    QXmlStreamReader reader(&file);
    const auto name = [&] { return reader.attributes().value("name").toString(); };
    reader.readNextStartElement();
    definitions.commandSet_ = name();
    while (reader.readNextStartElement()) {
        if (reader.name() == u"PhraseList") {
            QStringList& phrases = definitions.phraseLists_[name()] = ReadPhrases(name());
            while (reader.readNextStartElement()) phrases << reader.readElementText();
            continue;
        }
        Command command{.name = name()};
        while (reader.readNextStartElement()) {
            const QString part = reader.name().toString(), text = reader.readElementText();
            if (part == "Example") command.example = text;
            else if (part == "Feedback") command.feedback = text;
            else if (part == "ListenFor") command.sentences << text.split(' ');
        }
        definitions.commands_ << command;
    }
    return definitions;
}

QStringList VoiceCommandDefinitions::Examples() const {
    QStringList examples;
    for (const Command& command : commands_) examples << command.example;
    return examples;
}

std::optional<VoiceCommand> VoiceCommandDefinitions::Recognize(const QString& sentence) const {
    const QString text = sentence.simplified(), withoutMark = WithoutEndMark(text);
    for (const Command& command : commands_) {
        for (const QStringList& words : command.sentences) {
            Parameters parameters;
            // The mark may belong to the name of a playlist.
            if (!Matches(text, words, parameters) && !Matches(withoutMark, words, parameters)) continue;
            QString feedback = command.feedback;
            for (const auto& [name, value] : parameters.asKeyValueRange()) feedback.replace('{' + name + '}', value);
            return VoiceCommand{command.name, sentence, parameters, feedback};
        }
    }
    return std::nullopt;
}

/// Whether `text` is the sentence that consists of `words`: "[the]" may be missing, "{mediaType}" is a phrase.
bool VoiceCommandDefinitions::Matches(QStringView text, std::span<const QString> words, Parameters& parameters) const {
    if (words.empty()) return text.isEmpty();
    const QString& word = words.front();
    const auto next = words.subspan(1);
    if (word.startsWith('{')) return MatchesPhrase(text, Unwrapped(word), next, parameters);
    const bool isOptional = word.startsWith('[');
    const auto rest = Behind(text, isOptional ? Unwrapped(word) : word, Qt::CaseInsensitive);
    return (rest && Matches(*rest, next, parameters)) || (isOptional && Matches(text, next, parameters));
}

bool VoiceCommandDefinitions::MatchesPhrase(QStringView text, const QString& name, std::span<const QString> next,
                                            Parameters& parameters) const {
    const auto matches = [&](const QString& phrase, std::optional<QStringView> rest) {
        if (!rest || !Matches(*rest, next, parameters)) return false;
        parameters[name] = phrase;
        return true;
    };
    const auto list = phraseLists_.find(name);
    if (list == phraseLists_.end()) {  // no phrase list: any words, as many as possible
        for (qsizetype end = text.size(); end > 0; end = text.first(end).lastIndexOf(u' '))
            if (matches(WithoutEndMark(text.first(end).toString()), Behind(text, text.first(end), Qt::CaseSensitive)))
                return true;
        return false;
    }
    const auto matchesOne = [&](Qt::CaseSensitivity letters, bool withOtherAnd) {
        return std::ranges::any_of(*list, [&](const QString& phrase) {
            const QString words = phrase.simplified();
            return matches(phrase, Behind(text, withOtherAnd ? WithOtherAnd(words) : words, letters));
        });
    };
    // Try the exact spelling first, since "Mix" and "MIX" may be two playlists.
    return matchesOne(Qt::CaseSensitive, false) || matchesOne(Qt::CaseInsensitive, false) ||
           matchesOne(Qt::CaseInsensitive, true);
}

}  // namespace Platform
