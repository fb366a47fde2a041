#pragma once

#include <QString>

namespace Tavu {

/// What we can tell from the text with which the player gives up.
enum class KnownMediaFoundationError : quint32 {
    Unknown = 0,
    UnsupportedByteStreamType = 0xC00D36C4,
    TopoCodecNotFound = 0xC00D5212,
    MediaErrDecode = 0xC00D6D79,
    LicenceFileNotInstalled = 0xC004F011,
    InvalidMediaType = 0xC00D36B4,
    InvalidIndex = 0xC00D36BF,
    FileNotFound = 0xC00D001A,
    ServerNotFound = 0xC00D0035,
    BadRequest = 0xC00D2EE3,
    InternetConnectionAborted = 0x80072EFE,
};

/// "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D5212".
class MediaFoundationError {
public:
    explicit MediaFoundationError(QString message) : message_(std::move(message)) {}
    /// With the text by which it is recognised.
    explicit MediaFoundationError(KnownMediaFoundationError error);

    KnownMediaFoundationError KnownError() const;
    const QString& OriginalMessage() const { return message_; }
    /// With the name of the error behind it, when we know that.
    QString Message() const;
    bool IsSourceNotSupportedError() const;
    bool IsDecodeError() const;

private:
    QString message_;
};

}  // namespace Tavu
