/*
 * Defines the statements of one window and prints them over that window's rows. Both public
 * methods lead to showFor, which sets the owner, fills the field lists, narrows the table to the
 * owner's statements, shows the window modally and undoes this afterwards. The owner is set just
 * for that time, and the columns, conditions and printing depend on it. followRow brings the
 * controls in line with the current row; print joins its definition with the owner's rows and the
 * conditions stored in it.
 */
#include "reports/windows/zestawf.h"

#include "base/text.h"
#include "reports/dtmzestaw.h"
#include "reports/statementpages.h"
#include "reports/windows/statementcolumns.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include "ui/dialogs/conditionsdialog.h"
#include "ui/windows/queryform.h"
#include "ui/windows/statuspanels.h"
#include "ui/windows/windowmenus.h"
#include <QFontDatabase>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QScopeGuard>
#include <QTabWidget>

TZestawF::TZestawF(QWidget *parent)
    : TLPRForm(parent), m_pages(new QTabWidget), m_print(commandButton("Wykona&j zestawienie", [this] { print(); }))
{
    setObjectName("ZestawF");
    // The table belongs to the data module, which therefore has to exist before this window is
    // made.
    Table = &DM().ZestawT;
    IniSection = "Zestaw";
    HelpTopic = "zestawienia";
    NeedsFirm = false;
    StatementsOffered = false;
    DefaultIndexName = DefaultSearchField = "Nazwa";
    StatusBar->hide();
    for (QAction *button : {StLocBtn, QueryBtn, SumeBtn})
        button->setVisible(false);
    LGrid->setColumns({{"Nazwa", 400}, {"Z podziałem na 1", 170, "Z podziałem na"}});
    m_print->setIcon(themeIcon("document-print-preview"));
    m_print->setToolTip("Pokazuje zestawienie w podglądzie wydruku (F2, Enter)");
    ListPanel->layout()->addWidget(m_print);

    addFields({{"&Nazwa", "Nazwa"}});
    m_pages->tabBar()->setFocusPolicy(Qt::NoFocus);
    m_pages->addTab(m_columns = new StatementColumns(*this), "&Kolumny");
    m_pages->addTab(makeRowsPage(), "&Podział, porządek i warunki");
    m_pages->addTab(makePaperPage(), "&Wydruk");
    addControl({}, m_pages);
}

// --- The entry

QzDBComboBox *TZestawF::fieldCombo(const QString &field)
{
    auto *combo = new QzDBComboBox(Source, field);
    combo->setObjectName(field);
    combo->setToolTip("Delete usuwa wybór");
    combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    combo->setMinimumContentsLength(16);
    // showFor fills the combos on this list with field labels, and followRow adds values that are
    // missing there; a combo left off it would get neither.
    m_fieldCombos.append(combo);
    return combo;
}

/// Three fields, each with its direction: `field` and "Desc" with their numbers.
QWidget *TZestawF::makeTerms(const QString &title, const QString &field, int firstDesc, bool sums)
{
    auto *box = new QGroupBox(title);
    auto *layout = new QGridLayout(box);
    // "Z podziałem na %1" becomes the fields 1 to 3. With firstDesc 1 their directions are Desc1
    // to Desc3; the ordering starts at 4 and takes Desc4 to Desc6, so the two groups don't share a
    // field.
    for (int row = 0; row < 3; ++row) {
        layout->addWidget(fieldCombo(field.arg(row + 1)), row, 0);
        layout->addWidget(new DBCheckBox(Source, "Desc" + QString::number(firstDesc + row), "malejąco"), row, 1);
        if (sums)
            layout->addWidget(new DBCheckBox(Source, QString("GF%1Summary").arg(row + 1), "suma"), row, 2);
    }
    layout->setColumnStretch(0, 1);
    return box;
}

QWidget *TZestawF::makeMerged()
{
    auto *box = new QGroupBox("W&iersz - pozycje zgodne w tych polach łączą się w jeden wiersz z sumami");
    auto *layout = new QGridLayout(box);
    // Nine fields in a 3 by 3 grid: i = 5 is "Wiersz 6", in row 1 and column 2.
    for (int i = 0; i < 9; ++i)
        layout->addWidget(fieldCombo("Wiersz " + QString::number(i + 1)), i / 3, i % 3);
    return box;
}

