#include "VoiceCommandBackgroundTask.h"

#include <QObject>

#include <cstdio>

int main(int argc, char** argv) {
    const QByteArray argument = argc > 1 ? argv[1] : "--help";
    if (!argument.startsWith('-')) return Tavu::BackgroundTask::Run<Tavu::VoiceCommandBackgroundTask>(argc, argv);
    if (argument != "--help" && argument != "-h") {
        const QString refusal = QObject::tr("tavu-voice: unknown option %1 (see tavu-voice --help)\n");
        std::fputs(qPrintable(refusal.arg(QString::fromLocal8Bit(argument))), stderr);
        return EXIT_FAILURE;
    }
    std::puts(
        qPrintable(QObject::tr("Usage: tavu-voice sentence\nPlays what you ask for in plain words, for example: "
                               "tavu-voice play the movie Harbour")));
}
