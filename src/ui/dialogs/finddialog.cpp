/*
 * Finds a row by a text in one field and makes it current, with a dialog that asks for the text
 * and keeps a history of texts for each table. Execute() fills and runs the single dialog, and
 * run() then carries out the search that its widgets describe. A first quick search goes to
 * findQuickly(); when that can't compare the field, and for each further search, findRow() tries
 * the rows one by one. Row numbers in Found count from 0, those of the dataset from 1.
 */
#include "ui/dialogs/finddialog.h"

#include "base/files.h"
#include "base/polish.h"
#include "core/messages.h"
#include "core/opendatabase.h"
#include "core/progress.h"
#include "core/sharedfiles.h"
#include "engine/readtogether.h"
#include "engine/table.h"
#include "engine/values.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/controls/icons.h"
#include "ui/controls/radiobox.h"
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>

// --- Searching -------------------------------------------------------------------------------------------------------

/// A value as the search compares it: numbers plain, dates as shown, line breaks as blanks.
static QString searchedText(const QVariant &value)
{
    // "a\r\nb" becomes "a b": the carriage return turns into the blank and the line feed goes, so
    // a line break counts as one character.
    return plainText(value).replace(u'\r', u' ').remove(u'\n');
}

// Tries rows in order from a starting row: up to 200 directly, then only the candidates that
// rowsThatMayContain() names, or all remaining ones if it names none. `again` starts behind the
// current row and goes round the whole dataset, whatever `fromCursor` says. The dataset must not
// be empty, as the row arithmetic divides by its count.
Found findRow(const Dataset &dataset, const SearchFor &search, bool again, const std::function<bool()> &highlighted)
{
    const Field &field = dataset[search.field];
    const int rows = dataset.recordCount();
    const int step = search.backwards ? -1 : 1;
    const int end = search.backwards ? 0 : rows - 1;
    const int current = dataset.recNo() - 1;
    // May lie one outside the rows when searching again from the last or first one; rowAt() brings
    // it back in.
    const int start = again ? current + step : search.fromCursor ? current : search.backwards ? rows - 1 : 0;
    // From the cursor the search stops at the end: at row 7 of 0 to 9, going forwards, 3 rows are
    // tried. The other searches try all rows, and a repeated one comes to the current row last.
    const int most = again || !search.fromCursor ? rows : std::abs(end - current) + 1;
    const QString wanted = search.caseSensitive ? search.text : PolishUpperCase(search.text);
    const auto isWanted = [&](const QString &text) {
        const QString value = search.caseSensitive ? text : PolishUpperCase(text);
        return search.match == SearchFor::Fragment ? value.contains(wanted)
            : search.match == SearchFor::Beginning ? value.startsWith(wanted)
                                                   : value == wanted;
    };
    const bool isLookup = field.kind() == Field::Kind::Lookup;
    const bool isCalculated = field.kind() == Field::Kind::Calculated;
    // Where the user sees something other than the stored value, the shown text is compared, since
    // that is what he types.
    const bool asShown = isLookup || !field.codedValues.isEmpty() || (isCalculated && field.onGetText);
    const auto isFound = [&](int row) {
        // Both the field and `highlighted` read the peeked row. `highlighted` may be empty as long
        // as only highlighted rows aren't asked for.
        const RowPeek peek(dataset, row);
        return (!search.highlightedOnly || highlighted())
            && isWanted(asShown ? field.displayText() : searchedText(field.value()));
    };
    // The second remainder handles negative numbers: of 10 rows, -1 gives (-1 + 10) % 10 = 9, the
    // last one.
    const auto rowAt = [&](int i) { return ((start + i * step) % rows + rows) % rows; };
    const ReadTogether together(database());
    const int near = std::min(most, 200); // mostly it isn't far, and then all others needn't be asked
    for (int i = 0; i < near; ++i)
        if (isFound(rowAt(i)))
            return {rowAt(i)};
    if (auto places = near < most ? rowsThatMayContain(dataset, field, search.text, search.match) : std::nullopt) {
        // Puts the ascending places in the order of the search. From row 5, places 2, 5, 8 become
        // 5, 8, 2 forwards; backwards the cut is made behind 5, giving 8, 2, 5, which reversed is
        // 5, 2, 8.
        std::ranges::rotate(*places, std::ranges::lower_bound(*places, rowAt(0) + search.backwards));
        if (search.backwards)
            std::ranges::reverse(*places);
        const auto found = std::ranges::find_if(*places, [&](int place) {
            // The inverse of rowAt(). From row 5 backwards among 10 rows, place 8 gives -3 and so
            // 7 steps: 4, 3, 2, 1, 0, 9, 8.
            const int i = ((place - start) * step % rows + rows) % rows; // so many steps behind the first one
            // Leaves out rows tried above and those past the end of a search from the cursor. A
            // candidate only may contain the text, so it is still compared.
            return i >= near && i < most && isFound(place);
        });
        return {found == places->end() ? -1 : *found};
    }
    Progress progress(50, rows, "Wyszukiwanie", "Szukanie pozycji: " + field.label() + " = " + search.text);
    for (int i = near; i < most; ++i) {
        if (isFound(rowAt(i)))
            return {rowAt(i)};
        // Marks the search as broken off, so that run() doesn't claim that nothing was found.
        if (!progress.step())
            return {-1, true};
    }
    return {};
}