QWidget *TZestawF::makeConditions()
{
    m_conditions = new QLabel;
    // Conditions can contain < and >, which a label might otherwise take for markup.
    m_conditions->setTextFormat(Qt::PlainText);
    m_conditions->setWordWrap(true);
    auto *line = new QWidget;
    auto *layout = bareLayout<QHBoxLayout>(line);
    layout->addWidget(commandButton("Wa&runki...", [this] { editConditions(); }));
    layout->addWidget(m_conditions, 1);
    return line;
}

QWidget *TZestawF::makeRowsPage()
{
    auto *page = new QWidget;
    auto *layout = new QGridLayout(page);
    layout->addWidget(makeTerms("&Z podziałem na", "Z podziałem na %1", 1, true), 0, 0);
    layout->addWidget(makeTerms("&Uporządkowanie", "Uporządkowanie %1", 4, false), 0, 1);
    layout->addWidget(makeMerged(), 1, 0, 1, 2);
    layout->addWidget(makeConditions(), 2, 0, 1, 2);
    // The empty row below takes the spare height, so that the boxes above stay together.
    layout->setRowStretch(3, 1);
    return page;
}

QWidget *TZestawF::makePaperPage()
{
    auto *page = new QWidget;
    auto *rows = new QFormLayout(page);
    auto *header = new DBMemo(Source, "Nagłówek", 3);
    header->setPlaceholderText("Nazwa zestawienia");
    auto *footer = new DBMemo(Source, "Stopka", 2);
    for (DBMemo *memo : {header, footer})
        memo->setToolTip("Shift+Enter - nowy wiersz");
    rows->addRow("Na&główek:", header);
    rows->addRow("&Stopka:", footer);
    rows->addRow(entryFields().block({{"Su&ma ogółem", "TotalSummary"},
                                      {"Dane &firmy", "Dane firmy"},
                                      {"&Ramka", "Ramka"},
                                      {"Każ&da grupa od nowej strony", "ForceNewPage", "Dotyczy pierwszego podziału"}},
                                     2));
    auto *orientation =
        new DBRadioGroup(Source, "OrientacjaPapieru", "Orientacja papieru", {"p&ionowa", "po&zioma"}, Qt::Horizontal);
    // What the row stores: the captions without their shortcut marks.
    orientation->setValues({"pionowa", "pozioma"});
    rows->addRow(orientation);

    auto *font = new QzDBComboBox(Source, "Czcionka");
    QStringList families = QFontDatabase::families();
    // The default font is offered first even where it isn't installed. removeDuplicates keeps the
    // first of equal names, so it stays on top.
    families.prepend(StatementDefinition().fontName);
    // A name longer than the field couldn't be stored whole.
    families.removeIf([this](const QString &name) { return name.size() > (*Table)["Czcionka"].size(); });
    families.removeDuplicates();
    font->SetItems(families);
    rows->addRow("&Czcionka:", font);
    auto *size = new QzDBEdit(Source, "Rozmiar");
    size->setMaximumWidth(fontMetrics().averageCharWidth() * 8);
    rows->addRow("Rozmiar czcionki:", size);
    return page;
}

void TZestawF::tableMessage(QzTable &table, TableMessage message)
{
    // A new statement begins with the owner's columns and the default font. A row being filled
    // from the buffer is left alone, or its values would be overwritten.
    if (&table == Table && message == TableMessage::NewRecord && !table.FillFromBuffer) {
        writeStatementColumns(table, m_columns->ownersColumns());
        table["Czcionka"] = StatementDefinition().fontName;
        table["Rozmiar"] = StatementDefinition().fontSize;
    }
    if (&table == Table && message == TableMessage::AfterInsert)
        m_pages->setCurrentIndex(0);
    TLPRForm::tableMessage(table, message);
}

void TZestawF::followRow()
{
    m_columns->showRow();
    // Labels added here stay in the combo until showFor sets its items again.
    for (QzDBComboBox *combo : m_fieldCombos) // also a field that isn't offered now, so that it can be taken away
        if (const QString label = (*Table)[combo->fieldName()].asString();
            !label.isEmpty() && combo->findText(label) < 0) {
            combo->addItem(label);
            // The combo had no such item when it took over the value, so it has to look once more.
            combo->refresh();
        }
    const QString text = conditionsText();
    m_conditions->setText(text.isEmpty() ? "Wszystkie pozycje okna" : text);
    // Needs a row, and one that isn't in edit, since print reads the definition from the table.
    m_print->setEnabled(!Table->isEmpty() && !Table->isEditing());
}

