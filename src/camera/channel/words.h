#pragma once

#include <QByteArray>
#include <QtEndian>

#include <vector>

// Cameras and recordings write their numbers with the low byte first.
namespace camera {

template <class Word>
QByteArray words(const std::vector<Word>& values)
{
    QByteArray bytes(qsizetype(values.size() * sizeof(Word)), 0);
    for (size_t i = 0; i < values.size(); ++i)
        qToLittleEndian(values[i], bytes.data() + i * sizeof(Word));
    return bytes;
}

// 0 where the bytes end before the word does.
template <class Word>
Word wordAt(QByteArrayView bytes, qsizetype offset)
{
    return offset + qsizetype(sizeof(Word)) <= bytes.size() ? qFromLittleEndian<Word>(bytes.data() + offset)
                                                            : 0;
}

}  // namespace camera
