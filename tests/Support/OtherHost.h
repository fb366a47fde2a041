#pragma once

#include "HttpServer.h"

#include <Net/Http/NetworkReply.h>

/// Lets requests reach a test server under an address that is outside of this machine. Construct it before the first
/// request.
class OtherHost {
public:
    OtherHost(const QString& address, const HttpServer& server) : address_(address) {
        TavuNet::newAccessManager = [address, there = server.Url()] { return new Manager(address, there); };
    }
    QString Url(const QString& target = {}) const { return "http://" + address_ + target; }

private:
    struct Manager : QNetworkAccessManager {
        Manager(QString address, QUrl there) : address(std::move(address)), there(std::move(there)) {}

        QNetworkReply* createRequest(Operation operation, const QNetworkRequest& original, QIODevice* body) override {
            QNetworkRequest request = original;
            QUrl url = original.url();
            if (url.host() == address) url.setAuthority(there.authority());
            request.setUrl(url);
            return QNetworkAccessManager::createRequest(operation, request, body);
        }

        const QString address;
        const QUrl there;
    };

    const QString address_;
};
