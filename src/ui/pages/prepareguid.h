#pragma once

namespace ui {

// Explains a page to those who see it for the first time: one sentence over the whole window, which a tap
// closes. Closed once, it doesn't come back.
class PrepareGuid {
public:
    static void showPellikGuid();
    static void showCurtainGuid();
    static bool isShowCurtainGuid();          // it has been shown and closed
    static void absolutelyShowCurtainGuid();  // again, if need be
    static void showCameraGuid();
    static void showCameraMirrorGuid();
    static void showLinkageGuid();
    static void showModeGuid();
};

}  // namespace ui
