#pragma once

#include <QMap>
#include <QStringList>

#include <optional>
#include <span>

namespace Platform {

/// What somebody told a program to do.
struct VoiceCommand {
    QString name;                       ///< "playPlaylistByTitle"
    QString text;                       ///< all that was said
    QMap<QString, QString> parameters;  ///< "playlistTitle": "Road Trip", spelled as in the phrase list
    QString feedback;                   ///< what the user hears while the program looks for it
};

/// The same words with "&" for "and", or with "and" for "&": nobody hears which it is.
QString WithOtherAnd(const QString& words);

/// The sentences that our program understands. Other systems have a voice assistant that is told of them; here they lie
/// in our data folder, where `tavu-voice` finds them. Reads and writes files, so it is for the thread pool.
class VoiceCommandDefinitions {
public:
    /// The file's content takes the place of what was installed before. `src/Core/VoiceCommandDefinitions` has one.
    static void Install(const QByteArray& definitions);
    /// What `{name}` stands for from now on.
    static void SetPhraseList(const QString& name, const QStringList& phrases);

    /// What is installed; no commands at all before that.
    static VoiceCommandDefinitions Read();

    const QString& CommandSet() const { return commandSet_; }
    /// One sentence for each command.
    QStringList Examples() const;
    /// None for a sentence that means nothing to us.
    std::optional<VoiceCommand> Recognize(const QString& sentence) const;

private:
    struct Command {
        QString name;
        QString example;
        QString feedback;
        QList<QStringList> sentences;  ///< in words
    };
    using Parameters = QMap<QString, QString>;

    bool Matches(QStringView text, std::span<const QString> words, Parameters& parameters) const;
    bool MatchesPhrase(QStringView text, const QString& name, std::span<const QString> next,
                       Parameters& parameters) const;

    QString commandSet_;
    QList<Command> commands_;
    QMap<QString, QStringList> phraseLists_;
};

}  // namespace Platform
