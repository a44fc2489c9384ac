#include "settlements/windows/windykacja.h"

#include "base/polish.h"
#include "contractors/windows/kontrah.h"
#include "core/program.h"
#include "core/session.h"
#include "core/typedrows.h"
#include "engine/condition.h"
#include "ledger/dtmksiega.h"
#include "payments/summary.h"
#include "settlements/windows/letterdialog.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/controls/lookupcombo.h"
#include "ui/windows/registry.h"
#include "ui/windows/statuspanels.h"
#include <QApplication>
#include <QMenu>
#include <QPushButton>

TfrmWindykacja::TfrmWindykacja(QWidget *parent) : ItemsWindow(parent)
{
    setObjectName("frmWindykacja");
    setWindowTitle("WINDYKACJA");
    IniSection = "Windykacja";
    HelpTopic = "windykacja";
    DefaultRange = Overdue;
    const double scale = logicalDpiX() / 96.0;
    resize(int(980 * scale), int(520 * scale));
    FGrid->setColumns({{"Kontrahent", 140},
                       {"NrDokumentu", 110},
                       {"DataW", 75},
                       {"Termin", 75},
                       {"Dni", 40, "Dni"},
                       {"ToPayWaluta", 90},
                       {"Waluta", 45},
                       {"Odsetki", 75},
                       {"Data", 75},
                       {"P", 15},
                       {"W", 15},
                       {"O", 15},
                       {"N", 15}});

    tblU.addColumn({"@IKontrah", FieldType::Integer});
    tblU.addField({"Kontrahent", FieldType::Text, 30}, Field::Kind::Lookup).lookup = {
        .from = "KONTRAH", .key = "@IKontrah", .fromKey = "@I", .result = "Skrot"};
    m_contractor = new QzDBLookupComboBox(Parameters, "Kontrahent");
    m_contractor->ListOrder = "Skrót nazwy";
    m_contractor->OnKartotekaClick = chooseContractor;
    addProperty("Kontrahent", m_contractor);
    tblU.addColumn({"Grupa", FieldType::Text, 40});
    auto *group = new QzDBComboBox(Parameters, "Grupa");
    group->setObjectName("Grupa");
    addProperty("Grupa kontrahentów", group);

    auto *letters = new QPushButton(themeIcon("mail-message-new"), "&Pisma");
    auto *menu = new QMenu(letters);
    addLetters(*menu, [this](LetterKind kind) { write(kind); });
    letters->setMenu(menu);
    letters->setToolTip("Pisma do kontrahentów podświetlonych pozycji, a bez podświetlenia do kontrahenta bieżącej");
    addButton(letters);
}

void TfrmWindykacja::FormShow()
{
    const QStringList groups =
        listOf<QString>(R"(SELECT "Nazwa" FROM )" + sqlNameOf("GRKONTR") + R"( ORDER BY "Nazwa","@I")");
    UPanel->findChild<QzDBComboBox *>("Grupa")->SetItems(groups);
    m_contractor->setEnabled(Contractor == 0 && Entry == 0);
    BeginsWithDefaults = Contractor != 0 || Entry != 0;
    Highlighted.clear();
    ItemsWindow::FormShow();
    QString title = "WINDYKACJA";
    if (Entry != 0)
        title += " - DOKUMENT NR " + PolishUpperCase(Query["NrDokumentu"].asString());
    else if (Contractor != 0)
        title += " - "
            + PolishUpperCase(
                     database()
                         .value(R"(SELECT "Skrot" FROM )" + sqlNameOf("KONTRAH") + R"( WHERE "@I"=?1)", {Contractor})
                         .toString());
    setWindowTitle(title);
}

/// The user may work in another firm by now, with other contractors and groups.
void TfrmWindykacja::RestoreParameters()
{
    ItemsWindow::RestoreParameters();
    for (const char *field : {"@IKontrah", "Grupa"})
        setParameter(field, {});
}

void TfrmWindykacja::DefaultParameters()
{
    ItemsWindow::DefaultParameters();
    for (const char *field : {"@IKontrah", "Grupa"})
        setParameter(field, {});
    if (Entry != 0)
        setParameter("Range", {});
}

void TfrmWindykacja::showState()
{
    ItemsWindow::showState();
    StatusBar->setText(4, shown("Kontrahent", tblU["Kontrahent"].asString()));
    StatusBar->setText(5, shown("Grupa", tblU["Grupa"].asString()));
}

