#include "adding/steps/configpreparevc.h"

namespace adding {

void ConfigPrepareVC::viewDidLoad()
{
    ConfigStep::viewDidLoad();
    ConfigPrepareView& page = stepView();
    const double pictureEnd = page.height() - 135;
    page.addHeading(look_.title, 70, 60, 30);
    page.addPicture({.frame = {0, 130, 320, pictureEnd - 130}, .name = look_.picture})
        ->setGrowsWithParent(true);
    page.addLabel({.frame = {20, pictureEnd, 280, 70},
                   .text = look_.detail,
                   .size = look_.isDetailSmall ? 12.0 : 16.0,
                   .color = Qt::black,
                   .align = Qt::AlignCenter,
                   .lines = 2,
                   .spacing = look_.isDetailSmall ? 8.0 : 0.0})
        ->setStaysAtBottom(true);
    auto& nextBtn = page.addBottomButton(look_.button, 50);
    nextBtn.onTap(this, &ConfigPrepareVC::next);
}

}  // namespace adding
