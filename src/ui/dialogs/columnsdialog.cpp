/*
 * Lets the user pick, order and style the columns of a grid, and move and size its window. The
 * items of the active list carry the state: each holds a whole GridColumn as user data, while the
 * items of the available list hold only a field name. When another item becomes current,
 * showColumn() fills the controls from it, and each edit goes back into the same item through
 * change(). The grid itself is only read; after Execute() the caller fetches the result with
 * columns(). The window's geometry, in contrast, changes while the dialog is open.
 */
#include "ui/dialogs/columnsdialog.h"

#include "core/messages.h"
#include "core/program.h"
#include "ui/controls/icons.h"
#include "ui/dialogs/okcancel.h"
#include "ui/windows/gridwindow.h"
#include <QButtonGroup>
#include <QCheckBox>
#include <QColorDialog>
#include <QDialogButtonBox>
#include <QDropEvent>
#include <QFontDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QSpinBox>
#include <QToolButton>

// The index is the button's id in m_alignment, so the order must match that of the radio buttons
// in makeColumnBox(): 0 left, 1 right, 2 centre.
static constexpr Qt::AlignmentFlag places[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};

namespace {

/// A list that hands over what is dropped on it from its neighbour.
class NeighbourList : public QListWidget {
public:
    // Must be set before the first drop, since dropEvent() calls it without a check.
    std::function<void()> fromNeighbour;

protected:
    // A drop from the list itself is left to Qt, which moves the row. A drop from elsewhere only
    // runs the callback, which decides what is added or removed, because the two lists hold
    // different data in their items.
    void dropEvent(QDropEvent *event) override
    {
        if (event->source() == this)
            return QListWidget::dropEvent(event);
        // After a move Qt would remove the selected rows from the source. removeChosen() has taken
        // its row out by then, so a second column could go with it.
        event->setDropAction(Qt::IgnoreAction); // the neighbour keeps its item
        event->accept();
        fromNeighbour();
    }
};

// The type returned is the concrete one, as makeLists() still has to set fromNeighbour.
NeighbourList *makeList()
{
    auto *list = new NeighbourList;
    list->setMinimumWidth(list->fontMetrics().averageCharWidth() * 26);
    list->setDragDropMode(QListWidget::DragDrop);
    // Without this a drag within the list would copy the row instead of moving it.
    list->setDefaultDropAction(Qt::MoveAction);
    return list;
}

// For items of the active list only: those of the available list hold a text, not a GridColumn.
GridColumn columnOf(const QListWidgetItem &item)
{
    return item.data(Qt::UserRole).value<GridColumn>();
}

} // namespace

// Passing the window's own grid is what makes the dialog unrestricted: the other constructor
// compares the addresses.
TChangeColsDlg::TChangeColsDlg(GridWindow &window) : TChangeColsDlg(window, window.grid())
{
}

TChangeColsDlg::TChangeColsDlg(GridWindow &window, const DataGrid &grid, const QString &fontName, int fontSize)
    : QDialog(&window), m_window(window), m_grid(grid), m_fontName(fontName), m_fontSize(fontSize)
{
    setWindowTitle("Kolumny okna " + window.windowTitle());
    setWindowIcon(themeIcon("view-file-columns"));
    const bool restricted = &grid != &window.grid();

    auto *layout = new QVBoxLayout(this);
    auto *columns = new QHBoxLayout;
    columns->addLayout(makeLists(), 1);
    auto *right = new QVBoxLayout;
    right->addWidget(m_columnBox = makeColumnBox());
    right->addWidget(makeWindowBox());
    right->addStretch();
    columns->addLayout(right);
    layout->addLayout(columns);

    m_system = new QCheckBox("&Kolumny i pola systemowe");
    m_system->setChecked(window.ShowSystemColumns);
    connect(m_system, &QCheckBox::clicked, this, &TChangeColsDlg::fillAvailable);
    layout->addWidget(m_system);

    auto *buttons = new OkCancel(*this, {}, "OK", "Anuluj");
    m_defaults = buttons->addButton("Do&myślne", QDialogButtonBox::ResetRole);
    connect(m_defaults, &QPushButton::clicked, this, &TChangeColsDlg::askDefaults);
    layout->addWidget(buttons);

    // Hidden parts also switch off their function: removeChosen() looks at m_choice, and the
    // Shift+arrow keys look at m_order.
    for (QWidget *part : {m_choice, m_order, static_cast<QWidget *>(m_defaults), static_cast<QWidget *>(m_system)})
        part->setVisible(!restricted);
    fillAvailable();
    // A column whose field the dataset doesn't have gets no item and so is missing from columns()
    // too. Without an open dataset the list stays empty.
    for (const GridColumn &column : grid.columns())
        if (const Field *field = grid.dataset() ? grid.dataset()->findField(column.field) : nullptr) {
            auto *item = new QListWidgetItem(field->label(), m_active);
            item->setData(Qt::UserRole, QVariant::fromValue(column));
        }
    // No item is current yet, so this disables the column box until one is.
    showColumn();
}

