#include "stranger/finger.h"

#include "platform/typename.h"
#include "ui/kit/label.h"
#include "ui/kit/scrollview.h"
#include "ui/kit/tablecell.h"
#include "ui/kit/textfield.h"

namespace stranger {
namespace {

using namespace std::chrono_literals;

const QRectF backCorner(0, 20, 70, 44);

template <class Kind>
bool is(const ui::View& view)
{
    return dynamic_cast<const Kind*>(&view) != nullptr;
}

bool isButton(const ui::View& view)
{
    return is<ui::Control>(view) || is<ui::TableViewCell>(view);
}

bool goesBack(const ui::View& view)
{
    return is<ui::Control>(view) && backCorner.contains(view.toWindow().map(view.bounds().center()));
}

// Any class of its own may do something with touches.
bool takesTouches(const ui::View& view)
{
    if (const auto* control = dynamic_cast<const ui::Control*>(&view); control && !control->isEnabled())
        return false;
    return view.isUserInteractionEnabled() && (typeid(view) != typeid(ui::View) || !view.gestures().empty());
}

QString captionOf(const ui::View& view, int levels = 2)
{
    if (const auto* label = dynamic_cast<const ui::Label*>(&view))
        return label->text();
    if (const auto* field = dynamic_cast<const ui::TextField*>(&view))
        return field->placeholder();
    if (levels == 0 || is<ui::ScrollView>(view))
        return {};
    for (const auto& child : view.subviews()) {
        if (const auto caption = child->isHidden() ? "" : captionOf(*child, levels - 1); !caption.isEmpty())
            return caption;
    }
    return {};
}

// By its class and its caption, or else its place. Numbers change, and don't make a thing new.
QString nameOf(const ui::View& view)
{
    static QHash<const std::type_info*, QString> classes;
    auto& kind = classes[&typeid(view)];
    if (kind.isEmpty())
        kind = platform::shortName(typeid(view));
    auto caption = captionOf(view, view.width() < 320 || isButton(view) ? 2 : 0).left(12);
    caption.removeIf([](QChar letter) { return !letter.isLetter(); });
    if (caption.isEmpty() && is<ui::Control>(view))
        caption = QString::number(int(view.center().x() / 20) * 100 + int(view.center().y() / 40));
    return kind + ' ' + caption;
}

QString textOf(QPointF place)
{
    return QString("(%1, %2)").arg(int(place.x())).arg(int(place.y()));
}

}  // namespace

void forEachShown(ui::View& view, const std::function<void(ui::View&)>& visit)
{
    if (view.isHidden() || view.alpha() < 0.01)
        return;
    visit(view);
    for (const auto& child : view.subviews())
        forEachShown(*child, visit);
}

std::vector<Finger::Target> Finger::targets(const QString& page)
{
    std::vector<Target> found;
    screen_.window().layoutIfNeeded();
    forEachShown(screen_.window(), [&](ui::View& view) {
        if (takesTouches(view))
            found.push_back({view.shared_from_this(), page + ' ' + nameOf(view)});
    });
    return found;
}

// The last touch is worth nearly as much as the best thing that it has brought up. Going back brings up
// nothing.
void Finger::learn(const std::vector<Target>& targets, const Place& place)
{
    const bool wentOn = place.depth >= place_.depth;
    double best = wentOn && place.page != place_.page ? place.novelty : 0;
    QSet<QString> names;
    for (const auto& target : targets) {
        names += target.name;
        if (wentOn && !beside_.contains(target.name) && isButton(*target.view) && !goesBack(*target.view))
            best = std::max({best, 0.15, std::min(1.0, habits_.value(target.name).promise())});
    }
    if (!last_.isEmpty()) {
        auto& habit = habits_[std::exchange(last_, {})];
        habit.behind = (habit.behind + 0.8 * best) / 2;
    }
    beside_ = std::move(names);
    place_ = place;
}

// Finds a place where a touch reaches it, and none of the buttons that it holds.
bool Finger::aimAt(Target& target)
{
    const auto& view = *target.view;
    const auto area = view.toWindow().mapRect(view.bounds()) & screen_.window().bounds();
    for (int tries = area.isEmpty() ? 0 : 3; tries > 0; --tries) {
        target.place = {dice_.between(area.left(), area.right()), dice_.between(area.top(), area.bottom())};
        const auto hit = screen_.window().hitTest(target.place);
        const auto* above = hit.get();
        while (above && above != &view && (typeid(*above) == typeid(ui::View) || is<ui::ScrollView>(view)))
            above = above->superview();
        if (above == &view)
            return true;
    }
    return false;
}

std::optional<Finger::Target> Finger::choose(std::vector<Target> targets,
                                             const std::function<double(const Target&)>& weight)
{
    // A race: who weighs twice as much comes first twice as often.
    std::multimap<double, Target*> order;
    for (auto& target : targets)
        order.emplace(-std::log(dice_.between(1e-9, 1)) / weight(target), &target);
    for (const auto& [time, target] : order) {
        if (aimAt(*target))
            return *target;
    }
    return {};
}

void Finger::touch(const Place& place)
{
    auto all = targets(place.page);
    learn(all, place);
    auto* field = screen_.window().firstResponder();
    if (field && (field != typedInto_.lock().get() || dice_.chance(10)))
        return type(*field);
    if (!field)
        typedInto_.reset();
    const auto target = choose(std::move(all), [this](const Target& target) {
        const auto& view = *target.view;
        const double promise = habits_.value(target.name).promise() + 0.05;
        const bool isGround = view.width() >= 320 && view.gestures().empty();  // a page, a bar, a popup
        return goesBack(view) ? 0.015 - 0.012 * place_.novelty
                              : promise * promise *
                                    (isButton(view) ? 1
                                     : isGround     ? 0.04
                                                    : 0.5);
    });
    if (!target || dice_.chance(5)) {
        const QPointF anywhere(dice_.between(0, 320), dice_.between(0, screen_.window().height()));
        return dice_.chance(50) ? tap("anything", anywhere) : drag("anything", anywhere);
    }
    ++habits_[last_ = target->name].touches;
    use(*target);
}

void Finger::tryToLeave(const QString& page, int tries)
{
    static const QStringList ways{"取消", "关闭", "返回", "退出", "放弃", "确定", "跳过", "知道了"};
    last_.clear();
    if (tries % 20 == 19) {  // the player of clips has no controls
        tell("drag to leave " + page + " by a swipe to the right");
        return screen_.drag({60, 200}, {260, 200});
    }
    const auto target = choose(targets("to leave " + page), [tries](const Target& target) {
        const auto& view = *target.view;
        if (goesBack(view) && tries % 40 < 8)  // a page that is read sideways has it elsewhere
            return 300.0;
        return !is<ui::Control>(view) ? 0.3 : ways.contains(captionOf(view)) ? 20.0 : 1.0;
    });
    if (target && dice_.chance(95))
        tap(target->name, target->place);
    else
        drag("to leave", {dice_.between(0, 320), dice_.between(0, screen_.window().height())});
}

void Finger::use(const Target& target)
{
    const auto& view = *target.view;
    if (dice_.chance(is<ui::ScrollView>(view) ? 85 : isButton(view) ? 12 : 35))
        return drag(target.name, target.place);
    if (dice_.chance(92))
        return tap(target.name, target.place);
    tell("hold " + target.name + ' ' + textOf(target.place));
    screen_.press(target.place);
    meanwhile();
    screen_.wait(dice_.oneOf({0ms, 600ms, 2000ms}));
    dice_.chance(80) ? screen_.release() : screen_.window().cancelTouches();
}

void Finger::tap(const QString& name, QPointF place)
{
    const bool twice = dice_.chance(6);
    tell((twice ? "tap twice " : "tap ") + name + ' ' + textOf(place));
    for (int taps = twice ? 2 : 1; taps > 0; --taps)
        screen_.tap(place);
}

void Finger::drag(const QString& name, QPointF from)
{
    const double far = dice_.between(30, 320);
    const auto way = dice_.oneOf({QPointF(0, -far), QPointF(0, -far), QPointF(0, far), QPointF(-far, 0),
                                  QPointF(-far, 0), QPointF(far, 0), QPointF(far, dice_.between(-300, 300))});
    tell("drag " + name + ' ' + textOf(from) + " by " + textOf(way));
    if (dice_.chance(5))
        return screen_.window().turnWheel(from, way);
    const auto step = dice_.oneOf({20ms, 60ms, 150ms});
    screen_.press(from);
    for (int part = 1; part <= 4; ++part) {
        screen_.wait(step);
        screen_.moveTo(from + way * part / 4);
        if (dice_.chance(4))
            meanwhile();
    }
    if (dice_.chance(60))
        screen_.wait(200ms);  // it comes to rest, and nothing glides
    screen_.release();
}

// Mostly what the field asks for, so that the pages behind it are reached.
QString Finger::textFor(const ui::View& field)
{
    const auto asks = captionOf(field);
    const auto* line = dynamic_cast<const ui::TextField*>(&field);
    if (dice_.chance(70)) {
        if (asks.contains("序列号") && !codes.isEmpty())
            return dice_.oneOf(codes);
        const bool isSecret = asks.contains("密码") || (line && line->isSecureTextEntry());
        if (place_.page.contains("Online") || place_.page.contains("MiniGW"))
            return isSecret ? "wifi-2014" : "小明家";
        if (asks.contains("手机"))
            return dice_.oneOf({"13800000000", "13700000000", "13912345678"});
        if (isSecret)
            return dice_.oneOf({"home2014", "firstkey", "wifi-2014", "888888"});
        return line && line->keyboardKind() != ui::KeyboardKind::Text ? "12" : dice_.oneOf({"小屋", "lamp"});
    }
    return dice_.oneOf<QString>({"", " ", "0", "-1", "0.55", "1e309", "99999999999999999999", "%1%2%s%n",
                                 "'\"\\;--", "../../x", "<b>&amp;", "a,b/c:d_e", "{\"sw\":", "default_回家",
                                 "🙂🙂🙂🙂🙂🙂🙂🙂🙂", QString(40, u'长'), QString(300, 'W')});
}

void Finger::type(ui::View& field)
{
    const auto text = textFor(field);
    typedInto_ = field.weak_from_this();
    tell("type \"" + text.left(40) + "\" into " + nameOf(field));
    if (dice_.chance(85)) {
        screen_.key(Qt::Key_A, Qt::ControlModifier);
        screen_.key(Qt::Key_Backspace);
    }
    if (dice_.chance(10))
        screen_.compose("pin");
    dice_.chance(70) || text.size() > 12 ? screen_.commit(text) : screen_.type(text);
    if (dice_.chance(50))
        screen_.key(dice_.oneOf({Qt::Key_Return, Qt::Key_Return, Qt::Key_Return, Qt::Key_Tab, Qt::Key_Escape,
                                 Qt::Key_Left, Qt::Key_Backspace}));
}

}  // namespace stranger
