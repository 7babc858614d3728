#pragma once

#include "ui/kit/button.h"
#include "ui/kit/scrollview.h"

namespace ui {

// Lies over the lower edge of a list that couldn't be read, or whose rows are from earlier or not all, for as
// long as that is so. A tap tries again. No row moves for it, since a finger may be on its way to one.
class ReadingNotice : public Button, public ScrollDelegate {
public:
    // To be called after each reading: shows the notice, or hides it when the list is up to date.
    static void update(ScrollView& list, bool isCurrent, platform::Task retry,
                       const QString& title = QStringLiteral("加载失败，点击重试"));

    explicit ReadingNotice(platform::Task retry);

    std::shared_ptr<View> hitTest(QPointF point) override;

protected:
    void didMoveToSuperview() override;

private:
    void didScroll(ScrollView& list) override { follow(list); }
    void didChangeContent(ScrollView& list) override { follow(list); }
    void follow(const ScrollView& list);

    std::shared_ptr<Label> doubt_;
};

}  // namespace ui
