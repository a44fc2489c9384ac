#include "firms/windows/localities.h"

#include "core/messages.h"
#include "firms/localities.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>

static const QString noLocalities = "Biblioteka miejscowości jest pusta. Miejscowość, gminę i powiat wpisuje się wtedy "
                                    "ręcznie, a województwo wybiera z listy.";

PrefilledList::PrefilledList(QzTable &table, const QString &whenEmpty, QWidget *parent)
    : TLForm(parent), m_whenEmpty(new QLabel(whenEmpty + " Jak wczytać bibliotekę, opisuje pomoc (F1)."))
{
    dataModule<TdtmLocalities>();
    ensureFilled(table);
    IniKind = 2;
    CanInsert = CanEdit = CanDelete = false;
    LGrid->editable = false;
    m_whenEmpty->setWordWrap(true);
    m_whenEmpty->setMargin(8);
    static_cast<QBoxLayout *>(ListPanel->layout())->insertWidget(0, m_whenEmpty);
}

void PrefilledList::followRow()
{
    m_whenEmpty->setVisible(Table->isEmpty() && Table->filter().isEmpty());
}

TfrmMSC::TfrmMSC(QWidget *parent) : PrefilledList(DM().tblMSC, noLocalities, parent)
{
    beDictionary(DM().tblMSC, "MSC", "403", "NMSC");
    DefaultIndexName = "Nazwa miejscowości";
    ListWidth = 800;
    LGrid->setColumns({{"NMSC", 180}, {"Gmina", 150}, {"IGMN", 110}, {"Powiat", 150}, {"Województwo", 150}});
}

TfrmKodyPoczt::TfrmKodyPoczt(QWidget *parent)
    : PrefilledList(DM().tblKOD, "Biblioteka kodów pocztowych jest pusta. Kody wpisuje się w adresach ręcznie.", parent)
{
    beDictionary(DM().tblKOD, "KodyPoczt", "405", "Kod");
    IniSection = "KOD";
    DefaultIndexName = "Kod pocztowy";
    LGrid->setColumns({{"Kod", 70}, {"Miasto", 250}, {"IWOJ", 160}});
}

void TfrmMSC::FormShow()
{
    PrefilledList::FormShow();
    if (!startAt.isEmpty())
        Table->Locate("NMSC", {startAt}, LocateOption::CaseInsensitive | LocateOption::Partial);
}

// --- The chooser

static void ChooseLocality(const AddressGroup &address, QWidget &town, QWidget &voivodeship)
{
    dataModule<TdtmLocalities>();
    const int present = address.locality();
    if (DM().tblMSC.isEmpty()) {
        InfoMsg(noLocalities);
        return town.setFocus();
    }
    TfrmMSC list(town.window());
    if (present == 0)
        list.startAt = address.town().asString();
    const int chosen = list.Choose(0, present);
    if (chosen <= 0 || chosen == present)
        return;
    address.setLocality(chosen);
    voivodeship.setFocus();
}

QAction *addLocalityChooser(QWidget &entry, QzTable &table, const QString &prefix)
{
    const AddressGroup address(table, prefix);
    const auto controlOf = [&](const Field &field) { return entry.findChild<QWidget *>(field.name()); };
    QWidget *town = controlOf(address.town());
    QWidget *voivodeship = controlOf(address["Województwo"]);
    QAction *choose =
        addDotsButton(*town, "Wybór z biblioteki miejscowości", [=] { ChooseLocality(address, *town, *voivodeship); });
    // The town before: as it was typed last in this row, else as it is stored.
    auto *edit = static_cast<QLineEdit *>(town);
    QObject::connect(edit, &QLineEdit::editingFinished, edit,
                     [address, &table, last = std::pair<int, QString>()]() mutable {
                         if (!table.isEditing())
                             return;
                         const int row = table["@I"].asInteger();
                         const QString before = last.first == row ? last.second : address.town().oldValue().toString();
                         last = {row, address.town().asString()};
                         if (before != last.second)
                             guarded([&] { address.townTyped(before); });
                     });
    for (QWidget *control : {controlOf(address["Gmina"]), controlOf(address["Powiat"]), voivodeship})
        control->addAction(choose);
    return choose;
}
