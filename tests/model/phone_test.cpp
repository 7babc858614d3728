#include "model/phone.h"

#include "model/debugmessage.h"
#include "model/fileoperate.h"
#include "platform/database.h"
#include "platform/files.h"
#include "platform/phone.h"
#include "support/folder.h"
#include "support/loop.h"
#include "support/screen.h"
#include "ui/kit/textview.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QDir>
#include <QRegularExpression>

#include <thread>

using namespace model;

namespace {

struct Links : platform::PhoneLinks {
    bool able = false;
    QStringList dialled;

    bool canDial() const override { return able; }
    bool dial(const QString& number) override
    {
        dialled += number;
        return true;
    }
};

}  // namespace

TEST(FileOperateTest, WorksInsideTheDocuments)
{
    using namespace KRFileOperate;
    OwnDocuments documents;
    EXPECT_TRUE(createFolder("a/b"));
    EXPECT_FALSE(createFolder("a/b"));
    EXPECT_FALSE(createFolder("../a"));
    EXPECT_FALSE(ifExistsFileOrFolder("a/b"));
    EXPECT_TRUE(ifExistsFileOrFolder("a"));
    EXPECT_TRUE(saveFileAtPath(documents.path("a/c/d.txt"), QByteArray(1048576, 'x')));
    EXPECT_FALSE(saveFileAtPath(documents.path("a/c/d.txt"), "other"));
    EXPECT_FALSE(ifExistsFileOrFolder("a/c/d.txt"));
    EXPECT_EQ(folderSizeAtPath(documents.path("a")), 1.0);
    EXPECT_EQ(folderSizeAtPath(documents.path("none")), 0);

    EXPECT_TRUE(copyFileAtPath("a/c/d.txt", "copy.txt"));
    EXPECT_FALSE(copyFileAtPath("a/c/none.txt", "other.txt"));
    EXPECT_FALSE(copyFileAtPath("a/c/d.txt", "../copy.txt"));
    EXPECT_EQ(platform::sizeOf(documents.path("copy.txt")), 1048576);

    EXPECT_TRUE(deleteFolderAtPath(documents.path("a")));
    EXPECT_TRUE(QFile::exists(documents.path("a")));
    EXPECT_FALSE(ifExistsFileOrFolder("a"));
}

TEST(FileOperateTest, NeverTakesARefusedNameForTheWorkingDirectory)
{
    OwnDocuments documents;
    ASSERT_TRUE(platform::writeFile(documents.path("work/kept"), "x"));
    const QString before = QDir::currentPath();
    ASSERT_TRUE(QDir::setCurrent(documents.path("work")));
    const QString refused = platform::insideDocuments("../x");
    EXPECT_FALSE(KRFileOperate::deleteFolderAtPath(refused));
    EXPECT_FALSE(KRFileOperate::saveFileAtPath(refused, "x"));
    EXPECT_FALSE(platform::removePath(refused));
    EXPECT_FALSE(platform::readFile(refused));
    EXPECT_FALSE(platform::Database().open(refused));
    EXPECT_EQ(platform::sizeOf(refused), 0);
    EXPECT_TRUE(platform::filesIn(refused).isEmpty());
    QDir::setCurrent(before);
    EXPECT_EQ(platform::filesIn(documents.path("work")), QStringList("kept"));
}

TEST(FileOperateTest, StartsANewTextWhenTheLastIsFull)
{
    OwnDocuments documents;
    const QString first = documents.path("test/smarthome_20160301000000.txt");
    ASSERT_TRUE(platform::writeFile(first, QByteArray(1023, 'x')));
    EXPECT_TRUE(KRFileOperate::appendStringInfo("中"));
    EXPECT_EQ(platform::sizeOf(first), 1027);
    EXPECT_TRUE(KRFileOperate::appendStringInfo("more"));
    EXPECT_TRUE(KRFileOperate::appendStringInfo("and more"));
    EXPECT_EQ(platform::sizeOf(first), 1027);
    const auto files = platform::filesIn(documents.path("test"));
    ASSERT_EQ(files.size(), 2);
    EXPECT_EQ(platform::readFile(documents.path("test/" + files.last())), "more\nand more\n");
}

TEST(DebugMessageTest, MirrorsLinesOfAnyThreadInAView)
{
    auto view = std::make_shared<ui::TextView>();
    auto& log = DebugMessage::sharedInstance();
    log.setDbgView([&](const QString& line) { view->setText(view->text() + line); });
    std::thread([&] { log.writeDebugMessage("sent", DebugMessage::Http); }).join();
    ASSERT_TRUE(until([&] { return !view->text().isEmpty(); }));
    const QRegularExpression line("^\\S.* <HTTP>:sent @\\d+.*MirrorsLines.*\\n$");
    EXPECT_TRUE(line.match(view->text()).hasMatch()) << view->text().toStdString();
    log.setDbgView({});
}

TEST(DebugMessageTest, RenewsItsFileEachDay)
{
    OwnDocuments documents;
    EXPECT_EQ(DebugMessage::createAttchFileForMail(), "");
    const QString path = DebugMessage::checkAndCreateFile();
    platform::writeFile(path, "today");
    EXPECT_EQ(DebugMessage::checkAndCreateFile(), path);
    EXPECT_EQ(platform::readFile(path), "today");
    EXPECT_EQ(platform::readFile(DebugMessage::createAttchFileForMail()), "today");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    ASSERT_TRUE(
        file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFileDevice::FileModificationTime));
    file.close();
    EXPECT_EQ(DebugMessage::checkAndCreateFile(), path);
    EXPECT_EQ(platform::readFile(path), "");
    EXPECT_EQ(platform::readFile(DebugMessage::createAttchFileForMail()), "");
}

TEST(PhoneTest, CallsOrTellsThatItCant)
{
    Screen screen;
    auto usual = std::exchange(platform::phone().links, std::make_unique<Links>());
    auto& links = static_cast<Links&>(*platform::phone().links);
    const auto before = screen.picture();
    call("400-1");
    screen.wait(platform::Ms(1000));
    EXPECT_NE(screen.picture(), before);
    EXPECT_TRUE(links.dialled.isEmpty());
    links.able = true;
    call("400-2");
    EXPECT_EQ(links.dialled, QStringList{"400-2"});
    platform::phone().links = std::move(usual);
}

TEST(PhoneTest, KnowsItself)
{
    EXPECT_EQ(md5Digest("中"), "AED1DFBC31703955E64806B799B67645");
    EXPECT_NE(uuid(), uuid());
    EXPECT_GT(usedMemory(), 1);
    EXPECT_GT(availableMemory(), 1);
    const std::tuple<bool, int, int> screens[] = {
        {false, 480, 1}, {false, 960, 2}, {false, 1136, 3}, {true, 480, 5}};
    for (const auto& [tablet, height, wanted] : screens)
        EXPECT_EQ(screenClass(tablet, height), wanted) << height;
    Screen wide(QSizeF(568, 320));
    EXPECT_EQ(screenSizeForOrientation(), QSizeF(568, 320));
}
