#pragma once

class QQuickWindow;

/// The graphics driver keeps the index of its shader cache in a sparse file that is mapped into memory. Writing to a
/// hole of that file while the disk is full ends the program with a SIGBUS.
namespace Tavu {

/// Turns the shader cache off while the disk is full. Call it before the application object is made.
void KeepNoShadersOnAFullDisk();

/// Allocates disk space for the whole index, as soon as the driver has begun to draw `window`.
void ReserveShaderList(QQuickWindow& window);

}  // namespace Tavu
