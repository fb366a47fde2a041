#include "CameraUploadBackgroundTask.h"

int main(int argc, char** argv) { return Tavu::BackgroundTask::Run<Tavu::CameraUploadBackgroundTask>(argc, argv); }
