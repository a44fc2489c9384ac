#include "pit/windows/taxrecords.h"

#include "base/dates.h"
#include "base/text.h"
#include "core/messages.h"
#include "core/session.h"
#include "core/settings.h"
#include "edecl/windows/edekhist.h"
#include "edecl/windows/podpis.h"
#include "pit/annual.h"
#include "pit/closing.h"
#include "pit/contributions.h"
#include "pit/windows/annualoptions.h"
#include "pit/windows/taxitemswindow.h"
#include "print/forms/declarations.h"
#include "transfers/windows/polprzel.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/guarded.h"
#include <QInputDialog>

TaxRecordsWindow::TaxRecordsWindow(TaxKind settlement, QWidget *parent)
    : DeclarationsWindow(parent), m_settlement(settlement)
{
    Table = &dataModule<TdtmPIT>().rowsOf(settlement);
    addButton({.icon = "view-list-details",
               .hint = settlement == TaxKind::Pit5 ? "Dochody z działalności/najmu"
                   : settlement == TaxKind::Pit5L  ? "Dochody z działalności"
                                                   : "Przychody z działalności/najmu",
               .click = [this] { showItems(); }});
    addButton({.icon = "view-financial-account-cash", .hint = "Przelewy z podatkiem i składkami ZUS", .click = [this] {
                   pay();
               }});
    makeCommands();
}

IncomeTax TaxRecordsWindow::kindOfTax() const
{
    return m_settlement == TaxKind::Pit5 ? IncomeTax::Scale
        : m_settlement == TaxKind::Pit5L ? IncomeTax::Linear
                                         : IncomeTax::LumpSum;
}

void TaxRecordsWindow::pay()
{
    followBooks();
    payIncomeTax(*Table, kindOfTax(), this);
}

void TaxRecordsWindow::OpenForOwner()
{
    if (WorkingPeriodBegin().year() != WorkingPeriodEnd().year())
        return ErrorMsg("Wybierz najpierw konkretny rok w bieżącym okresie przeglądania (F12 lub menu Ustawienia - "
                        "Bieżąca data i okres).");
    checkTaxModesCoverYear(m_settlement, year());
    dataModule<TdtmPIT>().openYear(m_settlement, year());
    ShowModalView();
}

void TaxRecordsWindow::FormShow()
{
    const QString what = m_settlement == TaxKind::Pit5 ? "PIT5" : m_settlement == TaxKind::Pit5L ? "PIT5L" : "PIT28";
    BaseCaption = "Deklaracja " + what + " - " + DM().OwnerT["NazwiskoImie"].asString();
    setWindowTitle(BaseCaption);
    DeclarationsWindow::FormShow();
}

void TaxRecordsWindow::AfterCallStatus()
{
    if (m_settlement != TaxKind::Pit28)
        Table->PropertiesFilter = m_settlement == TaxKind::Pit5L ? "[@PIT5L]=True" : "[@PIT5L]=False";
}

QString TaxRecordsWindow::shownSum(const Field &field, Currency sum) const
{
    const bool isSum = field.name() != "P_podstawa"
        && (field.name().size() < 2 || field.name()[1] != u'_' || field.name() == "T_do_zaplaty");
    return isSum ? DeclarationsWindow::shownSum(field, sum) : QString();
}

void TaxRecordsWindow::showItems()
{
    if (Table->isEmpty())
        throw Error("Nieokreślona deklaracja");
    if (!m_items)
        m_items = new TaxItemsWindow(m_settlement, this);
    m_items->ShowModalView();
    Table->refresh();
}

void TaxRecordsWindow::GridPopupMenuPopup()
{
    DeclarationsWindow::GridPopupMenuPopup();
    if (Table->isEmpty() || Table->isEditing())
        return;
    addEntry(*GridPopupMenu, "Przelewy", [this] { pay(); });
    addEntry(*GridPopupMenu, m_settlement == TaxKind::Pit28 ? "Przychody" : "Dochody", [this] { showItems(); });
    if (m_settlement != TaxKind::Pit5)
        addEntry(*GridPopupMenu, "Historia e-deklaracji",
                 [this] { TfrmEdekHist::ShowPitHistory((*Table)["Rok"].asInteger(), currentOwner()); });
}

