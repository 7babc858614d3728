// No page of the application uses this: the list of linkages opens the editor itself, see linkagelist.h.
#pragma once

#include "linkage/ui/rows.h"
#include "ui/kit/carousel.h"
#include "ui/pages/krnavigationcontroller.h"

namespace linkage {

// A carousel above a table.
class SLLinkageAddView : public TablePageView {
public:
    explicit SLLinkageAddView(const QRectF& frame);

    ui::Carousel& flowView() { return *flow_; }

private:
    std::shared_ptr<ui::Carousel> flow_;
};

// Examples of what a linkage can do; each opens the editor with a new, empty one.
class SLLinkageAddVC : public ui::KRNavigationController,
                       public ui::TableDataSource,
                       public ui::TableDelegate,
                       public ui::CarouselDataSource,
                       public ui::CarouselDelegate {
public:
    void loadView() override { setView(std::make_shared<SLLinkageAddView>(wholeScreen())); }
    void viewDidLoad() override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(conditions_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

    QSizeF sizeForPage(ui::Carousel&) override { return {100, 100}; }
    int numberOfPages(ui::Carousel&) override { return int(pages_.size()); }
    std::shared_ptr<ui::View> viewForPage(ui::Carousel& carousel, int index) override;
    void didScrollToPage(ui::Carousel&, int index) override;

private:
    struct Page {
        QString caption, picture;
    };

    const QStringList conditions_{"晚上自动打开灯光", "白天自动关闭灯光"};
    const QList<Page> pages_{{"灯光", "120.png"}, {"灯光", "120.png"}};
};

}  // namespace linkage
