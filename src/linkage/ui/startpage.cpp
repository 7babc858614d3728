#include "linkage/ui/startpage.h"

#include "linkage/ui/linkageeditor.h"
#include "platform/log.h"
#include "ui/kit/forms.h"
#include "ui/widgets/topbar.h"

namespace linkage {

using namespace ui;

SLLinkageAddView::SLLinkageAddView(const QRectF& frame)
    : TablePageView(frame, TopBar::high + 130, 44, Qt::transparent)
{
    flow_ = add<Carousel>(QRectF(0, TopBar::high, width(), 130));
    flow_->setMinimumPageAlpha(0.7);
    flow_->setMinimumPageScale(0.7);
    tableView().setSeparatorColor(look::line);
}

void SLLinkageAddVC::viewDidLoad()
{
    KRNavigationController::viewDidLoad();
    setUpBar("智能策略");
    auto& page = static_cast<SLLinkageAddView&>(*view());
    page.setBackgroundColor(look::ground);
    page.flowView().setDataSource(this);
    page.flowView().setDelegate(this);
    serve(page.tableView(), this);
}

std::shared_ptr<TableViewCell> SLLinkageAddVC::cellForRow(TableView& table, const IndexPath& path)
{
    auto row = table.reusableCell("linkageAddCell");
    row->textLabel().setText(conditions_[path.row]);
    row->setAccessoryType(TableViewCell::Accessory::Disclosure);
    return row;
}

void SLLinkageAddVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    pushPage(std::make_shared<SLLinkageDetailVC>());
}

std::shared_ptr<View> SLLinkageAddVC::viewForPage(Carousel& carousel, int index)
{
    auto page = std::static_pointer_cast<ImageView>(carousel.dequeueReusablePage());
    if (!page) {
        page = std::make_shared<ImageView>();
        page->setCornerRadius(6);
        page->setClipsToBounds(true);
    }
    page->setImage(Image::named(pages_[index].picture));
    page->removeAllSubviews();
    page->addLabel({.frame = {0, 73, 100, 25},
                    .text = pages_[index].caption,
                    .color = look::white,
                    .align = Qt::AlignCenter,
                    .shrinks = true});
    return page;
}

void SLLinkageAddVC::didScrollToPage(Carousel&, int index)
{
    LOG(QString("Scrolled to page # %1").arg(index));
}

}  // namespace linkage
