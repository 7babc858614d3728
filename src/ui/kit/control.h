#pragma once

#include "ui/kit/view.h"

#include <array>
#include <cstring>
#include <type_traits>

namespace ui {

enum class Event {
    Down,
    UpInside,
    UpOutside,
    Cancel,
    DragInside,
    DragOutside,
    ValueChanged,
    EditingBegan,
    EditingChanged,
    EditingEnded,
    EndedOnExit  // by the return key, which also takes the keyboard away if anyone listens
};

// A view that sends events: button.on(Event::UpInside, this, &ZSSwitchVC::switchClick).
class Control : public View {
public:
    explicit Control(const QRectF& frame = {}) : View(frame) {}

    bool isEnabled() const { return enabled_; }
    void setEnabled(bool enabled) { set(enabled_, enabled); }
    // Against second taps: takes no touches for a while.
    void disableFor(Ms time);
    // For what deletes, pays or books without a question: the second half of a slow double tap, meant for
    // whatever lay here before, doesn't press it.
    bool needsCalmTap() const { return needsCalmTap_; }
    void setNeedsCalmTap() { needsCalmTap_ = true; }
    // For the way back through several pages: of a quick row each tap but the second half of a double one
    // presses it, though the first was for another page.
    bool takesQuickRow() const { return takesQuickRow_; }
    void setTakesQuickRow() { takesQuickRow_ = true; }
    bool isSelected() const { return selected_; }
    void setSelected(bool selected);
    // The same, but as the user saw it when he aimed, a third of a second before his finger came down; the
    // taps of a quick row mean what the first did. What turns it right after his tap is the answer to that,
    // which he expects, and counts at once. What no finger could reach, or stands for another row now, hasn't
    // turned.
    bool wasSelected() const { return isTouched_ && hasJustTurned() ? before_ : selected_; }
    // Whether it has turned since he aimed, and so is as he wants it. A page that can only turn it over does
    // nothing then.
    bool isTurnedAlready() const { return wasSelected() != selected_; }
    // Whether that changed so lately that nobody has aimed at what it is now.
    bool hasJustTurned() const;
    bool isHighlighted() const { return highlighted_; }
    void setHighlighted(bool highlighted) { set(highlighted_, highlighted); }

    // The same owner and operation are one entry, however often added. It ends with its owner. The operation
    // takes nothing or the control that sends.
    template <class T, class Class, class... Sender>
    void on(Event event, T* owner, void (Class::*operation)(Sender...))
    {
        static_assert(sizeof...(Sender) <= 1);
        Action action{event, owner, owner->life(), {}, {}};
        static_assert(sizeof(operation) <= sizeof(action.operation));
        std::memcpy(action.operation.data(), &operation, sizeof(operation));
        action.call = [owner, operation]([[maybe_unused]] Control& sender) {
            if constexpr (sizeof...(Sender) == 0)
                (owner->*operation)();
            else
                (owner->*operation)(dynamic_cast<Sender>(sender)...);
        };
        addAction(std::move(action));
    }
    // With a lambda: each call adds another entry, which also ends with its owner.
    template <class Function>
        requires std::is_invocable_v<Function> || std::is_invocable_v<Function, Control&>
    void on(Event event, const platform::Owner* owner, Function function)
    {
        Action action{event, owner, owner->life(), {}, {}};
        if constexpr (std::is_invocable_v<Function, Control&>)
            action.call = std::move(function);
        else
            action.call = [function = std::move(function)](Control&) mutable { function(); };
        addAction(std::move(action));
    }
    // Short for the usual event, a finger that is lifted inside.
    template <class T, class Action>
    void onTap(T* owner, Action action)
    {
        on(Event::UpInside, owner, std::move(action));
    }
    void removeActions(const platform::Owner* owner);
    // Calls everyone who listens for the event.
    void send(Event event);
    bool isHeard(Event event) const;
    // Runs an action as this control's, as send() does. To be used for what goes on later, such as after a
    // question.
    void act(const std::function<void()>& action);
    // The control whose action is running, or none. So a page can mark the button that was tapped as busy.
    static std::shared_ptr<View> acting();

    void touchesBegan(Touch& touch) override;
    void touchesMoved(Touch& touch) override;
    void touchesEnded(Touch& touch) override;
    void touchesCancelled(Touch& touch) override;

protected:
    // Whether it stands for something else than when the finger came down: its list was redrawn, and another
    // row has moved here. Nobody has tapped that.
    bool isRetagged() const { return tag() != touchedTag_; }
    // His tap has ended. What it asks for may still be under way.
    void noteEnd();
    // After enabled, selected or highlighted changed.
    virtual void stateChanged() { setNeedsDisplay(); }

private:
    struct Action {
        Event event;
        const void* owner;
        std::weak_ptr<const void> life;
        std::array<char, 2 * sizeof(void*)> operation;  // all zero for a lambda
        std::function<void(Control&)> call;
    };
    static constexpr Ms never{-10000};

    void addAction(Action action);
    void set(bool& value, bool to);
    void noteTurn();
    bool isInSight() const;
    bool isNear(const Touch& touch) const;

    std::vector<Action> actions_;
    int touchedTag_ = 0;
    bool enabled_ = true;
    bool selected_ = false;
    std::optional<int> selectedTag_;  // whose state that is
    bool before_ = false;             // what it was before it turned
    Ms seen_ = never;                 // a finger that came down earlier was meant for that
    Ms asked_ = never;                // when his first tap without an answer ended
    Ms landed_ = never;               // when the finger came down, or the first of a quick row
    bool isTouched_ = false;
    bool needsCalmTap_ = false;
    bool takesQuickRow_ = false;
    bool highlighted_ = false;
};

}  // namespace ui
