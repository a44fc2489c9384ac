#include "ui/controls/lookupcombo.h"

#include "core/exceptions.h"
#include "core/messages.h"
#include "core/program.h"
#include "core/qztable.h"
#include "ui/controls/accesskeys.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/guarded.h"
#include "ui/controls/lookuplist.h"
#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>
#include <QStylePainter>

static const Qt::KeyboardModifiers anyModifier = Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier;

QzDBLookupComboBox::QzDBLookupComboBox(QWidget *parent) : QComboBox(parent), DBControl(static_cast<QWidget &>(*this))
{
    setMinimumContentsLength(12);
}

QzDBLookupComboBox::QzDBLookupComboBox(DataSource &source, const QString &field, QWidget *parent)
    : QzDBLookupComboBox(parent)
{
    bind(&source, field);
}

QzDBLookupComboBox::~QzDBLookupComboBox()
{
    if (m_list)
        m_list->closed = nullptr;
}

/// The dataset that the field's owner gave it. Where it gave none, or the user's group sees only some of the rows, the
/// combo opens a table of its own: a hidden row is still shown by name where it is in use, but not offered.
Dataset *QzDBLookupComboBox::list() const
{
    const Field *shown = field();
    Dataset *given = shown ? shown->lookupDataset : nullptr;
    auto *shared = dynamic_cast<QzTable *>(given);
    if (given && !shared) {
        if (!given->active())
            given->open();
        return given;
    }
    const QString name = shared ? shared->tableName() : shown ? shown->lookup.from : QString();
    if (name.isEmpty())
        return nullptr;
    if (!m_table)
        m_table = std::make_unique<QzTable>(name);
    if (program().applyTableRights)
        program().applyTableRights(*m_table);
    if (shared && m_table->RightsFilter.isEmpty()) {
        shared->EnsureOpen();
        return shared;
    }
    if (shared) {
        m_table->WindowFilter = shared->WindowFilter;
        m_table->setIndexName(shared->indexName());
    } else {
        m_table->WindowFilter = ListFilter;
        m_table->setIndexName(ListOrder);
    }
    m_table->EnsureOpen();
    m_table->applyFilterParts(QzTable::WindowPart | QzTable::RightsPart);
    return m_table.get();
}

Field *QzDBLookupComboBox::targetField() const
{
    const Field *shown = field();
    return shown ? shown->dataset().findField(shown->lookup.key) : nullptr;
}

// --- The value -------------------------------------------------------------------------------------------------------

void QzDBLookupComboBox::showField(const Field *field)
{
    m_text = field ? field->displayText() : QString();
    update();
}

void QzDBLookupComboBox::storeField(Field &field)
{
    field.setValue(m_chosen);
}

void QzDBLookupComboBox::Choose(const QVariant &key)
{
    m_chosen = key;
    typedAndDone();
}

void QzDBLookupComboBox::ClearValue()
{
    const Field *key = targetField();
    if (MayClear && key && !key->isNull())
        Choose({});
}

void QzDBLookupComboBox::OpenLibrary(int key)
{
    const Field *target = targetField();
    if (!target || !OnKartotekaClick || !mayWrite(*target))
        return;
    const int before = target->asInteger();
    try {
        const int chosen = OnKartotekaClick(key, before);
        if (chosen == before)
            target->dataset().lookUpAgain(); // its row may have been edited
        else
            Choose(chosen == 0 ? QVariant() : QVariant(chosen));
    } catch (const AbortError &) {
        throw;
    } catch (const Error &error) {
        ErrorMsg("Błąd wywołania biblioteki:\r\n\r\n" + reasonOf(error));
    }
}

// --- The list --------------------------------------------------------------------------------------------------------

bool QzDBLookupComboBox::isOpen() const
{
    return m_list && m_list->isVisible();
}

