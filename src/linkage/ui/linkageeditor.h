#pragma once

#include "linkage/ui/commandchoice.h"
#include "linkage/ui/linkageviews.h"
#include "linkage/ui/namededitor.h"
#include "linkage/writer.h"

namespace linkage {

// One linkage: its name, the conditions that start it, its tasks, and whether it sends a push. Nothing is
// stored before "保存". Scenes that a stored one runs beside its tasks aren't shown, and stay.
class SLLinkageDetailVC : public NamedEditorVC, public ui::TableDataSource, public ui::TableDelegate {
public:
    explicit SLLinkageDetailVC(int ruleId = 0);  // without one it makes a new linkage

    void loadView() override { setView(std::make_shared<SLLinkageDetailView>(wholeScreen())); }
    void viewDidLoad() override;
    void navRight() override { saveClick(); }

    int numberOfSections(ui::TableView&) override { return 2; }
    int numberOfRowsInSection(ui::TableView&, int section) override;
    double heightForHeader(ui::TableView&, int) override { return 64; }
    std::shared_ptr<ui::View> viewForHeader(ui::TableView&, int section) override
    {
        return purposeOf(section) == Purpose::Conditions ? conditionHeader_ : actionHeader_;
    }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

    // "LT" runs the linkage with every report, which gestures need; "ET" when its conditions come true.
    static QString triggleMode(const Groups& conditions);

private:
    SLLinkageDetailView& detailView() { return static_cast<SLLinkageDetailView&>(*view()); }
    static Purpose purposeOf(int section) { return section == 0 ? Purpose::Conditions : Purpose::Commands; }
    Groups& groupsFor(Purpose purpose) { return purpose == Purpose::Conditions ? conditions_ : actions_; }
    void readRecord(Finished done) override;
    void refresh();
    void updateIfThen();

    void conditionAdd() { add(Purpose::Conditions); }
    void actionAdd() { add(Purpose::Commands); }
    void alertHandle();
    void add(Purpose purpose);
    void edit(Purpose purpose, const Device& record);
    void cellDel(ui::Button& button);

    bool conditionValid();
    cloud::Mode_Content_Alert alert();
    void saveClick();

    Draft draft_;  // as the cloud has it
    Groups conditions_, actions_;
    Devices storedTime_;  // among the conditions, while no other has been chosen
    std::shared_ptr<SLLinkageDetailHeaderView> conditionHeader_, actionHeader_;
    bool isAlert_ = false;
    CommandChoice choice_{*this};
};

}  // namespace linkage
