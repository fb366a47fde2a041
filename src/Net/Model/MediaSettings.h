#pragma once

#include "MediaResolution.h"

namespace TavuNet {

class Saved;

/// The quality in which media are played or downloaded. The server chooses what is empty.
struct MediaSettings {
    /// From the attributes of an element "MediaSettings". None when a number is negative; fails with a
    /// `std::out_of_range` when "directPlay" or "directStream" is no protocol boolean.
    static std::optional<MediaSettings> FromXml(const PropertyContainer& element);

    std::optional<int> videoQuality;
    std::optional<int> maxVideoBitrate;  ///< kbit/s
    std::optional<int> musicBitrate;     ///< kbit/s
    std::optional<int> photoQuality;
    MediaResolution videoResolution;
    MediaResolution photoResolution;
    QString subtitles;
    std::optional<int> subtitleSize;
    std::optional<int> audioBoost;
    bool directStream = true;
    bool directPlay = true;

    void Members(Saved& saved);
};

/// One of the codes with which a server explains how it will send something.
struct TavuServerDecisionInfo {
    static constexpr int DirectPlayNotAvailableTranscodeOK = 1001;
    static constexpr int SessionDoesNotExistOrTimedOut = 2004;
    static constexpr int DirectPlayInsufficientAvailableBandwidth = 3001;
    static constexpr int TranscodeInsufficientAvailableBandwidth = 4004;

    /// Reads the code and its text from the attributes of the answer with these names.
    TavuServerDecisionInfo(const PropertyContainer& answer, std::string_view codeName, std::string_view textName)
        : code(answer.Get<std::optional<int>>(codeName)), text(answer.Get(textName)) {}

    /// Also true when the server sent no code.
    bool IsSuccess() const { return !code || (*code >= 1000 && *code <= 1999); }

    std::optional<int> code;
    QString text;
};

/// The filters that a server applies to a picture while scaling it.
struct TranscodeFilterOptions {
    QString backgroundColor;  ///< six hexadecimal digits
    std::optional<int> blur;
    std::optional<int> opacity;
    std::optional<int> saturation;

    bool operator==(const TranscodeFilterOptions&) const = default;
};

}  // namespace TavuNet
