#include "ledger/windows/codehints.h"

#include "entries/books.h"
#include "ui/grid/datagrid.h"
#include <QHash>
#include <QHeaderView>
#include <QHelpEvent>
#include <QToolTip>

static QString purposeMeaning(Purpose purpose)
{
    switch (purpose) {
    case Purpose::Bo:
        return "VAT nie jest odliczany";
    case Purpose::So:
        return "sprzedaż opodatkowana: odliczany jest cały VAT";
    case Purpose::Sm:
        return "sprzedaż opodatkowana i zwolniona: odliczana jest część VAT";
    case Purpose::Bp:
        return "paliwo: VAT nie jest odliczany";
    case Purpose::Bl:
        return "samochód: ta część, której VAT nie jest odliczany (F4 dzieli zakup)";
    }
    return {};
}

QString meaningOf(const QString &column, int code)
{
    if (column == "Cel")
        return purposeMeaning(Purpose(code));
    if (column == "UE")
        return code == 0 ? "transakcja wewnątrzwspólnotowa" : "";
    if (column == "Vat%")
        return code == int(VatRate::Np) ? "nie podlega VAT" : code == int(VatRate::Zw) ? "zwolnione z VAT" : "";
    return {};
}

static QString titleHint(const QString &column)
{
    static const QHash<QString, QString> hints{
        {"UE", "X - transakcja wewnątrzwspólnotowa"},
        {"Debt", "Korekta VAT od złych długów"},
        {"K", "X - w raporcie kasowym lub bankowym albo skompensowana"},
        {"P", "Wystawiono przypomnienie"},
        {"W", "Wystawiono wezwanie do zapłaty"},
        {"O", "Wystawiono notę odsetkową (U - zapłacona w części, Z - w całości)"},
        {"N", "Sporządzono protokół nieściągalności"},
    };
    if (column != "Cel")
        return hints.value(column);
    QStringList codes{"Cel zakupu"};
    for (const Purpose purpose : {Purpose::Bo, Purpose::So, Purpose::Sm, Purpose::Bp, Purpose::Bl})
        codes << purposeName(purpose) + " - " + purposeMeaning(purpose);
    return codes.join('\n');
}

namespace {

class TitleHints : public QObject {
public:
    explicit TitleHints(DataGrid &grid) : QObject(&grid), m_grid(grid)
    {
        grid.horizontalHeader()->viewport()->installEventFilter(this);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::ToolTip)
            return false;
        const auto &at = static_cast<const QHelpEvent &>(*event);
        const int place = m_grid.horizontalHeader()->visualIndexAt(at.pos().x());
        QToolTip::showText(at.globalPos(), titleHint(m_grid.columns().value(place).field));
        return true;
    }

private:
    DataGrid &m_grid;
};

} // namespace

void explainTitles(DataGrid &grid)
{
    new TitleHints(grid);
}
