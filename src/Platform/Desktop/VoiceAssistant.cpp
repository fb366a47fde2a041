#include "VoiceAssistant.h"

#include <Async/Cancellation.h>
#include <Platform/Process/Process.h>

#include <QSocketNotifier>

#include <stdexcept>

namespace Platform {

Async::Task<std::optional<VoiceCommand>> TerminalVoiceAssistant::GetVoiceCommandAsync(std::stop_token) {
    const auto definitions = co_await Async::RunInBackground(&VoiceCommandDefinitions::Read);
    const QStringList examples = definitions.Examples();
    const auto command = definitions.Recognize(sentence_);
    if (command) {
        Print(command->feedback);
    } else if (examples.isEmpty()) {
        Print(QObject::tr("No voice commands are installed yet. Start Tavu once to install them (English only)."));
    } else {
        Print(QObject::tr("Tavu doesn’t understand “%1”. Try, for example:").arg(sentence_));
        for (const QString& example : examples) Print("  " + example);
        Print(QObject::tr("Use the names that your playlists and libraries have on your server."));
    }
    co_return command;
}

Async::Task<std::optional<int>> TerminalVoiceAssistant::ChooseAsync(VoiceQuestion question, std::stop_token token) {
    Say(question.message);
    for (const VoiceTile& tile : question.tiles) {
        QStringList lines{tile.title, tile.firstLine, tile.secondLine};
        lines.removeAll({});
        Print("  " + lines.join(", "));
    }
    for (;; Say(question.repeatMessage)) {
        Print(QObject::tr("Number: "), "");
        const auto line = co_await ReadLineAsync(token);
        if (!line) co_return std::nullopt;
        if (const int number = line->toInt(); number > 0 && number <= question.tiles.size()) co_return number - 1;
    }
}

Async::Task<std::optional<bool>> TerminalVoiceAssistant::ConfirmAsync(VoiceQuestion question, std::stop_token token) {
    const QString yes = QObject::tr("yes"), no = QObject::tr("no");
    Say(question.message);
    for (;; Say(question.repeatMessage)) {
        Print(yes + '/' + no + ": ", "");
        const auto line = co_await ReadLineAsync(token);
        if (!line) co_return std::nullopt;
        if (line->isEmpty()) continue;
        if (yes.startsWith(*line, Qt::CaseInsensitive)) co_return true;
        if (no.startsWith(*line, Qt::CaseInsensitive)) co_return false;
    }
}

void TerminalVoiceAssistant::SayFailure() { Print(QObject::tr("That didn’t work. Try again in a moment.")); }

void TerminalVoiceAssistant::LaunchApplication(const QString& link) {
    if (!OpenApplication(link)) throw std::runtime_error("Tavu cannot be started");
}

void TerminalVoiceAssistant::Print(QString line, const char* end) const {
    // A title from a server must not command the terminal.
    for (QChar& character : line)
        if (character.category() == QChar::Other_Control) character = ' ';
    std::fputs(qPrintable(line + end), output_);
    std::fflush(output_);
}

Async::Task<std::optional<QString>> TerminalVoiceAssistant::ReadLineAsync(std::stop_token token) {
    qsizetype end = 0;
    while ((end = typed_.indexOf('\n')) < 0) {
        QSocketNotifier notifier(input_, QSocketNotifier::Read);
        co_await Async::Emitted(&notifier, &QSocketNotifier::activated, token);
        char read[256];
        const ssize_t size = ::read(input_, read, sizeof read);
        if (size <= 0) {  // the end of the input, where the last line may have no line break
            Print({});
            if (typed_.isEmpty()) co_return std::nullopt;
            end = typed_.size();
            break;
        }
        typed_.append(read, size);
    }
    const QByteArray line = typed_.first(end);
    typed_.remove(0, end + 1);
    co_return WithoutEndMark(QString::fromLocal8Bit(line).trimmed());
}

}  // namespace Platform
