#include "camera/channel/circlebuf.h"

#include "platform/log.h"

namespace camera {
namespace {

struct FrameHead {
    quint32 marker, timestamp, length, type;
};
static_assert(sizeof(FrameHead) == CCircleBuf::frameHeadSize);

}  // namespace

bool CCircleBuf::Create(int capacity)
{
    if (capacity <= 0)
        return false;
    const std::lock_guard locked(lock_);
    storage_ = QByteArray(capacity, Qt::Uninitialized);
    stock_ = oldest_ = 0;
    return true;
}

void CCircleBuf::Release()
{
    const std::lock_guard locked(lock_);
    storage_.clear();
    stock_ = oldest_ = 0;
}

void CCircleBuf::Reset()
{
    const std::lock_guard locked(lock_);
    stock_ = oldest_ = 0;
}

int CCircleBuf::GetStock() const
{
    const std::lock_guard locked(lock_);
    return int(stock_);
}

void CCircleBuf::put(QByteArrayView bytes)
{
    const auto at = (oldest_ + stock_) % storage_.size();
    const auto first = std::min(bytes.size(), storage_.size() - at);
    std::copy_n(bytes.begin(), first, storage_.data() + at);
    std::copy(bytes.begin() + first, bytes.end(), storage_.data());
    stock_ += bytes.size();
}

bool CCircleBuf::take(std::span<char> destination)
{
    const auto length = qsizetype(destination.size());
    if (length > stock_ || storage_.isEmpty())
        return false;
    const auto first = std::min(length, storage_.size() - oldest_);
    std::copy_n(storage_.constData() + oldest_, first, destination.data());
    std::copy_n(storage_.constData(), length - first, destination.data() + first);
    stock_ -= length;
    // An empty ring begins at its front again: while the reader keeps up, most of its memory stays untouched.
    oldest_ = stock_ == 0 ? 0 : (oldest_ + length) % storage_.size();
    return true;
}

int CCircleBuf::Write(QByteArrayView head, QByteArrayView body)
{
    const std::lock_guard locked(lock_);
    const auto length = head.size() + body.size();
    if (storage_.isEmpty() || length > storage_.size() - stock_)
        return 0;
    put(head);
    put(body);
    return int(length);
}

int CCircleBuf::Read(std::span<char> destination)
{
    const std::lock_guard locked(lock_);
    return take(destination) ? int(destination.size()) : 0;
}

int CCircleBuf::ReadLive(std::span<char> destination)
{
    const std::lock_guard locked(lock_);
    const auto length = qsizetype(destination.size());
    if (length > 0 && stock_ >= 4 * length) {
        const auto late = (stock_ / length - 1) * length;
        oldest_ = (oldest_ + late) % storage_.size();
        stock_ -= late;
    }
    return take(destination) ? int(length) : 0;
}

bool CCircleBuf::WriteOneFrame(const Frame& frame, quint32 marker)
{
    const FrameHead head{marker, frame.timestamp, quint32(frame.body.size()), quint32(frame.type)};
    return Write({reinterpret_cast<const char*>(&head), sizeof head}, frame.body) != 0;
}

std::optional<Frame> CCircleBuf::ReadOneFrame()
{
    const std::lock_guard locked(lock_);
    FrameHead head{};
    if (stock_ == 0) {
        LOG("111111111");
    } else if (!take({reinterpret_cast<char*>(&head), sizeof head})) {
        LOG("22222222");
    } else if (head.length > stock_) {
        LOG("333333");
    } else {
        Frame frame{int(head.type), head.timestamp, QByteArray(head.length, Qt::Uninitialized)};
        take({frame.body.data(), head.length});
        return frame;
    }
    return {};
}

}  // namespace camera
