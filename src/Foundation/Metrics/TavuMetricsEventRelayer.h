#pragma once

#include <QObject>

namespace TavuNet {
class TavuServerManager;
enum class PrimaryServerChangeReason;
}  // namespace TavuNet

namespace Tavu {

class EventManager;

/// Reports as usage events what is announced anyway: sign-ins and sign-outs, changes of the primary server, and
/// preferences that the user sets. In the process with the window only.
class TavuMetricsEventRelayer : public QObject {
    Q_OBJECT
public:
    /// Both arguments must outlive this object.
    TavuMetricsEventRelayer(const EventManager& events, const TavuNet::TavuServerManager& serverManager);

private:
    void OnPrimaryServerChanged(const TavuNet::TavuServerManager& serverManager,
                                TavuNet::PrimaryServerChangeReason reason);
};

}  // namespace Tavu
