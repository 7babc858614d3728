#pragma once

#include "ui/kit/button.h"
#include "ui/kit/delegate.h"

namespace ui {

// A button whose picture doesn't darken under the finger: it has one of its own for each state.
class StatusButton : public Button {
public:
    explicit StatusButton(const QRectF& frame = {}) : Button(frame) { setDarkens(false); }
};

// The mark of a choice. It shows whether it is selected; whoever owns it decides about that.
class CheckBox : public StatusButton {
public:
    explicit CheckBox(const QRectF& frame = {});
    void changeCboxImg();         // one of several
    void changeRadiobuttonImg();  // one out of all
};

class KRSegment;

class KRSegmentDelegate {
public:
    virtual ~KRSegmentDelegate() = default;
    virtual void didSelectAtIndex(KRSegment& segment, int index) = 0;
};

// Pictures side by side, one of which is selected. Until an index is set there is none, though the first
// looks selected.
class KRSegment : public View {
public:
    explicit KRSegment(const QRectF& frame = {}) : View(frame) {}

    void setImages(const std::vector<Image>& images) { setPictures(images, State::Normal); }
    void setHImages(const std::vector<Image>& images) { setPictures(images, State::Selected); }
    void setDelegate(Delegate<KRSegmentDelegate> delegate) { delegate_ = delegate; }
    int selectIndex() const { return index_; }
    // Tells the delegate when it is another one.
    void setSelectIndex(int index);

    void layoutSubviews() override;

private:
    void setPictures(const std::vector<Image>& images, State state);
    void draw();

    Delegate<KRSegmentDelegate> delegate_;
    std::vector<std::shared_ptr<Button>> tabs_;
    int index_ = -1;
};

class GuideTitleBar;

class KRGroupButtonDelegate {
public:
    virtual ~KRGroupButtonDelegate() = default;
    virtual void didSelectButton(GuideTitleBar&, Button&) {}
};

// The page's own buttons in a row, of which the last one tapped is selected.
class GuideTitleBar : public View {
public:
    explicit GuideTitleBar(const QRectF& frame = {}) : View(frame) {}

    const std::vector<std::shared_ptr<Button>>& buttonArray() const { return buttons_; }
    void setButtonArray(const std::vector<std::shared_ptr<Button>>& buttons);
    void setDelegate(Delegate<KRGroupButtonDelegate> delegate) { delegate_ = delegate; }

    void layoutSubviews() override;

private:
    void buttonClick(Button& button);

    Delegate<KRGroupButtonDelegate> delegate_;
    std::vector<std::shared_ptr<Button>> buttons_;
};

}  // namespace ui
