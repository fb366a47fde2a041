#include <App/Model/Items/MediaTypeDataSource.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace Tavu;

TEST(MediaTypeDataSource, SaysWhatPlaysAndWhereItBelongs) {
    const struct {
        const char* item;
        const char* title;
        const char* subtitle;
        const char* itemTitle;
        const char* showImage;
    } cases[] = {
        {"<Video type='movie' title='Low Tide' year='2018' thumb='/1'/>", "Low Tide", "2018", "", "/1"},
        {"<Video type='episode' title='Ice' grandparentTitle='Varne' parentIndex='2' index='5' thumb='/1' "
         "grandparentThumb='/2'/>",
         "Varne", "S2 · E5", "Ice", "/2"},
        {"<Track type='track' title='Salt' parentTitle='Shore' grandparentTitle='The Lamps' thumb='/1'/>", "The Lamps",
         "Shore", "Salt", "/1"},
        {"<Photo type='photo' title='Lake' parentTitle='Summer' thumb='/1'/>", "Lake", "Summer", "Lake", "/1"},
    };
    for (const auto& [xml, title, subtitle, itemTitle, showImage] : cases) {
        const auto item = ReadItem(xml, {}, Attic{}.Client());
        const auto line = Async::Make<MediaTypeDataSource>(item->MediaType(), item);
        EXPECT_EQ(line->Title(), title) << xml;
        EXPECT_EQ(line->Subtitle(), subtitle) << xml;
        EXPECT_EQ(line->ItemTitle(), itemTitle) << xml;
        EXPECT_EQ(TranscodedImageSource::FromKey(line->ShowImage()).address,
                  QString("http://attic.example:32400") + showImage)
            << xml;
    }
    EXPECT_THROW(Async::Make<MediaTypeDataSource>(TavuNet::MediaType::Video, nullptr), std::invalid_argument);
}
