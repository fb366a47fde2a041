#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// What the last section of the settings says of this application.
class HelpFlyoutDataSource : public Tavu::SettingsFlyoutDataSourceBase {  // for qmllint
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString version READ Version CONSTANT)
    Q_PROPERTY(QString architecture READ Architecture CONSTANT)
    Q_PROPERTY(QString copyright READ Copyright CONSTANT)
    Q_PROPERTY(QString notices READ Notices CONSTANT)
    Q_PROPERTY(QString feedbackPage READ FeedbackPage CONSTANT)

public:
    HelpFlyoutDataSource();

    QUrl View() const override { return QUrl("qrc:/qt/qml/Tavu/App/Views/Settings/HelpPreferencesContent.qml"); }

    /// "1.2.0-beta.3-4c142847 (26/12/2026)", as far as it is known.
    static QString Version();
    static QString Architecture();
    static QString Copyright();
    /// Of those whose work is in the program itself. What the system brings has its own.
    static QString Notices();
    /// Empty when the installation has none.
    static QString FeedbackPage();
};

}  // namespace Tavu
