#include "MediaFoundationError.h"

#include <algorithm>

namespace Tavu {

namespace {

using enum KnownMediaFoundationError;

constexpr char sourceNotSupported[] = "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED";
constexpr char decodeError[] = "MF_MEDIA_ENGINE_ERR_DECODE";

struct Known {
    KnownMediaFoundationError error;
    const char* name;
    const char* code;
    const char* context;  ///< the code counts only together with this text
};

/// By weight, for texts with several codes.
constexpr Known knownErrors[] = {
    {InternetConnectionAborted, "InternetConnectionAborted", "0x80072EFE", ""},
    {UnsupportedByteStreamType, "UnsupportedByteStreamType", "0xC00D36C4", sourceNotSupported},
    {TopoCodecNotFound, "TopoCodecNotFound", "0xC00D5212", sourceNotSupported},
    {LicenceFileNotInstalled, "LicenceFileNotInstalled", "0xC004F011", sourceNotSupported},
    {InvalidMediaType, "InvalidMediaType", "0xC00D36B4", sourceNotSupported},
    {InvalidIndex, "InvalidIndex", "0xC00D36BF", sourceNotSupported},
    {FileNotFound, "FileNotFound", "0xC00D001A", sourceNotSupported},
    {ServerNotFound, "ServerNotFound", "0xC00D0035", sourceNotSupported},
    {BadRequest, "BadRequest", "0xC00D2EE3", sourceNotSupported},
    {MediaErrDecode, "MediaErrDecode", "0xC00D6D79", decodeError},
};

const Known* Find(const QString& message) {
    const auto found = std::ranges::find_if(knownErrors, [&](const Known& known) {
        return message.contains(known.code) && message.contains(known.context);
    });
    return found == std::end(knownErrors) ? nullptr : found;
}

}  // namespace

MediaFoundationError::MediaFoundationError(KnownMediaFoundationError error) {
    const auto* known = std::ranges::find(knownErrors, error, &Known::error);
    if (known == std::end(knownErrors)) return;
    message_ = *known->context ? QStringLiteral("%1 : %2").arg(known->context, known->code) : known->code;
}

KnownMediaFoundationError MediaFoundationError::KnownError() const {
    const Known* known = Find(message_);
    return known ? known->error : Unknown;
}

QString MediaFoundationError::Message() const {
    const Known* known = Find(message_);
    return known ? QStringLiteral("%1 (%2)").arg(message_, known->name) : message_;
}

bool MediaFoundationError::IsSourceNotSupportedError() const { return message_.contains(sourceNotSupported); }

bool MediaFoundationError::IsDecodeError() const { return message_.contains(decodeError); }

}  // namespace Tavu
