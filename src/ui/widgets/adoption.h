// No page of the application uses this: a page inside another is its child, see ui/kit/controller.h.
#pragma once

#include "ui/kit/controller.h"

#include <QHash>

#include <typeindex>

namespace ui {

// A named place in a view, which the view of a page can take: {"list", list_}.
class AdoptingPart {
public:
    template <class T>
    AdoptingPart(const QString& name, std::shared_ptr<T>& place)
        : name(name), type(typeid(T)), set_([&place](const std::shared_ptr<View>& view) {
              if (auto fitting = std::dynamic_pointer_cast<T>(view))
                  place = std::move(fitting);
          })
    {
    }
    // Takes the page's view, and tells the page that it appears.
    void adopt(Controller& page) const;

    QString name;
    std::type_index type;

private:
    std::function<void(const std::shared_ptr<View>&)> set_;
};

// Gives each part the view of the page that is listed under the part's name.
void associateSubviewsWithPropertyNames(const std::vector<AdoptingPart>& parts,
                                        const QHash<QString, std::shared_ptr<Controller>>& pages);
// Gives each page's view to the first part of just its class; a page without one is passed over.
void associateSubviewsWithPropertyTypes(const std::vector<AdoptingPart>& parts,
                                        const std::vector<std::shared_ptr<Controller>>& pages);

}  // namespace ui
