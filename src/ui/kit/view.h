#pragma once

#include "ui/kit/animation.h"
#include "ui/kit/image.h"
#include "ui/kit/responder.h"

#include <QPainter>
#include <QPainterPath>
#include <QVariant>

#include <memory>
#include <vector>

class QEvent;

namespace ui {

class Button;
class Controller;
class Gesture;
class ImageView;
class Label;
class TextField;
class Window;
struct ButtonForm;
struct FieldForm;
struct LabelForm;
struct PictureForm;
struct ViewForm;

// A rectangle of the canvas with what it holds. The origin is top left, lengths are points, and the canvas is
// 320 of them wide. Bounds, center and transform are the truth; the frame follows from them.
class View : public Responder, public std::enable_shared_from_this<View> {
public:
    explicit View(const QRectF& frame = {});
    ~View() override;
    View(const View&) = delete;
    View& operator=(const View&) = delete;

    // Geometry
    QRectF frame() const;
    void setFrame(const QRectF& frame);
    void setFrame(double x, double y, double width, double height) { setFrame(QRectF(x, y, width, height)); }
    const QRectF& bounds() const { return bounds_; }
    void setBounds(const QRectF& bounds);  // its origin scrolls what the view holds
    QPointF center() const { return center_; }
    void setCenter(QPointF center);
    const QTransform& transform() const { return transform_; }
    void setTransform(const QTransform& transform);  // about the centre
    // Grows and shrinks with what holds it, like a popup over a whole page.
    void setGrowsWithParent(bool grows) { growsWithParent_ = grows; }
    // Keeps its distance from the bottom of what holds it, like a bar.
    void setStaysAtBottom(bool stays) { staysAtBottom_ = stays; }
    double width() const { return bounds_.width(); }
    double height() const { return bounds_.height(); }
    QPointF convertTo(const View& other, QPointF point) const;  // from here to another view of the same tree
    QRectF convertTo(const View& other, const QRectF& rect) const;
    QTransform toWindow() const;  // from here to the root of the tree

    // Children, the last on top
    View* superview() const { return superview_; }
    const std::vector<std::shared_ptr<View>>& subviews() const { return subviews_; }
    void addSubview(const std::shared_ptr<View>& view) { insertSubview(view, int(subviews_.size())); }
    void insertSubview(const std::shared_ptr<View>& view, int index);
    void insertAbove(const std::shared_ptr<View>& view, const View& sibling);
    void insertBelow(const std::shared_ptr<View>& view, const View& sibling);
    void bringToFront(View& view);
    void sendToBack(View& view);
    void removeFromSuperview();
    void removeAllSubviews();
    bool isInside(const View& ancestor) const;  // itself counts
    View* viewWithTag(int tag);
    int tag() const { return tag_; }
    void setTag(int tag) { tag_ = tag; }
    Window* window() const;

    // Makes a child: auto label = add<Label>(QRectF(…));
    template <class T, class... Arguments>
    std::shared_ptr<T> add(Arguments&&... arguments)
    {
        auto view = std::make_shared<T>(std::forward<Arguments>(arguments)...);
        addSubview(view);
        return view;
    }
    // The usual children with their looks, in one call each: see forms.h.
    std::shared_ptr<Label> addLabel(const LabelForm& form);
    std::shared_ptr<Button> addButton(const ButtonForm& form);
    std::shared_ptr<ImageView> addPicture(const PictureForm& form);
    std::shared_ptr<TextField> addField(const FieldForm& form);
    std::shared_ptr<View> addView(const ViewForm& form);
    std::shared_ptr<View> addLine(const QRectF& frame, const QColor& color = {});  // takes no touches

    // Look. Alpha and hidden act on everything inside.
    double alpha() const { return alpha_; }
    void setAlpha(double alpha);
    bool isHidden() const { return hidden_; }
    void setHidden(bool hidden);
    QColor backgroundColor() const { return background_; }
    void setBackgroundColor(const QColor& color);
    void setBackgroundPattern(const Image& tile);
    bool clipsToBounds() const { return clips_; }
    void setClipsToBounds(bool clips);
    double cornerRadius() const { return cornerRadius_; }
    void setCornerRadius(double radius);
    void setBorder(double width, const QColor& color);
    void setMask(const QPainterPath& path);  // in the view's own coordinates; an empty path masks nothing
    const QPainterPath& mask() const { return mask_; }

    // Asks for a new picture. A change of geometry or look asks by itself.
    void setNeedsDisplay();
    // Draws what the view shows by itself, above its background and below its children, in its own
    // coordinates.
    virtual void paint(QPainter&) {}
    // Draws above the children.
    virtual void paintOver(QPainter&) {}
    bool hasPaintOver = false;
    // The view with all it holds, as a picture.
    QImage snapshot(double scale = 2);

