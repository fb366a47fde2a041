#include "LiveTileBackgroundTask.h"

int main(int argc, char** argv) { return Tavu::BackgroundTask::Run<Tavu::LiveTileBackgroundTask>(argc, argv); }
