#pragma once

#include <App/Binding/BindableBase.h>

namespace Tavu {

/// What the last section of the settings says of this application.
class HelpFlyoutDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString version READ Version CONSTANT)
    Q_PROPERTY(QString architecture READ Architecture CONSTANT)
    Q_PROPERTY(QString copyright READ Copyright CONSTANT)

public:
    /// "1.2.0-beta.3-4c142847 (26/12/2026)", as far as it is known.
    QString Version() const;
    QString Architecture() const;
    QString Copyright() const;
};

}  // namespace Tavu
