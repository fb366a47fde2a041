#pragma once

#include "SettingsFlyoutDataSourceBase.h"

namespace Tavu {

/// The last section of the settings: version, licences and feedback.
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
    /// The licences of work by others that is part of the program itself. Libraries of the system bring their own.
    static QString Notices();
    /// Empty when the installation has no such page.
    static QString FeedbackPage();
};

}  // namespace Tavu
