#pragma once

#include "model/preference.h"

#include <optional>

namespace model {

// What the application remembers of its user, hubs and devices. Changes are on disk after synchronize(),
// those of maps at once.
class ZDUserDefault {
public:
    static const ZDUserDefault& sharedDefault();
    bool synchronize() const { return platform::preferences().synchronize(); }

    // The login.
    TextPreference userToken{"userToken"};            // empty after a log-out; secret
    TextPreference userInfoString{"userInfoString"};  // {"user_name", "user_pwd"}; secret
    TextPreference expiredTime{"expiredTime"};        // of the token, in seconds since 1970

    QString userName() const { return userInfo("user_name"); }  // the phone number, also after a log-out
    QString userPassword() const { return userInfo("user_pwd"); }
    void setUserInfo(const QString& name, const QString& password) const;
    // After a login, with the "token_expired" of its reply: milliseconds, or seconds. If it were taken for
    // shorter than it is, two phones of one user would log each other out again and again.
    void logIn(const QString& token, qint64 validFor) const;
    bool isLoggedIn() const;  // with a token that is still valid
    bool hasRunOut() const;   // the login, perhaps only by the cloud's clock
    void logOut() const;      // the token and the password become empty

    // Hubs and the way to them. Each user has passwords of his own.
    QString gwPwdForGwId(const QString& gwId) const;  // the default password when none is stored
    void setGwPwd(const QString& password, const QString& gwId) const;  // a null password stores the default
    // By user and hub, in lower case: the hub's password when the default took its place. Secret.
    PreferenceByUser<QString> formerGwPwd{"formerGwPwdStr"};
    TextPreference ipAndPort{"ipAndPort"};  // {"ip", "port"} of the open device page's hub, when at home
    TextPreference url{"url"};              // where that hub's commands go
    TextPreference appId{"appId"};

    // Settings of devices, by end point or camera.
    PreferenceById<bool> quiltTipStatus{"kickQuiltTipStr"};  // the tip isn't to be shown again
    PreferenceByUser<bool> pellik2TapForUser{"pellik2TapStr"};
    PreferenceByUser<bool> pellik3TapForUser{"pellik3TapStr"};
    PreferenceByUser<bool> pellik5TapForUser{"pellik5TapStr"};
    PreferenceByUser<bool> pellikPushForUser{"pellikPushStr"};
    PreferenceByUser<bool> pellikLowPowerForUser{"pellikLowPowerStr"};
    PreferenceByUser<bool> cameraMirrorVertical{"cameraMirrorVertical"};
    PreferenceByUser<bool> cameraMirrorHorizontal{"cameraMirrorHorizontal"};
    PreferenceByUser<int> cameraMirror{"cameraMirror"};
    // The resolution of the live view: 3 until the user has chosen one for any camera, then nothing for those
    // without a choice.
    std::optional<int> cameraResorutionForUser(const QString& user, const QString& cameraId) const;
    void setCameraResorution(int choice, const QString& user, const QString& cameraId) const;

    // The screens.
    PreferenceById<QString> modeCalledForUser{"modeCalledStr"};  // the mode that the user called last
    PreferenceById<bool> guidStr{"guidStr"};                     // by name: first-run guides already shown
    TextPreference pushMsgStatus{"pushMsgStatus"};               // "YES", "NO"; unset means on; not used yet
    TextPreference elecPrice{"elecPrice"};                       // per kWh

    // Remembered, but not shown anywhere yet.
    TextPreference modeCalled{"modeCalled"};
    TextPreference epId{"epId"};
    TextPreference roomDataString{"roomDataString"};
    TextPreference deviceToken{"deviceToken"};
    TextPreference gatewayInfoString{"gatewayInfoString"};
    FlagPreference isGatewayVisibleInUser{"gatewayVisibleInUser"};

private:
    ZDUserDefault();
    QString userInfo(const char* member) const;
    void adoptGwPwds() const;
    QJsonObject gwPwds() const;  // by hub

    MapPreference gwPwdForUser_{"gwPwdForUserStr"};  // by user and hub
    MapPreference gwPwd_{"gwPwdStr"};                // by hub, of no user yet
    MapPreference cameraResolution_{"cameraResorutionStr"};
};

struct ZDPrimeConstant {
    // The folder in the documents that the stored appId names, made when missing; nothing without an appId.
    static QString appDocumentPath();
};

}  // namespace model