// --- Layout ----------------------------------------------------------------------------------------------------------

QLayout *TChangeColsDlg::makeLists()
{
    auto *all = makeList();
    auto *active = makeList();
    m_all = all;
    m_active = active;
    // Each callback works on the other list's current item, the one being dragged: dropping on the
    // available list removes a column, dropping on the active list adds one.
    all->fromNeighbour = [this] { removeChosen(); };
    active->fromNeighbour = [this] { add(m_all->currentItem()->data(Qt::UserRole).toString()); };
    m_all->installEventFilter(this);
    m_active->installEventFilter(this);
    connect(m_all, &QListWidget::itemDoubleClicked, this,
            [this](QListWidgetItem *item) { add(item->data(Qt::UserRole).toString()); });
    connect(m_active, &QListWidget::itemDoubleClicked, this, &TChangeColsDlg::removeChosen);
    connect(m_active, &QListWidget::currentItemChanged, this, &TChangeColsDlg::showColumn);

    const auto labelled = [](const QString &text, QWidget *list) {
        auto *box = new QVBoxLayout;
        box->addWidget(labelFor(text, list));
        box->addWidget(list);
        return box;
    };
    const auto button = [this](const QString &text, auto click) {
        auto *button = new QPushButton(text);
        // Buttons in a dialog are auto-default: with the focus here, Enter would press this one.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, click);
        return button;
    };

    // One parent for the available list, its label and the three buttons, so that the constructor
    // can hide them together. The active list stays outside, as it is needed in a restricted
    // dialog too.
    m_choice = new QWidget;
    auto *choice = new QHBoxLayout(m_choice);
    choice->setContentsMargins({});
    choice->addLayout(labelled("Dostępn&e", m_all));
    auto *middle = new QVBoxLayout;
    middle->addStretch();
    middle->addWidget(button("&Dodaj >", [this] {
        if (const QListWidgetItem *item = m_all->currentItem())
            add(item->data(Qt::UserRole).toString());
    }));
    middle->addWidget(button("&Wszystkie >>", [this] { addAll(); }));
    middle->addWidget(button("< Skasu&j", [this] { removeChosen(); }));
    middle->addStretch();
    choice->addLayout(middle);

    m_order = new QWidget;
    auto *order = new QVBoxLayout(m_order);
    order->setContentsMargins({});
    // The step is added to the row number, so -1 moves a column up, which is to the left in the
    // grid.
    for (const int step : {-1, 1}) {
        auto *arrow = new QToolButton;
        setIconOrText(*arrow, step < 0 ? "go-up" : "go-down", step < 0 ? "^" : "v");
        arrow->setToolTip("Zmienia kolejność aktywnych kolumn");
        connect(arrow, &QToolButton::clicked, this, [this, step] { move(step); });
        order->addWidget(arrow);
    }

    auto *lists = new QHBoxLayout;
    lists->addWidget(m_choice, 3);
    lists->addLayout(labelled("&Aktywne", m_active), 2);
    lists->addWidget(m_order, 0, Qt::AlignVCenter);
    return lists;
}

