#pragma once

#include "cloud/data/signedclient.h"
#include "ir/library/codelibrary.h"

namespace ir {

// Codes that the cloud serves as an archive with one folder, which is unpacked beside it.
class CodePackage {
public:
    static CodePackage scan();                              // two codes to try for each code set
    static CodePackage control(const QString& identifier);  // all keys of one code set

    QString folder() const;  // nothing for an identifier that can't name one
    // A package whose files were left empty by a sudden loss of power is unpacked again from its archive. The
    // scan package has too many files to look at them all: whoever reads one asks isWhole() first.
    bool isPresent() const;
    // The same for one file, named from the folder on. False: the archive is lost, too.
    bool isWhole(const QString& file) const;
    bool unzip() const;
    // Downloads and unpacks it; the answer is ok when both have worked.
    void fetch(cloud::Done done) const;
    // Fetches it unless it is present, and goes on once it is there. A failure is told to the user.
    void whenPresent(platform::Task then) const;

private:
    explicit CodePackage(std::optional<QString> code) : code_(std::move(code)) {}
    QString name() const;  // from the documents folder on

    std::optional<QString> code_;  // none: the scan package
};

namespace IRDeviceAddPublic {

QString protocolCodePacakge(const QString& identifier);  // the name of a code set's package
bool unzipScanProtocolFile();
bool unzipControlProtocolFile(const QString& packageCode);
// Unpacks NAME.zip as the folder NAME in the destination, whole or not at all. It is refused when it holds a
// link, anything outside that folder, or more than a package can be.
bool unzipFile(const QString& archive, const QString& dstDir);

QList<Type> supportType(QList<Type> types);  // those for which there is a remote page
QString typeImageNameWithId(int kind);
QString brandImageNameWithId(int brand);

}  // namespace IRDeviceAddPublic
}  // namespace ir
