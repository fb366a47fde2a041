#include <App/Views/Video/Playback/MediaFoundationError.h>

#include <gtest/gtest.h>

using Tavu::MediaFoundationError;

TEST(MediaFoundationError, IsRecognisedByTheTextOfThePlayer) {
    using enum Tavu::KnownMediaFoundationError;
    const struct {
        const char* text;
        Tavu::KnownMediaFoundationError error;
        const char* message;
    } cases[] = {
        {"MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D5212", TopoCodecNotFound,
         "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D5212 (TopoCodecNotFound)"},
        {"0xC00D5212", Unknown, "0xC00D5212"},
        {"MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D6D79", Unknown,
         "MF_MEDIA_ENGINE_ERR_SRC_NOT_SUPPORTED : 0xC00D6D79"},
        {"MF_MEDIA_ENGINE_ERR_DECODE : 0xC00D6D79", MediaErrDecode,
         "MF_MEDIA_ENGINE_ERR_DECODE : 0xC00D6D79 (MediaErrDecode)"},
        {"0x80072EFE", InternetConnectionAborted, "0x80072EFE (InternetConnectionAborted)"},
    };
    for (const auto& [text, known, message] : cases) {
        const MediaFoundationError error(text);
        EXPECT_EQ(error.KnownError(), known) << text;
        EXPECT_EQ(error.Message(), message);
        EXPECT_EQ(error.OriginalMessage(), text);
    }
}
