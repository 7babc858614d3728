#pragma once

#include "mall/records.h"
#include "ui/kit/forms.h"
#include "ui/kit/scrollview.h"
#include "ui/widgets/sheet.h"

namespace mall {

// A square panel at the lower edge, over a page that is half darkened.
class MallSheet : public ui::Sheet {
public:
    void showInWindow();

protected:
    MallSheet(const QColor& color, double height);
    double panelHeight() const override { return height_; }

private:
    double height_;
};

// Asks whether a service is to be activated, or with other texts any other question.
class MyGoodsActiveView : public MallSheet {
public:
    struct Texts {
        QString title = "激活提醒";
        QString content = "激活后，服务将开始计时\n是否确定激活?";
        QString sureTitle = "确认";
    };
    using Block = std::function<void(bool confirmed)>;  // not called for a touch beside the panel

    MyGoodsActiveView(const Texts& texts, Block block);
    static void ask(const Texts& texts, Block block);

private:
    void cancelBtnClick() { answer(false); }
    void confirmBtnClick() { answer(true); }
    void answer(bool confirmed);

    Block block_;
};

// An option, as wide as its text.
class KRGoodsInfoDialogCVCell : public ui::Button {
public:
    KRGoodsInfoDialogCVCell(double left, const QString& billContent);
    void setChosen(bool chosen);
};

// A group of options, of which at most one is highlighted.
class KRGoodsInfoDialogCell : public ui::View {
public:
    static constexpr double high = 96;

    // Begins with the option that was chosen before, and takes that out of `before`. The block is called
    // after each tap.
    KRGoodsInfoDialogCell(double top, const SKUShow& group, Options& before, platform::Task block);
    std::optional<SPUItem> chosen() const;

private:
    void prepareData(const platform::Task& block);
    void highlight(int index);

    Options options_;
    std::shared_ptr<ui::ScrollView> billContentCV_;
    std::vector<std::shared_ptr<KRGoodsInfoDialogCVCell>> chips_;
    int rowIndex_ = -1;
};

// Lets the user choose one option of each group, and a quantity.
class KRGoodsInfoDialog : public MallSheet {
public:
    struct Start {
        Offer offer;
        Options refData;  // what was chosen before
        int quantity = 1;
        bool isFree = false;
        QString smallImageUrl;
        QString price{};  // shown until the choice changes; else the price of what is highlighted
    };
    // Called with true when it is confirmed, and with false once it has closed, either way.
    using Block = std::function<void(bool confirmed, int quantity, const Options& choice)>;

    KRGoodsInfoDialog(const Start& start, Block block);

protected:
    void closeButtonClick() override { dismissSelf(false); }

private:
    void addStepper(double top);
    void updateSKUWithSPU();
    void step(int by);
    void dismissSelf(bool confirmed);
    Options choice() const;

    Offer offer_;
    Block block_;
    std::vector<std::shared_ptr<KRGoodsInfoDialogCell>> groups_;
    int quantity_;
    std::shared_ptr<ui::Label> goodsPrice_, billNumLb_;
    std::shared_ptr<ui::Button> minusBtn_;
};

namespace KRGoodsPublic {

// The dialog for the renewal of a service. Only a confirmation is told, with the service as it was chosen.
void showSPU(const Bill& bill, std::function<void(const BillSPU& chosen, int quantity)> confirmed);

}  // namespace KRGoodsPublic
}  // namespace mall
