#include "account/sharesheets.h"

#include "ui/kit/forms.h"
#include "ui/kit/window.h"

namespace account {

using namespace ui;

namespace {

struct Place {
    ShareTarget target;
    QString title, picture;
};

const std::array<Place, 4>& places()
{
    static const std::array<Place, 4> places{{
        {ShareTarget::WeixinFriend, "微信好友", "share_weixin"},
        {ShareTarget::WeixinMoments, "朋友圈", "share_moments"},
        {ShareTarget::QQFriend, "QQ好友", "share_qq"},
        {ShareTarget::QQZone, "QQ空间", "share_qzone"},
    }};
    return places;
}

constexpr double cardHeight = 130;

}  // namespace

ShareButton::ShareButton(const QString& title, const QString& picture)
{
    dress(*this, {.title = title, .size = 12, .color = look::text, .picture = picture});
}

QRectF ShareButton::imageRect(const QRectF& room) const
{
    return QRectF(room.center().x() - 24, room.top(), 48, 48);
}

QRectF ShareButton::titleRect(const QRectF& room) const
{
    return QRectF(room.left(), room.top() + 52, room.width(), 20);
}

void SHActionView::presentInViewController(const std::shared_ptr<Controller>&, const QString& title,
                                           const Image& picture)
{
    if (auto* window = Window::key())
        std::make_shared<SHActionView>(title, picture)->show(*window, true);
}

SHActionView::SHActionView(const QString& title, const Image& picture) : Sheet(screen(), Qt::white)
{
    heading_ = popUpBgView().addLabel({.text = "分享至", .color = look::softText, .align = Qt::AlignCenter});
    const bool hasQQ = shareClient().hasQQ();
    for (const auto& place : places()) {
        if (place.target >= ShareTarget::QQFriend && !hasQQ)
            continue;
        targets_.push_back(popUpBgView().add<ShareButton>(place.title, place.picture));
        targets_.back()->onTap(this, [this, title, picture, target = place.target] {
            if (fadeOut())
                share(picture, title, target);
        });
    }
}

void SHActionView::layoutSubviews()
{
    Sheet::layoutSubviews();
    heading_->setFrame(0, 8, width(), 32);
    const double column = width() / double(targets_.size());
    for (size_t i = 0; i < targets_.size(); ++i)
        targets_[i]->setFrame(double(i) * column, 54, column, 76);
}

SharePopView::SharePopView(const QRectF& frame) : View(frame)
{
    setBackgroundColor(look::dimming);
    card_ = add<KRClipView>();
    card_->setBackgroundColor(Qt::white);
    weixin_ = card_->add<ShareButton>(places()[0].title, places()[0].picture);
    friends_ = card_->add<ShareButton>(places()[1].title, places()[1].picture);
    card_->addLine({0, cardHeight - 37, frame.width(), 1});
    cancel_ = card_->addButton({.title = "取消", .color = look::softText});
}

void SharePopView::layoutSubviews()
{
    card_->setFrame(0, height() - cardHeight, width(), cardHeight);
    card_->clipCorner(KRClipView::TopLeft | KRClipView::TopRight, 5);
    weixin_->setFrame(0, 14, width() / 2, 76);
    friends_->setFrame(width() / 2, 14, width() / 2, 76);
    cancel_->setFrame(0, cardHeight - 36, width(), 36);
}

void SharePopView::touchesEnded(Touch& touch)
{
    if (touch.position.y() < height() - cardHeight)
        setHidden(true);
}

}  // namespace account
