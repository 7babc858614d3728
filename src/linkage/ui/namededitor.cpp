#include "linkage/ui/namededitor.h"

#include "cloud/user/account.h"
#include "home/datacache.h"
#include "linkage/ui/rows.h"
#include "screens/namelimit.h"
#include "ui/kit/forms.h"
#include "ui/kit/toast.h"
#include "ui/widgets/loadingview.h"

namespace linkage {

using namespace ui;
using cloud::Answer;

namespace {

// Tells that devices have moved: the hub that one has left goes on listing it.
bool isAnyListedTwice(const home::Devices& devices)
{
    QSet<QString> ids;
    for (const auto& device : devices)
        ids += device->epId().toLower();
    return ids.size() < devices.size();
}

}  // namespace

void NamedEditorVC::setUpEditor(const QString& saveTitle)
{
    setUpBar({}, Back, Text);
    topBar().setRightTitle(saveTitle).titleLabel().setFont(font(14));
    titleField_ = barContentView().addField(
        {.frame = {view()->width() / 2 - 100, 7, 200, 30}, .size = 17, .align = Qt::AlignCenter});
    titleField_->setBackground(Image::named("输入框标题.png"));
    screens::keepNameLimit(*titleField_);
}

void NamedEditorVC::load(bool coversPage)
{
    record_ = Record::Loading;
    coversPage_ = coversPage;
    titleField_->setEnabled(false);
    const auto waiting = coversPage ? Waiting(*view()) : Waiting();
    const auto ended = waiting.until(guard([this](bool ok, const Answer& answer) { loaded(ok, answer); }));
    home::KRDataCache::sharedInstance().endpoint_all(
        guard([=, this](const auto& devices, const Answer& answer) {
            areDevicesKnown_ = !answer.isStored;
            // Earlier lists will do, unless they are empty or devices have moved: who chooses one could name
            // the hub that it has left.
            const bool willDo = devices && !devices->isEmpty() && !isAnyListedTwice(*devices);
            if (devices && (areDevicesKnown_ || willDo))
                readRecord(ended);
            else
                ended(false, answer);
        }));
}

NewHubs NamedEditorVC::hubsAtHand()
{
    NewHubs hubs;
    for (const auto& device : home::KRDataCache::sharedInstance().endpoint_all())
        hubs[device->epId().toLower()] = device->appId;
    hubs.insert(movedDevices());
    return hubs;
}

void NamedEditorVC::loaded(bool ok, const Answer& answer)
{
    record_ = ok ? Record::AtHand : Record::Failed;
    titleField_->setEnabled(ok);
    if (!ok)
        say(freshOnly(answer));
}

bool NamedEditorVC::mayChange()
{
    view()->endEditing();
    if (record_ == Record::AtHand)
        return true;
    if (record_ == Record::Failed)
        load(coversPage_);
    makeToast("正在加载，请稍后再试");
    return false;
}

bool NamedEditorVC::maySave()
{
    return !saving_.isUnderWay() && mayChange();
}

void NamedEditorVC::tellIfLeft()
{
    if (!navigationController() && savedLate)
        savedLate();
}

}  // namespace linkage
