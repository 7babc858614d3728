#pragma once

#include "adding/steps/binding.h"
#include "adding/steps/configstep.h"
#include "home/zuvomanager.h"

namespace adding {

// A step that listens, while it is seen, for what is new on the home network, connects to one of them and
// hands its record (a std::shared_ptr<Gateway>) to the next step.
class FindingStep : public ConfigStep {
public:
    enum Wanted {
        AnyDevice,  // that is its own hub
        AnyHub,     // which is bound at once: its flow has no form for that
        NamedHub,   // the one whose id is the step's parameter
    };

    void viewDidAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

protected:
    explicit FindingStep(Wanted wanted) : wanted_(wanted) {}

    virtual void startLoad();                                        // at each showing: it begins to listen
    home::Broadcasts cameraGw(const home::Broadcasts& heard) const;  // those that are new and wanted
    virtual void found(const home::Broadcasts& candidates) = 0;  // after each search, also when there is none
    QString nameOf(const Broadcast& device) const;

    bool isConnecting() const { return connecting_ || binding_.isUnderWay(); }
    // A refused password is asked for, after that text; other failures lead to the failure step.
    void connectToGw(const Broadcast& device, const QString& wrongPassword = {});
    virtual void gaveUp(const Broadcast&) {}         // the attempt ended without a result, and the step stays
    virtual void foundOwn(const Broadcast& device);  // that is the user's already: the step begins anew

private:
    home::Broadcasts wantedAmong(const home::Broadcasts& heard) const;
    void foundMore();  // between two searches
    void reached(const Broadcast& device, const std::shared_ptr<Gateway>& gateway);

    Wanted wanted_;
    platform::Ms shownSince_{0};
    bool connecting_ = false;
    platform::Newest attempt_;
    Binding binding_;
};

}  // namespace adding
