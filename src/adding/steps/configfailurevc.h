#pragma once

#include "adding/steps/configstep.h"

namespace ui {
class ScrollView;
}

namespace adding {

using ConfigFailureView = StepView;
using ZuvoFailureView = ConfigFailureView;

// Says that adding has failed and what to check, and leads back to another attempt.
class ConfigFailureVC : public ConfigStep {
public:
    struct Hint {
        QString text, picture;
        double textHeight = 80, pictureHeight = 120;
    };
    struct Look {
        std::vector<Hint> hints{};
        // Its telephone number follows; without a text there is neither.
        QString service = QStringLiteral("3.如还是无法搜索到，请联系客服(周一至周五：9:00-17:30)");
        QString button = QStringLiteral("重新添加");
        QColor color = ui::look::tipText;
        Role again = Role::Online;  // the step at which the next attempt begins
    };

    explicit ConfigFailureVC(Look look) : look_(std::move(look)) {}
    void viewDidLoad() override;

private:
    void addText(ui::ScrollView& hints, const QRectF& frame, const QString& text) const;
    double addService(ui::ScrollView& hints, double top);  // answers its lower edge
    void leftButtonClick() override { stepToItem(look_.again); }

    Look look_;
};

}  // namespace adding
