#pragma once

#include <QByteArray>

#include <chrono>

/// As much of the Matroska format as it takes to put a film together from pieces that ffmpeg makes one by one. Each
/// piece is padded to the same size, so that the size of the film and the offset of every second are known before any
/// piece exists.
namespace StandIn::Matroska {

constexpr qint64 headSize = 128 * 1024;

/// The bytes before the first piece: the tracks, taken from a piece, and the seek index.
QByteArray Head(const QByteArray& piece, std::chrono::seconds duration, std::chrono::seconds pieceDuration,
                qint64 pieceSize);

/// The clusters (pictures and sounds) of a file from ffmpeg, padded to `size`.
QByteArray Piece(const QByteArray& file, qint64 size);

/// One of several files that make up a continuous stream: the first keeps its header, the others only their clusters.
QByteArray Streamed(const QByteArray& file, bool isFirst);

}  // namespace StandIn::Matroska
