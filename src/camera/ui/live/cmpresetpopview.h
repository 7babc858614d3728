#pragma once

#include "ui/kit/button.h"
#include "ui/kit/delegate.h"

namespace camera {

class CMPresetPopView;

class CMPresetPopViewDelegate {
public:
    virtual ~CMPresetPopViewDelegate() = default;
    virtual void didSelectAtIndex(CMPresetPopView&, int /*slot*/) {}
    virtual ui::Image iconForPopViewAtIndex(int /*slot*/) { return {}; }  // none for an empty slot
};

// The five positions that a camera remembers, each with its picture, and the button by which they are
// changed.
class CMPresetPopView : public ui::View {
public:
    static constexpr int slotCount = 5;
    static constexpr int firstTag = 100;
    static constexpr QSizeF slotSize{56, 43};

    explicit CMPresetPopView(const QRectF& frame = {0, 0, 220, 128});

    ui::Delegate<CMPresetPopViewDelegate> delegate;
    bool editModel() const { return save_->isSelected(); }  // a tap on a slot stores it anew
    void endEditing() { save_->setSelected(false); }
    void addArrowAtPosition(QPointF position);

    void layoutSubviews() override;  // asks for the icons

private:
    std::vector<std::shared_ptr<ui::Button>> slots_;
    std::shared_ptr<ui::Button> save_;
    std::shared_ptr<ui::View> arrow_;
};

}  // namespace camera
