#pragma once

#include "devices/hubs/rows.h"
#include "ui/kit/controller.h"
#include "ui/kit/textfield.h"
#include "ui/widgets/fakenavigationbar.h"
#include "ui/widgets/loadingview.h"

namespace devices {

// An end point's id, its name, and the hub that it belongs to.
class EPEditView : public ui::KRFakeNavigationView {
public:
    explicit EPEditView(const QRectF& frame);

    ui::Label& serialabel() { return *serial_; }
    ui::TextField& devNameField() { return *name_; }
    ui::Label& zuvoTitleLabel() { return *hubName_; }

    void touchesBegan(ui::Touch&) override { endEditing(); }

private:
    std::shared_ptr<ui::Label> serial_, hubName_;
    std::shared_ptr<ui::TextField> name_;
};

// Renames an end point, through its hub on the home network.
class EPEditVC : public ui::Controller {
public:
    explicit EPEditVC(const EndPoint& device) : device_(device) {}

    void loadView() override { setView(std::make_shared<EPEditView>(wholeScreen())); }
    void viewDidLoad() override;
    void viewWillAppear(bool) override { ui::Window::key()->setStatusBar(ui::Window::StatusBar::Dark); }

private:
    EPEditView& form() { return static_cast<EPEditView&>(*view()); }
    void popViewController() { popPage(); }
    void commitModify();
    void renamed(const QString& name, const ui::Waiting& saving);

    EndPoint device_;
    ui::SingleWait saving_;
};

}  // namespace devices
