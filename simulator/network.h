#pragma once

// A home network for one program and its simulator: two network namespaces joined by a cable. The
// application's side is 10.77.0.1, the cloud 10.77.0.2; hubs and cameras stand beside the cloud
// from 10.77.0.10 upwards. Broadcast and multicast pass; nothing leaves the machine. Any number of such
// networks live side by side.
namespace simulator {

constexpr auto applicationAddress = "10.77.0.1";
constexpr auto cloudAddress = "10.77.0.2";
constexpr const char* rendezvousAddresses[] = {"10.77.0.3", "10.77.0.4", "10.77.0.5"};  // for cameras
constexpr auto relayAddress = "10.77.0.6";
constexpr int firstDevice = 10;  // 10.77.0.10 …
constexpr int lastDevice = 73;

enum class Side { Application, Cloud };

// Moves the program into a new home network, onto the application's side. To be called first in main, before
// there are threads: it returns in a child process, and when that ends, killed or not, all that it started
// ends with it. Does nothing inside a home network. Where the machine refuses, it says so and ends the
// program.
void enterNetwork();

// Moves the calling thread, and what it starts from now on, to a side of the network. Fit for use after a
// fork.
bool moveTo(Side side);

// Runs something on a side. The sockets and processes that it makes stay there, so that a test can play a hub
// itself.
template <typename Run>
void onSide(Side side, Run run)
{
    moveTo(side);
    run();
    moveTo(Side::Application);
}

// After a fork: gives the process the name of the user who started the program. Inside the network an
// ordinary user counts as root, which the desktop's services and web engines refuse.
bool becomeUserAgain();

}  // namespace simulator