// Only a table in a database gets a file; for other datasets m_file stays empty, and texts() and
// add() do nothing. Table BANK in "dane/firma" has "firma.BANK.FRC" on a server and
// "dane/firma/BANK.FRC" otherwise.
SearchHistory::SearchHistory(const Dataset &dataset)
{
    if (const auto *table = dynamic_cast<const Table *>(&dataset); table && !table->databaseName().isEmpty())
        m_file = isDatabaseOnServer()
            ? table->databaseName().section(u'/', -1) + '.' + table->tableName() + ".FRC" // a small one that all share
            : table->databaseName() + '/' + table->tableName() + ".FRC";
}

// The file has one text on each line, the newest last; the answer has the newest first.
QStringList SearchHistory::texts() const
{
    const bool isShared = isDatabaseOnServer();
    if (m_file.isEmpty() || !(isShared ? hasSharedFile(m_file) : pathExists(m_file)))
        return {};
    const QByteArray stored = isShared ? readSharedFile(m_file) : readFile(m_file);
    QStringList texts = QString::fromUtf8(stored).split(u'\n', Qt::SkipEmptyParts);
    std::reverse(texts.begin(), texts.end());
    return texts;
}

void SearchHistory::add(const QString &text)
{
    QStringList texts = this->texts();
    // Repeating the newest text would change nothing, so the file isn't written.
    if (m_file.isEmpty() || text.isEmpty() || texts.value(0) == text)
        return;
    // An older occurrence moves to the front instead of appearing twice. Then the 20 newest stay,
    // and the order is turned back for the file.
    texts.removeAll(text);
    texts.prepend(text);
    texts = texts.mid(0, 20);
    std::reverse(texts.begin(), texts.end());
    const QByteArray stored = (texts.join(u'\n') + '\n').toUtf8();
    isDatabaseOnServer() ? replaceSharedFile(m_file, stored) : replaceFile(m_file, stored);
}

// --- The dialog ------------------------------------------------------------------------------------------------------

namespace {

/// Until the desktop gives a new dialog the keyboard, a tenth of a second, letters still go to the window behind it. To
/// one that a modal dialog blocks they are lost, so this dialog blocks none: here its letters are sent on to it, and
/// the mouse finds no other window.
class OnlyDialog : public QObject {
public:
    // Filters the events of the whole application for as long as this object lives; Qt drops the
    // filter when it is destroyed.
    explicit OnlyDialog(QDialog &dialog) : m_dialog(dialog) { qApp->installEventFilter(this); }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // Only events from the window system are held back. Those sent within the program, such as
        // the key passed on below, go through.
        if (!event->spontaneous() || !watched->isWidgetType() || !isBehind(static_cast<QWidget &>(*watched)))
            return false;
        switch (event->type()) {
        case QEvent::KeyPress:
            // The dialog's focus widget is known even before the dialog is active, so the first
            // letters reach the text field.
            if (QWidget *edit = m_dialog.focusWidget()) {
                const auto &key = static_cast<const QKeyEvent &>(*event);
                QKeyEvent again(key.type(), key.key(), key.modifiers(), key.text(), key.isAutoRepeat());
                QApplication::sendEvent(edit, &again);
            }
            return true;
        // Accepting the override makes Qt deliver the key as an ordinary press, which the case
        // above then sends on.
        case QEvent::ShortcutOverride: // none of that window's commands
        case QEvent::KeyRelease:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::Wheel:
        case QEvent::ContextMenu:
            event->accept();
            return true;
        case QEvent::MouseButtonPress:
            m_dialog.activateWindow();
            return true;
        // The window being searched can't be closed by the user from the desktop while the dialog
        // is open.
        case QEvent::Close:
            event->ignore();
            return true;
        default:
            return false;
        }
    }

private:
    /// Not the dialog, and nothing that it opened.
    bool isBehind(QWidget &widget) const
    {
        // When a message stands over the dialog or a list is open, those handle their own events.
        if (QApplication::activeModalWidget() != &m_dialog || QApplication::activePopupWidget())
            return false;
        const QWidget *at = &widget;
        // Climbs through the parents; whoever arrives at the dialog belongs to it.
        while (at && at != &m_dialog)
            at = at->parentWidget();
        return !at;
    }