int TaxRecordsWindow::firstMonth() const
{
    const QDate begun = firstBusinessDay(sourcesOf(currentOwner()));
    return begun.year() == year() ? begun.month() - 1 : 0;
}

QStringList TaxRecordsWindow::doubtsBeforeClosing()
{
    const Row row = currentRow(*Table);
    return ::doubtsBeforeClosing(TaxYear(currentOwner(), m_settlement, row["Rok"].asInteger()), m_settlement, row);
}

QString TaxRecordsWindow::waitingTransfer() const
{
    return ::waitingTransfer(linkOf(currentRow(*Table), kindOfTax()), firmsThatPayFor(currentOwner()));
}

bool TaxRecordsWindow::isOutdated() const
{
    return dataModule<TdtmPIT>().booksChanged();
}

void TaxRecordsWindow::reckonAnew()
{
    dataModule<TdtmPIT>().openYear(m_settlement, (*Table)["Rok"].asInteger());
}

// --- Amounts that the program proposes

void TaxRecordsWindow::makeMarks(const QStringList &fields)
{
    Marks = std::make_unique<TypedOverMarks>([this](const QString &column) -> std::optional<Currency> {
        const Currency proposed = (*Table)["Default" + column].asCurrency();
        return (*Table)[column].asCurrency() == proposed ? std::nullopt : std::optional(proposed);
    });
    for (const QString &field : fields)
        for (QWidget *control : Pozycja->findChildren<QWidget *>(field))
            Marks->watch(*control);
}

/// Payments that stand in the register are entered there.
void TaxRecordsWindow::followRow()
{
    DeclarationsWindow::followRow();
    if (!Table->active() || Table->isEmpty())
        return;
    const bool registered = UsesZusRegisterAt(currentRow(DM().OwnerT), (*Table)["@Data"].asDate());
    for (const char *column : {"O0_spoleczne", "L0_zdrowotne"})
        if (QWidget *control = entryFields().control(column)) {
            setControlReadOnly(*control, registered);
            if (registered)
                control->setToolTip("Kwota przepisana z ewidencji składek ZUS");
        }
}

/// The reason is offered again for the next correction.
void TaxRecordsWindow::printCorrectionReason(Declaration declaration, const QString &key)
{
    const QString section = session().firm().section();
    bool ok = false;
    const QString reason = QInputDialog::getMultiLineText(
        this, "Uzasadnienie przyczyn korekty", "Uzasadnienie",
        DecodeLineBreaks(ProgIniReadString(section, key, "Tu wpisz uzasadnienie...")), &ok);
    if (!ok)
        return;
    ProgIniWriteString(section, key, EncodeLineBreaks(reason));
    declaration.options.correction = true;
    declaration.options.reason = reason;
    showDeclaration(PrintKind::OrdZu, declaration);
}

Declaration TaxRecordsWindow::yearsReturn() const
{
    Declaration declaration = annualDeclaration(currentRow(*Table));
    declaration.options.correction =
        wasFiled(*Table, m_settlement == TaxKind::Pit28 ? EdekTyp::Pit28 : EdekTyp::Pit36L);
    return declaration;
}

void TaxRecordsWindow::send(EdekTyp type, void (*write)(const QString &path, const Declaration &declaration))
{
    if (!isLastOfYear())
        throw Error(type == EdekTyp::Pit28 ? QString("E-deklarację roczną PIT28 można wysłać tylko za ")
                            + (isQuarterly() ? "czwarty kwartał." : "miesiąc grudzień.")
                                           : "E-deklarację roczną PIT36 można wysłać tylko za miesiąc grudzień, oraz "
                                             "gdy wybranym trybem rozliczania jest PIT-5L");
    if (isUnderway(*Table, type))
        return signAndSend(*Table, type);
    checkMaySend();
    if (Declaration declaration = yearsReturn(); askAnnualOptions(declaration, false, this))
        fileDeclaration(type, declaration.options.correction, [&](const QString &file) { write(file, declaration); });
}
