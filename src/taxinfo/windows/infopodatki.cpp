#include "taxinfo/windows/infopodatki.h"

#include "base/errors.h"
#include "core/condmessages.h"
#include "core/fieldhelpers.h"
#include "core/progress.h"
#include "core/session.h"
#include "core/settings.h"
#include "data/dm.h"
#include "print/printout.h"
#include "taxinfo/taxnote.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/paneldialog.h"
#include <QCheckBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>

namespace {

const QString section = "InfoPodatki";
enum Range { Everybody, CurrentOnly, WithMail, Highlighted };

/// What differs between the owners' window and that of the firms.
struct Subjects {
    QzTable &table;
    TaxNote (*note)(const Row &row, const TaxNoteOptions &options);
    const char *name; ///< column of the page list
    const char *mails[2];
    QString range, current, skipped, noMail, progress;
    QString recipients; ///< whom the notes are mailed to
    QString whose; ///< begins a reason in the summary
    int listed; ///< so many reasons are told
    QString more;
};

Subjects owners()
{
    return {.table = DM().OwnerT,
            .note = ownerNote,
            .name = "Nazwisko",
            .mails = {"K E-mail", "E-mail"},
            .range = "Wydruk zostanie wykonany dla właścicieli",
            .current = "&Tylko dla aktualnego",
            .skipped = "Liczba właścicieli, dla których nie przygotowano informacji: ",
            .noMail = "Właściciel nie ma wpisanego adresu e-mail",
            .progress = "Drukowanie informacji",
            .recipients = "właścicieli",
            .whose = "",
            .listed = 20,
            .more = "Liczba pominiętych właścicieli przekracza 20."};
}

Subjects firms()
{
    return {.table = DM().FirmT,
            .note = firmNote,
            .name = "Nazwa",
            .mails = {"EMailInfoPodat", "EMailInfoPodat"},
            .range = "Wydruk zostanie wykonany dla firm",
            .current = "&Tylko dla aktualnej",
            .skipped = "Liczba firm, dla których nie przygotowano informacji: ",
            .noMail = "Firma nie ma wpisanego adresu e-mail dla informacji o podatkach",
            .progress = "Drukowanie informacji o podatkach",
            .recipients = "firm",
            .whose = "Firma \"%1\" - ",
            .listed = 14,
            .more = "Liczba błędów przekracza 15."};
}

/// The names of the forms on bank transfers, as the settings of transfers have them.
void readForms(TaxNoteOptions &options)
{
    bool missing = false;
    for (const auto &[key, form] :
         {std::pair(u"_P5", &options.scaleForm), {u"_P5L", &options.linearForm}, {u"_P28", &options.lumpSumForm}})
        if (const QString chosen = ProgIniReadString(u"Przelew_PIT", key); !chosen.isEmpty())
            *form = chosen;
        else
            missing = true;
    if (missing)
        WarningMsg(
            "W oknie \"Ustawienia-Konfiguracja przelewów-Podatki PIT\", \r\nna zakładce \"Ogólne\", \r\nw sekcji "
            "\"Symbol formularza dla podatku dochodowego\"\r\nnie są określone parametry z nazwami dla "
            "przelewów.\r\nPrzyjęte zostaną symbole domyślne, tzn. "
            + options.linearForm + " dla podatku liniowego,\r\n" + options.scaleForm + " dla podatku wg skali i "
            + options.lumpSumForm + " dla ryczałtu.");
}

/// The topics, at least one of which stays chosen.
struct Topics {
    QCheckBox *insurance = new QCheckBox("&ZUS");
    QCheckBox *incomeTax = new QCheckBox("&PIT");
    QCheckBox *vat = new QCheckBox("&VAT");

