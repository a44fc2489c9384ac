#include "app/serverwaitbox.h"

#include "app/logon.h"
#include "base/polish.h"
#include "database/databasefolder.h"
#include "engine/server/serverlogins.h"
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QMouseEvent>
#include <QPushButton>
#include <QThread>
#include <QVBoxLayout>

namespace {

class WaitDialog : public QDialog {
public:
    explicit WaitDialog(bool &isGivenUp)
        : QDialog(nullptr, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint), text(new QLabel),
          giveUp(new QPushButton("&Przerwij")), m_isGivenUp(isGivenUp)
    {
        setObjectName("ServerWait");
        setWindowTitle(ProgramName);
        setWindowModality(Qt::ApplicationModal);
        text->setWordWrap(true);
        text->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
        giveUp->setAutoDefault(false);
        giveUp->setFocusPolicy(Qt::NoFocus); // the box comes while somebody types
        connect(giveUp, &QPushButton::clicked, this, &WaitDialog::reject);
        auto *layout = new QVBoxLayout(this);
        layout->addWidget(text);
        layout->addWidget(giveUp, 0, Qt::AlignCenter);
        layout->setSizeConstraint(QLayout::SetFixedSize);
    }
    void reject() override { m_isGivenUp = true; }

    QLabel *const text;
    QPushButton *const giveUp;

private:
    bool &m_isGivenUp;
};

QString textOf(const ServerWait &wait)
{
    const QString computer = "Komputer " + PolishUpperCase(wait.computer);
    const QString since = "\n\nCzas oczekiwania: " + QString::number(wait.seconds) + " s";
    return wait.isCutOff
        ? computer
            + ", który przechowuje dane, nie odpowiada. Sprawdź, czy jest włączony i czy działa sieć.\n\n"
              "Program próbuje się połączyć i będzie pracował dalej, gdy tylko to się uda."
            + since
        : computer + " jeszcze nie odpowiedział. Program będzie pracował dalej, gdy tylko otrzyma odpowiedź." + since;
}

} // namespace

ServerWaitBox::ServerWaitBox()
{
    setServerWaitView(this);
}

ServerWaitBox::~ServerWaitBox()
{
    setServerWaitView(nullptr);
}

void ServerWaitBox::stopOthers()
{
    if (m_still.isEmpty())
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->updatesEnabled()) {
                window->setUpdatesEnabled(false);
                m_still.append(window);
            }
    QApplication::instance()->installEventFilter(this);
}

/// A report may take a while: it only lets the windows of the program answer.
bool ServerWaitBox::waits(const ServerWait &wait)
{
    constexpr int quietly = 8; // seconds
    stopOthers();
    if (wait.isCutOff || wait.seconds >= quietly)
        show(wait);
    QApplication::processEvents(m_box ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    QApplication::instance()->removeEventFilter(this);
    return !m_isGivenUp;
}

/// No event loop of its own: it would never rest while timers of windows that stand still are due.
QString ServerWaitBox::newPassword(bool isWrong)
{
    auto dialog = std::make_unique<TUserPass>(serverUser());
    auto *text = new QLabel(QString(isWrong ? "Błędne hasło." : "Hasło zostało zmienione.")
                            + " Podaj nowe, a program będzie pracował dalej.");
    static_cast<QVBoxLayout *>(dialog->layout())->insertWidget(0, text);
    QString password;
    dialog->logOn = [&](const QString &, const QString &typed) {
        if (typed.isEmpty())
            throw AbortError();
        password = PolishUpperCase(typed);
    };
    stopOthers();
    dialog->setWindowModality(Qt::ApplicationModal);
    m_box = std::move(dialog);
    for (m_box->show(); m_box->isVisible(); QThread::msleep(10))
        QApplication::processEvents();
    QApplication::instance()->removeEventFilter(this);
    m_box.reset();
    return password;
}

void ServerWaitBox::show(const ServerWait &wait)
{
    if (!m_box)
        m_box = std::make_unique<WaitDialog>(m_isGivenUp);
    static_cast<WaitDialog &>(*m_box).text->setText(textOf(wait));
    m_box->show();
}

void ServerWaitBox::isOver()
{
    m_box.reset();
    m_isGivenUp = false;
    for (const QPointer<QWidget> &window : std::exchange(m_still, {}))
        if (window)
            window->setUpdatesEnabled(true);
    for (const QPointer<QObject> &object : std::exchange(m_toDelete, {}))
        if (object)
            object->deleteLater();
}

/// Qt would close an open list when the box comes up, and who waits may be painting it.
bool ServerWaitBox::eventFilter(QObject *receiver, QEvent *event)
{
    for (const QObject *part = receiver; part && m_box; part = part->parent()) // its help, too
        if (part == m_box.get())
            return false;
    const auto *widget = qobject_cast<const QWidget *>(receiver);
    switch (event->type()) {
    case QEvent::Timer: // comes again
        return true;
    case QEvent::DeferredDelete:
        m_toDelete.append(receiver);
        return true;
    case QEvent::Close:
        event->ignore();
        return widget;
    default:
        if (!widget || !event->isInputEvent())
            return false;
        takeFromList(*event);
        return true;
    }
}

/// An open list has the mouse and the keys of the whole program.
void ServerWaitBox::takeFromList(QEvent &event)
{
    if (!m_box)
        return;
    if (event.type() == QEvent::KeyPress)
        QApplication::sendEvent(m_box->focusWidget() ? m_box->focusWidget() : m_box.get(), &event);
    if (event.type() != QEvent::MouseButtonPress)
        return;
    const QPointF at = static_cast<const QMouseEvent &>(event).globalPosition();
    if (auto *button = qobject_cast<QPushButton *>(m_box->childAt(m_box->mapFromGlobal(at).toPoint())))
        button->click();
}
