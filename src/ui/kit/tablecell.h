#pragma once

#include "ui/kit/imageview.h"
#include "ui/kit/label.h"
#include "ui/kit/look.h"

namespace ui {

class TableView;

// A row of a table. Its own labels, picture and mark are made when first asked for; what else a row shows is
// added to the content view or to the cell itself.
class TableViewCell : public View {
public:
    enum class Style { Default, Value, Subtitle };  // the detail text: none, at the right, below
    enum class Accessory { None, Disclosure, Checkmark };
    enum class Selection { None, Default };

    explicit TableViewCell(Style style = Style::Default, const QString& reuseIdentifier = {});

    const QString& reuseIdentifier() const { return identifier_; }
    void setReuseIdentifier(const QString& identifier) { identifier_ = identifier; }
    // Before the row is filled anew for another place.
    virtual void prepareForReuse() {}

    View& contentView() { return *content_; }
    Label& textLabel() { return label(text_, 16, look::text); }
    Label& detailTextLabel() { return label(detail_, style_ == Style::Subtitle ? 12 : 15, look::softText); }
    ImageView& imageView();

    Accessory accessoryType() const { return accessory_; }
    void setAccessoryType(Accessory accessory);
    const std::shared_ptr<View>& accessoryView() const { return accessoryView_; }
    void setAccessoryView(const std::shared_ptr<View>& view);  // wins over the mark
    void setBackgroundView(const std::shared_ptr<View>& view) { setBackdrop(background_, view, 0); }
    // Shown while the row is pressed or selected.
    void setSelectedBackgroundView(const std::shared_ptr<View>& view);
    Selection selectionStyle() const { return selectionStyle_; }
    void setSelectionStyle(Selection style) { selectionStyle_ = style; }

    bool isSelected() const { return selected_; }
    virtual void setSelected(bool selected, bool animated = false);
    bool isHighlighted() const { return highlighted_; }
    virtual void setHighlighted(bool highlighted, bool animated = false);

    // The line below the row; the table sets it.
    void setSeparator(const QColor& color, double left, double right);

    void touchesBegan(Touch& touch) override;
    void touchesMoved(Touch& touch) override;
    void touchesEnded(Touch& touch) override;
    void touchesCancelled(Touch& touch) override;
    void layoutSubviews() override;
    void paintOver(QPainter& painter) override;

protected:
    TableView* table() const;

private:
    friend class TableView;
    Label& label(std::shared_ptr<Label>& label, double size, const QColor& color);
    void setBackdrop(std::shared_ptr<View>& place, const std::shared_ptr<View>& view, int index);
    void showSelection(bool animated);
    void layoutTexts(const QRectF& room);

    QString identifier_;
    std::shared_ptr<View> content_, background_, selectedBackground_, accessoryView_;
    std::shared_ptr<Label> text_, detail_;
    std::shared_ptr<ImageView> image_;
    QColor separator_;
    double separatorLeft_ = 0, separatorRight_ = 0;
    Style style_;
    Accessory accessory_ = Accessory::None;
    Selection selectionStyle_ = Selection::Default;
    bool selected_ = false;
    bool highlighted_ = false;
    bool pressed_ = false;
};

}  // namespace ui
