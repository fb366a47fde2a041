#include "LiveTileBackgroundTask.h"

int main(int argc, char** argv) {
    return Tavu::BackgroundTask::Run<Tavu::LiveTileBackgroundTask>(
        argc, argv, QT_TRANSLATE_NOOP("QObject", "Checks for new items to show in the “What’s New” window."));
}
