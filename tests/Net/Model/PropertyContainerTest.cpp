#include <Net/Model/ItemTypes.h>
#include <Net/Model/PropertyContainer.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(PropertyContainer, ReadsNumbersWhateverLanguageTheDesktopSpeaks) {
    PropertyContainer properties;
    const auto number = [&](const char* text) {
        properties.Set("number", text);
        return properties.Get<std::optional<int>>("number");
    };
    EXPECT_EQ(number(" +42 "), 42);
    EXPECT_EQ(number("-7"), -7);
    for (const char* text : {"", "  ", "4k", "1.5", "3000000000", "- 7"}) EXPECT_EQ(number(text), std::nullopt) << text;

    properties.Set("rating", 7.5);
    EXPECT_EQ(properties.Get("rating"), "7.5");
    EXPECT_EQ(properties.Get<double>("rating"), 7.5);
    properties.Set("rating", "nan");
    EXPECT_EQ(properties.Get<double>("rating"), 0);
    properties.Set("size", Q_INT64_C(40'000'000'000));
    EXPECT_EQ(properties.Get<quint64>("size"), 40'000'000'000u);
    EXPECT_EQ(properties.Get<int>("nothing"), 0);

    properties.Set("type", "EPISODE");
    EXPECT_EQ(properties.GetEnum<MetadataType>("type"), MetadataType::Episode);
    properties.Set("type", "4");
    EXPECT_EQ(properties.GetEnum<MetadataType>("type"), MetadataType::Episode);
    properties.Set("type", "saga");
    EXPECT_EQ(properties.GetEnum<MetadataType>("type"), MetadataType::Unknown);
}

TEST(PropertyContainer, ChangesStayWithTheOneThatWasChanged) {
    const PropertyContainer sent(Document::Read("<Video title='Low Tide' year='2024' viewCount='1'/>"), Document::Root);
    PropertyContainer watched = sent;
    watched.Set("viewCount", 2);
    watched.Set("rated", true);
    EXPECT_TRUE(watched.Delete("year"));
    EXPECT_FALSE(watched.Delete("year"));

    std::string names;
    for (const auto& [name, value] : watched.Properties()) names.append(name).append("=").append(value).append(" ");
    EXPECT_EQ(names, "title=Low Tide viewCount=2 rated=1 ");
    EXPECT_EQ(sent.Get("viewCount"), "1");
    EXPECT_TRUE(sent.Has("year"));

    watched.CopyNewProperties(sent);
    EXPECT_EQ(watched.Get("viewCount"), "2");
    EXPECT_EQ(watched.Get("year"), "2024");
    watched.CopyProperties(sent);
    EXPECT_EQ(watched.Get("viewCount"), "1");
}

TEST(PropertyContainer, TakesTheFirstTextThatIsOne) {
    PropertyContainer properties;
    properties.Set("title", "");
    properties.Set("titleSort", "Salt Lantern, The");
    EXPECT_EQ(properties.GetFirstOf({"name", "title", "titleSort"}), "Salt Lantern, The");
    EXPECT_EQ(properties.GetFirstOf({"name", "title"}), "");
}
