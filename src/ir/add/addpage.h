#pragma once

#include "devices/base/krdevicevc.h"
#include "ir/library/codelibrary.h"
#include "ir/library/remotestore.h"
#include "ui/kit/forms.h"
#include "ui/widgets/loadingview.h"

#include <QHash>

namespace ir {

using devices::Device;

// The frame of all pages on which a remote is added to a transmitter: white on blue.
class IRAddView : public devices::KRDeviceView {
public:
    explicit IRAddView(const QRectF& frame);
};
using IRDeviceTypeView = IRAddView;
using IRDeviceBrandView = IRAddView;
using IRDeviceModelView = IRAddView;
using IRDeviceAddTipView = IRAddView;

// Base of those pages, with the way back. They read nothing from the transmitter.
class IRAddPage : public devices::KRDeviceVC {
public:
    // Without a title of its own it has the transmitter's name.
    explicit IRAddPage(Device transmitter, const QString& title = {});

    void loadView() override;
    void viewDidLoad() override {}
    void viewWillAppear(bool animated) override;

protected:
    virtual void backClick() { popPage(); }
    static std::shared_ptr<ui::Label> addText(ui::View& to, ui::LabelForm form);  // white, in the middle
};

// The pages that end with a code set for an appliance of a known kind and brand.
class IRCodeSetPage : public IRAddPage {
public:
    IRCodeSetPage(Device transmitter, Type type, Brand brand);

    void viewDidAppear(bool animated) override;

protected:
    // Stores the remote, fetches its codes and shows the result, unless the page has been left by then or
    // another model chosen. Below a page that came by itself it is shown when this one is seen again. False
    // when the remote can't be stored, which the user is told, or is still being added.
    bool addRemote(const QString& identifier, const QString& model, const QString& toastWhenFetched = {});
    // Called when the user goes on to another page himself: the remote stays, but no result is shown.
    void dropResult() { chosen_.clear(); }

    const Type type_;
    const Brand brand_;

private:
    ui::SingleWait adding_;
    QHash<QString, ElecDeivce> added_;  // by model: each is stored only once
    QString chosen_;
    platform::Task whenSeen_;  // shows the result
};

// How adding has ended: with a remote, which the button opens, or with none that works.
class IRDeviceAddTipVC : public IRAddPage {
public:
    IRDeviceAddTipVC(Device transmitter, std::optional<ElecDeivce> added);

    QString deviceName;  // for the text of a success

    void viewDidLoad() override;

private:
    enum ResultType { Success, Failure };

    ResultType resultType() const { return elecDevice_ ? Success : Failure; }
    void backClick() override;
    void sureButtonClick();

    std::optional<ElecDeivce> elecDevice_;
};

}  // namespace ir
