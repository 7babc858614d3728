#pragma once

namespace screens {

// A camera's page that can go live at once when it opens, as a notification wants it to.
class AutoLive {
public:
    virtual ~AutoLive() = default;
    virtual void setIsAutoLive(bool live) = 0;
};

}  // namespace screens
