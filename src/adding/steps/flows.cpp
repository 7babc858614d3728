#include "adding/steps/flows.h"

#include <algorithm>

namespace adding {

QString nameOf(Role role)
{
    constexpr const char* names[] = {"prepare", "start",   "online", "config", "list",
                                     "edit",    "success", "fail",   "scann",  "sninput"};
    return names[size_t(role)];
}

const FlowDefinition& definitionOf(Flow flow)
{
    using enum Flow;
    using enum Role;
    constexpr bool sub = true;
    // clang-format off
    static const FlowDefinition flows[] = {
        {ZuvoConfigMgr, "主机",
         {{Prepare, "ZuvoPrepareVC"}, {Start, "ZuvoStartVC"}, {Online, "ZuvoOnlineVC"}, {Config, "ZuvoConfigVC"},
          {Edit, "ZuvoEditVC"}, {Fail, "ZuvoFailureVC"}}},
        {CalveroConfigMgr, "智能家居主机+",
         {{Online, "MTOnlineVC"}, {Config, "MTConfigVC"}, {List, "MTListVC", sub},
          {Success, "MTSuccessVC"}, {Fail, "MTFailureVC"}}},
        {SweepRobotConfigMgr, "扫地机器人",
         {{Prepare, "SWPrepareVC"}, {Online, "SWOnlineVC"}, {Config, "SWConfigVC"}, {List, "SWListVC", sub},
          {Edit, "SWEditVC"}, {Fail, "SWFailureVC"}}},
        {AirCleanerConfigMgr, "空气净化器",
         {{Prepare, "ACPrepareVC"}, {Online, "ACOnlineVC"}, {Config, "ACConfigVC"}, {List, "ACListVC", sub},
          {Edit, "ACEditVC"}, {Fail, "ACFailureVC"}}},
        {WifiSocketConfigMgr, "智能wifi插座",
         {{Prepare, "WSPrepareVC"}, {Online, "WSOnlineVC"}, {Config, "WSConfigVC"}, {List, "WSListVC", sub},
          {Edit, "WSEditVC"}, {Fail, "WSFailureVC"}}},
        {CameraConfigMgr, "智能摄像头",
         {{Prepare, "CamPrepareVC"}, {Online, "CamOnlineVC"}, {Config, "CamConfigingVC"}, {List, "CamListVC", sub},
          {Edit, "CamEditVC"}, {Fail, "CamFailureVC"}}},
        {KRCamLanConfigMgr, "智能摄像头",
         {{Prepare, "KRCamLanPrepareVC"}, {Config, "KRCamLanConfigingVC"}, {List, "CamListVC", sub},
          {Edit, "KRCamLanEditVC"}, {Success, "KRCamConfigSuccessVC"}, {Fail, "KRCamLanFailureVC"}}},
        {ZigbeeConfigMgr, {},
         {{Scann, "QRScannVC"}, {SnInput, "SNInPutVC", sub}, {Config, "EPConfigVC"}}},
        {DrevoConfigMgr, "移动多联感应器+",
         {{Prepare, "DrevoPrepareVC"}, {Start, "DrevoStartVC"},
          {Scann, "QRScannVC"}, {SnInput, "SNInPutVC", sub}, {Config, "EPConfigVC"}}},
    };
    // clang-format on
    return *std::ranges::find(flows, flow, &FlowDefinition::flow);
}

}  // namespace adding
