// No page of the application uses this: cameras are end points of the home, see home/datacache.h.
#pragma once

#include "camera/storage/tables.h"

#include <QImage>
#include <QSet>

#include <mutex>
#include <optional>
#include <vector>

namespace camera {

// The cameras that a search of the home network found, one for each address and port.
class SearchListMgt {
public:
    struct Entry {
        QString mac, name, ipaddr, port, did;
    };

    bool AddCamera(const Entry& camera);
    bool CheckCamere(const QString& address, const QString& port) const;  // true: not listed yet
    std::optional<Entry> GetCameraAtIndex(int index) const;
    int GetCount() const { return int(cameraArray_.size()); }
    void ClearList() { cameraArray_.clear(); }

private:
    std::vector<Entry> cameraArray_;
};

// The cameras of the camera table, with what is only known while the application runs. Ids are found in any
// letter case. What can't be written to the table changes nothing.
class CameraListMgt {
public:
    static constexpr int unknown = 0xFFFFFF;
    using Row = CameraDBUtils::Row;
    struct Camera : Row {
        int p2pstatus = unknown;
        int p2pmode = unknown;
        bool authority = false;  // the last check of user and password matched
        QImage img = {};
    };

    CameraListMgt();

    bool AddCamera(const Row& camera);
    bool EditCamera(const QString& oldDid, const Row& camera);
    bool RemoveCamerea(const QString& did);
    bool RemoveCameraAtIndex(int index);

    bool UpdateCameraAuthority(const QString& did, const QString& user, const QString& pwd);
    // These answer the camera's index, or -1.
    int UpdateP2PStatus(const QString& did, int status);
    int UpdateP2PMode(const QString& did, int mode);
    int UpdateCamereaImage(const QString& did, const QImage& image);  // 0 without an image

    std::optional<Camera> GetCameraAtIndex(int index) const;
    std::optional<Camera> GetCameraAtUID(const QString& did) const;  // in exactly this letter case
    int GetCount() const;
    QSet<QString> GetCameraUIDSet() const;
    int GetIndexFromDID(const QString& did) const;  // the count when it isn't listed
    bool CheckCamere(const QString& did) const;     // true: not listed yet
    static QImage GetCameraSnapshotImage(const QString& did);

private:
    void SelectP2PResult(const Row& row);
    int change(const QString& did, const std::function<void(Camera&)>& how);

    mutable std::recursive_mutex m_Lock_;
    CameraDBUtils cameraDB_;
    std::vector<Camera> cameraArray_;
};

}  // namespace camera