    // Layout runs before the next picture when the size changed, a child was added or it was asked for.
    void setNeedsLayout();
    void layoutIfNeeded();
    virtual void layoutSubviews() {}
    // A mark for whoever lays out the children: whether they are meant to move then. It is set on this view
    // and `depth` levels below it; if true, also on all that is added there later.
    static constexpr int wholeTree = 99;
    bool needsAnimationWhenLayout() const { return movesInLayout_; }
    void setNeedsAnimationWhenLayout(bool moves, int depth = 0);
    virtual QSizeF sizeThatFits(QSizeF room) const;

    // Touches
    bool isUserInteractionEnabled() const { return interaction_; }
    void setUserInteractionEnabled(bool enabled) { interaction_ = enabled; }
    // A larger (or smaller) area that takes touches, also for children that lie there.
    void setTouchMargins(const QMarginsF& margins) { touchMargins_ = margins; }
    virtual bool pointInside(QPointF point) const;
    // The foremost view that takes a touch here; none when the touch falls through.
    virtual std::shared_ptr<View> hitTest(QPointF point);
    // True keeps a drag that begins on this view from the scroll views around it.
    virtual bool keepsDrag(QPointF) const { return false; }
    Responder* nextResponder() const override;
    std::shared_ptr<const void> hold() const override { return weak_from_this().lock(); }
    // A mouse wheel, turned over this place of the window; true when it was of use here.
    virtual bool wheel(QPointF, QPointF) { return false; }

    void addGesture(const std::shared_ptr<Gesture>& gesture);
    template <class G, class... Arguments>
    std::shared_ptr<G> recognise(Arguments&&... arguments)
    {
        auto gesture = std::make_shared<G>(std::forward<Arguments>(arguments)...);
        addGesture(gesture);
        return gesture;
    }
    void removeGesture(const std::shared_ptr<Gesture>& gesture);
    const std::vector<std::shared_ptr<Gesture>>& gestures() const { return gestures_; }

    // The focus of the keyboard
    virtual bool canBecomeFirstResponder() const { return false; }
    bool becomeFirstResponder();
    void resignFirstResponder();
    bool isFirstResponder() const;
    void endEditing();  // takes the keyboard away from whatever inside has it
    virtual void didBecomeFirstResponder() {}
    virtual void didResignFirstResponder() {}
    virtual void keyboardEvent(QEvent&) {}  // keys and input methods
    virtual QVariant inputMethodQuery(Qt::InputMethodQuery) const { return {}; }

    // Endless turns about the centre, named by a key; a negative time turns anticlockwise.
    void turnEndlessly(const QString& key, Ms turn);
    void stopTurning(const QString& key);
    bool isTurning(const QString& key) const;

    // What the picture shows at this moment, while values move.
    QRectF shownBounds() const;
    QPointF shownCenter() const;
    QTransform shownTransform() const;
    double shownAlpha() const;
    QColor shownBackground() const;
    bool isMoving() const;

protected:
    virtual void didAddSubview(View&) {}
    virtual void willRemoveSubview(View&) {}
    virtual void didMoveToSuperview() {}
    // The window is none when the view has left it.
    virtual void didMoveToWindow(Window*) {}
    virtual void boundsChanged(const QRectF&) {}  // gets the old ones

private:
    friend class Controller;
    friend class Painting;
    friend class Window;

    template <class T>
    void change(motion::Property property, T& value, const T& to, const T& shown);
    template <class T>
    T shownValue(motion::Property property, const T& value) const;
    QTransform toSuperview(bool shown) const;
    void growChildren(QSizeF by);
    void tellWindow(Window* window);
    void endMotion();
    void dropRuns();
    View* root();

    QRectF bounds_;
    QPointF center_;
    QTransform transform_;
    QColor background_;
    Image pattern_;
    QColor borderColor_;
    QPainterPath mask_;
    QMarginsF touchMargins_;
    double alpha_ = 1;
    double cornerRadius_ = 0;
    double borderWidth_ = 0;
    int tag_ = 0;
    bool hidden_ = false;
    bool clips_ = false;
    bool interaction_ = true;
    bool needsLayout_ = true;
    bool layoutBelow_ = false;
    bool movesInLayout_ = false;
    bool growsWithParent_ = false, staysAtBottom_ = false;

    View* superview_ = nullptr;
    Controller* controller_ = nullptr;
    std::vector<std::shared_ptr<View>> subviews_;
    std::vector<std::shared_ptr<Gesture>> gestures_;
    std::vector<motion::Run> runs_;
    struct Turn {
        QString key;
        Ms start, time;
    };
    std::vector<Turn> turns_;
};

}  // namespace ui
