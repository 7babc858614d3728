#include "simulator/simulator.h"

namespace simulator {

namespace {

// The help page of the setting "cloud.help", which no page of the application opens.
class Help : public Peer {
public:
    explicit Help(Simulator& home)
    {
        home.https().on("/help", [](const WebRequest&, const WebCaller& caller) {
            caller.answer({"<!doctype html><title>帮助</title><h1>帮助</h1>", "text/html; charset=utf-8"});
        });
    }
};

const AddPeer<Help> help;

}  // namespace

}  // namespace simulator
