#pragma once

#include "ui/kit/image.h"

#include <QUrl>

#include <memory>

namespace account {

enum class ShareTarget { WeixinFriend, WeixinMoments, QQFriend, QQZone };

// Hears how sending ended, while it is the visible page.
class ShareListener {
public:
    virtual ~ShareListener() = default;
    virtual void shareEnded(ShareTarget target, bool sent) = 0;
};

// The applications beside ours that pass pictures on. A phone fills this in with their clients; a desktop has
// none of them.
class ShareClient {
public:
    virtual ~ShareClient() = default;
    virtual void registerApps(const QString& /*weixinId*/, const QString& /*qqId*/) {}
    virtual bool hasWeixin() const { return false; }  // installed, and of a version that takes pictures
    virtual bool hasQQ() const;
    virtual void send(const QByteArray& /*png*/, const QString& /*title*/, ShareTarget) {}
    // The address by which the other application comes back; false when it isn't one of theirs.
    virtual bool openUrl(const QUrl&) { return false; }
};

ShareClient& shareClient();
void setShareClient(std::unique_ptr<ShareClient> client);  // nothing: the desktop's

// For the application's start: registers with the ids of the settings "sharing.weixin" and "sharing.qq".
void startSharing();
// Sends a picture, or tells the user which application is missing.
void share(const ui::Image& picture, const QString& title, ShareTarget target);
// For the client, once it knows. The visible page hears it, if it listens.
void shareEnded(ShareTarget target, bool sent);

}  // namespace account
