#include "simulator/peers/accounts.h"
#include "simulator/peers/ircodes.h"
#include "simulator/simulator.h"

namespace simulator {

namespace {

// The library of infrared codes.
class IrService : public Peer {
public:
    explicit IrService(Simulator& home)
    {
        auto& api = home.shared<CloudApi>();
        auto& accounts = home.shared<Accounts>();
        api.on("/v2.1.4/protocol/get_ircode", CloudApi::Query, [&accounts](const CloudRequest& request) {
            accounts.ofRequest(request);
            const auto package = controlPackage(request["protocol_id"]);
            if (!package)
                throw Refusal{80101, QStringLiteral("红外码不存在")};
            return CloudReply(*package, "application/zip");
        });
        api.on("/v2.1.4/protocol/get_scan", CloudApi::Query, [&accounts](const CloudRequest& request) {
            accounts.ofRequest(request);
            return CloudReply(scanPackage(libraryCodeSets()), "application/zip");
        });
        api.on("/v2.1.4/protocol/reset_count", CloudApi::PostedQuery,
               [&accounts](const CloudRequest& request) {
                   accounts.ofRequest(request);
                   return noError;
               });
    }
};

const AddPeer<IrService> service;

}  // namespace

}  // namespace simulator
