#pragma once

#include "camera/ui/cmrecord.h"
#include "camera/ui/frameplayer.h"
#include "camera/ui/sideways.h"

namespace camera {

using CMDisPlayView = PlayView;

// Shows a picture that lies on the phone, or plays such a clip and leaves at its end.
class CMDisPlayVC : public FullScreenPage {
public:
    explicit CMDisPlayVC(CMRecord record) : record_(std::move(record)) {}

    QString fullPath() const;

    void loadView() override { setView(std::make_shared<CMDisPlayView>(wholeScreen())); }
    void viewDidLoad() override;
    void viewWillDisappear(bool animated) override;

private:
    CMDisPlayView& displayView() { return static_cast<CMDisPlayView&>(*view()); }
    void startPlay();
    void didEnterBackground() override { frames_.stop(); }
    void willEnterForeground() override;

    CMRecord record_;
    FramePlayer frames_;
};

}  // namespace camera
