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
        return step(section).header;
    }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView& table, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

    // "LT" runs the linkage with every report, which gestures need; "ET" when its conditions come true.
    static QString triggleMode(const Groups& conditions);

private:
    // A section of the table.
    struct Step {
        Purpose purpose;
        Groups groups{};
        std::shared_ptr<SLLinkageDetailHeaderView> header{};
    };

    SLLinkageDetailView& detailView() { return static_cast<SLLinkageDetailView&>(*view()); }
    Step& step(int section) { return section == 0 ? conditions_ : tasks_; }
    void readRecord(Finished done) override;
    void refresh();
    void updateIfThen();

    void condtionAdd() { add(conditions_); }
    void actionAdd() { add(tasks_); }
    void alertHandle();
    void add(Step& step);
    void edit(Step& step, const Device& record);
    void cellDel(ui::Button& button);

    bool conditionValid();
    cloud::Mode_Content_Alert alert();
    void saveClick();

    Draft draft_;  // as the cloud has it
    Step conditions_{Purpose::Conditions}, tasks_{Purpose::Commands};
    bool isAlert_ = false;
    CommandChoice choice_{*this};
};

}  // namespace linkage
