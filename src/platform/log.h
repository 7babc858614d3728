#pragma once

#include <QString>

namespace platform {

// Writes "function [Line n] text" to the log. Never pass a secret: see masked().
void writeLog(const char* function, int line, const QString& text);

// Stands for a secret in a log line: stars for any text, nothing for none.
inline QString masked(const QString& secret)
{
    return secret.isEmpty() ? QString() : QStringLiteral("***");
}

}  // namespace platform

#define LOG(text) platform::writeLog(__func__, __LINE__, (text))