void QzDBLookupComboBox::showPopup()
{
    guarded([this] {
        const Field *target = targetField();
        if (isOpen() || !target || !mayWrite(*target))
            return;
        if (OnDropDown)
            OnDropDown();
        Dataset *table = list();
        if (!table)
            return;
        if (!table->isEditing())
            table->refresh(); // rows of other users and of the dictionary
        const LookupDef &lookup = field()->lookup;
        m_list = new LookupList(*table, ListFields.isEmpty() ? QStringList(lookup.result) : ListFields, this);
        m_list->setAttribute(Qt::WA_DeleteOnClose);
        m_list->library->setVisible(Kartoteka && OnKartotekaClick);
        connect(m_list->library, &QPushButton::clicked, this, [this] {
            closeList(false);
            guarded([this] { OpenLibrary(); });
        });
        m_list->searched = Searched;
        m_list->offersNew = bool(OnUnknown);
        m_list->accepted = [this] { closeList(true); };
        m_list->closed = [this] {
            if (m_table)
                m_table->close(); // an open table would keep the user from changing the firm
            if (OnCloseUp)
                guarded(OnCloseUp);
        };
        m_list->keyDown = [this](QKeyEvent &key) { return listKey(key); };
        const int row = target->isNull() ? -1 : rowWith(*table, lookup.fromKey, target->value());
        m_list->setCurrentRow(std::max(row, 0));
        m_list->drop(*this, DropDownRows);
    });
}

int QzDBLookupComboBox::rowWith(const Dataset &table, const QString &field, const QVariant &value)
{
    const Field &key = table[field];
    for (int row = 0; row < table.recordCount(); ++row) {
        const RowPeek peek(table, row);
        if (key.value() == value)
            return row;
    }
    return -1;
}

bool QzDBLookupComboBox::closeList(bool accept)
{
    if (!isOpen())
        return false;
    std::optional<QVariant> key;
    guarded([&] {
        const int row = m_list->currentRow();
        const Dataset *table = accept ? list() : nullptr;
        if (!table || row < 0 || row >= table->recordCount())
            return;
        const RowPeek peek(*table, row);
        key = (*table)[field()->lookup.fromKey].value();
    });
    const QString unknown = accept && !key && OnUnknown ? m_list->typed() : QString();
    m_list->close();
    bool chosen = false;
    guarded([&] {
        if (!unknown.isEmpty())
            key = OnUnknown(unknown);
        if (!key || key->toInt() == 0)
            return;
        if (*key != targetField()->value())
            Choose(*key);
        chosen = true;
    });
    return chosen;
}

/// Keys of the open list, before the list.
bool QzDBLookupComboBox::listKey(QKeyEvent &key)
{
    const bool plain = !(key.modifiers() & anyModifier);
    switch (key.key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        if (closeList(true) && (!isEnter(key) || enterMovesFocus())) { // and on to the next control
            QKeyEvent again(QEvent::KeyPress, key.key(), key.modifiers(), key.text());
            QApplication::sendEvent(this, &again);
        }
        return true;
    case Qt::Key_F4:
        closeList(true);
        return true;
    case Qt::Key_Escape:
        closeList(false);
        if (key.modifiers() & Qt::ShiftModifier)
            guarded([this] { ClearValue(); });
        return true;
    case Qt::Key_F2:
    case Qt::Key_Insert:
    case Qt::Key_F6:
    case Qt::Key_F7:
        if (plain && Kartoteka && OnKartotekaClick) {
            closeList(false);
            guarded([this, code = key.key()] { OpenLibrary(code == Qt::Key_F2 ? 0 : code); });
        }
        return true;
    default:
        if ((key.modifiers() & anyModifier) != Qt::AltModifier || key.key() < Qt::Key_A || key.key() > Qt::Key_Z)
            return false;
        closeList(true);
        useAccessKey(*window(), QChar(key.key()));
        return true;
    }
}

// --- The closed combo ------------------------------------------------------------------------------------------------

void QzDBLookupComboBox::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool plain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    const bool character = plain && !event->text().isEmpty() && event->text().at(0).isLetterOrNumber();
    if (character || key == Qt::Key_Up || key == Qt::Key_Down) {
        showPopup();
        if (character && isOpen())
            m_list->type(event->text());
    } else if (key == Qt::Key_F2 && !(event->modifiers() & anyModifier) && Kartoteka && OnKartotekaClick && field()
               && field()->dataset().isEditing()) {
        guarded([this] { OpenLibrary(); });
    } else if (plain && (key == Qt::Key_Delete || key == Qt::Key_Backspace))
        guarded([this] { ClearValue(); });
    else
        event->ignore(); // the window's
}

void QzDBLookupComboBox::initStyleOption(QStyleOptionComboBox *option) const
{
    QComboBox::initStyleOption(option);
    const bool searching = isOpen() && !m_list->typed().isEmpty(); // what was typed is seen, as nowhere else
    option->currentText = searching ? m_list->typed() : m_text;
}

void QzDBLookupComboBox::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}
