#pragma once

#include <QString>

namespace TavuNet {

/// Who is signed in with the account service; all empty when nobody is.
struct MyTavuAccount {
    QString userName;
    QString accessToken;
};

}  // namespace TavuNet