// The controls never touch the grid: each handler passes change() a small function that sets one
// member of the current item's GridColumn.
QGroupBox *TChangeColsDlg::makeColumnBox()
{
    auto *box = new QGroupBox("Kolumna");
    auto *form = new QFormLayout(box);
    m_title = new QLineEdit;
    // textEdited comes only when the user types, not from setText(). So the field's label, shown
    // for a column without a title, isn't stored as its title.
    connect(m_title, &QLineEdit::textEdited, this,
            [this](const QString &text) { change([&](GridColumn &column) { column.title = text; }); });
    form->addRow("&Nazwa kolumny", m_title);
    m_width = new QSpinBox;
    // 0 must stay possible: it means the width that follows from the field.
    m_width->setRange(0, 2000);
    // valueChanged also comes from setValue(), which is why showColumn() raises m_filling.
    connect(m_width, &QSpinBox::valueChanged, this,
            [this](int width) { change([&](GridColumn &column) { column.width = width; }); });
    form->addRow("&Szerokość", m_width);

    auto *row = new QHBoxLayout;
    m_alignment = new QButtonGroup(this);
    for (const char *text : {"&Lewo", "&Prawo", "&Środek"}) {
        auto *radio = new QRadioButton(text);
        m_alignment->addButton(radio, int(m_alignment->buttons().size()));
        row->addWidget(radio);
    }
    connect(m_alignment, &QButtonGroup::idClicked, this,
            [this](int place) { change([&](GridColumn &column) { column.alignment = places[place]; }); });
    form->addRow("Położenie ", row);

    auto *font = new QPushButton("&Czcionka");
    connect(font, &QPushButton::clicked, this, &TChangeColsDlg::chooseFont);
    form->addRow(font);
    m_color = new QLabel;
    m_color->setFrameShape(QFrame::StyledPanel);
    m_color->setAutoFillBackground(true);
    m_color->setMinimumWidth(40);
    auto *set = new QPushButton("Ustaw");
    connect(set, &QPushButton::clicked, this, &TChangeColsDlg::chooseColor);
    auto *color = new QHBoxLayout;
    color->addWidget(m_color, 1);
    color->addWidget(set);
    form->addRow(labelFor("Kolor &tła", set), color);
    for (QPushButton *button : {font, set})
        button->setAutoDefault(false);
    return box;
}

// The four numbers act on the window at once, whichever way the dialog is closed later; no earlier
// geometry is kept here.
QGroupBox *TChangeColsDlg::makeWindowBox()
{
    auto *box = new QGroupBox("Położenie i wielkośc okna");
    auto *form = new QFormLayout(box);
    const QSize screen = m_window.screen()->virtualSize();
    const QRect now = m_window.geometry();
    const auto edit = [&](const QString &label, int value, int most, void (QRect::*set)(int)) {
        auto *spin = new QSpinBox;
        spin->setRange(0, most);
        // Set before connecting, so that opening the dialog doesn't move the window. A left edge
        // of -8 is shown as 0, and the window stays at -8 until the user changes the number.
        spin->setValue(value);
        connect(spin, &QSpinBox::valueChanged, this, [this, set](int to) {
            // Read anew for each change, so that the other three values are the current ones and
            // not those from when the dialog was opened.
            QRect bounds = m_window.geometry();
            (bounds.*set)(to);
            m_window.setGeometry(bounds);
        });
        form->addRow(label, spin);
    };
    // moveLeft and moveTop keep the size, where setLeft and setTop would stretch the window. The
    // 50 keeps a strip of it on the screen: with a width of 1920 the left edge goes up to 1870.
    edit("Lewa krawędź", now.left(), screen.width() - 50, &QRect::moveLeft);
    edit("Górna krawędź", now.top(), screen.height() - 50, &QRect::moveTop);
    edit("Szerokość", now.width(), screen.width(), &QRect::setWidth);
    edit("Wysokość", now.height(), screen.height(), &QRect::setHeight);
    return box;
}

