#include "ui/kit/readahead.h"

#include "ui/kit/pictures.h"

#include <QFontDatabase>

#include <fontconfig/fontconfig.h>

#include <future>

namespace ui {
namespace {

std::shared_future<void> fonts;

// Left to itself, Fontconfig also parses all the rules that the machine has not switched on, only to be able
// to list them. If this fails, it is left to itself.
void readFontRules()
{
    const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> rules(FcConfigCreate(), FcConfigDestroy);
    if (rules && FcConfigParseAndLoad(rules.get(), nullptr, FcTrue))
        FcConfigSetCurrent(rules.get());
}

}  // namespace

ReadAhead::ReadAhead()
{
    fonts = std::async(std::launch::async, [] {
        readFontRules();
        QFontDatabase::hasFamily({});  // any question fills Qt's list
    });
    readPicturesAhead();
}

ReadAhead::~ReadAhead()
{
    awaitFonts();
    awaitPictures();
}

void awaitFonts()
{
    if (fonts.valid())
        fonts.wait();
}

}  // namespace ui
