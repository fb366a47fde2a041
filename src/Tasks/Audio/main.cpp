#include "AudioPlayerBackgroundTask.h"

int main(int argc, char** argv) { return Tavu::BackgroundTask::Run<Tavu::AudioPlayerBackgroundTask>(argc, argv); }
