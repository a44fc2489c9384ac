/*
 * Builds the window in which correction notes are listed, typed and printed, on top of the table
 * in CorrectionNotes. One editor serves both the number and its layout; the field it is bound to
 * tells which is shown, and decides about read-only. The properties travel in a circle: they are
 * loaded from the firm's settings into the controls, read back by typedSettings() and stored only
 * while the properties are open. Printing takes the stored settings, not the controls.
 */
#include "notes/windows/notyko.h"

#include "contractors/windows/kontrah.h"
#include "core/session.h"
#include "templates/documents.h"
#include "ui/controls/calcedit.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/lookupcombo.h"
#include "ui/windows/windowmenus.h"
#include <QHBoxLayout>
#include <QLabel>
#include <QScopedValueRollback>
#include <QVBoxLayout>

TNotyKoF::TNotyKoF(QWidget *parent)
    : TLPRForm(parent), m_notes(dataModule<CorrectionNotes>()), m_numberLabel(new QLabel), m_number(new QzDBEdit),
      m_autoLayout(new DBCheckBox(Source, "@AutoUklad", "z ustawień")), m_pattern(new QLineEdit),
      m_year(new SpinEdit(1990, 2199)), m_month(new SpinEdit(1, 12)), m_first(new SpinEdit(1, 999999)),
      m_allowGaps(new QCheckBox("Pozwól na luki w numeracji")), m_chronological(new QCheckBox("Kontrola chronologii")),
      m_layout(new QComboBox)
{
    setObjectName("NotyKoF");
    HelpTopic = "695";
    // The window works on the data module's own table, so the module's handlers act on whatever is
    // typed here. It must be set before makeNumber() runs below, because followAutoLayout() reads
    // it.
    Table = &m_notes.NotyKoT;
    IniSection = "NotyKoSection";
    DocumentWindowCode = "NK";
    ListWidth = 760;
    LGrid->setColumns({{"Data", 100, "Data"}, {"Numer", 110}, {"DataDoc", 90}, {"NumerDoc", 150}, {"Dane", 260}});
    makeSettings();

    const auto party = [this](const QString &title, QList<QWidget *> controls) {
        auto *box = new QGroupBox(title);
        auto *rows = new QVBoxLayout(box);
        rows->setContentsMargins(0, 2, 0, 4);
        for (QWidget *control : controls)
            rows->addWidget(control);
        return box;
    };
    QWidget *sellersNip = entryFields().make({"", "SprzedawcaNip", "NIP sprzedawcy"});
    QWidget *seller = beside(entryFields().make({"", "Kontrahent", "Skrót nazwy sprzedawcy"}), sellersNip);
    QWidget *addressee = entryFields().make({"", "Adresat", "Skrót nazwy adresata"});
    // The same three pairs that takeContractor() fills: the key in the note, the field it feeds,
    // and the column of the contractor's card. The addressee's key occurs twice, as it feeds both
    // a text and a tax number.
    const QList<FromCard> taken{{"@IKontrahent", "Sprzedawca", "Dane"},
                                {"@IAdresat", "AdresatDane", "Dane"},
                                {"@IAdresat", "AdresatNIP", "Nip"}};
    for (const char *contractor : {"Kontrahent", "Adresat"})
        offerContractors(*entryFields().control(contractor), "Skrot", taken);
    offerContractors(*sellersNip, "Nip");
    // The cast relies on make() giving a lookup combo for this field; another kind of control here
    // would break it.
    static_cast<QzDBLookupComboBox *>(sellersNip)->Kartoteka = false;

    addControl({}, beside(entryFields().block({{"&Data wystawienia", "Data"}}), makeNumber()));
    addControl({}, entryFields().block({{"&Wystawił", "Wystawil"}}));
    addControl(
        {},
        entryFields().block({{"N&umer", "NumerDoc"}, {"data wystaw&ienia", "DataDoc"}, {"data sprzeda&ży", "DataSp"}},
                            3, "Dane korygowanego dokumentu"));
    addControl(
        {},
        beside(party("Nabywca",
                     {entryFields().make({"", "Dane", "Pełna nazwa i adres nabywcy", 4}), shownField(Source, "Nip")}),
               party("Sprzedawca", {seller, entryFields().make({"", "Sprzedawca", "", 4})})));
    addControl({},
               party("Adresat",
                     {beside(addressee, entryFields().make({"", "AdresatNIP", "NIP adresata"})),
                      entryFields().make({"", "AdresatDane", "", 3})}));
    addControl({},
               beside(party("Treść korygowana", {entryFields().make({"", "Bledna", "", 5})}),
                      party("Treść prawidłowa", {entryFields().make({"", "Poprawna", "", 5})})));
    FirstEntryControl = entryFields().control("Data");
}

