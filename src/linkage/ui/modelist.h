#pragma once

#include "linkage/ui/swipelist.h"
#include "model/mode.h"
#include "platform/registration.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/rereading.h"

#include <QSet>

namespace linkage {

// A scene with the button that edits it. The current one stands on a picture.
class KRModeListCell : public ui::SwipeCell {
public:
    KRModeListCell();

    void setMode(const model::KRMode& mode, bool isCurrent);
    QString name() const { return nameLabel_->text(); }
    bool isCurrent() const { return !tick_->isHidden(); }
    ui::Button& settingBtn() { return *setting_; }

private:
    std::shared_ptr<ui::ImageView> background_, iconView_, tick_, separator_;
    std::shared_ptr<ui::Label> nameLabel_, current_;
    std::shared_ptr<ui::Button> setting_;
};

// The user's scenes: a tap switches to one, and they are made, edited and deleted here.
class KRModeListVC : public SwipeListVC {
public:
    void viewDidLoad() override;
    void navRight() override;

    int numberOfRowsInSection(ui::TableView&, int) override { return int(modes_.size()); }
    std::shared_ptr<ui::TableViewCell> cellForRow(ui::TableView&, const ui::IndexPath& path) override;
    void didSelectRow(ui::TableView& table, const ui::IndexPath& path) override;

private:
    void update() override;
    enum Manner { TellsFailure, Quietly };
    void load(Manner manner, const ui::Waiting& waiting = {});
    void modify(ui::Button& button);
    void deleteTapped(int row) override;
    void remove(const model::KRMode& mode);
    void redraw();  // once no row is open

    QList<model::KRMode> modes_;
    QString wantedModeID_;  // looks current until the cloud has answered
    QSet<QString> deleting_;
    QList<model::KRMode> gone_;  // still listed
    platform::TimerId soon_ = 0;
    ui::Rereading rereading_{*this, [this] { load(Quietly); }, ui::Rereading::LeftToPage};
    platform::Registration called_;
    bool hasLoaded_ = false;
};

}  // namespace linkage
