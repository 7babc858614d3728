#include "model/devicetypes.h"

#include "platform/display.h"

#include <algorithm>
#include <array>

namespace model {
namespace {

enum Trait : unsigned {
    NoScene = 1,      // can't act in scenes and linkages
    NoCondition = 2,  // can't start a linkage
    TapTarget = 4,
    Shaker = 8,
    PushSetting = 16,  // nothing asks for it yet: a push comes from a linkage::NoticeRule
};

struct DeviceType {
    int code;
    const char* name;  // none: nothing to show
    const char* page;
    unsigned traits = 0;
};

constexpr DeviceType unknown{0, "未知", "KRCommonController"};

// KRCommonController is the page of all data points, for devices without one of their own.
constexpr std::array types{
    DeviceType{-2007, "滕海红外感应器", "THInfraredVC"},
    DeviceType{101, nullptr, nullptr},
    DeviceType{102, "智能家庭主机mini+", "KRCommonController"},
    DeviceType{1006, "正尚插座", "SmartPlugVC"},
    DeviceType{10516, "智能移动插座", "KPLSmartPlugVC"},
    DeviceType{10000000, "友奥空气净化器", "YAPurifierVC"},
    DeviceType{10000001, "哲凯空气净化器", "ZKPurifierVC", NoScene},
    DeviceType{airCleanerType, "朗逸空气净化器", "AirCleanerMainViewController", NoCondition},
    DeviceType{10020000, "智能感应器", "IRSensorVC"},
    DeviceType{wallSwitchType, "正尚开关", "ZSSwitchVC", TapTarget},
    DeviceType{scenePanelType, "未知", "KRCommonController", TapTarget},
    DeviceType{curtainTypeA, "正尚窗帘", "CurtainVC", TapTarget},
    DeviceType{10050000, "调光灯", "ZSLightVC", TapTarget},
    DeviceType{curtainTypeB, "正尚窗帘", "CurtainVC", TapTarget},
    DeviceType{curtainTypeC, "正尚窗帘", "CurtainVC", TapTarget},
    DeviceType{curtainMotorType, "viz窗帘", "JLMCurtainVC", NoCondition | TapTarget},
    DeviceType{10070000, "正尚插座", "SmartPlugVC", TapTarget},
    DeviceType{10070001, "智能移动插座", "KPLSocketVC", TapTarget},
    DeviceType{10080000, "门磁感应器", "GateMagnetismVC", NoScene | PushSetting},
    DeviceType{cameraType, "摄像头", "KRVideoListVC", NoCondition},
    DeviceType{liveCameraType, "智能摄像头", "CMEventListVC", NoCondition},
    DeviceType{foreignCameraType, "萤石摄像头", "EZCameraVC"},
    DeviceType{10100001, "vud烟雾报警", "KPLSmogAlarmVC", NoScene},
    DeviceType{10110000, "燃气报警", "GasAlarmVC", PushSetting},
    DeviceType{10110001, "vud燃气报警", "KPLGasAlarmVC", NoScene},
    DeviceType{10120000, "科厄气象站", "KRCommonController", NoScene},
    DeviceType{10120001, "汉威空气电台", "AirStationVC"},
    DeviceType{10130001, "vud红外报警", "KPLIRAlertVC", NoScene | PushSetting},
    DeviceType{10150000, "滕海红外感应器", "THInfraredVC", NoScene},
    DeviceType{motionSensorType, "移动多联感应器+", "KRCommonController", NoScene | Shaker | PushSetting},
    DeviceType{tapSensorType, "DrevoPellik版", "PKMainVC", NoScene | NoCondition},
    DeviceType{11000000, "音乐播放器", "KRMusicVC", NoCondition},
    DeviceType{sweepRobotType, "中原扫地机器人", "SweepRobotVC", TapTarget},
    DeviceType{wifiSocketType, "凯普勒wifi插座", "KPLWifiSocketVC"},
    DeviceType{100700007, "普创插座", "PCSocketVC"},
};

const DeviceType& typeOf(int code)
{
    const auto found = std::ranges::find(types, code, &DeviceType::code);
    return found != types.end() ? *found : unknown;
}

bool has(int epType, Trait trait)
{
    return typeOf(epType).traits & trait;
}

QString iconName(const char* family, int epType, bool online)
{
    const QString name = QStringLiteral("%1_%2_%3.png").arg(family).arg(epType).arg(int(online));
    return platform::Display::shared().hasPicture(name) ? name : QStringLiteral("%1_0.png").arg(family);
}

}  // namespace

QList<int> epTypes()
{
    QList<int> codes;
    for (const auto& type : types)
        codes += type.code;
    return codes;
}

QString deviceNameForEpType(int epType)
{
    return QString::fromUtf8(typeOf(epType).name);
}

QString devicePageClassNameForEpType(int epType)
{
    return QString::fromUtf8(typeOf(epType).page);
}

QString devicePageClassNameForEpTypeMode(int epType, int mode)
{
    if (epType != cameraType || mode == 0)
        return devicePageClassNameForEpType(epType);
    return mode == 1 ? QStringLiteral("CameraSelectVC") : QString();
}

QString deviceIconNameForEpType(int epType, bool online)
{
    return iconName("device_type", epType, online);
}

QString deviceListIconNameForEpType(int epType, bool online)
{
    return iconName("device_list_type", epType, online);
}

QString hubPictureName(int ability)
{
    return !(ability & 1)  ? QStringLiteral("wifi.png")
           : (ability & 2) ? QStringLiteral("S【Ostrel管理】$Ostrel图标.png")
                           : QStringLiteral("W【我的Ostrel】$Ostrel2.0图标.png");
}

bool isSceneCapableEpType(int epType)
{
    return !has(epType, NoScene);
}

bool isSceneActionCapableEpType(int epType)
{
    constexpr int infraredSender = 10020000;  // its actions are keys of remotes
    return isSceneCapableEpType(epType) && epType != infraredSender;
}

bool isLinkageConditionEpType(int epType)
{
    return !has(epType, NoCondition);
}

bool isTapTargetEpType(int epType)
{
    return has(epType, TapTarget);
}

bool isShakerEpType(int epType)
{
    return has(epType, Shaker);
}

bool isPushSettingEpType(int epType)
{
    return has(epType, PushSetting);
}

QString irPageClassNameForKind(int kind)
{
    switch (kind) {
        case 1:
            return QStringLiteral("IRSetTopBoxVC");
        case 2:
            return QStringLiteral("IRTelevisionVC");
        case 3:
            return QStringLiteral("IRAirConditionerVC");
        default:
            return {};
    }
}

}  // namespace model
