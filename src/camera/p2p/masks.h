#pragma once

#include <QByteArray>

#include <array>
#include <optional>
#include <string>
#include <vector>

// The link's two ciphers: one for server names, one for login results. Their tables stand in the settings,
// below "camera".
namespace p2p {

// The host names of a server string, three at most.
std::vector<std::string> serverNames(std::string_view serverString);

// The byte scrambler of login results. One object serves one text.
class Scrambler {
public:
    explicit Scrambler(QByteArrayView key = {});
    QByteArray scramble(const QByteArray& plain) &&;  // four check bytes longer
    std::optional<QByteArray> unscramble(QByteArray scrambled) &&;

private:
    void step(std::uint8_t x);
    char mask() const { return char(state_[0] ^ state_[1] ^ state_[2] ^ state_[3]); }

    QByteArray table_;
    QByteArray check_;
    std::array<std::uint8_t, 4> state_{};
};

}  // namespace p2p
