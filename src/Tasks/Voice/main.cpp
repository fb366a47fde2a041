#include "VoiceCommandBackgroundTask.h"

#include <QObject>

#include <cstdio>

int main(int argc, char** argv) {
    const QByteArray argument = argc > 1 ? argv[1] : "--help";
    if (argument != "--help" && argument != "-h")
        return Tavu::BackgroundTask::Run<Tavu::VoiceCommandBackgroundTask>(argc, argv);
    std::puts(
        qPrintable(QObject::tr("Usage: tavu-voice sentence\n"
                               "Plays what you ask for, in words: tavu-voice play the movie Harbour")));
}
