#pragma once

#include <Net/TavuException.h>

#include <memory>
#include <optional>

/// Compression of HTTP bodies: plain functions for the thread pool, and `Inflater` for bodies of any length.
namespace TavuNet {

enum class ContentCoding { GZip, Deflate };

/// A compressed body that is damaged, cut off or unpacks to more than was allowed.
struct CompressionException : TavuException {
    using TavuException::TavuException;
};

/// The value of a "Content-Encoding" header. None when it is empty or a coding that we never ask for.
std::optional<ContentCoding> ParseContentCoding(const QByteArray& name);
inline const char* ToText(ContentCoding coding) { return coding == ContentCoding::GZip ? "gzip" : "deflate"; }

QByteArray Compress(const QByteArray& data, ContentCoding coding);

/// Unpacks a body piece by piece, never more at once than is asked for, however well it was compressed.
class Inflater {
public:
    explicit Inflater(ContentCoding coding);
    ~Inflater();

    /// The next compressed piece, when `Take` has nothing more.
    void Give(const QByteArray& piece);
    /// At most `limit` bytes; empty when it needs another piece or is at the end. Fails for damaged data.
    QByteArray Take(qsizetype limit);
    bool IsAtEnd() const { return isAtEnd_; }
    /// Whether the data is incomplete if no further piece follows.
    bool IsCutOff() const;

private:
    struct Stream;

    std::unique_ptr<Stream> stream_;
    QByteArray input_;
    bool hasMore_ = false;
    bool isAtEnd_ = false;
};

/// Unpacks a whole body of at most `limit` bytes.
QByteArray Inflate(const QByteArray& data, ContentCoding coding, qsizetype limit);

}  // namespace TavuNet
