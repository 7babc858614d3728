#pragma once

#include "devices/base/krdevicevc.h"
#include "gateway/parser/command.h"
#include "ir/library/remotestore.h"

namespace ir {

using devices::Device;
using Action = cloud::Mode_Content_Action;

// Has the transmitter send a code, also while earlier ones are unanswered. An accepted one was taken by the
// hub or the cloud: nothing comes back from an appliance.
void transmit(const home::KRDeviceInfo& transmitter, const QByteArray& code, cloud::Done done);

// Whether an action of a scene or a linkage was recorded with this remote.
bool belongsTo(const Action& action, const ElecDeivce& remote);
// The remote that an action names, as far as the action tells; nothing for an action of another kind.
std::optional<ElecDeivce> virtualRemoteOf(const Action& action);

// The body of a remote, on which its keys lie. In a low window all of it is made smaller.
class IRDeviceView : public devices::KRDeviceView {
public:
    using Key = std::shared_ptr<ui::Button>;

    explicit IRDeviceView(const QRectF& frame);

    void layoutSubviews() override;

    std::shared_ptr<ui::View> body;  // as large as a page of the usual height
    std::shared_ptr<ui::ImageView> topBoard, bottomBoard;
    Key pullBtn;

protected:
    static Key addKey(View& board, const QRectF& frame, const QString& caption = {});
    static Key addPowerKey(View& board, const QRectF& frame, const QString& caption = {});
    static std::shared_ptr<ui::Label> addCaption(View& board, const QRectF& below, const QString& text);
};

// Base of the remote pages. Their keys send codes, or, once the page has an action, are recorded in that.
class IRDeviceController : public ui::Controller {
public:
    struct Remote {
        Device deviceInfo;  // the transmitter
        ElecDeivce elecDevice;
    };

    explicit IRDeviceController(Remote remote) : remote_(std::move(remote)) {}
    // The page for the remote's kind, or none.
    static std::shared_ptr<IRDeviceController> pageOf(const Remote& remote);

    const Device& deviceInfo() const { return remote_.deviceInfo; }
    const ElecDeivce& elecDevice() const { return remote_.elecDevice; }

    bool controlMode() const { return !cmdAction_; }
    void setCmdAction(Action action);
    // Gets the action when the page is left, or nothing when its key was taken out. Isn't called when there
    // is no code for the keys.
    std::function<void(const std::optional<Action>&)> completion;

    void loadView() override;
    void viewDidLoad() override;
    void goBack();

protected:
    virtual void pullToShowInnerBoard() {}

    QByteArray codeOf(const parser::command& command) const;  // empty when the package has none
    // Has the transmitter send it, unless keys are recorded. A failure is said. `answered` hears of what was
    // sent, so of nothing while keys are recorded or when there is no code.
    void publish(const QByteArray& code, std::function<void(bool mayHaveBeenSent)> answered = {}) const;
    QJsonObject recordedKeys() const;  // those that the action came with
    void record(const QJsonObject& keys, const QByteArray& code);

private:
    Remote remote_;
    std::optional<Action> cmdAction_;
};

// Back to the transmitter's page, past all that lies between; without one, back by one page.
void returnToTransmitter(ui::Controller& from);

}  // namespace ir
