#include "CameraUploadBackgroundTask.h"

int main(int argc, char** argv) {
    return Tavu::BackgroundTask::Run<Tavu::CameraUploadBackgroundTask>(
        argc, argv, QT_TRANSLATE_NOOP("QObject", "Uploads new photos and videos, as chosen in the settings."));
}
