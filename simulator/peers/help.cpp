#include "simulator/simulator.h"

namespace simulator {

namespace {

// The help pages that the application opens.
class Help : public Peer {
public:
    explicit Help(Simulator& home)
    {
        home.https().route("/help", [] {
            return QHttpServerResponse("text/html; charset=utf-8",
                                       "<!doctype html><title>帮助</title><h1>帮助</h1>");
        });
    }
};

const AddPeer<Help> help;

}  // namespace

}  // namespace simulator
