#pragma once

#include "ui/kit/button.h"
#include "ui/kit/scrollview.h"

namespace ui {

// Stands above the first row of a list that couldn't be read, or whose rows are from earlier, for as long as
// that is so; or below the last one, where further rows are missing. The rows stay in sight; a tap tries
// again.
class ReadingNotice : public Button, public ScrollDelegate {
public:
    enum Place { AboveRows, BelowRows };
    // To be called after each reading: adds the notice, or takes it from a list that is up to date.
    static void update(ScrollView& list, bool isCurrent, platform::Task retry,
                       const QString& title = QStringLiteral("加载失败，点击重试"), Place place = AboveRows);

    ReadingNotice(Place place, platform::Task retry);

protected:
    void didMoveToSuperview() override;

private:
    void didScroll(ScrollView& list) override { follow(list); }
    void didChangeContent(ScrollView& list) override { follow(list); }
    void follow(const ScrollView& list);
    void makeRoom(ScrollView& list, double height) const;

    Place place_;
    std::shared_ptr<Label> doubt_;
};

}  // namespace ui
