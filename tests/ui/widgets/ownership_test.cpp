#include "support/screen.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/sheet.h"
#include "ui/widgets/waveview.h"

#include <gtest/gtest.h>

using namespace ui;

TEST(ViewsThatMove, GoWithTheirWindowBeforeTheirAnimationsEnd)
{
    std::vector<std::weak_ptr<View>> views;
    {
        Screen screen;
        auto& window = screen.window();
        const auto sheet = std::make_shared<ZuvoDialogBaseView>();
        sheet->showInView(window, false);
        sheet->closeView();
        ZuvoLoadingView::showInView(window);
        ZuvoLoadingView::hideInView(window);
        const WaveView wave(QRectF(100, 100, 50, 50), window);
        views.assign(window.subviews().begin(), window.subviews().end());
    }
    ASSERT_GE(views.size(), 3u);
    for (const auto& view : views)
        EXPECT_TRUE(view.expired());
}
