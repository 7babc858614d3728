#include "camera/p2p/masks.h"

#include "platform/settings.h"

namespace p2p {

namespace {

// A setting in hexadecimal digits, brought to its size.
QByteArray settingBytes(const char* key, int size)
{
    return QByteArray::fromHex(platform::settingText(key).toLatin1()).leftJustified(size, '\0', true);
}

}  // namespace

std::vector<std::string> serverNames(std::string_view serverString)
{
    constexpr size_t longestText = 1024, longestName = 255, mostNames = 3;
    const auto mask = settingBytes("camera.serverMask.table", 54);
    char running = settingBytes("camera.serverMask.start", 1)[0];
    std::vector<std::string> names;
    std::string name;
    for (size_t pair = 0; pair < std::min(serverString.size() / 2, longestText); ++pair) {
        const int byte = (serverString[2 * pair] - 'A') * 16 + serverString[2 * pair + 1] - 'A';
        const auto decoded = char(byte ^ running ^ mask[qsizetype(pair) % mask.size()]);
        running ^= decoded;
        if (decoded != ',')
            name += decoded;
        else if (names.size() < mostNames)
            names.push_back(std::exchange(name, {}).substr(0, longestName));
    }
    return names;
}

Scrambler::Scrambler(QByteArrayView key)
    : table_(settingBytes("camera.scrambler.table", 64)),
      check_(settingBytes("camera.scrambler.check", 1).repeated(4))
{
    std::ranges::copy(settingBytes("camera.scrambler.start", 4), state_.begin());
    for (const char character : key)
        step(character);
}

void Scrambler::step(std::uint8_t x)
{
    const auto entry = [&](int s1, int s2, int s3, int s4) {
        return std::uint8_t(table_.at(8 * ((s1 + (s2 ? x % s2 : x)) % 8) + (x + (s3 ? s4 % s3 : s4)) % 8));
    };
    const auto [a, b, c, d] = state_;
    state_ = {entry(b, a, d, c), entry(c, b, a, d), entry(d, c, b, a), entry(a, d, c, b)};
}

QByteArray Scrambler::scramble(const QByteArray& plain) &&
{
    QByteArray scrambled = plain + check_;
    for (char& byte : scrambled) {
        byte ^= mask();
        step(byte);
    }
    return scrambled;
}

std::optional<QByteArray> Scrambler::unscramble(QByteArray scrambled) &&
{
    for (char& byte : scrambled)
        step(std::exchange(byte, char(byte ^ mask())));
    if (!scrambled.endsWith(check_))
        return std::nullopt;
    return scrambled.chopped(check_.size());
}

}  // namespace p2p
