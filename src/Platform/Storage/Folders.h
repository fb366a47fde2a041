#pragma once

#include <QString>

namespace Platform {

/// Our folders on this machine, by the XDG rules, made on first use and private to the user. Where that fails, whoever
/// writes there finds out.
QString ConfigFolder();   ///< what the user set
QString DataFolder();     ///< what the user would miss: libraries, queues
QString StateFolder();    ///< what describes past runs: logs
QString CacheFolder();    ///< what may vanish at any time, but outlives a restart
QString RuntimeFolder();  ///< for sockets; goes with the user's session

// Where the user keeps what he took or saved. Complete, without links on the way; empty when there is no such folder.
QString PicturesFolder();
QString VideosFolder();
QString CameraFolder();  ///< what comes from a camera, among the pictures
void MakeCameraFolder();

}  // namespace Platform
