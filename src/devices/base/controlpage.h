#pragma once

#include "devices/base/krdevicevc.h"

// Pages whose buttons and reports are the rows of a table.
namespace devices {

// Buttons that each stand for one value, a truth value or a whole number. A value may have no button.
struct RadioGroup {
    struct Choice {
        QJsonValue value;
        std::shared_ptr<ui::Button> button{};
    };
    std::vector<Choice> choices{};

    // Lights the button of that value, and no other. A value that isn't listed changes nothing.
    void select(const QJsonValue& value) const;
};

struct ControlRow {
    enum Kind {
        Report,  // has no button
        Keys,    // each sends its value, and none is lit
        Radio,   // each sends its value, and the present one is lit
        Change,  // the same, but the lit one sends nothing while it is known to be right
        Toggle   // one button, lit while the value is true; it sends the other
    };

    int dpId;
    const char* key;
    Kind kind;
    RadioGroup buttons{};
    std::function<void(const QJsonValue& value)> shows{};  // what else follows the value

    bool isDrawn() const { return kind != Keys || shows; }
    std::optional<QJsonObject> commandOf(const RadioGroup::Choice& tapped, bool isCurrent) const;
    void show(const QJsonObject& command) const;
};

template <class PageView>
class ControlPage : public KRDevicePage<PageView> {
public:
    using KRDevicePage<PageView>::KRDevicePage;

protected:
    // Once, when the view has loaded.
    void setControls(std::vector<ControlRow> rows)
    {
        rows_ = std::move(rows);
        QJsonArray drawn;
        for (const auto& row : rows_) {
            if (row.isDrawn())
                drawn.append(row.dpId);
            for (const auto& choice : row.buttons.choices) {
                if (!choice.button)
                    continue;
                choice.button->onTap(this, [this, &row, &choice] {
                    const bool isCurrent = this->isCurrent(row.dpId) && !this->isSending(row.dpId);
                    if (const auto command = row.commandOf(choice, isCurrent))
                        this->send(row.dpId, *command);
                });
            }
        }
        this->setDataPoints(drawn);
    }

    void updateDpCmd(const QJsonObject& command, int dpId) override
    {
        if (const auto row = std::ranges::find(rows_, dpId, &ControlRow::dpId); row != rows_.end())
            row->show(command);
    }

private:
    std::vector<ControlRow> rows_;
};

}  // namespace devices
