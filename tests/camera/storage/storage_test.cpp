#include "camera/storage/cameralists.h"
#include "camera/storage/pathmanagement.h"
#include "support/folder.h"

#include <QDir>
#include <QProcess>

#include <gtest/gtest.h>

using namespace camera;

namespace {

class CameraStorage : public testing::Test {
protected:
    // What SQLite's own tool answers.
    QString sql(const QString& statement)
    {
        QProcess tool;
        tool.start("sqlite3", {documents.path(databaseName), statement});
        EXPECT_TRUE(tool.waitForFinished());
        EXPECT_EQ(tool.readAllStandardError(), "");
        return tool.readAll().trimmed();
    }
    void refuse(const QString& what, const QString& table)
    {
        sql("create trigger no_" + what + " before " + what + " on " + table +
            " begin select raise(fail, 'no'); end");
    }
    void make(const QString& name)
    {
        QDir().mkpath(QFileInfo(documents.path(name)).path());
        ASSERT_TRUE(platform::writeFile(documents.path(name), "x"));
    }
    bool exists(const QString& name) { return QFile::exists(documents.path(name)); }

    OwnDocuments documents;
};

TEST_F(CameraStorage, PicturesAreListedByDayInTheirOrderAlsoAfterARestart)
{
    PicPathManagement pictures;
    EXPECT_TRUE(pictures.InsertPicPath("CAM", "2016-05-02", "b.jpg"));
    EXPECT_TRUE(pictures.InsertPicPath("CAM", "2016-05-01", "b.jpg"));
    EXPECT_TRUE(pictures.InsertPicPath("CAM", "2016-05-02", "a'.jpg"));
    EXPECT_TRUE(pictures.InsertPicPath("cam", "2016-05-02", "c.jpg"));
    EXPECT_FALSE(pictures.InsertPicPath("CAM", "2016-05-02", "B.JPG"));
    EXPECT_TRUE(RecPathManagement().InsertPath("CAM", "2016-05-03", "r.rec"));
    EXPECT_EQ(sql("select count(picpath) from OBJ_P2P_PICPATH_TABLE"), "4");
    EXPECT_EQ(sql("select ID, did, pictime, path from OBJ_P2P_RECPATH_TABLE"), "1|CAM|2016-05-03|r.rec");

    sql("insert into OBJ_P2P_PICPATH_TABLE(did,pictime,picpath) values('CAM','2016-05-02','b.jpg')");
    PicPathManagement again;
    const auto days = again.GetTotalPicDataArray("CAM").value();
    ASSERT_EQ(days.size(), 2u);
    EXPECT_EQ(days[0].day, "2016-05-02");
    EXPECT_EQ(again.GetTotalPathArray("CAM", "2016-05-02"), QStringList({"b.jpg", "a'.jpg"}));
    EXPECT_EQ(again.GetTotalPicDataListArray("CAM"), QStringList({"b.jpg", "a'.jpg", "b.jpg"}));
    EXPECT_EQ(again.GetTotalNumByIDAndDate("CAM", "2016-05-01"), 1);
    EXPECT_EQ(again.GetFirstPathByID("cam"), "c.jpg");
    EXPECT_FALSE(again.GetTotalPicDataArray("other"));
    EXPECT_FALSE(again.GetTotalPathArray("CAM", "2016-05-03"));

    for (const auto did : {"CAM", "other"})
        again.updateImgByDID(QImage(2, 2, QImage::Format_RGB32), did);
    EXPECT_EQ(again.GetPicCountAndFirstPicByID("CAM").sum, 3);
    EXPECT_EQ(again.GetPicCountAndFirstPicByID("CAM").img.width(), 2);
    EXPECT_TRUE(again.GetPicCountAndFirstPicByID("other").img.isNull());
}

TEST_F(CameraStorage, RemovingTakesFileAndRowOfItsOwnCameraOnly)
{
    RecPathManagement recordings;
    for (const QString did : {"A", "B"}) {
        make(did + "/one.rec");
        make(did + "/two.rec");
        recordings.InsertPath(did, "day 1", "one.rec");
        recordings.InsertPath(did, "day 2", "two.rec");
    }
    EXPECT_FALSE(recordings.RemovePath("A", "day 2", "one.rec"));
    EXPECT_TRUE(recordings.RemovePath("A", "day 1", "ONE.rec"));
    EXPECT_FALSE(exists("A/one.rec"));
    EXPECT_TRUE(exists("B/one.rec"));
    EXPECT_EQ(sql("select did from OBJ_P2P_RECPATH_TABLE where path = 'one.rec'"), "B");
    EXPECT_EQ(recordings.GetTotalDataArray("A")->size(), 2u);
    EXPECT_EQ(recordings.GetFirstPathByIDAndDate("A", "day 1"), "");
    EXPECT_EQ(recordings.GetFirstPathByID("A"), "two.rec");

    EXPECT_TRUE(recordings.RemovePathByID("A"));
    EXPECT_FALSE(exists("A"));
    EXPECT_EQ(sql("select distinct did from OBJ_P2P_RECPATH_TABLE"), "B");
    EXPECT_FALSE(PicPathManagement().RemovePicPathByID("B"));  // it lists none, and yet the folder goes
    EXPECT_FALSE(exists("B"));
}

TEST_F(CameraStorage, OnlyPlainNamesAreTaken)
{
    PicPathManagement pictures;
    make("A/inner/kept.jpg");
    make("Preferences/kept");
    for (const auto did : {"", ".", "..", "A/inner", "/", "Preferences", databaseName}) {
        EXPECT_FALSE(pictures.InsertPath(did, "day", "a.jpg")) << did;
        EXPECT_FALSE(pictures.RemovePathByID(did)) << did;
    }
    for (const QString& name : QStringList{"", ".", "../A", "inner/kept.jpg", documents.path("A/inner")}) {
        EXPECT_FALSE(pictures.InsertPath("A", "day", name));
        EXPECT_FALSE(pictures.DeleteFileByName("A", name));
    }
    EXPECT_TRUE(exists("A/inner/kept.jpg") && exists("Preferences/kept") && exists(databaseName));
}

TEST_F(CameraStorage, AFailedStatementIsAFailure)
{
    PicPathManagement pictures;
    CameraListMgt cameras;
    pictures.InsertPath("A", "day", "a.jpg");
    cameras.AddCamera({"door", "A", "admin", "old"});
    refuse("delete", pictureTableName);
    refuse("update", cameraTableName);
    refuse("insert", cameraTableName);

    EXPECT_FALSE(pictures.RemovePath("A", "day", "a.jpg"));
    EXPECT_FALSE(pictures.RemovePathByID("A"));
    RecPathManagement().InsertPath("A", "day", "a.rec");
    EXPECT_FALSE(WsdkDb().removeWithCameraId("A"));
    EXPECT_FALSE(cameras.AddCamera({"yard", "B", "admin", "new"}));
    EXPECT_FALSE(cameras.EditCamera("A", {"yard", "A", "admin", "new"}));
    EXPECT_EQ(cameras.GetCount(), 1);
    EXPECT_EQ(cameras.GetCameraAtUID("A")->name, "door");
    EXPECT_EQ(CameraListMgt().GetCameraAtUID("A")->pwd, "old");
}

TEST_F(CameraStorage, WithoutADatabaseFilesAreListedButNotKept)
{
    EXPECT_FALSE(WsdkDb().removeWithCameraId("A"));
    EXPECT_FALSE(exists(databaseName));

    platform::writeFile(documents.path(databaseName), QByteArray(5000, 'x'));
    EXPECT_TRUE(PicPathManagement().InsertPath("A", "day", "a.jpg")) << "a damaged file is put aside";
    platform::removePath(documents.path(databaseName));
    QDir().mkdir(documents.path(databaseName));
    PicPathManagement pictures;
    EXPECT_FALSE(pictures.isLoaded());
    EXPECT_FALSE(pictures.InsertPath("A", "day", "a.jpg"));
    EXPECT_EQ(pictures.GetTotalNumByID("A"), 1);
    EXPECT_FALSE(CameraListMgt().AddCamera({"door", "A", "admin", "secret"}));
}

TEST_F(CameraStorage, ThePurgeTakesItsIdAsAValueInAnyLetterCase)
{
    for (const auto did : {"ab", "AB", "cd"}) {
        PicPathManagement().InsertPath(did, "day", "a.jpg");
        RecPathManagement().InsertPath(did, "day", "a.rec");
    }
    EXPECT_TRUE(WsdkDb().removeWithCameraId("x' or '1'='1"));
    EXPECT_TRUE(WsdkDb().removeWithCameraId("aB"));
    EXPECT_EQ(sql("select did from OBJ_P2P_PICPATH_TABLE union all select did from OBJ_P2P_RECPATH_TABLE"),
              "cd\ncd");
}

TEST_F(CameraStorage, CamerasAreKeptWithTheirPasswordsAmongTheSecrets)
{
    testing::internal::CaptureStderr();
    CameraListMgt list;
    EXPECT_TRUE(list.AddCamera({"door", "Ab", "admin", "Sesame"}));
    EXPECT_TRUE(list.AddCamera({"yard", "Cd", "admin", "Other"}));
    EXPECT_FALSE(list.AddCamera({"again", "AB", "admin", "Sesame"}));
    EXPECT_EQ(testing::internal::GetCapturedStderr().find("Sesame"), std::string::npos);
    EXPECT_EQ(sql("select * from OBJ_P2P_CAMERA_TBL"), "1|door|Ab|admin|\n2|yard|Cd|admin|");
    for (const auto& name : platform::filesIn(documents.path("Preferences"))) {
        const auto path = documents.path("Preferences/" + name);
        EXPECT_TRUE(!platform::readFile(path)->contains("Sesame") ||
                    !(QFile::permissions(path) & QFile::ReadOther));
    }

    for (const auto& [password, matches] : {std::pair("Sesame", true), {"sesame", false}}) {
        EXPECT_TRUE(list.UpdateCameraAuthority("ab", "ADMIN", password));
        EXPECT_EQ(list.GetCameraAtIndex(0)->authority, matches);
    }
    EXPECT_EQ(list.UpdateP2PStatus("CD", 2), 1);
    EXPECT_EQ(list.UpdateP2PMode("none", 1), -1);
    EXPECT_EQ(list.UpdateCamereaImage("Cd", {}), 0);
    EXPECT_EQ(list.GetCameraAtUID("Cd")->p2pstatus, 2);
    EXPECT_FALSE(list.GetCameraAtUID("cd"));
    EXPECT_EQ(list.GetIndexFromDID("none"), 2);

    EXPECT_FALSE(list.EditCamera("cd", {"gate", "ab", "me", "New"}));
    EXPECT_TRUE(list.EditCamera("cd", {"gate", "Ef", "me", "New"}));
    EXPECT_EQ(list.GetCameraAtIndex(1)->p2pstatus, 0xFFFFFF);
    EXPECT_FALSE(list.RemoveCameraAtIndex(2));
    EXPECT_TRUE(list.RemoveCamerea("AB"));
    EXPECT_EQ(list.GetCameraUIDSet(), QSet<QString>{"Ef"});

    make("Ef/snapshot.jpg");
    QImage(4, 4, QImage::Format_Mono).save(documents.path("Ef/snapshot.jpg"));
    platform::preferences().reload();
    const CameraListMgt again;
    ASSERT_EQ(again.GetCount(), 1);
    EXPECT_EQ(again.GetCameraAtIndex(0)->pwd, "New");
    EXPECT_EQ(again.GetCameraAtIndex(0)->img.width(), 4);
    for (const auto& name : platform::filesIn(documents.path("Preferences")))
        EXPECT_FALSE(platform::readFile(documents.path("Preferences/" + name))->contains("Sesame"));
}

TEST(CameraSearchList, HoldsOneCameraForEachAddressAndPort)
{
    SearchListMgt found;
    EXPECT_TRUE(found.AddCamera({"m", "door", "cam.local", "81", "A"}));
    EXPECT_FALSE(found.AddCamera({"m", "yard", "CAM.local", "81", "B"}));
    EXPECT_TRUE(found.AddCamera({"m", "gate", "cam.local", "82", "C"}));
    EXPECT_EQ(found.GetCameraAtIndex(1)->name, "gate");
    EXPECT_FALSE(found.GetCameraAtIndex(found.GetCount()));
    EXPECT_FALSE(found.GetCameraAtIndex(-1));
    found.ClearList();
    EXPECT_TRUE(found.CheckCamere("cam.local", "81"));
}

}  // namespace
