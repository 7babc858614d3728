#include "ui/widgets/rereading.h"

#include "platform/notifications.h"
#include "platform/phone.h"
#include "ui/kit/tableview.h"

namespace ui {
namespace {

using namespace platform::phonenotice;

bool hasNetwork()
{
    return platform::phone().network->reachability() != platform::Reachability::None;
}

bool hasOpenRow(const View& view)
{
    const auto* table = dynamic_cast<const TableView*>(&view);
    return (table && table->hasOpenRow()) ||
           std::ranges::any_of(view.subviews(), [](const auto& child) { return hasOpenRow(*child); });
}

}  // namespace

Rereading::Rereading(Controller& page, platform::Task readQuietly, AtReturn atReturn)
    : page_(page),
      read_(std::move(readQuietly)),
      atReturn_(atReturn),
      isAsleep_(platform::phone().isInBackground())
{
    notices_.push_back(platform::observe(didEnterBackground, [this](const auto&) { isAsleep_ = true; }));
    notices_.push_back(platform::observe(willEnterForeground, [this](const auto&) {
        isAsleep_ = false;
        readSoon();
    }));
    // Between two networks there may have been none, and a new one leads nowhere for a moment.
    for (const auto* change : {reachabilityChanged, wayOutChanged})
        notices_.push_back(platform::observe(change, [this](const auto&) { readSoon(500ms); }));
    notices_.push_back(platform::observe(pageWillAppear, [this](const auto&) { cameIntoView(); }, &page));
    notices_.push_back(platform::observe(
        pageWillDisappear, [this](const auto&) { coveredSince_ = platform::now(); }, &page));
}

void Rereading::cameIntoView()
{
    const auto since = std::exchange(coveredSince_, {});
    if (atReturn_ == LeftToPage)
        return;
    if (isDue_ || (since && platform::now() - *since > 60s))
        readSoon();
}

platform::Newest::Ticket Rereading::next()
{
    isAsked_ = isAskedSinceDue_ = true;
    return readings_.next();
}

void Rereading::ended(bool isCurrent)
{
    isAsked_ = false;
    if (isDue_ && !isAskedSinceDue_)
        return;
    isDue_ = !isCurrent;
    if (isCurrent)
        retry_.succeeded();
    else
        retry_.failed([this] { check(); });
}

std::function<void(bool isCurrent)> Rereading::asked()
{
    return platform::guard(this, next(), [this](bool isCurrent) { ended(isCurrent); });
}

bool Rereading::mayDraw()
{
    if (!hasOpenRow(*page_.view()))
        return true;
    isAsked_ = false;
    readSoon();
    return false;
}

void Rereading::readSoon(platform::Ms delay)
{
    isDue_ = true;
    isAskedSinceDue_ = false;
    retry_.succeeded();
    platform::cancel(soon_);
    soon_ = platform::after(this, delay, [this] { check(); });
}

void Rereading::readEachMinute()
{
    platform::every(this, 60s, [this] {
        if (!isDue_ && !isAsked_)  // else it is read anyway, or tried again ever less often
            readSoon();
    });
}

void Rereading::check()
{
    // When one of these changes, a notice or the answer leads back here. Nobody tells when a row is closed or
    // isBusy() ends, so mayRead() is asked again every second.
    const bool isUnderWay = isAsked_ && isAskedSinceDue_;  // the page has begun one itself
    if (!isDue_ || isUnderWay || !page_.isShown() || isAsleep_ || !hasNetwork())
        return;
    platform::cancel(soon_);
    if (!mayRead()) {
        soon_ = platform::after(this, 1s, [this] { check(); });
        return;
    }
    isAskedSinceDue_ = true;
    read_();
}

bool Rereading::mayRead() const
{
    return writes_ == 0 && !(isBusy && isBusy()) && !hasOpenRow(*page_.view());
}

std::shared_ptr<const void> Rereading::write()
{
    ++writes_;
    if (std::exchange(isAsked_, false)) {
        readings_.drop();
        isDue_ = true;
        isAskedSinceDue_ = false;
    }
    const auto end = platform::whileAlive(this, [this] { endWrite(); });
    return std::shared_ptr<const void>(this, [end](const void*) { end(); });
}

void Rereading::endWrite()
{
    --writes_;
    if (isDue_ || isAsked_)
        readSoon();
}

}  // namespace ui