/// Their keys.
static QString contractorsOf(const QString &group)
{
    QStringList keys{"0"};
    for (const auto &[key] : rowsOf<int>(R"(SELECT K."@I" FROM )" + sqlNameOf("KONTRAH") + " K JOIN "
                                             + sqlNameOf("GRKONTR") + R"( G ON G."@I"=K."@IGrupa" WHERE G."Nazwa"=?1)",
                                         {group}))
        keys << QString::number(key);
    return keys.join(',');
}

QStringList TfrmWindykacja::subject() const
{
    QStringList conditions{R"(A."Rodzaj"=0 AND A."@IDoc">0)"};
    if (Entry != 0)
        conditions << QString(R"(A."@IDoc"=%1)").arg(Entry);
    if (!tblU["Grupa"].isNull())
        conditions << R"(A."@IKontrah" IN ()" + contractorsOf(tblU["Grupa"].asString()) + ')';
    return conditions;
}

std::optional<int> TfrmWindykacja::contractor() const
{
    const int one = Contractor != 0 ? Contractor : tblU["@IKontrah"].asInteger();
    return one != 0 && Entry == 0 ? std::optional(one) : std::nullopt;
}

void TfrmWindykacja::ppmF3Popup(QMenu &menu)
{
    ItemsWindow::ppmF3Popup(menu);
    if (Query.isEmpty() && Contractor == 0)
        return;
    menu.addSeparator();
    addLetters(menu, [this](LetterKind kind) { write(kind); });
    menu.addSeparator();
    addEntry(menu, "Pokaż &dokument", [this] { showEntry(); })->setEnabled(!isModal() && entryOfRow() != 0);
}

// --- Letters

void TfrmWindykacja::write(LetterKind kind)
{
    if (Query.isEmpty() && Contractor == 0)
        throw Error("Nie wybrano żadnej pozycji.");
    dataModule<TdtmKsiega>().tblKsiega.finishEdit(); // what is written is kept, also when he gives up the entry
    if (writeLetters(kind, itemsFor(kind), this))
        showAnew(Query.isEmpty() ? 0 : Query["@I"].asInteger());
}

/// Balances and compensations are about all that is between the firm and a contractor, also when nothing is overdue.
SettlementItems TfrmWindykacja::itemsFor(LetterKind kind) const
{
    const bool whole = kind == LetterKind::Balance || kind == LetterKind::Compensation;
    if (Highlighted.count() == 0 && Entry != 0 && !whole)
        return readSettlements(R"("p"."@IDoc"=?1)", {Entry});
    const QList<int> payments = marked();
    if (!payments.isEmpty() && !whole)
        return itemsOf(payments);
    const auto [among, keys] = keyCondition(R"("@I")", payments);
    QList<int> contractors = listOf<int>(R"(SELECT DISTINCT "@IKontrah" FROM firm."PLATNOSC" WHERE )" + among, keys);
    if (contractors.isEmpty())
        contractors << (Query.isEmpty() ? Contractor : Query["IKontrah"].asInteger());
    return settlementsOf(contractors);
}

// --- From the ledger

void showDebtCollection(int entry)
{
    static const QList<int> kinds{1, 2, 3, 4, 11, 13, 15, 16}; // sales, and what else may be owed to the firm
    const QVariant kind = database().value(R"(SELECT "Rodzaj" FROM firm."KSIEGA" WHERE "@I"=?1)", {entry});
    if (kind.isNull())
        return;
    if (!kinds.contains(kind.toInt())) {
        QString names;
        for (const int kind : kinds)
            names += "\r- " + entryKindName(EntryKind(kind));
        throw Error("Windykacja należności jest dostępna tylko dla dokumentów typu:" + names);
    }
    if (!hasRight("KS_WINDYK"))
        throw Error("Brak uprawnień do windykacji należności.");
    const Payments payments = dataModule<TdtmPlatnosc>().paymentsOf({.id = entry});
    if (!HasOverdueUnpaid(payments, WorkingDate()) && !HasPaidLate(payments))
        throw Error("Windykacja należności jest dostępna tylko dla dokumentów, które mają nieuregulowane "
                    "przeterminowane należności lub mają należności uregulowane po terminie.");
    TfrmWindykacja window(QApplication::activeWindow());
    window.Entry = entry;
    window.exec();
}