// --- Showing

void TZestawF::ShowForList(TLForm &window)
{
    // Statements of a list belong to its table, those of a query window to the name of the window.
    showFor(window, TdtmZestaw::ownerOfTable(window.Table->tableName()));
}

void TZestawF::ShowForQuery(T_frmQueryForm &window)
{
    showFor(window, TdtmZestaw::ownerOfWindow(window.WindowName()));
}

void TZestawF::showFor(GridWindow &window, const QString &owner)
{
    m_owner = &window;
    m_columns->setOwner(&window);
    // Also runs when something below throws, so no pointer to the owner outlives the call.
    const auto left = qScopeGuard([this] {
        m_owner = nullptr;
        m_columns->setOwner(nullptr);
    });
    // Done before the statements are shown, so that followRow compares their values with this
    // owner's fields. It also drops labels added for an earlier one.
    for (QzDBComboBox *combo : m_fieldCombos)
        combo->SetItems(m_columns->fieldLabels());
    setWindowTitle(BaseCaption = "ZESTAWIENIA - " + window.windowTitle());
    dataModule<TdtmZestaw>().showStatementsOf(owner);
    ShowModalView();
    // The guard hasn't run yet, so the owner is still there should this change of rows reach
    // followRow.
    dataModule<TdtmZestaw>().showStatementsOf({});
    window.activateWindow();
}

// --- Conditions

QList<FieldCondition> TZestawF::conditions() const
{
    return conditionsFromText((*Table)["Warunek1"].asString());
}

/// "Grupa = Hurtownie, Limit kredytu > 0"
QString TZestawF::conditionsText() const
{
    QStringList texts;
    // A copy, because the dots in a date are replaced for display while the stored condition keeps
    // them.
    for (FieldCondition condition : conditions()) {
        const Field *field = m_owner->dataset()->findField(condition.field);
        if (field && field->type() == FieldType::Date)
            condition.value.replace(u'.', u'-'); // as all dates on paper
        // A field that the owner no longer has is shown by its raw name.
        texts.append((field ? field->label() : condition.field) + ' ' + conditionWords(condition));
    }
    return texts.join(", ");
}

void TZestawF::editConditions()
{
    // In edit before the conditions are read, so that the dialog starts from the row as it is
    // being changed.
    if (!Source.edit())
        return;
    const Dataset &rows = *m_owner->dataset();
    const auto onSystemField = [&](const FieldCondition &condition) { // made while they were shown: it must not vanish
        const Field *field = rows.findField(condition.field);
        return field && field->label().contains(u'@');
    };
    const QList<FieldCondition> before = conditions();
    // System fields are offered when the owner shows them or a condition already uses one.
    TQueryF dialog(rows, m_owner->ShowSystemColumns || std::ranges::any_of(before, onSystemField), before, this);
    if (dialog.exec() == QDialog::Accepted)
        (*Table)["Warunek1"] = conditionsToText(dialog.conditions());
}

// --- Printing

void TZestawF::PrintMenuPopup()
{
    TLPRForm::PrintMenuPopup();
    // Put in after the base class has prepared the menu, so that it comes out on top.
    addFirstEntry(*PrintMenu, "Wykonaj zestawienie", [this] { print(); });
}

void TZestawF::print()
{
    // Comes before the description and the conditions are made, so that they belong to the rows
    // printed. A dataset that isn't a table is printed as it stands.
    if (auto *table = dynamic_cast<QzTable *>(m_owner->dataset()))
        table->RefreshKeepPosition(); // with what others entered meanwhile
    Dataset &rows = *m_owner->dataset();
    StatementRows wanted{.dataset = rows, .description = JoinNonEmpty(m_owner->shownRows(), conditionsText(), ", ")};
    const auto *table = dynamic_cast<const QzTable *>(&rows);
    // Exactly one of the two filters is set. A table whose conditions can be said in SQL is
    // narrowed there; for other datasets and conditions a test is asked row by row.
    if (const auto among = table ? rowCondition(*table, conditions()) : std::nullopt)
        wanted.among = *among;
    else
        wanted.wanted = rowTest(rows, conditions());
    // An empty result means that no row was left, which the user is told instead of getting a
    // blank preview.
    std::optional<Printout> printout = printStatement(readStatement(*Table), wanted);
    if (printout)
        ShowPrintout(std::move(*printout));
    else
        ShowNoItems();
}
