#include "Matroska.h"

#include <QtEndian>

#include <bit>

namespace StandIn::Matroska {

namespace {

enum Id : quint32 {
    Ebml = 0x1A45DFA3,
    DocType = 0x4282,
    Segment = 0x18538067,
    Info = 0x1549A966,
    TimestampScale = 0x2AD7B1,
    Duration = 0x4489,
    MuxingApp = 0x4D80,
    WritingApp = 0x5741,
    Tracks = 0x1654AE6B,
    Cues = 0x1C53BB6B,
    CuePoint = 0xBB,
    CueTime = 0xB3,
    CueTrackPositions = 0xB7,
    CueTrack = 0xF7,
    CueClusterPosition = 0xF1,
    Cluster = 0x1F43B675,
    Void = 0xEC,
};

QByteArray Number(quint64 value, int bytes = 8) {
    const quint64 bigEndian = qToBigEndian(value);
    return {reinterpret_cast<const char*>(&bigEndian) + 8 - bytes, bytes};
}

/// An element. When `content` is only its beginning, `size` is the length of the whole content.
QByteArray Element(Id id, const QByteArray& content, qint64 size = -1) {
    const int idBytes = (std::bit_width(quint32(id)) + 7) / 8;
    return Number(id, idBytes) + Number(quint64(size < 0 ? content.size() : size) | 1ull << 56) + content;
}

QByteArray Filled(QByteArray content, qint64 size) {
    const qint64 missing = size - content.size() - 9;
    if (missing < 0) qFatal("%lld bytes too many for a piece of a film", -missing);
    return content + Element(Void, QByteArray(missing, 0));
}

/// All elements with this id in a file that ffmpeg has written.
QByteArray Find(const QByteArray& file, Id id) {
    QByteArray found;
    const auto byte = [&](qint64 at) { return at < file.size() ? quint8(file[at]) : quint8(0x80); };
    for (qint64 at = 0; at < file.size();) {
        const qint64 begin = at;
        const auto read = [&](bool keepsMarker) {
            const int length = std::countl_zero(byte(at)) + 1;
            quint64 value = keepsMarker ? byte(at) : byte(at) & 0xFF >> length;
            for (int i = 1; i < length; ++i) value = value << 8 | byte(at + i);
            at += length;
            return value;
        };
        const quint64 element = read(true), size = read(false);
        if (element == Segment) continue;  // reads the elements inside
        at += qint64(size);
        if (element == id) found += file.mid(begin, at - begin);
    }
    return found;
}

}  // namespace

QByteArray Head(const QByteArray& piece, std::chrono::seconds duration, std::chrono::seconds pieceDuration,
                qint64 pieceSize) {
    const QByteArray ebml = Element(Ebml, Element(DocType, "matroska"));
    const auto count = (duration + pieceDuration - std::chrono::seconds(1)) / pieceDuration;
    const qint64 segmentHead = Element(Segment, {}, 0).size(), begin = headSize - ebml.size() - segmentHead;

    QByteArray content = Element(
        Info,
        Element(TimestampScale, Number(1'000'000)) +
            Element(Duration, Number(std::bit_cast<quint64>(double(std::chrono::milliseconds(duration).count())))) +
            Element(MuxingApp, "stand-in") + Element(WritingApp, "stand-in"));
    content += Find(piece, Tracks);
    QByteArray cues;
    for (qint64 i = 0; i < count; ++i) {
        const auto time = quint64(std::chrono::milliseconds(i * pieceDuration).count());
        cues += Element(CuePoint, Element(CueTime, Number(time, 4)) +
                                      Element(CueTrackPositions,
                                              Element(CueTrack, Number(1, 1)) +
                                                  Element(CueClusterPosition, Number(quint64(begin + i * pieceSize)))));
    }
    content += Element(Cues, cues);
    return ebml + Element(Segment, Filled(content, begin), begin + count * pieceSize);
}

QByteArray Piece(const QByteArray& file, qint64 size) { return Filled(Find(file, Cluster), size); }

QByteArray Streamed(const QByteArray& file, bool isFirst) {
    return (isFirst ? file.left(file.indexOf(Number(Cluster, 4))) : QByteArray()) + Find(file, Cluster);
}

}  // namespace StandIn::Matroska
