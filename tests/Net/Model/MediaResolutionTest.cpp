#include <Net/Model/MediaSettings.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(MediaResolution, HasTheWordsOfServersAndUsers) {
    const struct {
        MediaResolution size;
        std::optional<int> lines;
        const char *word, *broadcast;
    } cases[] = {
        {{640, 360}, 480, "sd", "SD"},     {{720, 480}, 480, "sd", "SD"},     {{720, 576}, 576, "576", "576p"},
        {{1024, 576}, 576, "576", "576p"}, {{1024, 600}, 720, "720", "720p"}, {{1920, 1080}, 1080, "1080", "1080p"},
        {{3840, 2160}, 2560, "4k", "4K"},  {{4096, 2400}, 5120, "8k", "8K"},  {{7680, 4320}, 5120, "8k", "8K"},
        {{{}, 1080}, {}, "", ""},
    };
    for (const auto& [size, lines, word, broadcast] : cases) {
        EXPECT_EQ(size.ToVideoResolution(), lines) << word;
        EXPECT_EQ(size.ToVideoResolutionString(), word);
        EXPECT_EQ(size.ToBroadcastString(), broadcast);
    }
}

TEST(MediaResolution, IsReadFromText) {
    EXPECT_EQ(MediaResolution::TryParse(" 1280 x 720 "), (MediaResolution{1280, 720}));
    EXPECT_EQ(MediaResolution::TryParse("1280xx720"), (MediaResolution{1280, 720}));
    for (const char* text : {"", "1280X720", "1280", "x720", "1x2x3", "wide x high"})
        EXPECT_EQ(MediaResolution::TryParse(text), std::nullopt) << text;
}

TEST(MediaResolution, IsComparedByArea) {
    const MediaResolution none, small{1280, 720}, large{100'000, 100'000}, wide{1920, 1080}, tall{1080, 1920};
    EXPECT_LT(none, small);
    EXPECT_LT(small, large);
    EXPECT_GE(none, MediaResolution());
    EXPECT_EQ(wide <=> tall, std::partial_ordering::unordered);
    EXPECT_NE(wide, tall);
}

TEST(MediaResolution, IsScaled) {
    EXPECT_EQ(Scale(101, 51, 1, ScaledSizes::Even), (MediaResolution{102, 52}));
    EXPECT_EQ(Scale(2.5, 3.5, 1, ScaledSizes::Any), (MediaResolution{2, 4}));
}

TEST(MediaSettings, AreReadFromAnElement) {
    const auto read = [](const char* element) {
        return MediaSettings::FromXml({Document::Read(element), Document::Root});
    };
    const auto settings = read(
        "<MediaSettings videoQuality='8' maxVideoBitrate='4000' videoResolution='1280x720' "
        "photoResolution='1280' directPlay='1'/>");
    EXPECT_EQ(settings->videoQuality, 8);
    EXPECT_EQ(settings->maxVideoBitrate, 4000);
    EXPECT_EQ(settings->audioBoost, std::nullopt);
    EXPECT_EQ(settings->videoResolution, (MediaResolution{1280, 720}));
    EXPECT_FALSE(settings->photoResolution.HasValue());
    EXPECT_TRUE(settings->directPlay);
    EXPECT_FALSE(settings->directStream);

    EXPECT_EQ(read("<MediaSettings subtitleSize='-1'/>"), std::nullopt);
    EXPECT_THROW(read("<MediaSettings directPlay='yes'/>"), std::out_of_range);
}

TEST(TavuServerDecisionInfo, TellsSuccessFromFailure) {
    PropertyContainer answer;
    const auto isSuccess = [&] {
        return TavuServerDecisionInfo(answer, "generalDecisionCode", "generalDecisionText").IsSuccess();
    };
    EXPECT_TRUE(isSuccess());
    for (const auto& [code, success] : {std::pair(999, false), {1000, true}, {1999, true}, {2004, false}}) {
        answer.Set("generalDecisionCode", code);
        EXPECT_EQ(isSuccess(), success) << code;
    }
}