    Topics()
    {
        for (const auto &[box, instead] : {std::pair(insurance, vat), {incomeTax, vat}, {vat, incomeTax}})
            QObject::connect(box, &QCheckBox::clicked, box, [this, other = instead] {
                if (!insurance->isChecked() && !incomeTax->isChecked() && !vat->isChecked())
                    other->setChecked(true);
            });
    }
};

struct Choice {
    TaxNoteOptions options;
    Range range = Everybody;
};

std::optional<Choice> ask(const Subjects &subjects, QWidget *window)
{
    QWidget panel;
    auto *rows = new QFormLayout(&panel);
    Topics topics;
    auto *boxes = new QHBoxLayout;
    for (QCheckBox *box : {topics.insurance, topics.incomeTax, topics.vat})
        boxes->addWidget(box);
    rows->addRow("Informacja na temat:", boxes);
    auto *month = new QSpinBox, *year = new QSpinBox;
    month->setRange(1, 12);
    year->setRange(1, 9999);
    rows->addRow("za okres: &Miesiąc", month);
    rows->addRow("&Rok", year);
    auto *range =
        new RadioBox(subjects.range, {"&Wszystkich", subjects.current, "Z podanym &e-mailem", "Po&dświetlonych"});
    rows->addRow(range);
    auto *place = new QLineEdit;
    place->setObjectName("place");
    rows->addRow("Miej&scowość", place);
    auto *withNip = new QCheckBox("Drukować &numery NIP");
    auto *withoutArrears = new QCheckBox("&Bez zaległych składek ZUS");
    withoutArrears->setToolTip(
        "Jeżeli zaznaczymy ten parametr, zostanie wysłana tylko informacja \r\nprzypominająca o bieżącej "
        "składce ZUS. Nie będzie natomiast informacji\r\no zaległych składkach, nawet jeżeli są "
        "niezapłacone. \r\nParametr ma znaczenie tylko dla właścicieli z włączoną ewidencją składek ZUS.");
    rows->addRow(withNip);
    rows->addRow(withoutArrears);
    auto *stamp = new QPlainTextEdit;
    stamp->setTabChangesFocus(true);
    stamp->setFixedHeight(stamp->fontMetrics().lineSpacing() * 5);
    rows->addRow("\"Pieczątka\" &firmowa", stamp);
    QObject::connect(topics.insurance, &QCheckBox::toggled, withoutArrears, &QWidget::setEnabled);

    topics.incomeTax->setChecked(IniReadBool(section, u"PIT", 1, true));
    topics.vat->setChecked(IniReadBool(section, u"VAT", 1, true));
    topics.insurance->setChecked(IniReadBool(section, u"ZUS", 1, false));
    if (!topics.incomeTax->isChecked() && !topics.insurance->isChecked())
        topics.vat->setChecked(true);
    withoutArrears->setEnabled(topics.insurance->isChecked());
    withoutArrears->setChecked(IniReadBool(section, u"BezOldZUS", 1, false));
    withNip->setChecked(IniReadBool(section, u"NIP", 1, false));
    range->choose(IniReadInteger(section, u"Zakresfirm", 1, Everybody));
    place->setText(ProgIniReadString(section, u"Miejscowosc"));
    constexpr auto lineBreak = "@$%"; // a setting is one line
    stamp->setPlainText(ProgIniReadString(section, u"Naglowek").replace(lineBreak, "\n"));
    const QDate period = WorkingPeriodEnd().isNull() ? WorkingDate() : WorkingPeriodEnd();
    month->setValue(period.month());
    year->setValue(period.year());

    Choice choice;
    TaxNoteOptions &options = choice.options;
    readForms(options);
    PanelDialog dialog("Informacja o podatkach i ZUS", panel, window, "taxinfo");
    dialog.onOk = [&] {
        if (place->text().trimmed().isEmpty()) {
            place->setFocus();
            throw Error("Nieokreślona miejscowość.");
        }
        options.year = year->value();
        options.month = month->value();
        options.incomeTax = topics.incomeTax->isChecked();
        options.vat = topics.vat->isChecked();
        options.insurance = topics.insurance->isChecked();
        options.withNip = withNip->isChecked();
        options.withoutArrears = withoutArrears->isChecked();
        options.place = place->text().trimmed();
        options.stamp = stamp->toPlainText();
        choice.range = Range(range->chosen());
        IniWriteBool(section, u"PIT", 1, options.incomeTax);
        IniWriteBool(section, u"VAT", 1, options.vat);
        IniWriteBool(section, u"ZUS", 1, options.insurance);
        IniWriteBool(section, u"NIP", 1, options.withNip);
        IniWriteBool(section, u"BezOldZUS", 1, options.withoutArrears);
        IniWriteInteger(section, u"Zakres", 1, choice.range);
        IniWriteInteger(section, u"Zakresfirm", 1, choice.range);
        ProgIniWriteString(section, u"Miejscowosc", options.place);
        ProgIniWriteString(section, u"Naglowek", QString(options.stamp).replace("\n", lineBreak));
        if (options.month == 12 && options.year < 2012 && options.incomeTax
            && !confirmed(
                "Chcesz przygotować informację o podatkach za GRUDZIEŃ, ale właściwe kwoty podatku do zapłacenia "
                "będą wyliczone dopiero na zeznaniu rocznym. Kontynuować?"))
            throw AbortError();
    };
    return dialog.Execute() == PanelDialog::Ok ? std::optional(choice) : std::nullopt;
}

bool hasMail(const Subjects &subjects, const Row &row)
{
    return !row[subjects.mails[0]].asString().isEmpty() || !row[subjects.mails[1]].asString().isEmpty();
}

/// The rows of the window that the notes are for, in its order.
std::vector<Row> chosenRows(const Subjects &subjects, Range range)
{
    if (range == CurrentOnly)
        return {currentRow(subjects.table)};
    std::vector<Row> rows;
    for (int i = 0; i < subjects.table.recordCount(); ++i) {
        const RowPeek peek(subjects.table, i);
        if (range == Highlighted && !subjects.table.IsHighlighted())
            continue;
        if (Row row = currentRow(subjects.table); range != WithMail || hasMail(subjects, row))
            rows.push_back(std::move(row));
    }
    return rows;
}

/// What came of a run.
struct Outcome {
    int prepared = 0, skipped = 0;
    QStringList reasons;
    bool givenUp = false;
};

/// Tells why a note isn't there. Of a run over many the user may have enough.
void tellMissing(const Subjects &subjects, const TaxNote &note, bool onlyOne, Outcome &outcome)
{
    for (const QString &reason : note.missing) {
        const QString told = (subjects.whose.isEmpty() ? QString() : subjects.whose.arg(note.name)) + reason;
        const int count = int(outcome.reasons.size());
        if (count <= subjects.listed)
            outcome.reasons << (count < subjects.listed ? told : subjects.more);
        if (onlyOne)
            WarningMsg(told);
        else if (userAgrees(CondMessage::MissingTaxNote, told + " Rezygnujesz z wydruku?")) {
            outcome.givenUp = true;
            return;
        }
    }
}

void prepare(const Subjects &subjects, QWidget *window)
{
    const auto choice = ask(subjects, window);
    if (!choice)
        return;
    const bool onlyOne = choice->range == CurrentOnly;
    const std::vector<Row> rows = chosenRows(subjects, choice->range);
    if (onlyOne && !hasMail(subjects, rows.front()))
        WarningMsg(subjects.noMail);
    ReenableCondWarning(CondMessage::MissingTaxNote);

    Outcome outcome;
    Printout printout(PrintKind::TaxInformation);
    printout.frame.header = false;
    printout.recipients = subjects.recipients;
    try {
        std::optional<Progress> progress;
        if (!onlyOne)
            progress.emplace(1, int(rows.size()), subjects.progress, "Drukowanie");
        for (const Row &row : rows) {
            const TaxNote note = subjects.note(row, choice->options);
            if (progress) {
                progress->step(note.name);
                if (progress->broken())
                    break;
            }
            if (note.isReady()) {
                ++outcome.prepared;
                writeTaxNote(printout, note, choice->options, row[subjects.name].asString());
                continue;
            }
            ++outcome.skipped;
            tellMissing(subjects, note, onlyOne, outcome);
            if (outcome.givenUp)
                return;
        }
    } catch (const AbortError &) {
        throw;
    } catch (const Error &error) {
        ErrorMsg("Błąd danych (" + error.message + ")");
    }
    if (outcome.prepared > 0)
        ShowPrintout(std::move(printout));
    if (onlyOne)
        return;
    QString summary = "Liczba poprawnie przygotowanych informacji : " + QString::number(outcome.prepared);
    if (outcome.skipped > 0)
        summary += "\r\n" + subjects.skipped + QString::number(outcome.skipped) + "\r\n" + outcome.reasons.join("\r\n");
    InfoMsg(summary);
}

} // namespace

void prepareNotesForOwners(QWidget *window)
{
    prepare(owners(), window);
}

void prepareNotesForFirms(QWidget *window)
{
    prepare(firms(), window);
}
