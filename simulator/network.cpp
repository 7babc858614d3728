#include "simulator/network.h"

#include <QNetworkProxy>

#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

namespace simulator {

namespace {

// "3,4,1000,1000": the two sides' file descriptors, the user, the group.
constexpr auto marker = "HOME_NETWORK";

struct Network {
    int sides[2] = {-1, -1};
    uid_t user = 0;
    gid_t group = 0;
} network;

[[noreturn]] void refuse(const char* what)
{
    std::fprintf(stderr, "No home network: %s (%s).\nThe simulated home needs network namespaces: %s\n", what,
                 std::strerror(errno),
                 network.user == 0
                     ? "a container must be started with --privileged."
                     : "this machine must allow them to ordinary users, or the program must run as "
                       "root;\na container must be started with --privileged.");
    std::_Exit(1);
}

bool writeFile(const char* path, const char* text)
{
    const int file = open(path, O_WRONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    const auto length = static_cast<ssize_t>(std::strlen(text));
    const bool written = write(file, text, length) == length;
    close(file);
    return written;
}

// A new user namespace in which the process is `inside`, having been `outside`.
bool changeUser(unsigned inside, unsigned outside, unsigned groupInside, unsigned groupOutside)
{
    if (unshare(CLONE_NEWUSER) != 0)
        return false;
    char user[32], group[32];
    std::snprintf(user, sizeof user, "%u %u 1", inside, outside);
    std::snprintf(group, sizeof group, "%u %u 1", groupInside, groupOutside);
    writeFile("/proc/self/setgroups", "deny");
    return writeFile("/proc/self/uid_map", user) && writeFile("/proc/self/gid_map", group);
}

int newSide()
{
    if (unshare(CLONE_NEWNET) != 0)
        refuse("the system refuses a network namespace");
    const int side = open("/proc/self/ns/net", O_RDONLY);  // inherited by all that is started here
    if (side < 0)
        refuse("/proc is missing");
    return side;
}

void runIp(const std::string& commands)
{
    FILE* ip = popen("ip -batch -", "w");
    if (!ip || std::fputs(commands.c_str(), ip) < 0 || pclose(ip) != 0)
        refuse("the ip tool failed to set it up");
}

void layCable()
{
    writeFile("/proc/sys/net/ipv4/ping_group_range", "0 0");  // the application may ping
    const auto cloud = "/proc/self/fd/" + std::to_string(network.sides[int(Side::Cloud)]);
    runIp(
        "link set lo up\n"
        "link add home type veth peer name home netns " +
        cloud +
        "\n"
        "addr add 10.77.0.1/24 brd 10.77.0.255 dev home\n"
        "link set home up\n"
        "route add 255.255.255.255 dev home\n"
        "route add 224.0.0.0/4 dev home\n");
    moveTo(Side::Cloud);
    std::string commands = "link set lo up\naddr add 10.77.0.2/24 brd 10.77.0.255 dev home\n";
    for (int i = 3; i <= lastDevice; ++i)  // further servers, then the devices
        commands += "addr add 10.77.0." + std::to_string(i) + "/24 brd 10.77.0.255 dev home\n";
    runIp(commands +
          "link set home up\n"
          "route add 255.255.255.255 dev home\n"
          "route add 224.0.0.0/4 dev home\n");
    moveTo(Side::Application);
}

pid_t waitedFor = 0;

// Waits for the child, to which a request to end is passed on, and ends as it did.
[[noreturn]] void endWith(pid_t child)
{
    waitedFor = child;
    std::signal(SIGTERM, [](int number) { kill(waitedFor, number); });
    std::signal(SIGINT, SIG_IGN);  // a terminal sends it to the child too
    int status = 0;
    for (pid_t ended = 0; ended != child;)
        if ((ended = waitpid(-1, &status, 0)) < 0 && errno != EINTR)
            std::_Exit(1);
    std::_Exit(WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status));
}

}  // namespace

void enterNetwork()
{
    // No proxy is reached from the simulated home, neither the desktop's nor the shell's.
    QNetworkProxyFactory::setUseSystemConfiguration(false);
    for (const char* proxy :
         {"http_proxy", "https_proxy", "all_proxy", "HTTP_PROXY", "HTTPS_PROXY", "ALL_PROXY", "SOCKS_SERVER"})
        unsetenv(proxy);
    if (const char* inside = std::getenv(marker)) {
        std::sscanf(inside, "%d,%d,%u,%u", &network.sides[0], &network.sides[1], &network.user,
                    &network.group);
        return;
    }
    network.user = geteuid();
    network.group = getegid();
    // The first process of a process namespace takes all others of it along when it ends.
    constexpr int spaces = CLONE_NEWNS | CLONE_NEWPID;
    if (unshare(spaces) != 0 && (!changeUser(0, network.user, 0, network.group) || unshare(spaces) != 0))
        refuse("the system refuses namespaces");

    const pid_t first = fork();
    if (first < 0)
        refuse("no further process");
    if (first > 0)
        endWith(first);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0)
        mount("proc", "/proc", "proc", 0, nullptr);  // where it is refused, only ps is confused

    network.sides[int(Side::Cloud)] = newSide();
    network.sides[int(Side::Application)] = newSide();
    layCable();
    char inside[64];
    std::snprintf(inside, sizeof inside, "%d,%d,%u,%u", network.sides[0], network.sides[1], network.user,
                  network.group);
    setenv(marker, inside, 1);

    const pid_t program = fork();
    if (program < 0)
        refuse("no further process");
    if (program > 0)
        endWith(program);
}

bool moveTo(Side side)
{
    return setns(network.sides[int(side)], CLONE_NEWNET) == 0;
}

bool becomeUserAgain()
{
    return network.user == geteuid() || changeUser(network.user, 0, network.group, 0);
}

}  // namespace simulator
