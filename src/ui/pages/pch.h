// What most screens need, compiled once. Only headers that seldom change: a change compiles all screens anew.
#pragma once

#include "platform/pch.h"

#include "platform/json.h"
#include "platform/notifications.h"
#include "ui/kit/forms.h"
#include "ui/kit/navigationcontroller.h"
#include "ui/kit/refresh.h"
#include "ui/kit/slider.h"
#include "ui/kit/switch.h"
#include "ui/kit/tableview.h"
#include "ui/kit/toast.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/alerts.h"
#include "ui/widgets/fakenavigationbar.h"
#include "ui/widgets/geometry.h"
#include "ui/widgets/loadingview.h"
#include "ui/widgets/menutable.h"
