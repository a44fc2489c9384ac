#pragma once

#include "base/inistore.h"
#include "core/session.h"
#include "database/databasefolder.h"
#include "engine/catalogue.h"
#include "support/books.h"
#include "support/open_database.h"
#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <filesystem>
#include <memory>

// Books of a hundred thousand documents take half a minute to make. So they are made once, kept in "books" beside the
// program, and copied for each run. Delete that folder after a change of `makeBooks`.

inline void copyFolder(const QString &from, const QString &to)
{
    std::filesystem::copy(from.toStdString(), to.toStdString(),
                          std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
}

/// The folder of a database with books of that size, for copies only.
inline QString madeBooks(const BooksSize &size)
{
    const QStringList name{QString::number(size.documents) + 'x' + QString::number(size.years),
                           QString::number(size.year), QString::number(size.contractors),
                           QString::number(size.firms) + '+' + QString::number(size.emptyFirms),
                           "v" + QString::number(Catalogue::instance().schemaVersion())};
    const QString folder = QFileInfo("/proc/self/exe").canonicalPath() + "/books/" + name.join('-');
    if (QDir(folder).exists())
        return folder;
    const QString draft = folder + ".draft";
    QDir(draft).removeRecursively();
    createDatabase(draft);
    {
        Database database(draft);
        database.setDurable(false);
        makeBooks(database, size);
    }
    IniStore(draft + "/BIN/program.ini").update([&](IniFile &ini) {
        for (int firm = 1; firm <= size.firms + size.emptyFirms; ++firm)
            for (const char16_t *done : {u"CheckKOW", u"ChkKontrAdres", u"WalutyWplat", u"CheckKsiega_1_20_3",
                                         u"VatPrzeliczony", u"UzytSamInitialize"}) // they aren't old ones
                ini.write(Firm{firm}.section(), done, true);
    });
    QDir().rename(draft, folder);
    return folder;
}

/// An office: firm 1 has its books, and each of the `first.emptyFirms` a copy of the others'.
inline void copyOffice(const BooksSize &first, const BooksSize &others, const QString &root)
{
    copyFolder(madeBooks(first), root);
    for (int firm = 2; firm <= first.emptyFirms + 1; ++firm)
        copyFolder(madeBooks(others) + "/DANE.1", root + "/DANE." + QString::number(firm));
}

/// A copy of such books, open for the program with firm 1 and user 1 at work.
class KeptBooks {
public:
    explicit KeptBooks(const BooksSize &size)
    {
        copyFolder(madeBooks(size), root());
        open();
    }
    KeptBooks(const BooksSize &first, const BooksSize &others)
    {
        copyOffice(first, others, root());
        open();
    }
    ~KeptBooks()
    {
        closeDatabase();
        session().clear();
    }
    KeptBooks(const KeptBooks &) = delete;
    KeptBooks &operator=(const KeptBooks &) = delete;

    QString root() const { return m_folder.path(); }
    /// As the next start of the program: nothing that was read is known any more.
    void reopen()
    {
        closeDatabase();
        open();
    }

private:
    void open()
    {
        openDatabase(root());
        database().setDurable(false);
        session().databaseFolder = root();
        openFirm(root() + "/DANE.1");
        session().setFirm({1, "FIRMA 1", root() + "/DANE.1"});
        OpenDatabase::setUser(1);
    }

    QTemporaryDir m_folder;
};

/// The books in which is measured stay open until others are needed: a program has one database open at a time. Who
/// opens one by himself closes them before, by `openBooks().reset()`.
inline std::shared_ptr<void> &openBooks()
{
    static std::shared_ptr<void> books;
    [[maybe_unused]] static const bool atTheEnd = [] {
        qAddPostRoutine([] { books.reset(); }); // before the program's own statics end
        return true;
    }();
    return books;
}

template <class Books, class... Size> Books &openBooksOf(Size... size)
{
    static std::weak_ptr<Books> known;
    static std::tuple<Size...> knownSize;
    if (const auto books = known.lock(); books && knownSize == std::tuple(size...))
        return *books;
    openBooks().reset();
    const auto books = std::make_shared<Books>(size...);
    openBooks() = books;
    known = books;
    knownSize = std::tuple(size...);
    return *books;
}
