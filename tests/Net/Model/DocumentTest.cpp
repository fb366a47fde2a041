#include <Net/Model/Document.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(Document, KeepsWhatWasSent) {
    const std::string summary(60'000, 's');
    const auto document = Document::Read(
        QByteArray::fromStdString("<?xml version='1.0'?><!-- a note --><errors year='2024' empty='' tab='a&#9;b\tc' "
                                  "text='&lt;&quot;Été&quot; &amp; co&gt;' "
                                  "summary='" +
                                  summary + "'><error code='2024'>No room</error><error/></errors> and more"));

    EXPECT_EQ(document->Name(Document::Root), "errors");
    EXPECT_EQ(document->Find(Document::Root, "text"), "<\"Été\" & co>");
    EXPECT_EQ(document->Find(Document::Root, "tab"), "a\tb c");
    EXPECT_EQ(document->Find(Document::Root, "empty"), "");
    EXPECT_EQ(document->Find(Document::Root, "code"), std::nullopt);
    EXPECT_EQ(document->Find(Document::Root, "summary"), summary);
    EXPECT_EQ(document->Attributes(Document::Root).size(), 5);

    std::vector<std::string_view> texts;
    for (const auto error : document->Children(Document::Root)) texts.push_back(document->Text(error));
    EXPECT_EQ(texts, (std::vector<std::string_view>{"No room", ""}));
}

TEST(Document, CutsTextsThatNobodyCouldRead) {
    const QByteArray title = 'x' + QByteArray("é").repeated(100'000);
    const auto document = Document::Read("<a title='" + title + "' year='2024'>" + title + "</a>");
    for (const auto text : {*document->Find(Document::Root, "title"), document->Text(Document::Root)})
        EXPECT_EQ(text, title.first(Document::MaximumText).toStdString()) << "a whole number of letters";
    EXPECT_EQ(document->Find(Document::Root, "year"), "2024");
    const auto odd = Document::Read("<a title='" + title.sliced(1) + "'/>");
    EXPECT_EQ(odd->Find(Document::Root, "title")->size(), Document::MaximumText - 1);
}

TEST(Document, FromAStrangerEndsInAnErrorAndNotInAFullMemory) {
    QByteArray manyAttributes;
    for (int i = 0; i < 1001; ++i) manyAttributes += " a" + QByteArray::number(i) + "=''";
    QByteArray manyNames;
    for (int i = 0; i < 70'000; ++i) manyNames += "<a" + QByteArray::number(i) + "/>";
    const QByteArray documents[] = {
        "",
        "Service unavailable",
        "<MediaContainer size='1'><Video title='cut o",
        "<a><b></a></b>",
        QByteArray("<a>").repeated(1'000'000),
        QByteArray("<a>").repeated(101) + QByteArray("</a>").repeated(101),
        "<a>" + QByteArray("<a/>").repeated(Document::MaximumTags) + "</a>",
        "<a>" + manyNames + "</a>",
        "<a" + manyAttributes + "/>",
        "<a b='1' b='2'/>",
        QByteArray(Document::MaximumSize + 1, ' '),
        QByteArray("<a b='x\0y'/>", 12),
        "<a b='\x01'/>",
        "<a b='&#x1f;'/>",
        "<a b='\xc3'/>",
        "<a b='\xed\xa0\x80'/>",
    };
    for (const QByteArray& document : documents)
        EXPECT_THROW(Document::Read(document), XmlException) << document.left(99).data();
    EXPECT_NO_THROW(Document::Read(QByteArray("<a>").repeated(100) + QByteArray("</a>").repeated(100)));
}
