#pragma once

#include "ui/kit/view.h"

#include <any>

namespace ui {

class NavigationController;
class TabController;

// Notices that a page sends after its own viewWillAppear() and viewWillDisappear().
inline constexpr auto pageWillAppear = "ui.pageWillAppear";
inline constexpr auto pageWillDisappear = "ui.pageWillDisappear";

// A page: it makes its view when that is first asked for, and hears when it comes and goes.
class Controller : public Responder, public std::enable_shared_from_this<Controller> {
public:
    Controller() = default;
    ~Controller() override;

    const std::shared_ptr<View>& view();
    void setView(const std::shared_ptr<View>& view);
    bool isViewLoaded() const { return view_ != nullptr; }
    const QString& title() const { return title_; }
    void setTitle(const QString& title) { title_ = title; }

    // The name by which it was made (makePage()), or else that of its class. One class may have several
    // names.
    QString className() const;
    void setClassName(const QString& name) { className_ = name; }

    // Makes the view (setView); called once, then viewDidLoad.
    virtual void loadView();
    virtual void viewDidLoad() {}
    virtual void viewWillAppear(bool) {}
    virtual void viewDidAppear(bool) {}
    virtual void viewWillDisappear(bool) {}
    virtual void viewDidDisappear(bool) {}
    bool isShown() const { return appearance_ == Appearance::Shown || appearance_ == Appearance::Appearing; }
    bool hasAppeared() const { return appearance_ == Appearance::Shown; }

    // Pages within pages
    Controller* parent() const { return parent_; }
    const std::vector<std::shared_ptr<Controller>>& children() const { return children_; }
    void addChild(const std::shared_ptr<Controller>& child);
    void removeFromParent();
    // The children that come and go with this page; all of them unless a container says otherwise.
    virtual std::vector<std::shared_ptr<Controller>> shownChildren() const { return children_; }
    NavigationController* navigationController() const;  // the nearest one above; null for a page on no stack
    TabController* tabController() const;
    // Whether it is the last of its stack, or is shown by the last.
    bool isOnTop() const;
    // Both do nothing unless it is on top: a late answer or a second tap moves no page that isn't its own.
    void pushPage(const std::shared_ptr<Controller>& page, bool animated = true);
    void popPage(bool animated = true);

    // Shows a page over the whole window, below the popups; it slides in from below. Done is called in a
    // later turn, when it stands.
    void present(const std::shared_ptr<Controller>& page, bool animated = true, platform::Task done = {});
    // Takes away what this page presents, with everything above it, or else the page itself.
    void dismiss(bool animated = true, platform::Task done = {});
    Controller* presentedViewController() const;   // by this page or the ones around it
    Controller* presentingViewController() const;  // the page below this one or the ones around it

    // Whoever shows or hides a page calls these, before and after the change.
    void beginAppearance(bool appears, bool animated);
    void endAppearance();

    // Attached by others: the page to return to, and what to call when this one is done.
    const std::shared_ptr<Controller>& supperViewController() const { return super_; }
    void setSupperViewController(const std::shared_ptr<Controller>& page) { super_ = page; }
    using DismissBlock = std::function<void(bool, const std::any&)>;
    const DismissBlock& dismissBLock() const { return dismissBlock_; }
    void setDismissBLock(DismissBlock block) { dismissBlock_ = std::move(block); }

    Responder* nextResponder() const override;
    std::shared_ptr<const void> hold() const override { return weak_from_this().lock(); }

protected:
    static QRectF wholeScreen();
    // Ends what still slides within this page: it is about to come or go itself.
    virtual void settle() {}
    virtual void didRemoveChild(Controller&) {}

private:
    enum class Appearance { Hidden, Appearing, Shown, Disappearing };

    std::shared_ptr<View> view_;
    std::vector<std::shared_ptr<Controller>> children_;
    std::shared_ptr<Controller> super_;
    DismissBlock dismissBlock_;
    QString title_, className_;
    Controller* parent_ = nullptr;
    Appearance appearance_ = Appearance::Hidden;
    bool animated_ = false;
};

}  // namespace ui
