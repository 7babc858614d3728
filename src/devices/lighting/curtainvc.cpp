#include "devices/lighting/curtainvc.h"

#include "ui/kit/colors.h"

namespace devices {

using enum CurtainMove;
using enum CurtainView::Column;

void CurtainVC::viewDidLoad()
{
    KRDevicePage::viewDidLoad();
    view()->setBackgroundColor(ui::rgb(0xf8f8f8));
    for (const auto column : {OneWay, Left, Right}) {
        for (const auto move : curtainMoves) {
            deviceView().column(column).button(move).onTap(
                this, [=, this] { command(column == Right ? 2 : 1, move); });
        }
    }
}

void CurtainVC::dataPointsFetched(const QJsonArray& dataPoints)
{
    setDpCount(int(dataPoints.size()));
    dpCount() == 1 ? deviceView().setOneWayCurtain() : deviceView().setTwoWayCurtain();
}

CurtainColumn* CurtainVC::columnOf(int dpId)
{
    const bool isTwoWay = dpCount() != 1;
    if (dpId == 1)
        return &deviceView().column(isTwoWay ? Left : OneWay);
    return dpId == 2 && isTwoWay ? &deviceView().column(Right) : nullptr;
}

// The button lights at once, and pause leaves lit the move that it interrupts. The picture waits for the
// answer.
void CurtainVC::command(int dpId, CurtainMove move)
{
    auto& column = *columnOf(dpId);
    column.button(move).setSelected(true);
    if (move != Pause)
        column.button(move == Open ? Close : Open).setSelected(false);
    send(dpId, {{"control", int(move)}}, [&column, move] { column.showPicture(move); });
}

void CurtainVC::updateDpCmd(const QJsonObject& command, int dpId)
{
    const auto control = platform::integerOf(command["control"]);
    auto* column = columnOf(dpId);
    if (!column || control < 0 || control > 2)
        return;
    for (const auto move : curtainMoves)
        column->button(move).setSelected(move == CurtainMove(control));
    column->showPicture(CurtainMove(control));
}

}  // namespace devices
