#pragma once

#include <App/Pages/SuspendResumePage.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

/// What happens to a `FaultyPage`: each call is noted, and the chosen one fails.
struct Faults {
    inline static QStringList called;
    inline static QString faulty;

    static void Call(const QString& hook) {
        if (!called.contains(hook)) called << hook;
        if (hook == faulty) throw std::runtime_error("This hook fails");
    }
};

class FaultyFacet : public PageFacet {
public:
    void OnNavigatedTo(NavigationMode, IPageBase&) override { Faults::Call("facet: OnNavigatedTo"); }
    void OnNavigatedFrom(NavigationMode, IPageBase&) override { Faults::Call("facet: OnNavigatedFrom"); }
    void OnPageActivated() override { Faults::Call("facet: OnPageActivated"); }
    void OnLoadedState() override { Faults::Call("facet: OnLoadedState"); }
};

/// Shows the title of an item at once. It has no saved form.
class FaultyPageDataSource : public PageDataSource {
    Q_OBJECT
    Q_PROPERTY(QString title MEMBER title_ NOTIFY propertiesChanged)

public:
    Async::Task<> LoadStateAsync(NavigationParameter parameter, std::stop_token) override {
        title_ = std::any_cast<std::shared_ptr<TavuNet::TavuItem>>(parameter)->GetTitle();
        OnPropertiesChanged();
        co_return;
    }
    void OnPageLoading(const NavigationParameter&) override { Faults::Call("data: OnPageLoading"); }
    void OnNavigatedTo(NavigationMode mode) override {
        Faults::Call("data: OnNavigatedTo");
        PageDataSource::OnNavigatedTo(mode);
    }
    void OnNavigatedFrom(NavigationMode mode) override {
        Faults::Call("data: OnNavigatedFrom");
        PageDataSource::OnNavigatedFrom(mode);
    }
    void OnLoadedState() override {
        Faults::Call("data: OnLoadedState");
        PageDataSource::OnLoadedState();
    }
    void OnResumedState() override { Faults::Call("data: OnResumedState"); }
    void OnSaveState() override { Faults::Call("data: OnSaveState"); }
    void OnPageActivated() override { Faults::Call("data: OnPageActivated"); }
    void OnPageDeactivated() override { Faults::Call("data: OnPageDeactivated"); }

private:
    QString title_;
};

class FaultyPage : public SuspendResumePage<FaultyPageDataSource> {
    Q_OBJECT

public:
    FaultyPage() { AddFacet(Async::Make<FaultyFacet>()); }

    void OnNavigatedTo(NavigationMode mode) override {
        Faults::Call("OnNavigatedTo");
        SuspendResumePage::OnNavigatedTo(mode);
    }
    bool OnNavigatingFrom(NavigationMode) override {
        Faults::Call("OnNavigatingFrom");
        return true;
    }
    void OnNavigatedFrom(NavigationMode mode) override {
        Faults::Call("OnNavigatedFrom");
        SuspendResumePage::OnNavigatedFrom(mode);
    }
    void OnDropped() override {
        Faults::Call("OnDropped");
        SuspendResumePage::OnDropped();
    }
    void OnPageDeactivated() override {
        Faults::Call("OnPageDeactivated");
        SuspendResumePage::OnPageDeactivated();
    }
    void OnLoadingState() override {
        Faults::Call("OnLoadingState");
        SuspendResumePage::OnLoadingState();
    }
    void OnLoadedState() override {
        Faults::Call("OnLoadedState");
        SuspendResumePage::OnLoadedState();
    }
    void OnResumedState() override {
        Faults::Call("OnResumedState");
        SuspendResumePage::OnResumedState();
    }
    TavuNet::SavedDictionary SaveState() const override {
        Faults::Call("SaveState");
        return SuspendResumePage::SaveState();
    }

protected:
    void RegisterPageScope(Async::Scope&) override { Faults::Call("RegisterPageScope"); }
};

}  // namespace Tavu