    QDialog &m_dialog;
};

} // namespace

// One dialog serves all windows, so its settings last from one search to the next. Should it be
// deleted, the pointer becomes null and the next call makes a new one.
TFindRecDlg &TFindRecDlg::instance()
{
    static QPointer<TFindRecDlg> dialog;
    if (!dialog)
        dialog = new TFindRecDlg;
    return *dialog;
}

TFindRecDlg::TFindRecDlg() : m_text(new QComboBox), m_field(new QComboBox), m_quick(new QCheckBox("Szybko"))
{
    addHelpKey(*this, "316");
    setWindowIcon(themeIcon("edit-find"));
    m_text->setEditable(true);
    // The default completer of an editable box would finish typed words from the history, and the
    // search would be for a text the user didn't type.
    m_text->setCompleter(nullptr);
    m_text->setMinimumWidth(260);
    m_text->setToolTip("Wpisz tekst który chcesz znaleźć");
    m_field->setToolTip("Określ jakiego pola dotyczy podany wyżej tekst");
    m_quick->setToolTip("Przyspiesza wyszukiwanie pierwszej pozycji");
    m_quick->setChecked(true);

    auto *form = new QFormLayout;
    form->addRow("&Tekst", m_text);
    form->addRow("&Szukaj po", m_field);
    form->addRow(m_quick);
    form->addRow(m_system = new QCheckBox("Kolumny i pola systemowe"));
    // `clicked` answers only to the user, so setChecked() in fill() doesn't refill the fields;
    // fill() does that itself afterwards.
    connect(m_system, &QCheckBox::clicked, this, [this] { fillFields(m_field->currentData().toString()); });

    auto *buttons = new QVBoxLayout;
    const auto add = [&](const QString &text, auto click) {
        auto *button = new QPushButton(text);
        // Otherwise a focused button would take Enter away from OK.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, click);
        buttons->addWidget(button);
        return button;
    };
    add("OK", [this] { done(First); })->setDefault(true);
    add("Anuluj", [this] { done(Cancel); });
    add("&Następny", [this] { done(Next); })->setToolTip("Poszukaj następnej pozycji spełniającej zadany warunek");
    m_more = add("&Ustawienia >>", [this] {
        m_settings->setVisible(!m_settings->isVisible());
        m_more->setText(m_settings->isVisible() ? "<< Bez &ustawień" : "&Ustawienia >>");
    });
    m_more->setToolTip("Włącz/wyłącz szczegółowe ustawienia");
    buttons->addStretch();

    auto *top = new QHBoxLayout;
    top->addLayout(form, 1);
    top->addLayout(buttons);
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(top);
    layout->addWidget(m_settings = makeSettings());
    // Makes the dialog grow and shrink with its contents when the settings are shown or hidden.
    layout->setSizeConstraint(QLayout::SetFixedSize);
    m_settings->hide();
    connect(m_quick, &QCheckBox::toggled, this, &TFindRecDlg::applyQuick);
    // The box was checked before the connection existed, so its effect is applied by hand, and
    // only now that makeSettings() has created the widgets it changes.
    applyQuick();
}

