#include "ui/controls/navigator.h"

#include "core/messages.h"
#include "ui/controls/guarded.h"
#include "ui/controls/icons.h"
#include <QBoxLayout>
#include <QKeyEvent>
#include <QToolButton>

namespace {

struct ButtonKind {
    const char *icon;
    const char *text; ///< where the theme has no icon
    const char *hint;
};

// In the order of TNavigateBtnX.
constexpr ButtonKind kinds[] = {
    {"go-first", "|<", "Pierwszy"},
    {"media-seek-backward", "<<", "50 pozycji do tyłu"},
    {"go-previous", "<", "Poprzedni"},
    {"go-next", ">", "Następny"},
    {"media-seek-forward", ">>", "50 pozycji do przodu"},
    {"go-last", ">|", "Ostatni"},
    {"list-add", "+", "Nowy"},
    {"list-remove", "-", "Usuń"},
    {"document-edit", "...", "Popraw"},
    {"dialog-ok-apply", "OK", "Wprowadź zmiany"},
    {"dialog-cancel", "x", "Anuluj zmiany"},
    {"view-refresh", "()", "Odśwież"},
    {"bookmark-new", "*", "Zaznacz pozycję"},
    {"go-jump", "->", "Idź do znacznika"},
};

} // namespace

TDBXNavigator::TDBXNavigator(QWidget *parent) : QWidget(parent)
{
    auto *layout = bareLayout<QHBoxLayout>(this);
    layout->setSpacing(0);
    for (const ButtonKind &kind : kinds) {
        const auto which = TNavigateBtnX(m_buttons.size());
        auto *button = new QToolButton(this);
        button->setAutoRaise(true);
        setIconOrText(*button, kind.icon, kind.text);
        button->setToolTip(kind.hint);
        button->setFocusPolicy(Qt::NoFocus);
        if (which == nbxPrior || which == nbxNext) {
            button->setAutoRepeat(true);
            button->setAutoRepeatDelay(400);
            button->setAutoRepeatInterval(100);
        }
        connect(button, &QToolButton::clicked, this, [this, which] { guarded([=, this] { BtnClick(which); }); });
        button->installEventFilter(this);
        layout->addWidget(button);
        m_buttons.append(button);
        m_enabled.insert(which);
    }
    focusButton(nbxFirst);
    update();
}

TDBXNavigator::~TDBXNavigator()
{
    SetDataSource(nullptr);
}

void TDBXNavigator::SetDataSource(DataSource *source)
{
    if (m_source)
        m_source->ignore(m_listener);
    m_source = source;
    if (m_source)
        m_listener = m_source->listen([this](DataEvent event, Field *) {
            if (event != DataEvent::FieldChanged && event != DataEvent::UpdateRecord)
                update();
        });
    update();
}

void TDBXNavigator::SetVisibleButtons(const NavigatorButtons &buttons)
{
    for (int i = 0; i < m_buttons.size(); ++i)
        m_buttons[i]->setVisible(buttons.contains(TNavigateBtnX(i)));
    if (!buttons.isEmpty() && !buttons.contains(TNavigateBtnX(m_buttons.indexOf(focusProxy()))))
        focusButton(*std::min_element(buttons.begin(), buttons.end()));
}

void TDBXNavigator::SetEnabledButtons(const NavigatorButtons &buttons)
{
    if (m_enabled == buttons)
        return;
    m_enabled = buttons;
    update();
}

void TDBXNavigator::SetJump(int rows)
{
    m_jump = rows;
    const QString jump = QString::number(rows);
    setHints({"Pierwszy", jump + " pozycji do tylu", "Poprzedni", "Następny", jump + " pozycji do przodu", "Ostatni",
              "Nowy", "Usuń", "Popraw", "Wprowadź zmiany", "Anuluj zmiany", "Odswież", "Ustaw znacznik",
              "Idź do znacznika"});
}