// --- Number

QWidget *TNotyKoF::makeNumber()
{
    m_autoLayout->setToolTip("Wyłącz, jeśli chcesz wprowadzić inny układ numeru niż określony w\r\noknie Właściwości");
    m_numberLabel->setBuddy(m_number);
    auto *box = new QWidget;
    auto *line = bareLayout<QHBoxLayout>(box);
    line->addWidget(m_numberLabel);
    line->addWidget(m_number);
    line->addWidget(m_autoLayout);
    line->addWidget(shownField(Source, "Numer"), 1);
    // Gives the label, the editor and the check box their first state; until then the editor has
    // no field.
    showNumberField(false);
    return box;
}

void TNotyKoF::showNumberField(bool layout)
{
    m_numberLabel->setText(layout ? "Układ" : "Nume&r");
    // The binding is also the memory of what is shown: eventFilter() and followAutoLayout() ask
    // the editor for its field name instead of keeping a flag.
    m_number->bind(&Source, layout ? "@Uklad" : "@Nr");
    m_number->setToolTip(layout ? "Układ numeru noty\nKliknij dwa razy, aby przełączyć na numer kolejny"
                                : "Numer kolejny noty\nKliknij dwa razy, aby przełączyć na układ numeru");
    m_autoLayout->setVisible(layout);
    // Needed after each switch, since the sequence number may be typed even where the layout may
    // not.
    followAutoLayout();
}

void TNotyKoF::followAutoLayout()
{
    // A closed table or an empty field counts as not automatic. The editor is locked only when it
    // shows the layout and the note takes its layout from the settings.
    const bool automatic = Table->active() && !(*Table)["@AutoUklad"].isNull() && (*Table)["@AutoUklad"].asBoolean();
    setControlReadOnly(*m_number, m_number->fieldName() == "@Uklad" && automatic);
}

void TNotyKoF::followRow()
{
    TLPRForm::followRow();
    // @AutoUklad belongs to each note, so moving to another row can change whether the layout may
    // be typed.
    followAutoLayout();
}

/// A double click on the number, or a click on its label, shows its layout in its place, and the other way round.
bool TNotyKoF::eventFilter(QObject *watched, QEvent *event)
{
    const bool turned = (watched == m_number && event->type() == QEvent::MouseButtonDblClick)
        || (watched == m_numberLabel && event->type() == QEvent::MouseButtonRelease);
    if (!turned)
        return TLPRForm::eventFilter(watched, event);
    guarded([this] {
        // What was typed belongs to the field still bound, so it is stored before the switch. If
        // storing throws, the editor stays on its field.
        m_number->storeTyped();
        // With "@Nr" bound the layout comes next, otherwise the number.
        showNumberField(m_number->fieldName() == "@Nr");
        m_number->setFocus();
    });
    // The event ends here, so the double click doesn't also select text in the editor.
    return true;
}

// --- Properties

