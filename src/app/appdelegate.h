#pragma once

#include "cloud/data/sdkbridge.h"
#include "ui/pages/krwindow.h"

namespace app {

// Makes both cloud clients ready, and hands on what comes from outside.
class SDKDelegate : public cloud::ApplicationDelegate {
public:
    void didFinishLaunchingWithOptions(const QVariantMap& options) override;
    void applicationDidBecomeActive() override;
    void applicationWillResignActive() override;
    void didReceiveRemoteNotification(const QVariantMap& payload) override;
    void openURL(const QUrl& url) override;
};

// Shows the first page and begins to listen to the networks.
class AppDelegate : public cloud::ApplicationDelegate {
public:
    const std::shared_ptr<ui::KRWindow>& window() const { return window_; }

    void didFinishLaunchingWithOptions(const QVariantMap& options) override;

private:
    std::shared_ptr<ui::KRWindow> window_;
};

// Enters the pages of this room.
void registerPages();

// The application's start, once all pages are entered and the preferences are complete.
void launch(const QVariantMap& options = {});

}  // namespace app
