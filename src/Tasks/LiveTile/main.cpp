#include "LiveTileBackgroundTask.h"

int main(int argc, char** argv) {
    return Tavu::BackgroundTask::Run<Tavu::LiveTileBackgroundTask>(
        argc, argv, QT_TRANSLATE_NOOP("QObject", "Looks for what is new, for the tile on the desktop."));
}