// --- Columns ---------------------------------------------------------------------------------------------------------

TChangeColsDlg::Result TChangeColsDlg::Execute()
{
    // Accepting gives 1 and rejecting 0, the values of Apply and Cancel; 4 comes from
    // askDefaults(). The numbers of the enum must therefore stay as they are.
    const auto result = Result(exec());
    // The window's setting changes only with OK, although the list of available fields follows the
    // check box at once.
    if (result == Apply)
        m_window.ShowSystemColumns = m_system->isChecked();
    return result;
}

// The order is that of the rows, so moving by drag, button or key needs no further bookkeeping.
QList<GridColumn> TChangeColsDlg::columns() const
{
    QList<GridColumn> columns;
    for (int i = 0; i < m_active->count(); ++i)
        columns.append(columnOf(*m_active->item(i)));
    return columns;
}

// Runs again at each click on the check box. The active list isn't touched, so system columns
// already chosen stay when they are no longer offered.
void TChangeColsDlg::fillAvailable()
{
    m_all->clear();
    for (const Field *field : m_window.offeredFields(m_system->isChecked())) {
        auto *item = new QListWidgetItem(field->label(), m_all);
        item->setData(Qt::UserRole, field->name());
    }
}

// Shows the current item in the column box, or disables the box when there is none. Handlers
// inside the box can thus count on a current item.
void TChangeColsDlg::showColumn()
{
    const QListWidgetItem *item = m_active->currentItem();
    m_columnBox->setEnabled(item != nullptr);
    if (!item)
        return;
    const GridColumn column = columnOf(*item);
    const Field &field = (*m_grid.dataset())[column.field];
    // The column's own alignment wins over the field's. The mask drops the vertical part, so that
    // right and vertically centred together still match places[1].
    const auto alignment = column.alignment.value_or(field.alignment) & Qt::AlignHorizontal_Mask;
    // While this is set change() does nothing. Otherwise merely looking at a column could alter
    // it: a width of 3000 would be cut to 2000 by the spin box and written back.
    m_filling = true;
    m_title->setText(column.title.isEmpty() ? field.label() : column.title);
    m_width->setValue(column.width);
    // In an exclusive group setChecked(false) doesn't release the checked button; it goes out when
    // the matching one is checked.
    for (int i = 0; i < 3; ++i)
        m_alignment->button(i)->setChecked(alignment == places[i]);
    QPalette palette = m_color->palette();
    // White only stands in for a missing colour here; the column's own colour stays invalid until
    // the user picks one.
    palette.setColor(QPalette::Window, column.color.isValid() ? column.color : QColor(Qt::white));
    m_color->setPalette(palette);
    m_filling = false;
}

// The item's data can't be changed in place, so the column is copied out, changed and stored
// again. Nothing happens without a current item or while showColumn() fills the controls.
void TChangeColsDlg::change(const std::function<void(GridColumn &)> &change)
{
    QListWidgetItem *item = m_active->currentItem();
    if (!item || m_filling)
        return;
    GridColumn column = columnOf(*item);
    change(column);
    item->setData(Qt::UserRole, QVariant::fromValue(column));
}

void TChangeColsDlg::add(const QString &name)
{
    const Field &field = (*m_grid.dataset())[name];
    auto *item = new QListWidgetItem(field.label());
    // The column starts with the defaults: width 0, no title, no alignment. It must be stored
    // before the item becomes current, because showColumn() reads it then.
    item->setData(Qt::UserRole, QVariant::fromValue(GridColumn(name)));
    m_active->addItem(item);
    m_active->setCurrentItem(item);
}

void TChangeColsDlg::addAll()
{
    // Starting afresh means that widths, titles and fonts set before are lost, also for columns
    // that come back.
    m_active->clear();
    for (int i = 0; i < m_all->count(); ++i)
        add(m_all->item(i)->data(Qt::UserRole).toString());
}