QWidget *TFindRecDlg::makeSettings()
{
    auto *options = new QGroupBox("O&pcje");
    auto *boxes = new QVBoxLayout(options);
    boxes->addWidget(m_caseSensitive = new QCheckBox("Uwaga na rozmiar liter"));
    boxes->addWidget(m_fragment = new QCheckBox("Fragment nazwy"));
    boxes->addWidget(m_beginning = new QCheckBox("Początek nazwy"));
    // Each box switches the other off, but both may be off: then search() asks for the whole
    // value.
    connect(m_fragment, &QCheckBox::clicked, m_beginning,
            [this](bool on) { on ? m_beginning->setChecked(false) : void(); });
    connect(m_beginning, &QCheckBox::clicked, m_fragment,
            [this](bool on) { on ? m_fragment->setChecked(false) : void(); });

    auto *settings = new QWidget;
    auto *layout = bareLayout<QGridLayout>(settings);
    layout->addWidget(options, 0, 0);
    layout->addWidget(m_direction = new RadioBox("&Kierunek", {"Naprzód", "Do tyłu"}), 0, 1);
    layout->addWidget(m_from = new RadioBox("Ską&d", {"Od kursora", "Od początku"}), 1, 0);
    layout->addWidget(m_range = new RadioBox("&Zakres", {"Całość", "Podświetlone"}), 1, 1);
    m_from->choose(1);
    return settings;
}

// A quick search looks for beginnings or whole values, so fragments are barred and the remaining
// boxes hidden. Hidden boxes keep their choice, and search() still reads it.
void TFindRecDlg::applyQuick()
{
    const bool quick = m_quick->isChecked();
    for (QWidget *box : {m_direction, m_from, m_range})
        box->setVisible(!quick);
    m_beginning->setChecked(quick);
    m_fragment->setChecked(!quick);
    m_fragment->setEnabled(!quick);
}

/// A query has no history; there the text of the last search stays.
void TFindRecDlg::fill(GridWindow &window, const QString &firstCharacter)
{
    const bool sameWindow = m_window == &window;
    const bool ofTable = dynamic_cast<const Table *>(window.dataset());
    m_window = &window;
    setWindowTitle(ofTable ? "Szukaj" : "Wyszukiwanie");

    // Has to be read before clear() empties the box. The text shown is the typed character, else
    // the newest of the history, else this one.
    const QString last = sameWindow ? m_text->currentText() : QString();
    const QStringList history = SearchHistory(*window.dataset()).texts();
    m_text->clear();
    m_text->addItems(history);
    m_text->setEditText(firstCharacter.isEmpty() ? history.value(0, last) : firstCharacter);

    m_system->setChecked(window.ShowSystemColumns || (sameWindow && m_system->isChecked()));
    fillFields(window.SearchField);
}

void TFindRecDlg::fillFields(const QString &chosen)
{
    const QList<GridColumn> columns = m_window->grid().columns();
    const auto nameOf = [&](const Field *field) { // the list's title, where it shows it
        const auto shown = std::ranges::find(columns, field->name(), &GridColumn::field);
        return shown == columns.end() || shown->title.isEmpty() ? field->label() : shown->title;
    };
    QList<Field *> fields = m_window->offeredFields(true);
    std::ranges::sort(
        fields, [](const QString &a, const QString &b) { return comparePolish(a, b) < 0; }, nameOf);
    m_field->clear();
    // Left out are yes/no fields, those with concealed values and, unless system fields are
    // wanted, those with "@" in their label.
    for (const Field *field : fields)
        if (field->type() != FieldType::Boolean && !field->isConcealed()
            && (m_system->isChecked() || !field->label().contains(u'@')))
            m_field->addItem(nameOf(field), field->name());
    // Takes the chosen field if it is offered, else the first column of the list that is, else the
    // first entry.
    int at = m_field->findData(chosen);
    for (const GridColumn &column : columns) // else the first one that the list shows
        if (at < 0)
            at = m_field->findData(column.field);
    m_field->setCurrentIndex(std::max(at, 0));
}

TFindRecDlg::Result TFindRecDlg::Execute(GridWindow &window, const QString &firstCharacter)
{
    fill(window, firstCharacter);
    m_text->setFocus();
    const OnlyDialog modal(*this);
    setWindowModality(Qt::WindowModal); // without a parent it blocks no window
    show();
    if (firstCharacter.isEmpty())
        m_text->lineEdit()->selectAll(); // the old text gives way to a new one
    else
        m_text->lineEdit()->end(false); // the next letter goes on with it, though the dialog selected it
    const auto result = Result(exec());
    // The window may be gone by the time the dialog closes. `window` must not be touched then, so
    // this comes before the history.
    if (!m_window)
        return Cancel;
    // The text is remembered whichever button closed the dialog.
    guarded([&] { SearchHistory(*window.dataset()).add(m_text->currentText()); });
    return result;
}

