#include "platform/modules.h"

#include "platform/log.h"

#include <QFileInfo>
#include <QLibrary>

#include <mutex>

namespace platform {
namespace {

std::mutex guard;
QString chosenFolder;

QString fileOf(const QString& name)
{
    const std::lock_guard lock(guard);
    auto folder = chosenFolder.isEmpty() ? qEnvironmentVariable("SMARTHOME_MODULES") : chosenFolder;
    if (folder.isEmpty()) {
        const QString beside = QCoreApplication::applicationDirPath() + "/modules";
        folder = QFileInfo(beside).isDir() ? beside : QStringLiteral(MODULES_FOLDER);
    }
    return folder + '/' + name + ".so";
}

}  // namespace

void setModulesFolder(const QString& folder)
{
    const std::lock_guard lock(guard);
    chosenFolder = folder;
}

void* loadModule(const QString& name)
{
    QLibrary library(fileOf(name));
    library.setLoadHints(QLibrary::PreventUnloadHint);
    const auto offer = reinterpret_cast<void* (*)()>(library.resolve("smarthomeModule"));
    if (!offer) {
        LOG(library.errorString());
        return nullptr;
    }
    return offer();
}

}  // namespace platform
