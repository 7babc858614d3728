// No page of the application uses this: the home page shows the modes in app/moderow.h.
#pragma once

#include "model/mode.h"
#include "ui/kit/button.h"
#include "ui/kit/scrollview.h"

// Scenes, to be chosen by their pictures.
namespace linkage {

class HomeModeButton : public ui::View {
public:
    explicit HomeModeButton(const QRectF& frame);

    ui::Button& icon() { return *icon_; }
    ui::Label& label() { return *label_; }

private:
    std::shared_ptr<ui::Button> icon_;
    std::shared_ptr<ui::Label> label_;
};

// A panel with the scenes in two columns, the one that was called last marked. A tap tells the owner, who
// switches to that scene, and the panel hides itself.
class HomeModePopView : public ui::View {
public:
    using SelectBlock = std::function<void(const model::KRMode& mode)>;

    explicit HomeModePopView(const QRectF& frame);

    void setModes(const QList<model::KRMode>& modes);
    void setSelectBlock(SelectBlock block) { selectBlock_ = std::move(block); }
    void setHidden(bool hidden);  // shown again, it marks the scene that was called meanwhile

private:
    void chooseMode(ui::Button& icon);
    void mark(ui::Button& icon);

    QList<model::KRMode> modes_;
    SelectBlock selectBlock_;
    QHash<QString, std::shared_ptr<HomeModeButton>> buttons_;  // by the ids of their scenes
    std::shared_ptr<ui::ScrollView> scroll_;
    std::shared_ptr<ui::ImageView> mark_;
};

// A strip with room for the pictures of scenes. Its owner adds them, and moves the mark.
class KRModeScrollView : public ui::ScrollView {
public:
    KRModeScrollView(const QRectF& frame, QStringList picArray);

    const QStringList& picArray() const { return pictures_; }
    ui::ImageView& selectPic() { return *mark_; }
    static QRectF markFrame(int picture) { return {picture * 130.0 + 52, 100, 16, 16}; }

private:
    QStringList pictures_;
    std::shared_ptr<ui::ImageView> mark_;
};

}  // namespace linkage
