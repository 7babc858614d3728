#include "devices/lighting/curtainvc.h"

namespace devices {

using enum CurtainMove;
using enum CurtainView::Column;

namespace {

int pointOf(CurtainView::Column column)
{
    return column == Right ? 2 : 1;
}

}  // namespace

void CurtainVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    view()->setBackgroundColor(ui::look::formGround);
    for (const auto column : {OneWay, Left, Right}) {
        for (const auto move : curtainMoves) {
            deviceView().column(column).button(move).onTap(this, [=, this] { command(column, move); });
        }
    }
}

void CurtainVC::dataPointsFetched(const QJsonArray& dataPoints)
{
    setDpCount(int(dataPoints.size()));
    dpCount() == 1 ? deviceView().setOneWayCurtain() : deviceView().setTwoWayCurtain();
}

// The button lights at once, and pause leaves lit the move that it interrupts. The picture waits for the
// answer.
void CurtainVC::command(CurtainView::Column which, CurtainMove move)
{
    auto& column = deviceView().column(which);
    column.button(move).setSelected(true);
    if (move != Pause)
        column.button(move == Open ? Close : Open).setSelected(false);
    send(pointOf(which), {{"control", int(move)}}, [&column, move] { column.showPicture(move); });
}

// A value may come before it is known whether there is one curtain or two halves, so each column with that
// data point shows it.
void CurtainVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    const auto control = platform::integerOf(command["control"]);
    if (control < 0 || control > 2)
        return;
    for (const auto which : {OneWay, Left, Right}) {
        if (pointOf(which) != dpId)
            continue;
        auto& column = deviceView().column(which);
        for (const auto move : curtainMoves)
            column.button(move).setSelected(move == CurtainMove(control));
        column.showPicture(CurtainMove(control));
    }
}

}  // namespace devices
