#include "ir/library/codepackages.h"
#include "ir/library/remotestore.h"
#include "ownlibrary.h"
#include "simulator/peers/ircodes.h"
#include "support/folder.h"

#include <QDirIterator>

namespace {

using namespace ir;
using namespace IRDeviceAddPublic;

template <class Record>
QString column(const QList<Record>& records, QString Record::* field)
{
    QStringList values;
    for (const auto& record : records)
        values += record.*field;
    return values.join('|');
}

class CodeLibrary : public testing::Test {
protected:
    OwnDocuments documents;
};

TEST_F(CodeLibrary, EveryModelLeadsToAPackageOfItsKind)
{
    const auto types = supportType(Type::allTypes());
    ASSERT_EQ(column(types, &Type::type_value), "机顶盒|电视|空调");
    for (const auto& type : types) {
        const auto brands = Brand::brandsWithType(type.type_value);
        EXPECT_FALSE(brands.isEmpty());
        for (const auto& brand : brands) {
            const auto models = Model::modelsWithType(type.type_value, brand.brand_value);
            const auto candidates = ZuvoIRProtocol::protocolsWithType(type.type_value, brand.brand_value);
            EXPECT_FALSE(models.isEmpty());
            for (const auto& model : models) {
                const auto identifier =
                    ZuvoIRProtocol::protocolsWithType(type.type_value, brand.brand_value, model.model_value)
                        .value(0)
                        .protocols_uri;
                EXPECT_TRUE(column(candidates, &ZuvoIRProtocol::protocols_uri).contains(identifier));
                EXPECT_TRUE(simulator::libraryCodeSets().contains(protocolCodePacakge(identifier)));
                EXPECT_EQ(identifier.endsWith('3'), type.type_id == "3") << qPrintable(identifier);
            }
        }
    }
}

TEST_F(CodeLibrary, TakesNamesAsTheyAreAndIsNeverWritten)
{
    const OwnLibrary library(R"(
        insert into types values (5, '风扇');
        update brand set brand_value = 'O''Neill' where brand_id = 3;
        insert into models (model_value, typebrand_id, protocolid)
            values ('twin', 203, 2032), ('twin', 203, 2031), ('bare', 203, 0))");
    const auto before = platform::readFile(library.path());
    const auto identifiers = [](const QString& model) {
        return ZuvoIRProtocol::protocolsWithType("电视", "O'Neill", model);
    };
    EXPECT_EQ(column(identifiers("twin"), &ZuvoIRProtocol::protocols_uri), "2030002|2030001");
    ASSERT_EQ(identifiers("bare").size(), 1);
    EXPECT_EQ(identifiers("bare")[0].protocols_uri, "");
    EXPECT_TRUE(Brand::brandsWithType("x' or '1' = '1").isEmpty());
    EXPECT_EQ(kindNumber("风扇"), 5);
    EXPECT_EQ(kindNumber("冰箱"), 0);
    EXPECT_EQ(column(supportType(Type::allTypes()), &Type::type_id), "1|2|3");
    EXPECT_FALSE(IEADevice::db_orlimo().exec("delete from types"));
    EXPECT_EQ(platform::readFile(library.path()), before);

    platform::writeFile(library.path(), "This is no database, though it is long enough for the head of one.");
    EXPECT_TRUE(Type::allTypes().isEmpty());
}

using RemoteStore = CodeLibrary;

TEST_F(RemoteStore, KeepsEachRemoteUnderAnIdOfItsOwn)
{
    ElecDeivce first{.type = "电视", .brand = "O'Neill", .model = "A", .protocol = "1234567", .epid = "a'b"};
    auto twin = first, other = first;
    other.epid = "c";
    ASSERT_TRUE(first.insert() && other.insert() && twin.insert());
    EXPECT_EQ(ElecDeivce::select()->size(), 3);
    EXPECT_TRUE(ElecDeivce::selectWithEpid("x' or '1' = '1")->isEmpty());

    const int removed = twin.uniqueId;
    ASSERT_TRUE(twin.remove());
    const auto left = *ElecDeivce::selectWithEpid("a'b");
    ASSERT_EQ(left.size(), 1);
    EXPECT_EQ(left[0].uniqueId, first.uniqueId);
    EXPECT_EQ(left[0].name + left[0].type + left[0].brand + left[0].model + left[0].protocol,
              "电视O'NeillA1234567");
    ASSERT_TRUE(twin.insert());
    EXPECT_GT(twin.uniqueId, removed);

    const auto path = IRDeviceConfig::dataFilePath();
    platform::writeFile(path, QByteArray(200, 'x'));
    EXPECT_TRUE(twin.insert()) << "a damaged file is put aside";
    EXPECT_EQ(ElecDeivce::select()->size(), 1);
    platform::removePath(path);
    QDir().mkdir(path);
    EXPECT_FALSE(ElecDeivce::select());
    EXPECT_FALSE(twin.insert() || twin.remove());
}

class CodePackages : public CodeLibrary {
protected:
    bool unpack(const QString& code, const QByteArray& archive)
    {
        QDir().mkpath(documents.path("irp/control_protocol"));
        platform::writeFile(documents.path("irp/control_protocol/" + code + ".zip"), archive);
        return unzipControlProtocolFile(code);
    }