void TDBXNavigator::setHints(const QStringList &hints)
{
    for (int i = 0; i < m_buttons.size(); ++i)
        m_buttons[i]->setToolTip(hints.value(i).isEmpty() ? kinds[i].hint : hints[i]);
}

bool TDBXNavigator::isButtonEnabled(TNavigateBtnX button) const
{
    return m_buttons[button]->isEnabled();
}

void TDBXNavigator::PressButton(TNavigateBtnX button)
{
    m_buttons[button]->setCheckable(true);
    m_buttons[button]->setChecked(true);
}

void TDBXNavigator::ReleaseButtons()
{
    for (QToolButton *button : m_buttons)
        button->setCheckable(false);
}

void TDBXNavigator::BtnClick(TNavigateBtnX button)
{
    Dataset *dataset = m_source ? m_source->dataset() : nullptr;
    m_buttons[button]->setCheckable(false); // no longer held down, unless `BeforeAction` wants it
    if (dataset && dataset->active() && !(BeforeAction && BeforeAction(button)))
        act(button, *dataset);
    if (OnClick)
        OnClick(button);
}

void TDBXNavigator::act(TNavigateBtnX button, Dataset &dataset)
{
    switch (button) {
    case nbxFirst:
        return dataset.first();
    case nbxRW:
        dataset.moveBy(-m_jump);
        return;
    case nbxPrior:
        return dataset.prior();
    case nbxNext:
        return dataset.next();
    case nbxFF:
        dataset.moveBy(m_jump);
        return;
    case nbxLast:
        return dataset.last();
    case nbxInsert:
        return dataset.insert();
    case nbxDelete:
        if (!ConfirmDelete || ConfirmMsg("Usunąć pozycję?", Buttons::OkCancel) == Answer::Ok)
            dataset.remove();
        return;
    case nbxEdit:
        return dataset.edit();
    case nbxPost:
        return dataset.post();
    case nbxCancel:
        return dataset.cancel();
    case nbxRefresh:
        return dataset.refresh();
    case nbxMark:
        m_mark = dataset.bookmark();
        return update();
    case nbxGoto:
        dataset.gotoBookmark(m_mark);
        return;
    }
}

void TDBXNavigator::update()
{
    const Dataset *dataset = m_source ? m_source->dataset() : nullptr;
    const bool active = dataset && dataset->active();
    const bool modify = active && dataset->canModify();
    const bool editing = active && dataset->isEditing();
    const bool browsing = active && !editing;
    const bool back = active && !dataset->bof();
    const bool on = active && !dataset->eof();
    const bool states[] = {back,
                           back,
                           back,
                           on,
                           on,
                           on,
                           modify,
                           modify && !dataset->isEmpty(),
                           modify && !editing,
                           modify && editing,
                           modify && editing,
                           modify,
                           browsing,
                           browsing && !m_mark.isNull()};
    for (int i = 0; i < m_buttons.size(); ++i)
        m_buttons[i]->setEnabled(states[i] && m_enabled.contains(TNavigateBtnX(i)));
}

/// One button at a time can be reached by Tab; the arrow keys choose it.
void TDBXNavigator::focusButton(int index)
{
    for (QToolButton *button : m_buttons)
        button->setFocusPolicy(Qt::NoFocus);
    m_buttons[index]->setFocusPolicy(Qt::TabFocus);
    setFocusProxy(m_buttons[index]);
}

bool TDBXNavigator::eventFilter(QObject *watched, QEvent *event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    const int step = key == Qt::Key_Left ? -1 : key == Qt::Key_Right ? 1 : 0;
    if (step == 0)
        return false;
    for (qsizetype i = m_buttons.indexOf(watched) + step; i >= 0 && i < m_buttons.size(); i += step)
        if (!m_buttons[i]->isHidden()) {
            focusButton(int(i));
            m_buttons[i]->setFocus();
            break;
        }
    return true;
}
