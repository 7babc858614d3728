#include "camera/ui/events/cmdisplayvc.h"

#include "camera/ui/apart.h"
#include "platform/files.h"
#include "ui/kit/toast.h"

namespace camera {

QString CMDisPlayVC::fullPath() const
{
    return platform::insideDocuments(record_.localUrl);
}

void CMDisPlayVC::viewDidLoad()
{
    auto& page = displayView();
    page.closer().onTap(this, [this] { popPage(); });
    page.player().onTap(this, &CMDisPlayVC::startPlay);
    page.player().setHidden(!record_.isVideo());
    if (record_.isVideo()) {
        frames_.didEnd = whileAlive([this] { popPage(); });
        frames_.open(fullPath(), page.playWindow(), page.playWindow()->bounds().size().toSize());
    } else if (record_.isImage()) {
        workApart([path = fullPath()] { return readPicture(path); },
                  whileAlive([this](const QImage& picture) {
                      if (picture.isNull())
                          return ui::makeToast("图片无法打开");
                      displayView().playWindow()->setImage(ui::Image(picture));
                  }));
    }
}

void CMDisPlayVC::viewWillDisappear(bool animated)
{
    frames_.stop();
    FullScreenPage::viewWillDisappear(animated);
}

void CMDisPlayVC::startPlay()
{
    displayView().player().setHidden(true);
    frames_.play(platform::Ms(80));
}

void CMDisPlayVC::willEnterForeground()
{
    if (record_.isVideo() && displayView().player().isHidden())
        startPlay();
}

}  // namespace camera
