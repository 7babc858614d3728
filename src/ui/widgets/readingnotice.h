#pragma once

#include "ui/kit/button.h"
#include "ui/kit/scrollview.h"

namespace ui {

// Stands above the first row of a list that couldn't be read, or whose rows are from earlier, for as long as
// that is so. The rows stay in sight; a tap tries again.
class ReadingNotice : public Button, public ScrollDelegate {
public:
    // To be called after each reading: adds the notice, or takes it from a list that is up to date.
    static void update(ScrollView& list, bool isCurrent, platform::Task retry,
                       const QString& title = QStringLiteral("加载失败，点击重试"));

    explicit ReadingNotice(platform::Task retry);

protected:
    void didMoveToSuperview() override;

private:
    void didScroll(ScrollView& list) override { follow(list); }
    void didChangeContent(ScrollView& list) override { follow(list); }
    void follow(const ScrollView& list);

    std::shared_ptr<Label> doubt_;
};

}  // namespace ui
