#pragma once

#include "platform/json.h"

#include <concepts>
#include <initializer_list>

// What the cloud can be asked, so written that each operation is a row of a table:
//     constexpr Operation rule_list{"/rule/rule_list", "user_token source_type?", Form::Post, Use::Read};
namespace cloud {

enum class Form {
    Get,        // all fields in the query, signed
    PostQuery,  // the same with POST
    Post,       // only the signature in the query, the fields in a form
};

// The last good reply to a read is kept and stands in when the network fails. Whatever changes something,
// logs in, pays or hands out keys is no read.
enum class Use { Write, Read };

struct Operation {
    const char* path;
    // Names separated by blanks, in the order of the values. A value that is missing is sent as an empty
    // text, but "name?" is left out then; "name=text" is always sent so and takes no value.
    const char* fields;
    Form form = Form::Get;
    Use use = Use::Write;
    // The setting with the server's address, when it isn't the client's usual one.
    const char* base = nullptr;
};

// A value as it is sent: numbers in digits, lists and objects as JSON. A null text or JSON value is missing.
class Value {
public:
    Value() = default;
    Value(const QString& text) : text_(text) {}
    Value(const char* text) : text_(QString::fromUtf8(text)) {}
    Value(std::integral auto number) : text_(QString::number(number)) {}
    Value(const QJsonValue& json) : text_(json.isNull() ? QString() : platform::textOf(json)) {}
    Value(QJsonValueConstRef json) : Value(QJsonValue(json)) {}
    Value(const QJsonArray& list) : Value(QJsonValue(list)) {}
    Value(const QJsonObject& object) : Value(QJsonValue(object)) {}

    bool isMissing() const { return text_.isNull(); }
    const QString& text() const { return text_; }

private:
    QString text_;
};

using Values = QList<Value>;

}  // namespace cloud
