#pragma once

#include <QString>

namespace Platform {

/// Our folders on this machine, by the XDG rules. They are made on first use, private to the user. When that fails, so
/// does whatever is written there.
QString ConfigFolder();   ///< settings
QString DataFolder();     ///< files that the user would miss: libraries, queues
QString StateFolder();    ///< records of past runs: logs
QString CacheFolder();    ///< files that may be deleted at any time, but survive a restart
QString RuntimeFolder();  ///< sockets; deleted at the end of the user's session

// The user's own folders for photos and videos, as absolute paths without symbolic links; empty when there is no such
// folder.
QString PicturesFolder();
QString VideosFolder();
QString CameraFolder();  ///< photos from a camera, in the pictures folder
void MakeCameraFolder();

}  // namespace Platform
