#pragma once

#include <QString>

#include <vector>

// The ways of adding something to the home, each a row of steps.
namespace adding {

enum class Flow {
    ZuvoConfigMgr,     // a hub, from its own access point
    CalveroConfigMgr,  // a hub on a Wi-Fi module
    SweepRobotConfigMgr,
    AirCleanerConfigMgr,
    WifiSocketConfigMgr,
    CameraConfigMgr,
    KRCamLanConfigMgr,  // a camera on a cable
    ZigbeeConfigMgr,    // an end point of a hub, or a hub by its code
    DrevoConfigMgr,     // the same for the motion sensor, which has to be woken first
};

// What a step is for.
enum class Role { Prepare, Start, Online, Config, List, Edit, Success, Fail, Scann, SnInput };
QString nameOf(Role role);  // "prepare"

struct FlowDefinition {
    struct Step {
        Role role;
        const char* page;        // its name
        bool isSubStep = false;  // of the step before it
    };

    Flow flow;
    QString devName;
    std::vector<Step> steps;
};

const FlowDefinition& definitionOf(Flow flow);

}  // namespace adding