/// One column always stays.
void TChangeColsDlg::removeChosen()
{
    // m_choice is hidden in a restricted dialog, where the Delete key and a double click must not
    // take a column away.
    if (m_active->currentItem() && m_active->count() > 1 && !m_choice->isHidden())
        delete m_active->takeItem(m_active->currentRow()); // NOLINT: taken items are the caller's
}

void TChangeColsDlg::move(int step)
{
    const int from = m_active->currentRow();
    if (from < 0 || from + step < 0 || from + step >= m_active->count())
        return;
    // The place counts in the list without the taken item. From A, B, C with B moved by 1, taking
    // B leaves A, C, and inserting at 2 gives A, C, B.
    m_active->insertItem(from + step, m_active->takeItem(from));
    // Taking the item made another one current; setting it back lets the user move the same column
    // on.
    m_active->setCurrentRow(from + step);
}

void TChangeColsDlg::chooseFont()
{
    // There is a current item, since the button sits in the column box, which is disabled without
    // one.
    const QListWidgetItem *item = m_active->currentItem();
    bool chosen = false;
    QFont font = QFontDialog::getFont(&chosen, columnOf(*item).font.value_or(m_grid.font()), this);
    if (!chosen)
        return;
    QString restored;
    // A name or size fixed by the caller is put back and the user is told. With a fixed size of 8,
    // choosing 12 bold gives 8 bold; an empty name or a size of 0 fixes nothing.
    if (!m_fontName.isEmpty() && font.family() != m_fontName) {
        font.setFamily(m_fontName);
        restored += "\r- nazwa: " + m_fontName;
    }
    if (m_fontSize > 0 && font.pointSize() != m_fontSize) {
        font.setPointSize(m_fontSize);
        restored += "\r- rozmiar: " + QString::number(m_fontSize);
    }
    if (!restored.isEmpty())
        WarningMsg("Przywrócono domyślne ustawienia czcionki" + restored);
    change([&](GridColumn &column) { column.font = font; });
}

void TChangeColsDlg::chooseColor()
{
    const QColor color = QColorDialog::getColor(m_color->palette().color(QPalette::Window), this);
    // An invalid colour means that the user cancelled.
    if (!color.isValid())
        return;
    change([&](GridColumn &column) { column.color = color; });
    // change() writes only to the item, so the sample has to be painted again. Its palette is also
    // where the next colour dialog starts.
    showColumn();
}

void TChangeColsDlg::askDefaults()
{
    // Only closes the dialog with its own result; restoring the columns and the window's size is
    // up to the caller of Execute().
    if (userAgrees("Przywrócić ustawienia domyślne wszystkich kolumn i rozmiaru okna?"))
        done(Defaults);
}

// --- Keys ------------------------------------------------------------------------------------------------------------

void TChangeColsDlg::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F1 && program().showHelp)
        program().showHelp("315");
    else
        QDialog::keyPressEvent(event);
}

bool TChangeColsDlg::eventFilter(QObject *watched, QEvent *event)
{
    // The filter sees the lists' keys before they do. Returning true keeps a key from the list, as
    // Shift with an arrow would otherwise move its current row as well.
    if (event->type() != QEvent::KeyPress)
        return false;
    const auto &key = static_cast<QKeyEvent &>(*event);
    // 0 stands for any other key, so that only the two arrows can reach move().
    const int step = key.key() == Qt::Key_Up ? -1 : key.key() == Qt::Key_Down ? 1 : 0;
    if (watched == m_all && key.key() == Qt::Key_Insert && m_all->currentItem())
        add(m_all->currentItem()->data(Qt::UserRole).toString());
    else if (watched == m_active && key.key() == Qt::Key_Delete)
        removeChosen();
    else if (watched == m_active && step != 0 && key.modifiers() & Qt::ShiftModifier && m_order->isVisible())
        move(step);
    else
        return false;
    return true;
}
