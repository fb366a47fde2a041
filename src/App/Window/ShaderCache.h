#pragma once

class QQuickWindow;

/// The graphics driver lists the shaders that it keeps in a mapped file with holes. A disk that has no room when one of
/// them is written to ends the program.
namespace Tavu {

/// Lets the driver keep none while the disk is full. Before the application object is made.
void KeepNoShadersOnAFullDisk();

/// Takes the room for the whole list, as soon as the driver has begun to draw `window`.
void ReserveShaderList(QQuickWindow& window);

}  // namespace Tavu
