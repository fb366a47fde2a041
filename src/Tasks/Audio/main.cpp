#include "AudioPlayerBackgroundTask.h"

int main(int argc, char** argv) {
    return Tavu::BackgroundTask::Run<Tavu::AudioPlayerBackgroundTask>(
        argc, argv, QT_TRANSLATE_NOOP("QObject", "Plays music, even while the window is closed."));
}
