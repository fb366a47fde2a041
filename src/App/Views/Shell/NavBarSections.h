#pragma once

#include <App/Binding/ObservableCollection.h>
#include <App/Model/Items/LibraryItems.h>
#include <Async/Scope.h>
#include <Foundation/Pages/NavigationPage.h>
#include <Foundation/Servers/LibrarySections.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// An entry of the menu: a fixed page, or a section of the primary server's library. Main thread only.
class LibrarySectionItem : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)

public:
    LibrarySectionItem(NavigationPage page, QString title, QString glyph);
    explicit LibrarySectionItem(std::shared_ptr<TavuNet::TavuItem> section);

    QString Title() const { return section_ ? ToLibrarySectionTitle(*section_) : title_; }
    const QString& Glyph() const { return glyph_; }
    std::optional<NavigationPage> Page() const { return page_; }
    /// Null for a fixed page.
    const std::shared_ptr<TavuNet::TavuItem>& Section() const { return section_; }
    void SetSection(std::shared_ptr<TavuNet::TavuItem> section) { section_ = std::move(section); }

    Q_INVOKABLE void NavigateToSection();

private:
    const std::optional<NavigationPage> page_;
    const QString title_;
    const QString glyph_;
    std::shared_ptr<TavuNet::TavuItem> section_;
};

/// Entries of the menu that belong together.
class NavBarSection : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title MEMBER title_ CONSTANT)
    Q_PROPERTY(Tavu::ListModel* items READ ItemList CONSTANT)
    Q_PROPERTY(bool isFetching READ IsFetching NOTIFY isFetchingChanged)

public:
    using Items = ObservableCollection<LibrarySectionItem>;

    /// The first has no title.
    explicit NavBarSection(QString title = {}) : title_(std::move(title)) {}

    Items& Entries() const { return *items_; }
    ListModel* ItemList() const { return items_.get(); }
    bool IsFetching() const { return isFetching_; }
    void SetFetching(bool isFetching) { SetProperty(isFetching_, isFetching, &NavBarSection::isFetchingChanged); }

signals:
    void isFetchingChanged();

private:
    const QString title_;
    const std::shared_ptr<Items> items_ = Async::Make<Items>();
    bool isFetching_ = false;
};

/// The menu of the shell: home, the libraries of the primary server, and what is online for the signed-in user.
class NavBarSectionsDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::ListModel* sections READ SectionList CONSTANT)
    Q_PROPERTY(Tavu::LibrarySectionItem* selected READ SelectedLibrarySection NOTIFY selectedChanged)

public:
    NavBarSectionsDataSource();

    ListModel* SectionList() const { return sections_.get(); }
    NavBarSection& Libraries() const { return *(*sections_)[1]; }
    /// The entry of the current page; null when it has none.
    LibrarySectionItem* SelectedLibrarySection() const { return selected_.get(); }

    /// Loads the entries for the current server and user. Fails only by cancellation; without an answer the entries
    /// stay.
    Async::Task<> RefreshStateAsync(std::stop_token token) override;
    /// The menu has sections of the primary server. Those that were restored from the last run may be of another one.
    bool HasSections() const;
    bool IsOfThisDevice() const;
    bool HasSection(const QString& key) const;
    /// Removes the sections of the previous server or user at once, and cancels a request for them.
    void RemoveSections();
    // For the next start, which may have no network.
    TavuNet::TavuContainerState SaveSections() const;
    void RestoreSections(const TavuNet::TavuContainerState& state);
    /// Selects the entry of the current page. If `item` is a section, its entry goes before that of `page`. Returns
    /// false when there is no entry for them; then the selection stays.
    bool CurrentPageChanged(std::optional<NavigationPage> page, const std::shared_ptr<TavuNet::TavuItem>& item);
    void SelectNothing() { SetProperty(selected_, {}, &NavBarSectionsDataSource::selectedChanged); }

signals:
    void selectedChanged();
    /// Entries have changed, so the current page may have one now.
    void sectionsChanged();

private:
    Async::Task<bool> TryLoadAsync(std::stop_token run);
    Async::Task<> LoadLaterAsync(std::stop_token run);
    void Show(const std::shared_ptr<TavuNet::TavuContainer>& container);
    /// Brings the fixed entries in line with the server and the account.
    void RecreateLibrarySectionStaticContent();

    using Sections = ObservableCollection<NavBarSection>;
    const std::shared_ptr<Sections> sections_ = Async::Make<Sections>();
    std::shared_ptr<LibrarySectionItem> selected_;
    LibrarySections library_;
    std::optional<Async::Scope> run_;  ///< the latest refresh
};

}  // namespace Tavu
