#include <App/Model/Items/ShareData.h>

#include <Support/Containers.h>

#include <gtest/gtest.h>

using Tavu::ShareData;

TEST(ShareData, SaysWhatTheUserThinksOfIt) {
    const std::pair<const char*, const char*> cases[] = {
        {"<Video type='movie' title='Night &amp; %1' viewCount='1' userRating='10'/>",
         "I just watched Night & %1. I love this movie!"},
        {"<Video type='movie' title='Night Train' viewCount='1' userRating='9.99'/>", "I just watched Night Train."},
        {"<Video type='clip' title='Pier' viewOffset='5' userRating='10'/>", "I am watching Pier. I love this video!"},
        {"<Video type='episode' title='Fog' index='4' parentIndex='2' grandparentTitle='Varne'/>",
         "I am about to watch Varne - Season 2, Episode 4: Fog."},
        {"<Video type='episode' title='Fog' index='4' parentIndex='2'/>", "I am about to watch Fog."},
    };
    for (const auto& [item, text] : cases) EXPECT_EQ(ShareData(*ReadItem(item)).text, text);

    const auto linked = [](const char* url) {
        return ShareData(*ReadItem("<Video title='a' url='" + QByteArray(url) + "'/>")).webLink;
    };
    EXPECT_EQ(linked("https://films.example/a?b=1"), QUrl("https://films.example/a?b=1"));
    EXPECT_FALSE(linked("/library/metadata/5").isValid());
}
