#include "ir/add/irdevicemodelvc.h"

#include "ir/add/irdevicescanvc.h"

namespace ir {

using namespace ui;

void IRDeviceModelVC::viewDidLoad()
{
    searchArray_ = currentData_ = Model::modelsWithType(type_.type_value, brand_.brand_value);
    auto& page = *view();
    addSearchField();

    modelTableView_ = page.add<TableView>(QRectF(0, 140, page.width(), page.height() - 240));
    modelTableView_->setGrowsWithParent(true);
    modelTableView_->setBackgroundColor(Qt::transparent);
    modelTableView_->setSeparatorColor(currentData_.isEmpty() ? QColor() : QColor(255, 255, 255, 70));
    modelTableView_->setShowsVerticalScrollIndicator(false);
    modelTableView_->setDataSource(this);
    modelTableView_->setDelegate(this);

    const auto scanIRButton = page.addButton({.frame = {30, page.height() - 80, page.width() - 60, 48},
                                              .title = "手动扫描红外库匹配",
                                              .size = 16,
                                              .background = "ir_device_add_scanbutton.png"});
    scanIRButton->setTitleColor(look::pale, State::Highlighted);
    scanIRButton->setStaysAtBottom(true);
    scanIRButton->onTap(this, &IRDeviceModelVC::scanIRButtonClick);
}

void IRDeviceModelVC::addSearchField()
{
    const auto searchTextField = view()->addField(
        {.frame = {20, 80, view()->width() - 40, 30}, .returnKey = ReturnKey::Next, .clears = true});
    searchTextField->setBackground(Image::named("ir_device_add_search_textfield.png"));
    searchTextField->setLeftView(
        std::make_shared<ImageView>(QRectF(0, 0, 30, 30), Image::named("ir_device_add_search_button.png")));
    searchTextField->setReturnKeyNeedsText(true);
    searchTextField->on(Event::EditingChanged, this, &IRDeviceModelVC::searchChanged);
    searchTextField->on(Event::EndedOnExit, this, [this] { view()->endEditing(); });
}

// A touch of a row ends the composing in the field, which changes its text. The user means the row that he
// saw then, so the list stays as it is until the finger is lifted.
void IRDeviceModelVC::searchChanged(TextField& field)
{
    platform::cancel(search_);
    search_ = platform::after(this, 300ms, [this, &field] {
        const auto rows = modelTableView_->visibleCells();
        std::ranges::any_of(rows, &TableViewCell::isHighlighted) ? searchChanged(field) : search(field);
    });
}

void IRDeviceModelVC::search(const TextField& field)
{
    searchArray_ = currentData_;
    searchArray_.removeIf([wanted = field.text().toUpper()](const Model& model) {
        return !model.model_value.toUpper().contains(wanted);
    });
    modelTableView_->reloadData();
}

void IRDeviceModelVC::scanIRButtonClick()
{
    dropResult();
    pushPage(std::make_shared<IRDeviceScanVC>(device(), type_, brand_));
}

std::shared_ptr<TableViewCell> IRDeviceModelVC::cellForRow(TableView& table, const IndexPath& path)
{
    auto cell = table.reusableCell("modelCell");
    const auto pressed = std::make_shared<View>();
    pressed->setBackgroundColor(QColor(255, 255, 255, 50));
    cell->setSelectedBackgroundView(pressed);
    cell->setBackgroundColor(Qt::transparent);
    cell->textLabel().setTextColor(look::white);
    cell->textLabel().setText(searchArray_[path.row].model_value);
    return cell;
}

void IRDeviceModelVC::didSelectRow(TableView& table, const IndexPath& path)
{
    table.deselectRow(path);
    const auto model = searchArray_.value(path.row).model_value;
    const auto codeSets = ZuvoIRProtocol::protocolsWithType(type_.type_value, brand_.brand_value, model);
    if (const auto identifier = codeSets.value(0).protocols_uri; !identifier.isEmpty())
        addRemote(identifier, model);
}

}  // namespace ir
