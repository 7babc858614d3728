#include "platform/files.h"
#include "support/folder.h"
#include "support/fulldisk.h"

#include <QDir>

#include <gtest/gtest.h>

using namespace platform;

TEST(Files, RefuseNamesThatLeaveTheFolder)
{
    const OwnDocuments documents;
    const QString base = documents.path("clips");
    QDir().mkpath(base + "/day");
    QFile::link("/etc", base + "/out");
    QFile::link("/nowhere/yet", base + "/dangling");
    QFile::link(base + "/day", base + "/today");
    for (const QString name : {"", "/", ".", "..", "/etc/passwd", "../x", "day/../../x", "a\\b", "out",
                               "out/passwd", "dangling", "dangling/x"})
        EXPECT_TRUE(insideFolder(base, name).isNull()) << name.toStdString();
    EXPECT_TRUE(insideFolder(base, QString("a") + QChar(0) + "b").isNull());
    EXPECT_TRUE(insideFolder({}, "a").isNull());
    for (const QString name : {"a..b", "day/中文 1.jpg", "new/folder/x", "today/x", "..."})
        EXPECT_EQ(insideFolder(base, name), base + '/' + name);
}

TEST(Files, AreTheirOwnersAlone)
{
    const OwnDocuments documents;
    const auto owners = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    for (const auto& folder : {documents.path("earlier"), documents.path("deep/new")}) {
        if (folder.endsWith("earlier"))
            QDir().mkdir(folder, owners | QFile::ReadGroup | QFile::ReadOther | QFile::ExeOther);
        setDocumentsFolder(folder);
        const auto others = QFile::ReadGroup | QFile::ExeGroup | QFile::ReadOther | QFile::ExeOther;
        EXPECT_FALSE(QFile::permissions(documentsFolder()) & others) << folder.toStdString();
    }
}

TEST(Files, KeepTheOldContentWhenTheDiskIsFull)
{
    const OwnDocuments documents;
    const QString path = documents.path("deep/list.json");
    ASSERT_TRUE(writeFile(path, "old"));

    for (const int size : {5'000, 1'000'000}) {  // within and beyond what is written at once
        QString error;
        {
            const testing_support::FullDisk full(4096);
            EXPECT_FALSE(writeFile(path, QByteArray(size, 'x'), Access::Usual, &error));
        }
        EXPECT_TRUE(error.contains("list.json"));
    }
    EXPECT_EQ(readFile(path), "old");
    EXPECT_EQ(filesIn(documents.path("deep")), QStringList("list.json"));
    EXPECT_FALSE(writeFile(path + "/x", "a file is no folder"));
    EXPECT_EQ(readFile(documents.path("missing")), std::nullopt);
}

TEST(Files, AreMissedWhereNothingCanBeKept)
{
    const auto fault = [](int number) { return ": " + qt_error_string(number); };  // in the user's language
    const OwnDocuments documents;
    EXPECT_EQ(documentsFault(), "");
    EXPECT_EQ(filesIn(documentsFolder()), QStringList()) << "that trying has left";
    {
        const testing_support::FullDisk full(0);
        EXPECT_TRUE(documentsFault().contains(documentsFolder() + fault(EFBIG)));
    }
    ASSERT_TRUE(writeFile(documents.path("file"), "in the folder's place"));
    setDocumentsFolder(documents.path("file/documents"));
    EXPECT_TRUE(documentsFault().contains("file/documents" + fault(ENOTDIR)));
}

TEST(Files, RemoveAFolderButNotWhatItsLinksLeadTo)
{
    const OwnDocuments documents;
    writeFile(documents.path("kept/a"), "12345");
    writeFile(documents.path("gone/b"), "123");
    QFile::link(documents.path("kept"), documents.path("gone/link"));
    QFile::link(documents.path("kept"), documents.path("link"));
    EXPECT_EQ(sizeOf(documents.path("gone")), 3);
    EXPECT_TRUE(removePath(documents.path("gone")));
    EXPECT_TRUE(removePath(documents.path("link")));
    EXPECT_TRUE(removePath(documents.path("never")));
    EXPECT_EQ(readFile(documents.path("kept/a")), "12345");
    EXPECT_FALSE(QFileInfo::exists(documents.path("gone")));
}

TEST(Files, FindResourcesWithAndWithoutExtension)
{
    const OwnDocuments documents;
    for (const auto name : {"list.json", "list.txt", "pictures/按钮.png", "pictures/按钮_h.png"})
        writeFile(documents.path(name), "x");
    setResourcesFolder(documents.path({}));
    EXPECT_EQ(QFileInfo(resource("list")).fileName(), "list.json");
    EXPECT_EQ(QFileInfo(resource("list.txt")).fileName(), "list.txt");
    EXPECT_EQ(QFileInfo(resource("pictures/按钮")).fileName(), "按钮.png");
    for (const QString name : {"", "按钮", "pictures", "pictures/../list", "/etc/passwd", "nowhere/x"})
        EXPECT_TRUE(resource(name).isNull()) << name.toStdString();
    setResourcesFolder({});
    EXPECT_TRUE(QFileInfo::exists(resource("settings")));
}