void TNotyKoF::makeSettings()
{
    m_allowGaps->setToolTip(
        "Pozwól na luki w numeracji. Standardowo dokumenty są numerowane tak, aby zachować ciągłość "
        "numeracji.");
    m_chronological->setToolTip("Jeżeli pole to zostanie zaznaczone, to system nie pozwoli na wypisanie \r\nnoty, "
                                "jeżeli została już wypisana inna nota z późniejszą datą.");
    addProperty("Ukła&d", m_pattern);
    addProperty("W &roku", m_year);
    addProperty("W mie&siącu", m_month);
    addProperty("&Pierwszy", m_first);
    addProperty({}, m_allowGaps);
    addProperty({}, m_chronological);
    addProperty("Ma&kieta", m_layout);
}

void TNotyKoF::BeforeCallStatus()
{
    TLPRForm::BeforeCallStatus();
    // The controls are filled from the stored settings each time, so edits that weren't kept don't
    // come back.
    const NoteSettings settings = NoteSettings::ofFirm();
    m_pattern->setText(settings.numbering.pattern);
    m_year->setValue(settings.numbering.year);
    m_month->setValue(settings.numbering.month);
    m_first->setValue(settings.numbering.first);
    m_allowGaps->setChecked(settings.numbering.allowGaps);
    m_chronological->setChecked(settings.chronological);
    m_layout->clear();
    m_layout->addItems(layoutChoices(correctionNote));
    if (m_layout->count() == 0) // files of layouts come with the first printout
        m_layout->addItem(NoteSettings::byDefault().layout);
    // The list has entries such as "Standard [0740.mkl]", so the choice is found by its bracketed
    // ending: "[0740.mkl]" matches whatever title stands before it.
    m_layout->setCurrentIndex(
        m_layout->findText('[' + chosenLayout(correctionNote, settings.layout) + ']', Qt::MatchEndsWith));
}

NoteSettings TNotyKoF::typedSettings() const
{
    // The counterpart of BeforeCallStatus(): a new setting has to be added in both, and in
    // NoteSettings::ofFirm() and store().
    return {{.pattern = m_pattern->text(),
             .first = m_first->value(),
             .year = m_year->value(),
             .month = m_month->value(),
             .allowGaps = m_allowGaps->isChecked()},
            m_chronological->isChecked(),
            m_layout->currentText()};
}

void TNotyKoF::StLocBtnClick()
{
    {
        // The flag holds only during the inherited call and goes back at the end of this block,
        // also after an exception. AfterCallStatus() stores the controls only while it is set.
        const QScopedValueRollback inProperties(m_inProperties, true);
        TLPRForm::StLocBtnClick();
    }
    // Read and cleared at once, so that restoring the defaults closes the window once and not at
    // the next visit to the properties.
    if (std::exchange(m_restored, false))
        close();
}

void TNotyKoF::AfterCallStatus()
{
    TLPRForm::AfterCallStatus();
    if (m_inProperties)
        typedSettings().store();
}

void TNotyKoF::AfterDefaultParameters()
{
    TLPRForm::AfterDefaultParameters();
    // The defaults go straight to the firm's settings, without passing through the controls.
    NoteSettings::byDefault().store();
    m_restored = true;
}

// --- Printing

void TNotyKoF::CopyRecord()
{
    TLPRForm::CopyRecord();
    // Besides what the inherited copy does, the module must remember the row and its firm, which
    // newNote() needs to decide whose data a copy carries.
    m_notes.copyNote();
}

void TNotyKoF::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    // With an empty table there is no note to print, so the entry is shown but disabled.
    addFirstEntry(*PrintMenu, "Wydruk noty", [this] { printNote(); })->setEnabled(!Table->isEmpty());
}

void TNotyKoF::printNote()
{
    // The layout's name is read at this moment, so one chosen in the properties applies to the
    // next printout.
    ShowPrintout(PrintDocument(correctionNote, chosenLayout(correctionNote, NoteSettings::ofFirm().layout), Table));
}
