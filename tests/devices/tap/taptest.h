#pragma once

#include "cloud/user/account.h"
#include "devices/tap/pkactionsvc.h"
#include "devices/tap/pkmainvc.h"
#include "support/answers.h"
#include "support/application.h"
#include "ui/widgets/loadingview.h"

using namespace devices::tap;

// A user with the tap sensor of the furnished home. Its only switch of two gangs is "场景面板", its first
// curtain "客厅窗帘".
class TapTest : public ApplicationTest {
protected:
    using Linkages = QList<linkage::StoredLinkage>;
    static inline const QString sensor = "敲敲", sensorId = "00124b0000000010";

    TapTest() { store.guidStr.set(true, "pellik_show"); }

    // As if the user had been there before, and wanted nothing by default.
    void noDefaults()
    {
        for (const auto* flag : {&store.pellik2TapForUser, &store.pellik3TapForUser, &store.pellik5TapForUser,
                                 &store.pellikLowPowerForUser})
            flag->set(true, userPhone, sensorId);
    }
    void open(int taps = 2)
    {
        main = &openDevice<PKMainVC>(sensor);
        for (int page = 2; page < taps; ++page)
            swipe();
    }
    void reopen(int taps = 2)
    {
        tapBack();
        open(taps);
    }
    void swipe()
    {
        screen.drag({280, 200}, {40, 200});
        wait(1s);
        settle();
    }
    PKTapView& view(int taps) { return dynamic_cast<PKTapBaseVC&>(*main->children()[taps - 2]).tapView(); }
    bool isOn(int taps) { return view(taps).enableButton().isSelected(); }
    QStringList rows(int taps)
    {
        QStringList rows;
        for (auto* cell : all<PKTapCell>())
            if (cell->isInside(view(taps)))
                rows += cell->epNameLabel().text() + ' ' + cell->actionLabel().text().trimmed();
        rows.sort();
        return rows;
    }

    // Returns when the cloud has answered, and the overlay has gone.
    template <class What>
    void touch(const What& what)
    {
        tap(what);
        settle();
        wait(500ms);
    }
    void edit(int taps)
    {
        touch(view(taps).noDataButton().isHidden() ? view(taps).editButton() : view(taps).noDataButton());
    }
    void confirm() { touch(pageView<PKSelectView>().sureButton()); }
    PKSelectCell& row(const QString& text)
    {
        auto& table = pageView<PKSelectView>().tableView();
        for (int place = 0; place < table.numberOfRows(0); ++place) {
            table.scrollToRow({0, place}, ui::TableView::Position::None, false);
            table.layoutIfNeeded();
            if (auto& cell = dynamic_cast<PKSelectCell&>(*table.cellForRow({0, place}));
                cell.deviceLabel().text() == text)
                return cell;
        }
        throw std::runtime_error("No row reads " + text.toStdString());
    }

    // In the simulated home.
    void knock(int times) { home.call("tap", {{"times", times}}); }
    Linkages linkages(linkage::Match match)
    {
        settle();
        return foundBy<Linkages>([&](auto done) { linkage::findLinkages(match, done); }).value();
    }
    Linkages linkages(int taps) { return linkages(linkage::tapsOf(sensorId, 1, taps)); }
    void refuse(const QString& path, int times = 1)
    {
        home.call("fault", {{"path", path},
                            {"status", 200},
                            {"body", R"({"error_code": 7, "error": "不行"})"},
                            {"times", times}});
    }
    void mend(const QString& path) { home.call("fault", {{"path", path}}); }
    QStringList alerts()
    {
        QStringList messages;
        for (const QJsonValue alert : home.call("alerts").toArray())
            messages += alert["message"].toString();
        return messages;
    }
    // As another phone would.
    int storeActions(const TapLinkage& which, const Device& endPoint, int dpId, const QJsonObject& command)
    {
        const auto action = std::make_shared<home::KRDeviceInfo>(*endPoint);
        action->dpid = dpId;
        action->dpCommand = platform::textOf(command);
        action->desc = endPoint->alias() + "(开关1)";
        int ruleId = 0;
        PKTapPublic::createLinkageWithEpArray({{action->epId(), {action}}}, *device(sensor), which, {},
                                              [&](const linkage::Saved& saved) { ruleId = saved.ruleId; });
        settle();
        return ruleId;
    }

    const model::ZDUserDefault& store = model::ZDUserDefault::sharedDefault();
    PKMainVC* main = nullptr;
};
