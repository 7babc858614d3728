#include "camera/storage/cameralists.h"

#include "camera/storage/folder.h"
#include "platform/log.h"

namespace camera {
namespace {

bool isSame(const QString& text, const QString& other)
{
    return text.compare(other, Qt::CaseInsensitive) == 0;
}

template <class Entry>
std::optional<Entry> entryAt(const std::vector<Entry>& list, int index)
{
    return size_t(index) < list.size() ? std::optional(list[index]) : std::nullopt;
}

}  // namespace

bool SearchListMgt::AddCamera(const Entry& camera)
{
    if (!CheckCamere(camera.ipaddr, camera.port))
        return false;
    cameraArray_.push_back(camera);
    return true;
}

bool SearchListMgt::CheckCamere(const QString& address, const QString& port) const
{
    return std::ranges::none_of(cameraArray_, [&](const Entry& entry) {
        return isSame(entry.ipaddr, address) && isSame(entry.port, port);
    });
}

std::optional<SearchListMgt::Entry> SearchListMgt::GetCameraAtIndex(int index) const
{
    return entryAt(cameraArray_, index);
}

CameraListMgt::CameraListMgt()
{
    cameraDB_.Open(databaseName, cameraTableName);
    cameraDB_.SelectAll([this](const Row& row) { SelectP2PResult(row); });
}

void CameraListMgt::SelectP2PResult(const Row& row)
{
    cameraArray_.push_back({row, unknown, unknown, false, GetCameraSnapshotImage(row.did)});
}

bool CameraListMgt::AddCamera(const Row& camera)
{
    const std::lock_guard locked(m_Lock_);
    LOG(QStringLiteral("Add Camera...name:%1, did: %2, user: %3, pwd: %4")
            .arg(camera.name, camera.did, camera.user, platform::masked(camera.pwd)));
    if (!CheckCamere(camera.did))
        return false;
    if (!cameraDB_.InsertCamera(camera)) {
        LOG("cameraDB InsertCamera return NO");
        if (!cameraDB_.InsertCamera(camera))
            return false;
    }
    cameraArray_.push_back({camera});
    return true;
}

bool CameraListMgt::EditCamera(const QString& oldDid, const Row& camera)
{
    const std::lock_guard locked(m_Lock_);
    const int index = GetIndexFromDID(oldDid);
    // Two cameras of one id would share one password.
    const bool isTaken = !isSame(oldDid, camera.did) && !CheckCamere(camera.did);
    if (index == GetCount() || isTaken || !cameraDB_.UpdateCamera(camera, cameraArray_[index].did))
        return false;
    cameraArray_[index] = {camera, unknown, unknown, false, cameraArray_[index].img};
    return true;
}

bool CameraListMgt::RemoveCamerea(const QString& did)
{
    const std::lock_guard locked(m_Lock_);
    return RemoveCameraAtIndex(GetIndexFromDID(did));
}

bool CameraListMgt::RemoveCameraAtIndex(int index)
{
    const std::lock_guard locked(m_Lock_);
    if (size_t(index) >= cameraArray_.size() || !cameraDB_.RemoveCamera(cameraArray_[index].did))
        return false;
    cameraArray_.erase(cameraArray_.begin() + index);
    return true;
}

int CameraListMgt::change(const QString& did, const std::function<void(Camera&)>& how)
{
    const std::lock_guard locked(m_Lock_);
    const int index = GetIndexFromDID(did);
    if (index == GetCount())
        return -1;
    how(cameraArray_[index]);
    return index;
}

bool CameraListMgt::UpdateCameraAuthority(const QString& did, const QString& user, const QString& pwd)
{
    const auto check = [&](Camera& camera) {
        camera.authority = isSame(camera.user, user) && camera.pwd == pwd;
    };
    return change(did, check) >= 0;
}

int CameraListMgt::UpdateP2PStatus(const QString& did, int status)
{
    return change(did, [&](Camera& camera) { camera.p2pstatus = status; });
}

int CameraListMgt::UpdateP2PMode(const QString& did, int mode)
{
    return change(did, [&](Camera& camera) { camera.p2pmode = mode; });
}

int CameraListMgt::UpdateCamereaImage(const QString& did, const QImage& image)
{
    return image.isNull() ? 0 : change(did, [&](Camera& camera) { camera.img = image; });
}

std::optional<CameraListMgt::Camera> CameraListMgt::GetCameraAtIndex(int index) const
{
    const std::lock_guard locked(m_Lock_);
    return entryAt(cameraArray_, index);
}

std::optional<CameraListMgt::Camera> CameraListMgt::GetCameraAtUID(const QString& did) const
{
    const std::lock_guard locked(m_Lock_);
    const auto last = std::ranges::find(cameraArray_.rbegin(), cameraArray_.rend(), did, &Camera::did);
    return did.isEmpty() || last == cameraArray_.rend() ? std::nullopt : std::optional(*last);
}

int CameraListMgt::GetCount() const
{
    const std::lock_guard locked(m_Lock_);
    return int(cameraArray_.size());
}

QSet<QString> CameraListMgt::GetCameraUIDSet() const
{
    const std::lock_guard locked(m_Lock_);
    QSet<QString> camUIDSet;
    for (const auto& camera : cameraArray_)
        camUIDSet += camera.did;
    return camUIDSet;
}

int CameraListMgt::GetIndexFromDID(const QString& did) const
{
    const std::lock_guard locked(m_Lock_);
    const auto found =
        std::ranges::find_if(cameraArray_, [&](const Camera& one) { return isSame(one.did, did); });
    return int(found - cameraArray_.begin());
}

bool CameraListMgt::CheckCamere(const QString& did) const
{
    const std::lock_guard locked(m_Lock_);
    return GetIndexFromDID(did) == GetCount();
}

QImage CameraListMgt::GetCameraSnapshotImage(const QString& did)
{
    return QImage(cameraFile(did, "snapshot.jpg"));
}

}  // namespace camera