SearchFor TFindRecDlg::search() const
{
    SearchFor search;
    search.text = m_text->currentText();
    search.field = m_field->currentData().toString();
    search.quick = m_quick->isChecked();
    search.caseSensitive = m_caseSensitive->isChecked();
    // Neither box means the whole value.
    search.match = m_fragment->isChecked() ? SearchFor::Fragment
        : m_beginning->isChecked()         ? SearchFor::Beginning
                                           : SearchFor::Whole;
    search.backwards = m_direction->chosen() == 1;
    search.fromCursor = m_from->chosen() == 0;
    search.highlightedOnly = m_range->chosen() == 1;
    return search;
}

/// The first row that has what was typed, in whatever way it is written.
static Found findValue(const Dataset &dataset, const SearchFor &search)
{
    const Field &field = dataset[search.field];
    // Converting and writing the value again gives it the form that findRow() compares, however
    // the user typed it.
    const QVariant value = convertedValue(search.text, field.type(), 0, field.name());
    // A number or date must agree as a whole: as a beginning, 5 would also find 50.
    const bool isWhole = value.isNull() || !isTextual(field.type());
    return findRow(dataset,
                   {.text = plainText(value),
                    .field = search.field,
                    .caseSensitive = search.caseSensitive,
                    .match = isWhole ? SearchFor::Whole : search.match},
                   false, {});
}

/// By the engine, which knows the table's indexes; nothing when it can't compare this field.
std::optional<Found> TFindRecDlg::findQuickly(Dataset &dataset, const SearchFor &search) const
{
    // Calculated, lookup and coded fields are left to findRow(), which compares what they show
    // rather than what is stored.
    if (dataset[search.field].kind() != Field::Kind::Data || !dataset[search.field].codedValues.isEmpty())
        return {};
    LocateOptions options;
    options.setFlag(LocateOption::CaseInsensitive, !search.caseSensitive);
    options.setFlag(LocateOption::Partial, search.match == SearchFor::Beginning);
    try {
        if (!dynamic_cast<const Table *>(&dataset))
            return findValue(dataset, search);
        // Locating already moves the dataset to the row; its number is answered so that run() can
        // treat both ways alike.
        return Found{dataset.locateKnown(search.field, {search.text}, options) ? dataset.recNo() - 1 : -1};
    } catch (const Error &error) {
        // No answer, as opposed to "not found", makes run() fall back to findRow().
        if (error.kind == ErrorKind::TypeMismatch)
            return {};
        const bool refused = error.kind == ErrorKind::InvalidInteger || error.kind == ErrorKind::InvalidFloat
            || error.kind == ErrorKind::InvalidValue || error.kind == ErrorKind::InvalidDate;
        if (refused)
            throw Error("Wpisz poprawnie poszukiwaną wartość pola");
        throw;
    }
}

// Carries out what the dialog holds: `which` is First or Next. The dataset moves if a row is found
// and a warning appears if none is.
void TFindRecDlg::run(GridWindow &window, Result which, const std::function<bool()> &highlighted)
{
    SearchFor wanted = search();
    if (wanted.field.isEmpty())
        throw Error("Wybierz najpierw wg jakiego pola chcesz wyszukiwać");
    // The field is remembered as the user chose it, before translation, because fill() offers it
    // again next time.
    window.SearchField = wanted.field;
    wanted.field = window.TranslateSearchField(wanted.field);
    wanted.text = window.translateSearchText(wanted.field, wanted.text);
    Dataset &dataset = *window.dataset();
    // There is nothing to find, and findRow() can't work with zero rows.
    if (dataset.recordCount() == 0)
        return;
    std::optional<Found> found;
    if (which == First && wanted.quick)
        found = findQuickly(dataset, wanted);
    if (!found)
        found = findRow(dataset, wanted, which == Next, highlighted);
    if (found->row >= 0)
        dataset.setRecNo(found->row + 1);
    else if (!found->broken) {
        // After a quick search for a beginning in a text field, the message adds that a match
        // further inside the text wasn't looked for.
        const bool saysMore = which == First && wanted.quick && wanted.match == SearchFor::Beginning
            && isTextual(dataset[wanted.field].type());
        WarningMsg(QString("Nie znaleziono szukanej pozycji")
                   + (saysMore ? ".\r\r\"Szybko\" szuka tylko tego, co zaczyna się od wpisanego tekstu." : ""));
    }
}
