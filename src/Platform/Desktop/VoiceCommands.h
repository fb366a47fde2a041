#pragma once

#include <QMap>
#include <QStringList>

#include <optional>
#include <span>

namespace Platform {

/// A recognised voice command.
struct VoiceCommand {
    QString name;                       ///< "playPlaylistByTitle"
    QString text;                       ///< all that was said
    QMap<QString, QString> parameters;  ///< "playlistTitle": "Road Trip", spelled as in the phrase list
    QString feedback;                   ///< what the user hears while the program looks for it
};

/// The same words with "&" for "and", or with "and" for "&", since both sound the same.
QString WithOtherAnd(const QString& words);

/// Without the mark at the end that programs for dictation write: "Dust Choir." becomes "Dust Choir".
QString WithoutEndMark(const QString& words);

/// The sentences that our program understands. Other systems register them with a voice assistant; here they are stored
/// in our data folder, where `tavu-voice` finds them. Reads and writes files, so it is for the thread pool.
class VoiceCommandDefinitions {
public:
    /// Replaces the installed definitions by the content of a file such as `src/Core/VoiceCommandDefinitions`.
    static void Install(const QByteArray& definitions);
    /// Sets the phrases that `{name}` stands for.
    static void SetPhraseList(const QString& name, const QStringList& phrases);

    /// The installed definitions; without any commands when there are none.
    static VoiceCommandDefinitions Read();

    const QString& CommandSet() const { return commandSet_; }
    /// One sentence for each command.
    QStringList Examples() const;
    /// None for a sentence that matches no command.
    std::optional<VoiceCommand> Recognize(const QString& sentence) const;

private:
    struct Command {
        QString name;
        QString example;
        QString feedback;
        QList<QStringList> sentences;  ///< split into words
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
