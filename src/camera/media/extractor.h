#pragma once

#include "camera/media/videolibrary.h"

namespace camera {

// Plays a file picture by picture: a recording of our own, or a clip from the cloud. Times are seconds.
class VideoFrameExtractor {
public:
    // None when the file can't be played; the log says why.
    static std::unique_ptr<VideoFrameExtractor> open(const QString& path);
    explicit VideoFrameExtractor(std::unique_ptr<VideoFile> file);

    bool stepFrame() { return file_->step(); }               // false at the end
    QImage currentImage() { return file_->image(output_); }  // none before the first step

    int sourceWidth() const { return file_->size().width(); }
    int sourceHeight() const { return file_->size().height(); }
    int outputWidth() const { return output_.width(); }
    int outputHeight() const { return output_.height(); }
    void setOutputWidth(int width) { output_.setWidth(width); }
    void setOutputHeight(int height) { output_.setHeight(height); }

    double duration() const { return file_->duration(); }
    double currentTime() const { return file_->time(); }
    int framesTotalNum() const;
    void seekTime(double time) { file_->seek(time); }
    void seekToTime(double time);  // 0 is the beginning

    // Writes the current picture into the documents.
    bool savePPMPicture(int index);
    static QString bundlePath(const QString& name);
    static QString documentsPath(const QString& name);

private:
    std::unique_ptr<VideoFile> file_;
    QSize output_;
};

}  // namespace camera
