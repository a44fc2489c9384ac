#include "engine/database_p.h"

// The folders whose tables SQL can reach at the moment.

static constexpr int attachedAtMost = 10; // SQLite's own limit

static bool mayLeave(const Database::Private &d, const Database::Private::Attached &folder)
{
    return folder.tables == 0 && &folder != d.writing && folder.schema != QLatin1String("bin")
        && folder.schema != QLatin1String("firm");
}

Database::Private::~Private()
{
    connection.forgetStatements(); // they hold on to their tables
    attached.clear();
}

qint64 Database::Private::nextOpening()
{
    static qint64 openings = 0;
    return ++openings << 40;
}

void Database::Private::attach(const QString &folder, const QString &schema, bool create)
{
    auto added = std::make_unique<Attached>();
    added->folder = folder;
    added->schema = schema;
    added->lastUse = ++clock;
    added->stored = store->attach(folder, schema, create);
    attached.push_back(std::move(added));
    try {
        createOrUpgrade(schema, folder);
    } catch (...) {
        detach(schema);
        throw;
    }
}

QString Database::Private::attachOther(const QString &folder, bool create)
{
    makeRoom();
    const QString schema = u'f' + QString::number(++clock);
    attach(folder, schema, create);
    return schema;
}

void Database::Private::detach(const QString &schema)
{
    const auto place =
        std::ranges::find(attached, schema, [](const auto &one) -> const QString & { return one->schema; });
    const std::unique_ptr<Attached> leaving = std::move(*place);
    attached.erase(place);
    connection.forgetStatements();
    leaving->stored->detach();
}

void Database::Private::makeRoom()
{
    if (int(attached.size()) < attachedAtMost)
        return;
    Attached *oldest = nullptr;
    for (const auto &one : attached)
        if (mayLeave(*this, *one) && (!oldest || one->lastUse < oldest->lastUse))
            oldest = one.get();
    if (!oldest)
        throw Error(ErrorKind::TableBusy, QStringLiteral("Otwarto tabele zbyt wielu firm jednocześnie."));
    detach(QString(oldest->schema)); // a copy: its own goes with it
}

Database::Private::Attached *Database::Private::find(const QString &folder)
{
    for (const auto &one : attached) {
        if (one->folder == folder) {
            one->lastUse = ++clock;
            return one.get();
        }
    }
    return nullptr;
}

/// A firm that is not the current one may have been deleted by another computer, and a new one made under its number.
/// The old tables can still be read then, and written to.
Database::Private::Attached *Database::Private::findPresent(const QString &folder)
{
    Attached *found = find(folder);
    if (!found || !mayLeave(*this, *found) || !found->stored->isReplaced())
        return found;
    detach(QString(found->schema)); // a copy: its own goes with it
    return nullptr;
}

Database::Private::Attached &Database::Private::bySchema(const QString &schema)
{
    for (const auto &one : attached)
        if (one->schema == schema)
            return *one;
    throw tableMissing(schema);
}
