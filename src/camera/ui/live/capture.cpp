// The live page records the stream and takes snapshots, into the camera's folder on the phone.
#include "camera/media/decoder.h"
#include "camera/media/extractor.h"
#include "camera/storage/folder.h"
#include "camera/ui/apart.h"
#include "camera/ui/cmrecord.h"
#include "camera/ui/live/cmlivevc.h"
#include "platform/files.h"
#include "platform/timeofday.h"

namespace camera {

using namespace std::chrono_literals;

namespace {

// Without a thumbnail the list shows a placeholder.
bool writeThumbnail(const QString& did, const QString& name, const QImage& picture)
{
    return writeJpeg(cameraFile(did, thumbnailName(name)), picture, 70);
}

struct Finished {
    bool hasPicture;  // anything to see
    bool isOnDisk;
};

Finished finishRecording(const QString& did, const QString& name)
{
    const auto picture = APICommon::GetImageByName(did, name);
    writeThumbnail(did, name, picture);
    const auto path = cameraFile(did, name);
    const bool hasPicture = !picture.isNull() || VideoFrameExtractor::open(path) ||
                            (!videoLibrary() && RecordFile(path).next()) ||  // no FFmpeg: any frame counts
                            !QFile(path).open(QFile::ReadOnly);              // unreadable: it may have one
    return {hasPicture, platform::syncToDisk(path)};
}

}  // namespace

QString CMLiveVC::nameStem(const QString& cameraId)
{
    constexpr int length = 15;
    return cameraId.size() == length ? cameraId
                                     : QString(cameraId).remove('-').leftJustified(length, 'p', true);
}

// The name of this second, or of the next one that isn't taken.
CMLiveVC::FileName CMLiveVC::freeFileName(const QString& extension)
{
    for (auto time = platform::timeOfDay();; time = time.addSecs(1)) {
        const auto name =
            nameStem(cameraID()) + "_IPCAM_" + time.toString("yyyy-MM-dd_HH:mm:ss.") + extension;
        if (!namesGiven_.contains(name) && !QFile::exists(cameraFile(cameraID(), name))) {
            namesGiven_.insert(name);
            return {name, time.toString("yyyy-MM-dd")};
        }
    }
}

// Recordings, which are all of standard quality

void CMLiveVC::H264Data(const QByteArray& frame, int type, quint32, Did)
{
    format_ = RecordFile::h264;
    if (recorder_)
        recorder_->SendOneFrame(frame, quint32(platform::timeOfDay().toMSecsSinceEpoch()), type);
}

void CMLiveVC::sender_video()
{
    liveView().sender_video->disableFor(2s);
    if (!format_)
        return;
    liveView().resorution->fold();
    if (recorder_ || platform::isWaiting(delayRecord_))
        return stopRecording();
    if (resolution_ == Standard || !session_->isOnline())
        return startRecording();
    chooseResolution(Standard);
    delayRecord_ = platform::after(this, 2s, [this] { startRecording(); });
    showWhatRuns();
}

// Makes the camera's folder; nothing when that fails.
QString CMLiveVC::GetRecordPath(const QString& name) const
{
    const auto path = cameraFile(cameraID(), name);
    return !path.isEmpty() && QDir().mkpath(cameraFolder(cameraID())) ? path : QString();
}

void CMLiveVC::startRecording()
{
    platform::cancel(delayRecord_);
    const auto [name, day] = GetRecordFileName();
    const auto path = session_->isOnline() ? GetRecordPath(name) : QString();
    auto recorder = std::make_unique<CCustomAVRecorder>();
    if (!path.isEmpty() && recorder->StartRecord(path, *format_, cameraID())) {
        if (media_->m_pRecPathMgt.InsertPath(cameraID(), day, name)) {
            recorder_ = std::move(recorder);
            recorder_->didFail = [this] { stopRecording(); };
            storeFile_ = {name, day};
        } else {  // nobody would ever find it
            recorder->StopRecord();
            QFile::remove(path);
        }
    }
    makeToast(recorder_ ? "开始录像" : "录像失败");
    showWhatRuns();
}

void CMLiveVC::stopRecording()
{
    platform::cancel(delayRecord_);
    if (const auto recorder = std::move(recorder_)) {
        const QString done = !recorder->StopRecord()    ? "录像失败"
                             : recorder->missesFrames() ? "停止录像，部分画面丢失"
                                                        : "停止录像";
        workApart(std::bind_front(finishRecording, cameraID(), storeFile_.name),
                  guard([this, done, file = storeFile_](Finished recording) {
                      if (!recording.hasPicture)
                          media_->m_pRecPathMgt.RemovePath(cameraID(), file.day, file.name);
                      makeToast(recording.hasPicture && recording.isOnDisk ? done : "录像失败");
                      if (didSave)
                          didSave();
                  }));
    }
    showWhatRuns();
}

// Snapshots

void CMLiveVC::sender_snapshot()
{
    if (!format_ || !lastPicture_.isWhole())
        return;
    if (!isLive_)  // the picture is an old one
        return makeToast("拍照失败");
    makeToast("正在拍照");
    const auto file = freeFileName("jpg");
    const auto write = [did = cameraID(), name = file.name, picture = lastPicture_] {
        if (!writeJpeg(cameraFile(did, name), APICommon::YUV420ToImage(picture), 100))
            return false;
        writeThumbnail(did, name, APICommon::GetImageByNameFromImage(did, name));
        return platform::syncToDisk(cameraFile(did, name));
    };
    workApart(write, guard([this, file](bool isWritten) {
                  if (!isWritten || !media_->m_pPicPathMgt.InsertPicPath(cameraID(), file.day, file.name))
                      makeToast("拍照失败");
                  else if (didSave)
                      didSave();
              }));
}

}  // namespace camera
