#include "camera/ui/cardstatus.h"

#include "camera/ui/camerasession.h"

namespace camera {
namespace {

struct Word {
    const char* status;
    CardStatus::State state;
    const char *usual, *brief;
};

constexpr Word words[]{
    {"null", CardStatus::Missing, "TF卡未插入", "TF卡未插入"},
    {"formating", CardStatus::Formatting, "TF卡正在格式化", "正在格式化"},
    {"recording", CardStatus::Recording, "录制中", "正在录像"},
    {"unformatted", CardStatus::Unformatted, "TF卡未格式化", "TF卡未格式化"},
};

// Both in megabytes; the unit follows what is used.
QString capacityText(double used, double total)
{
    return used < 1024 ? QString::asprintf("%3.1lf/%3.1lfMB", used, total)
                       : QString::asprintf("%3.1lf/%3.1lfGB", used / 1024, total / 1024);
}

}  // namespace

void CardStatus::take(const QJsonObject& value, Wording wording)
{
    const auto told = value["tf_status"];
    const auto status = told.isUndefined() || told.isNull() ? QStringLiteral("null") : told.toString();
    for (const auto& word : words) {
        if (status == word.status)
            *this = {word.state, wording == Wording::Short ? word.brief : word.usual};
    }
    if (const auto sizes = status.split('/'); sizes.size() == 2)
        *this = {Ready,
                 capacityText(double(platform::integerOf(sizes[0])), double(platform::integerOf(sizes[1])))};
}

// A stored answer is no news.
void CardStatus::takeAnswer(const cloud::Answer& answer, Wording wording)
{
    if (const auto value = answer.object(); value && (!answer.isStored || !isKnown()))
        take(*value, wording);
}

void CardStatus::read(const home::EPDevice& device, cloud::Done done)
{
    device.lastDataFromDP(cardPoint, std::move(done), false);
}

}  // namespace camera
