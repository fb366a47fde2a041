#include "ConnectionItemData.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/Descriptions.h>

namespace Tavu {

using namespace TavuNet;

QString ConnectionItemData::Title() const { return ToFriendlyName(*connection_); }

QString ConnectionItemData::Subtitle() const {
    QStringList elements{ToCapitalizedDescription(connection_->State())};
    if (IsSecure(*connection_)) elements << Resources::GetString("ConnectionItemData_GetConnectionDescription_Secure");
    if (connection_->ownership != ConnectionOwnership::Unknown) elements << ToDescription(connection_->ownership);
    elements << (connection_->type == TavuConnectionType::Relay
                     ? Resources::GetString("ConnectionItemData_GetConnectionDescription_Indirect")
                     : ToDescription(connection_->type));
    return elements.join(", ");
}

}  // namespace Tavu