    // All in the documents folder but the archives, with the content of the files.
    QString unpacked()
    {
        QStringList found;
        const auto kinds = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
        for (QDirIterator each(documents.path({}), kinds, QDirIterator::Subdirectories); each.hasNext();) {
            const auto file = each.nextFileInfo();
            const auto name = file.filePath().section("control_protocol/", 1);
            if (file.suffix() != "zip" && !file.filePath().contains(QRegularExpression("(irp|_protocol)$")))
                found += file.isFile() ? name + '=' + *platform::readFile(file.filePath()) : name;
        }
        found.sort();
        return found.join(' ');
    }
};

TEST_F(CodePackages, AreNamedAndUnpackedSideBySide)
{
    for (const auto& [identifier, code] : {std::pair{"1234567", "01234567"}, {"123456", "123456"}, {"", ""}})
        EXPECT_EQ(protocolCodePacakge(identifier), code);
    QDir().mkpath(documents.path("irp/control_protocol/01234567"));
    EXPECT_FALSE(CodePackage::control("1234567").isPresent());
    EXPECT_FALSE(unzipScanProtocolFile());

    EXPECT_TRUE(unpack("01234567", simulator::zipped({{"01234567/", ""}, {"01234567/k/a", "old"}})));
    EXPECT_TRUE(unpack("2", simulator::zipped({{"2/b", "other"}})));
    EXPECT_TRUE(unpack("01234567", simulator::zipped({{".DS_Store", "x"},
                                                      {"._01234567", "x"},
                                                      {"01234567/k/a", "new"},
                                                      {"__MACOSX/01234567/._k", "x"}})))
        << "as a Mac packs it";
    EXPECT_EQ(unpacked(), "01234567 01234567/k 01234567/k/a=new 2 2/b=other");
    EXPECT_TRUE(unpack(
        "2",
        simulator::zipped({{"./", ""}, {"./2/a", "1"}, {"/2/b", "2"}, {"2\\k\\c", "3"}, {"2/.//k/d", "4"}})))
        << "as other packers name the files";
    EXPECT_EQ(unpacked(), "01234567 01234567/k 01234567/k/a=new 2 2/a=1 2/b=2 2/k 2/k/c=3 2/k/d=4");
    EXPECT_TRUE(CodePackage::control("1234567").isPresent());
    for (const auto* identifier : {"", "..", "../control_protocol"})
        EXPECT_FALSE(CodePackage::control(identifier).isPresent()) << identifier;
}

TEST_F(CodePackages, AreWholeAgainWhenTheirFilesWereLeftEmpty)
{
    const auto package = CodePackage::control("1");
    const auto lose = [&] {
        platform::writeFile(documents.path("irp/control_protocol/1/k/b"), {});
        QDir().mkpath(documents.path("irp/control_protocol/.unpacking-AbCdEf/1"));
    };
    ASSERT_TRUE(unpack("1", simulator::zipped({{"1/a", "new"}, {"1/k/b", "new"}, {"1/none", ""}})));
    lose();
    EXPECT_TRUE(package.isPresent());
    EXPECT_EQ(unpacked(), "1 1/a=new 1/k 1/k/b=new 1/none=");
    lose();
    platform::removePath(package.folder() + ".zip");
    EXPECT_FALSE(package.isPresent());

    ASSERT_TRUE(unpack("1", simulator::zipped({{"./1\\k\\b", "new"}}))) << "named by another packer";
    lose();
    EXPECT_TRUE(package.isWhole("k/b") && package.isWhole("k/none"));
    EXPECT_EQ(platform::readFile(package.folder() + "/k/b"), "new");
}

TEST_F(CodePackages, ABadArchiveChangesNothing)
{
    const auto with = [](const QString& name, const QByteArray& content = "x") {
        return simulator::zipped({{"1/a", "new"}, {name, content}});
    };
    // Changes a byte of the last entry in the archive's directory.
    const auto spoiled = [&](int offset, char bits) {
        auto archive = with("1/b");
        archive[archive.lastIndexOf("PK\1\2") + offset] ^= bits;
        return archive;
    };
    // Hundreds of folders for each name, and as many as the names of a large package ask for.
    std::vector<std::pair<QString, QByteArray>> folders;
    for (int i = 0; i < 20'000; ++i)
        folders.emplace_back(QStringLiteral("1/%1/").arg(i), "");
    const std::pair<const char*, QByteArray> archives[] = {
        {"deep folders", with("1" + QString("/a").repeated(225))},
        {"many folders", simulator::zipped(folders)},

        {"another package", with("2/a")},
        {"a longer name", with("12/a")},
        {"beside the folder", with("a")},
        {"upwards", with("1/../../../a")},
        {"upwards, as if from a Mac", with("__MACOSX/../../../a")},
        {"absolute", with(documents.path("a"))},
        {"backslashes", with("1/..\\..\\a")},
        {"a file as a folder", with("1/a/b")},
        {"a link", spoiled(41, char(0xA1))},
        {"a wrong checksum", spoiled(16, 1)},
        {"too large", with("1/b", QByteArray(33 << 20, 0))},
        {"cut", with("1/b").chopped(30)},
        {"no files", simulator::zipped({{"1/", ""}})},
        {"no archive", R"({"error_code": 80101})"}};
    ASSERT_TRUE(unpack("1", simulator::zipped({{"1/a", "old"}})));
    for (const auto& [fault, archive] : archives) {
        EXPECT_FALSE(unpack("1", archive)) << fault;
        EXPECT_EQ(unpacked(), "1 1/a=old") << fault;
    }

    // Whatever byte is wrong, the package is the old one or a whole new one.
    const auto good = simulator::zipped({{"1/a", "old"}, {"1/b", "old"}});
    for (qsizetype at = 0; at < good.size(); ++at) {
        auto archive = good;
        archive[at] = char(~archive[at]);
        const auto before = unpacked();
        if (unpack("1", archive))
            EXPECT_EQ(unpacked().count("=old"), 2) << at;
        else
            EXPECT_EQ(unpacked(), before) << at;
    }
}

}  // namespace
