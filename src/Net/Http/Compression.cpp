#include "Compression.h"

#include <zlib.h>

#include <algorithm>

namespace TavuNet {

namespace {

constexpr int gzipFormat = MAX_WBITS + 16;
constexpr int rawFormat = -MAX_WBITS;

Bytef* Bytes(const QByteArray& data) { return reinterpret_cast<Bytef*>(const_cast<char*>(data.data())); }

}  // namespace

std::optional<ContentCoding> ParseContentCoding(const QByteArray& name) {
    if (name.compare("gzip", Qt::CaseInsensitive) == 0) return ContentCoding::GZip;
    if (name.compare("deflate", Qt::CaseInsensitive) == 0) return ContentCoding::Deflate;
    return std::nullopt;
}

QByteArray Compress(const QByteArray& data, ContentCoding coding) {
    z_stream stream{};
    const int format = coding == ContentCoding::GZip ? gzipFormat : rawFormat;
    deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, format, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY);
    QByteArray compressed(qsizetype(deflateBound(&stream, uLong(data.size()))), Qt::Uninitialized);
    stream.next_in = Bytes(data);
    stream.avail_in = uInt(data.size());
    stream.next_out = reinterpret_cast<Bytef*>(compressed.data());
    stream.avail_out = uInt(compressed.size());
    deflate(&stream, Z_FINISH);
    compressed.truncate(qsizetype(stream.total_out));
    deflateEnd(&stream);
    return compressed;
}

struct Inflater::Stream : z_stream {
    Stream() : z_stream{} {}
    ~Stream() { inflateEnd(this); }
};

Inflater::Inflater(ContentCoding coding) : stream_(std::make_unique<Stream>()) {
    inflateInit2(stream_.get(), coding == ContentCoding::GZip ? gzipFormat : rawFormat);
}
Inflater::~Inflater() = default;

void Inflater::Give(const QByteArray& piece) {
    // Many servers send "deflate" in the zlib format, as the standard demands. It begins with an "x".
    if (stream_->total_in == 0 && piece.startsWith('x')) inflateReset2(stream_.get(), MAX_WBITS);
    input_ = piece;
    stream_->next_in = Bytes(input_);
    stream_->avail_in = uInt(input_.size());
}

QByteArray Inflater::Take(qsizetype limit) {
    if (isAtEnd_ || (stream_->avail_in == 0 && !hasMore_)) return {};
    QByteArray output(limit, Qt::Uninitialized);
    stream_->next_out = reinterpret_cast<Bytef*>(output.data());
    stream_->avail_out = uInt(limit);
    const int result = inflate(stream_.get(), Z_NO_FLUSH);
    if (result != Z_OK && result != Z_STREAM_END && result != Z_BUF_ERROR)
        throw CompressionException("The answer is damaged");
    isAtEnd_ = result == Z_STREAM_END;
    hasMore_ = stream_->avail_out == 0;
    output.truncate(limit - qsizetype(stream_->avail_out));
    return output;
}

bool Inflater::IsCutOff() const { return !isAtEnd_ && stream_->total_in > 0; }

QByteArray Inflate(const QByteArray& data, ContentCoding coding, qsizetype limit) {
    if (data.isEmpty()) return {};
    const auto pieceSize = std::clamp<qsizetype>(data.size() * 8, 4 << 10, 1 << 20);  // most documents are small
    Inflater inflater(coding);
    inflater.Give(data);
    QByteArray output;
    while (!inflater.IsAtEnd()) {
        const QByteArray piece = inflater.Take(pieceSize);
        if (piece.isEmpty() && !inflater.IsAtEnd()) throw CompressionException("The answer is cut off");
        output += piece;
        if (output.size() > limit) throw CompressionException("The answer is too long");
    }
    return output;
}

}  // namespace TavuNet
