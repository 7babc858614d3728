#include "camera/ui/cmrecord.h"

#include "camera/media/decoder.h"
#include "camera/ui/camerasession.h"
#include "cloud/data/datasdk.h"
#include "cloud/data/error.h"
#include "cloud/data/history.h"
#include "model/dates.h"
#include "model/paths.h"
#include "platform/files.h"
#include "platform/log.h"
#include "ui/kit/toast.h"
#include "ui/widgets/waitsheets.h"

#include <QBuffer>

namespace camera {

using cloud::Answer;
using cloud::ZuvoDataSDK;
using platform::textOf;

// The record

platform::Fields<CMRecord> CMRecord::fields()
{
    return {{"epId", &CMRecord::epId},         {"type", &CMRecord::type},
            {"desc", &CMRecord::desc},         {"source", &CMRecord::source},
            {"localUrl", &CMRecord::localUrl}, {"sampleUrl", &CMRecord::sampleUrl},
            {"time", &CMRecord::time}};
}

CMRecord CMRecord::of(const QString& epId, bool isVideo)
{
    return {{}, epId, isVideo ? "video" : "image", isVideo ? "视频记录" : "图片记录"};
}

// There is no table before the first download, nor is one seen in a database that can't be opened.
std::optional<CMRecords> CMRecord::recordsWithEp(const QString& epId)
{
    if (!model::STDBUtil::getDatabase().isOpen())
        return std::nullopt;
    return getDBColumns().empty() ? CMRecords() : selectWithCondition({{"epId", epId}});
}

bool CMRecord::removeWithEp(const QString& epId)
{
    return model::STDBUtil::getDatabase().isOpen() &&
           (getDBColumns().empty() || removeWithCondition({{"epId", epId}}));
}

QDateTime CMRecord::date() const
{
    return QDateTime::fromString(time, "yyyy-MM-dd HH:mm:ss");
}

bool CMRecord::isSameInCloud(const CMRecord& other) const
{
    return time == other.time && source == other.source && type == other.type;
}

QString halfDayText(const QDateTime& time)
{
    const int hour = time.time().hour();
    return time.isValid()
               ? QString::asprintf("%02d:%02d%s", hour % 12, time.time().minute(), hour < 12 ? "am" : "pm")
               : QString();
}

// Files

QString plainPath(const QStringList& names)
{
    const auto isPlain = [](const QString& name) { return !name.isEmpty() && !name.contains('/'); };
    const auto path = names.join('/');
    return std::ranges::all_of(names, isPlain) && !platform::insideDocuments(path).isEmpty() ? path
                                                                                             : QString();
}

QString thumbnailName(const QString& name)
{
    return model::stringByAddingFileName(model::addSection(model::stringByTrimmingSufixName(name), "sample"),
                                         "jpg");
}

QImage readPicture(const QString& path, QSize scaledTo)
{
    constexpr qint64 most = 64 << 20;  // bytes
    const QFileInfo file(path);
    const auto bytes = file.isFile() && file.size() <= most ? platform::readFile(path) : std::nullopt;
    return bytes ? decodePicture(*bytes, scaledTo) : QImage();
}

bool writeJpeg(const QString& path, const QImage& picture, int quality)
{
    QBuffer jpeg;
    return !path.isEmpty() && picture.save(&jpeg, "jpeg", quality) && platform::writeFile(path, jpeg.data());
}

// The cloud

void listRecentRecords(const home::EPDevice& device, int dpId,
                       std::function<void(const std::optional<CMRecords>&, const Answer&)> done)
{
    const auto take = [done, blank = CMRecord::of(device.epId(), dpId == videosPoint)](const Answer& answer) {
        const auto items = cloud::historyOf(answer);
        if (!items)
            return done({}, answer);
        CMRecords records;
        for (const QJsonValue item : *items) {
            auto& record = records.emplace_back(blank);
            record.time = textOf(item["timestamp"]);
            record.source = textOf(item["name"]);
        }
        done(records, answer);
    };
    const auto now = platform::timeOfDay();
    ZuvoDataSDK::sharedDataSDK().listDatapointData(device.appId, device.epId(), dpId,
                                                   model::cloudTime(now.addSecs(-12 * 3600)),
                                                   model::cloudTime(now), take);
}

void RecordDownloads::start(const home::EPDevice& device, const CMRecord& record,
                            std::function<void(bool)> done)
{
    if (isRunning(record))
        return ui::makeToast(*page_.view(), "正在下载，请稍候");
    const auto key = record.type + record.source;
    running_.insert(key);
    const auto popup = std::make_shared<ui::ZuvoCountUpView>(page_.view()->bounds());
    popup->setTimeCount(40);
    popup->setIsModal(true);
    popup->setIsShowCloseButton(false);
    popup->showInView(*page_.view());

    const auto ended = [=, this](const Answer& answer) {
        running_.remove(key);
        popup->closeView();
        if (const auto reason = textOf(answer.json["description"]); !reason.isEmpty())
            ui::makeToast(*page_.view(), reason);
        else if (!answer.isAccepted())
            cloud::ZuvoError::httpFailureWithInfo(answer.json);
        done(answer.isAccepted() && !answer.file.isEmpty());
    };
    const auto setProgress = [&popup = *popup](float progress) {
        LOG(QStringLiteral("newProgress:%1").arg(progress));
        popup.setProgress(progress);
    };
    ZuvoDataSDK::sharedDataSDK().getDatapointData(
        device.appId, device.epId(), int(record.isImage() ? picturesPoint : videosPoint), record.source,
        record.localUrl, page_.guard(ended), popup->whileAlive(setProgress));
}

void RecordDownloads::store(const CMRecord& record)
{
    if (!platform::syncToDisk(platform::insideDocuments(record.localUrl)) || !record.insert() ||
        !model::STDBUtil::getDatabase().sync())
        ui::makeToast(*page_.view(), "记录保存失败");
}

}  // namespace camera
