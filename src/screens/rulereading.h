#pragma once

#include "linkage/rulelist.h"
#include "ui/widgets/rereading.h"

namespace screens {

// Keeps right the rules that an open page lists: see ui::Rereading.
class RuleReading {
public:
    using AtReturn = ui::Rereading::AtReturn;

    RuleReading(ui::Controller& page, linkage::RuleList& rules,
                AtReturn atReturn = ui::Rereading::ReadsWhenDue);

    void load(linkage::RuleList::Ended done = {});  // for the user, who hears of a failure
    void readSoon() { rereading_.readSoon(); }

private:
    linkage::RuleList::Ended ending(linkage::RuleList::Ended done = {});

    linkage::RuleList& rules_;
    ui::Rereading rereading_;
};

}  // namespace screens
