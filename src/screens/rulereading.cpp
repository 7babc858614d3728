#include "screens/rulereading.h"

namespace screens {

using linkage::RuleList;

RuleReading::RuleReading(ui::Controller& page, RuleList& rules, AtReturn atReturn)
    : rules_(rules),
      rereading_(
          page, [this] { rules_.loadQuietly([this] { return rereading_.mayDraw(); }, ending()); }, atReturn)
{
    rereading_.isBusy = [&rules] { return rules.isBusy(); };
    rules.readAgain = [this] { rereading_.readNow(); };
}

void RuleReading::load(RuleList::Ended done)
{
    rules_.load(ending(std::move(done)));
}

RuleList::Ended RuleReading::ending(RuleList::Ended done)
{
    rereading_.next();
    return [this, done = std::move(done)](bool ok) {
        if (done)
            done(ok);
        rereading_.ended(ok);
    };
}

}  // namespace screens
