#pragma once

#include "home/device.h"
#include "model/stmodel.h"
#include "ui/kit/controller.h"

#include <QSet>

// A camera's pictures and clips: where they lie on the phone, and how they come from the cloud.
namespace camera {

// Only those that were downloaded are stored. Paths count from the documents folder on.
struct CMRecord : model::STModel<CMRecord> {
    QString epId{};
    QString type{};    // "video" or "image"
    QString desc{};    // what the list calls it
    QString source{};  // its name in the cloud
    QString localUrl{};
    QString sampleUrl{};  // of the thumbnail
    QString time{};       // "2016-05-03 07:05:00"

    static platform::Fields<CMRecord> fields();
    static CMRecord of(const QString& epId, bool isVideo);
    // Nothing when the table can't be read.
    static std::optional<std::vector<CMRecord>> recordsWithEp(const QString& epId);
    static bool removeWithEp(const QString& epId);

    bool isVideo() const { return type == "video"; }
    bool isImage() const { return type == "image"; }
    QDateTime date() const;  // invalid for a time in another form
    bool isSameInCloud(const CMRecord& other) const;
};
using CMRecords = std::vector<CMRecord>;

// "07:05am"; half past noon is "00:30pm".
QString halfDayText(const QDateTime& time);

// Ids and names come from outside: they are joined only when each is one plain name, else nothing comes out.
QString plainPath(const QStringList& names);
QString thumbnailName(const QString& name);
// A picture of outside origin, or none. Full paths, on any thread.
QImage readPicture(const QString& path, QSize scaledTo = {});
bool writeJpeg(const QString& path, const QImage& picture, int quality);

// The clips or pictures of the last twelve hours, in the cloud's order; nothing when they can't be had.
void listRecentRecords(const home::EPDevice& device, int dpId,
                       std::function<void(const std::optional<CMRecords>&, const cloud::Answer&)> done);

// The downloads of a page, each under a popup with its progress. A failure is told to the user.
class RecordDownloads {
public:
    explicit RecordDownloads(ui::Controller& page) : page_(page) {}

    bool isRunning(const CMRecord& record) const { return running_.contains(record.type + record.source); }
    // The file goes to the record's localUrl. One that is running already isn't fetched again, nor answered.
    void start(const home::EPDevice& device, const CMRecord& record, std::function<void(bool ok)> done);
    void store(const CMRecord& record);

private:
    ui::Controller& page_;
    QSet<QString> running_;
};

}  // namespace camera
