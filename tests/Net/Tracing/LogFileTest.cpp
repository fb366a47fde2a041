#include <Net/TavuException.h>
#include <Net/Tracing/LogFile.h>

#include "LogFolder.h"

#include <Support/FullDisk.h>

#include <gtest/gtest.h>

using TavuNet::LogFile;

TEST(LogFile, BeginsAnewWithEachRunAndKeepsFour) {
    for (const char* run : {"1\n", "2\n", "3\n", "4\n", "5\n", "6\n"}) LogFile(QStringLiteral("Tavu")).Append(run);
    EXPECT_EQ(ReadLog(), QByteArrayList{"6"});
    EXPECT_EQ(ReadLog("Tavu.log.1"), QByteArrayList{"5"});
    EXPECT_EQ(ReadLog("Tavu.log.4"), QByteArrayList{"2"});

    const QDir folder(LogFile::Folder());
    EXPECT_EQ(folder.entryList(QDir::Files).size(), 5);
    EXPECT_EQ(QFile::permissions(folder.path()) & 0xfff, 0x700);
    EXPECT_EQ(QFile::permissions(folder.filePath("Tavu.log")) & 0xfff, 0x600);
}

TEST(LogFile, BeginsAnewAboveItsSize) {
    LogFile file(QStringLiteral("Tavu"));
    file.Append(std::string(LogFile::MaxLogFileSizeBytes, '-'));
    file.Append("\n");
    EXPECT_FALSE(QFile::exists(LogFile::Folder() + "/Tavu.log.1"));
    file.Append("next\n");
    EXPECT_EQ(ReadLog(), QByteArrayList{"next"});
}

TEST(LogFile, TakesAllOrNothingFromAFullDisk) {
    LogFile file(QStringLiteral("Tavu"));
    file.Append("before\n");
    {
        const FullDisk full(20);
        EXPECT_THROW(file.Append("finds room for its first half\n"), TavuNet::TavuException);
    }
    EXPECT_EQ(ReadLog(), QByteArrayList{"before"});
    file.Append("after\n");
    EXPECT_EQ(ReadLog(), (QByteArrayList{"before", "after"}));
}

TEST(LogFile, MovesOlderFilesOnceHoweverOftenItTriesToCreateTheNext) {
    WriteLog("Tavu.log.1", "last run\n");
    const QString obstacle = LogFile::Folder() + "/Tavu.log";
    ASSERT_TRUE(QFile::link("/nowhere/Tavu.log", obstacle));
    LogFile file(QStringLiteral("Tavu"));
    for (int i = 0; i < 6; ++i) EXPECT_THROW(file.Append("refused\n"), TavuNet::TavuException);
    QFile::remove(obstacle);
    file.Append("this run\n");
    EXPECT_EQ(ReadLog(), QByteArrayList{"this run"});
    EXPECT_EQ(ReadLog("Tavu.log.2"), QByteArrayList{"last run"});
}
