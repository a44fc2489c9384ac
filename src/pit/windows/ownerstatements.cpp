#include "pit/windows/ownerstatements.h"

#include "base/files.h"
#include "core/settings.h"
#include "data/dm.h"
#include "pit/dtmpit.h"
#include "pit/ownerletters.h"
#include "pit/sources.h"
#include "tax/windows/declarationswindow.h"
#include "templates/documents.h"
#include "ui/dialogs/okcancel.h"
#include <QCheckBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>
#include <algorithm>

namespace {

Printout printLetter(int number, const Html &content)
{
    Printout letter = PrintDocument(number, {}, nullptr, {TMKL::unmarkedCopy}, {{"#Treść#", content}});
    letter.frame.headerText = DM().OwnerT["NazwiskoImie"].asString();
    return letter;
}

QString taxationOf(const IncomeSource &source, bool linear)
{
    if (belongsTo(TaxKind::Pit28, source, linear))
        return "ryczałtem od przychodów ewidencjonowanych";
    return belongsTo(TaxKind::Pit5, source, linear) ? "na zasadach ogólnych, wg skali" : "podatkiem liniowym 19%";
}

} // namespace

void printFormOfTaxationStatement(QWidget *parent)
{
    QDialog dialog(parent);
    dialog.setWindowTitle("Oświadczenie o formie opodatkowania");
    auto *rows = new QVBoxLayout(&dialog);
    auto *itemised = new QCheckBox("Z wyszczególnieniem działalności gospodarczej");
    auto *apart = new QCheckBox("Każda działalność na osobnej stronie");
    rows->addWidget(itemised);
    rows->addWidget(apart);
    itemised->setChecked(IniReadBool(u"ZFO", u"WyszczDzGosp", 1, false));
    apart->setChecked(IniReadBool(u"ZFO", u"KDzGosp", 1, false));
    apart->setEnabled(itemised->isChecked());
    QObject::connect(itemised, &QCheckBox::toggled, apart, &QWidget::setEnabled);
    dialog.layout()->addWidget(new OkCancel(dialog));
    if (dialog.exec() != QDialog::Accepted)
        return;
    IniWriteBool(u"ZFO", u"WyszczDzGosp", 1, itemised->isChecked());
    IniWriteBool(u"ZFO", u"KDzGosp", 1, apart->isChecked());

    const int year = DeclarationsWindow::year();
    const std::vector<IncomeSource> sources = sourcesOf(currentOwner());
    const bool linear = taxModesOf(currentOwner()).isLinear(year, sources);
    QStringList lines;
    for (const IncomeSource &source : sources) {
        if (!source.isActiveIn(year))
            continue;
        const QString taxation = taxationOf(source, linear);
        const QString line = itemised->isChecked() ? source.name + " - " + taxation : taxation;
        if (itemised->isChecked() || !lines.contains(line))
            lines << line;
    }
    if (lines.isEmpty())
        throw Error(QString("Właściciel nie ma źródeł przychodu w roku %1.").arg(year));
    if (!itemised->isChecked() || !apart->isChecked())
        return ShowPrintout(printLetter(formOfTaxation, Html::lines(lines.join('\n'))));

    Printout statement = printLetter(formOfTaxation, lines.takeFirst());
    std::vector<PrintoutPage> &pages = statement.document(1).pages;
    for (const QString &line : lines) {
        const Printout next = printLetter(formOfTaxation, line);
        PrintoutPage page = next.documents().front().pages.front();
        const QByteArray text = readFile(page.written());
        page.file = statement.pageFile("_fo", formOfTaxation, int(pages.size()) + 1);
        replaceFile(page.file, text);
        pages.push_back(page);
    }
    ShowPrintout(std::move(statement));
}

void printNoArrearsRequest(QWidget *parent)
{
    const auto isBusiness = [](const IncomeSource &source) {
        return source.books == Books::Ledger || source.books == Books::LumpSum || source.books == Books::FullAccounting;
    };
    if (std::ranges::none_of(sourcesOf(currentOwner()), isBusiness))
        throw Error("Właściciel nie posiada wymaganych działalności gospodarczych.");
    QDialog dialog(parent);
    dialog.setWindowTitle("Wniosek o wydanie zaświadczenia o niezaleganiu");
    auto *rows = new QVBoxLayout(&dialog);
    auto *purpose = new QLineEdit;
    rows->addWidget(new QLabel("Zaświadczenie jest mi potrzebne w celu:"));
    rows->addWidget(purpose);
    dialog.layout()->addWidget(new OkCancel(dialog, {}, "&Ok"));
    if (dialog.exec() == QDialog::Accepted)
        ShowPrintout(printLetter(noArrears, purpose->text()));
}
