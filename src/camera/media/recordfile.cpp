#include "camera/media/recordfile.h"

#include "camera/channel/words.h"

namespace camera {
namespace {

constexpr quint32 fileMagic = 0xFF00FF00;
constexpr quint32 frameMagic = 0xFFFF0000;

}  // namespace

QByteArray RecordFile::fileHead(int format, const QString& did)
{
    const auto head = words<quint32>({fileMagic, 0, quint32(format), 0, 0}) + did.toUtf8();
    return head.left(fileHeadSize - 1).leftJustified(fileHeadSize, 0);
}

QByteArray RecordFile::frameHead(const Frame& frame)
{
    return words<quint32>({frameMagic, 0, quint32(frame.type), quint32(frame.body.size()), frame.timestamp});
}

QByteArray RecordFile::index(const std::vector<quint32>& keyFrames, quint32 seconds)
{
    return "BEGININDEX" + words(keyFrames) + words<quint32>({quint32(keyFrames.size()), seconds}) +
           "ENDINDEX";
}

RecordFile::RecordFile(const QString& path) : file_(path)
{
    if (path.isEmpty() || !file_.open(QFile::ReadOnly))
        return;
    const auto head = file_.read(fileHeadSize);
    if (head.size() == fileHeadSize && wordAt<quint32>(head, 0) == fileMagic)
        format_ = wordAt<qint32>(head, 8);
}

std::optional<RecordFile::Place> RecordFile::placeAt(qint64 offset)
{
    if (!format_ || !file_.seek(offset))
        return {};
    const auto head = file_.read(frameHeadSize);
    const Place place{offset, wordAt<qint32>(head, 8), wordAt<quint32>(head, 12), wordAt<quint32>(head, 16)};
    if (wordAt<quint32>(head, 0) != frameMagic || offset + frameHeadSize + place.length > file_.size())
        return {};
    return place;
}

std::optional<Frame> RecordFile::next()
{
    const auto place = placeAt(next_);
    if (!place)
        return {};
    Frame frame{place->type, place->timestamp, file_.read(place->length)};
    if (frame.body.size() != place->length)
        return {};
    next_ += frameHeadSize + frame.body.size();
    return frame;
}

std::vector<RecordFile::Place> RecordFile::places()
{
    std::vector<Place> all;
    for (qint64 at = fileHeadSize; const auto place = placeAt(at);
         at += frameHeadSize + qint64(place->length))
        all.push_back(*place);
    return all;
}

}  // namespace camera
