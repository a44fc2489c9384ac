#include "pit/windows/register.h"

#include "core/session.h"
#include "firms/windows/owners.h"
#include "pit/dtmpit.h"
#include "pit/ownerletters.h"
#include "pit/windows/ewidzusdruk.h"
#include "pit/windows/ownerstatements.h"
#include "pit/windows/pit28.h"
#include "pit/windows/pit5.h"
#include "pit/windows/prognoza.h"
#include "pit/windows/przychody.h"
#include "pit/windows/zusowners.h"
#include "ui/windows/registry.h"
#include <algorithm>

namespace {

/// What the current owner settles so, in the year of work.
std::vector<IncomeSource> sourcesSettled(TaxKind settlement)
{
    const int year = DeclarationsWindow::year();
    std::vector<IncomeSource> sources = sourcesOf(currentOwner());
    const bool linear = taxModesOf(currentOwner()).isLinear(year, sources);
    if (settlement == TaxKind::Pit5L && !linear)
        return {};
    std::erase_if(sources, [&](const IncomeSource &source) {
        return !belongsTo(settlement, source, linear) || !source.isActiveIn(year);
    });
    return sources;
}

bool settles(TaxKind settlement)
{
    return !sourcesSettled(settlement).empty();
}

QString whyNotSettled()
{
    return sourcesOf(currentOwner()).empty()
        ? QString("Ten właściciel nie ma jeszcze udziału w żadnej firmie. Wpisuje się go w oknie FIRMY przyciskiem "
                  "Udziałowcy.")
        : "W roku " + QString::number(DeclarationsWindow::year())
            + " ten właściciel nie ma dochodów, które się tak rozlicza.";
}

/// Says which income the scale is for; on the button too when the rest is taxed at 19 %.
void nameIncomeByScale(QString &caption, QString &hint)
{
    const std::vector<IncomeSource> sources = sourcesSettled(TaxKind::Pit5);
    const auto rentals =
        std::ranges::count_if(sources, [](const IncomeSource &source) { return source.books == Books::Rental; });
    QStringList income;
    if (rentals < std::ssize(sources))
        income << "działalność gospodarcza";
    if (rentals > 0)
        income << "najem";
    const QString inBrackets = " (" + income.join(", ") + ')';
    hint += inBrackets;
    if (settles(TaxKind::Pit5L))
        caption += inBrackets;
}

/// The program's one window of each settlement.
TaxRecordsWindow &windowOf(TaxKind settlement)
{
    static QPointer<TaxRecordsWindow> windows[3];
    QPointer<TaxRecordsWindow> &window = windows[int(settlement)];
    if (!window)
        window =
            settlement == TaxKind::Pit28 ? static_cast<TaxRecordsWindow *>(new TfrmPIT28) : new TfrmPIT5(settlement);
    return *window;
}

OwnerCommand settlementCommand(TaxKind settlement, const QString &caption, const QString &hint)
{
    OwnerCommand command{.caption = caption,
                         .hint = hint,
                         .enabled = [settlement] { return settles(settlement); },
                         .run = [settlement](QWidget &) { windowOf(settlement).OpenForOwner(); },
                         .whyNot = whyNotSettled};
    if (settlement == TaxKind::Pit5)
        command.refine = nameIncomeByScale;
    return command;
}

bool always()
{
    return true;
}

} // namespace

void registerTaxWindows(WindowRegistry &)
{
    keepDataModule<TdtmPIT>();
    registerOwnerLetters();
    ownerCommands()
        << OwnerCommand{.icon = "office-chart-pie",
                        .caption = "Przychody",
                        .hint = "Przychody z udziałów w firmach",
                        .enabled = always,
                        .run = [](QWidget &) { static_cast<TLForm *>(kept<TfrmPrzychody>())->ShowModalView(); }}
        << settlementCommand(TaxKind::Pit5, "PIT-&5", "Rozliczenie podatku dochodowego wg skali")
        << settlementCommand(TaxKind::Pit5L, "PIT-5&L",
                             "Rozliczenie liniowego podatku dochodowego z działalności gospodarczej, "
                             "roczna deklaracja PIT-36L")
        << settlementCommand(TaxKind::Pit28, "PIT-&28",
                             "Rozliczenie ryczałtu od przychodów ewidencjonowanych, roczna deklaracja "
                             "PIT-28")
        << OwnerCommand{.caption = "&ZUS",
                        .hint = "Ewidencja składek ZUS",
                        .enabled = [] { return DM().OwnerT["EwidencjaSkladekZUS"].asBoolean(); },
                        .run = [](QWidget &) { static_cast<TLForm *>(kept<TfrmZusOwners>())->ShowModalView(); },
                        .whyNot =
                            [] {
                                return QString("Ewidencję składek włącza się na karcie właściciela, na zakładce "
                                               "Składki ZUS.");
                            }}
        << OwnerCommand{.caption = "Prognoza PIT-5 i PIT-5L",
                        .enabled = always,
                        .run =
                            [](QWidget &window) {
                                if (TfrmPrognoza(&window).exec() == TfrmPrognoza::AdvanceSet || DM().OwnerT.isEditing())
                                    static_cast<TfrmOwners &>(window).showTaxPeriods();
                            },
                        .onlyInPrintMenu = true}
        << OwnerCommand{.caption = "Rozliczenie składek ZUS",
                        .enabled = always,
                        .run = [](QWidget &window) { TfrmEwidZUSDruk(&window).exec(); },
                        .onlyInPrintMenu = true}
        << OwnerCommand{.caption = "Oświadczenie o formie opodatkowania",
                        .enabled = always,
                        .run = [](QWidget &window) { printFormOfTaxationStatement(&window); },
                        .onlyInPrintMenu = true}
        << OwnerCommand{.caption = "Wniosek o wydanie zaświadczenia o niezaleganiu",
                        .enabled = always,
                        .run = [](QWidget &window) { printNoArrearsRequest(&window); },
                        .onlyInPrintMenu = true};
}
