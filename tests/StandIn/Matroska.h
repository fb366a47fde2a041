#pragma once

#include <QByteArray>

#include <chrono>

/// As much of the Matroska format as it takes to put a film together from pieces that ffmpeg makes one by one. Each
/// piece gets a place of the same size, so that the size of the film and the place of every second are known before any
/// of it exists.
namespace StandIn::Matroska {

constexpr qint64 headSize = 128 * 1024;

/// What stands before the first piece: the tracks, taken from a piece, and where to find which second.
QByteArray Head(const QByteArray& piece, std::chrono::seconds duration, std::chrono::seconds pieceDuration,
                qint64 pieceSize);

/// The pictures and sounds of a file by itself, filled up to `size`.
QByteArray Piece(const QByteArray& file, qint64 size);

/// A file that others follow, or one that follows, so that all are one stream.
QByteArray Streamed(const QByteArray& file, bool isFirst);

}  // namespace StandIn::Matroska
