#pragma once

#include "ui/kit/picturelook.h"

#include <QHash>
#include <QJsonObject>
#include <QRegularExpression>

#include <optional>

namespace ui {

// One file of picture entries; pictures.h tells how it is written. What is wrong with an entry is thrown.
class Catalogue {
public:
    struct Fault {
        QString text;
        QString entry{};
    };
    using Paths = QHash<QString, QString>;

    // It takes over the styles, tables and twins of the shared one. Illustrations are found by their names.
    Catalogue(const QJsonObject& content, const Catalogue* shared, const Paths& illustrations);

    std::optional<PictureLook> look(const QString& name) const;
    // Every entry, a family by the members that its tables name.
    QStringList names() const;
    void check() const;

private:
    struct Family {
        QString name;
        QRegularExpression pattern;
    };

    QJsonObject attributes(const QJsonValue& entry) const;
    QJsonObject withStyle(const QJsonValue& entry) const;
    std::optional<QJsonObject> find(const QString& name, const QString& ending) const;
    std::optional<QJsonObject> member(const Family& family, const QString& name) const;
    QString plainName(const QString& name) const;  // without the ending of a twin
    QStringList members(const QString& entry) const;
    PictureLook resolve(const QJsonObject& attributes) const;

    QJsonObject styles_, tables_, pictures_;
    QStringList twins_;
    std::vector<Family> families_;  // the most telling name first
    Paths illustrations_;
};

}  // namespace ui
