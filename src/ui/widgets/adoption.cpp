#include "ui/widgets/adoption.h"

namespace ui {

void AdoptingPart::adopt(Controller& page) const
{
    page.beginAppearance(true, false);
    set_(page.view());
    page.endAppearance();
}

void associateSubviewsWithPropertyNames(const std::vector<AdoptingPart>& parts,
                                        const QHash<QString, std::shared_ptr<Controller>>& pages)
{
    for (const auto& part : parts) {
        if (const auto page = pages.value(part.name))
            part.adopt(*page);
    }
}

void associateSubviewsWithPropertyTypes(const std::vector<AdoptingPart>& parts,
                                        const std::vector<std::shared_ptr<Controller>>& pages)
{
    for (const auto& page : pages) {
        const auto& view = *page->view();
        const auto part = std::ranges::find(parts, std::type_index(typeid(view)), &AdoptingPart::type);
        if (part != parts.end())
            part->adopt(*page);
    }
}

}  // namespace ui
