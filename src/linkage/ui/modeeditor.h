#pragma once

#include "linkage/ui/commandchoice.h"
#include "linkage/ui/modetables.h"
#include "linkage/ui/namededitor.h"
#include "linkage/ui/newmode.h"
#include "model/mode.h"

namespace linkage {

// One scene: its name and the commands of its devices. Nothing is stored before "确定". Its alerts, and the
// linkages that it switches, aren't shown, and stay.
class KRModeModifyVC : public NamedEditorVC {
public:
    explicit KRModeModifyVC(model::KRMode mode = {}) : mode_(std::move(mode)) {}  // without one a new scene

    void viewDidLoad() override;
    void navRight() override;

private:
    bool isNew() const { return mode_.modeId.isEmpty(); }
    void readRecord(Finished done) override;
    void readName(const Finished& done);
    void setModeActions(const cloud::Mode_Content& content);
    void showRoomDevices();
    void edit(const Device& device);
    bool isNameValid();
    void saved(int modeId, const cloud::Answer& answer);
    void touchEnabled() { view()->setUserInteractionEnabled(true); }

    model::KRMode mode_;
    cloud::Mode_Content modeContent_;  // as the cloud has it
    std::shared_ptr<NewMode> newMode_ = std::make_shared<NewMode>();
    std::shared_ptr<KRDeviceTable> devTable_;
    CommandChoice choice_{*this};
};
using KRModeAddVC = KRModeModifyVC;

}  // namespace linkage
