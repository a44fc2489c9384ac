#include "app/serverwaitbox.h"

#include "base/polish.h"
#include "data/databasefolder.h"
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QPushButton>
#include <QTimerEvent>
#include <QVBoxLayout>

static const QWidget *box = nullptr;
static bool isWaiting = false;

namespace {

class WaitDialog : public QDialog {
public:
    explicit WaitDialog(bool &isGivenUp)
        : QDialog(nullptr, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint), text(new QLabel),
          m_isGivenUp(isGivenUp)
    {
        setObjectName("ServerWait");
        setWindowTitle(ProgramName);
        setWindowModality(Qt::ApplicationModal);
        text->setWordWrap(true);
        text->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
        auto *giveUp = new QPushButton("&Przerwij");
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

/// A report may take a while: it only lets the windows of the program answer.
bool ServerWaitBox::waits(const ServerWait &wait)
{
    constexpr int quietly = 8; // seconds
    if (m_still.isEmpty())
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->updatesEnabled()) {
                window->setUpdatesEnabled(false);
                m_still.append(window);
            }
    isWaiting = true;
    if (wait.isCutOff || wait.seconds >= quietly)
        show(wait);
    QApplication::processEvents(m_box ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    isWaiting = false;
    return !m_isGivenUp;
}

void ServerWaitBox::show(const ServerWait &wait)
{
    if (!m_box) {
        m_box = std::make_unique<WaitDialog>(m_isGivenUp);
        box = m_box.get();
    }
    static_cast<WaitDialog &>(*m_box).text->setText(textOf(wait));
    m_box->show();
}

void ServerWaitBox::isOver()
{
    box = nullptr;
    m_box.reset();
    m_isGivenUp = false;
    for (const QPointer<QWidget> &window : std::exchange(m_still, {}))
        if (window)
            window->setUpdatesEnabled(true);
}

bool ServerWaitBox::holdsBack(const QObject &receiver, const QEvent &event)
{
    if (!isWaiting || event.type() != QEvent::Timer)
        return false;
    const auto *widget = qobject_cast<const QWidget *>(&receiver);
    return !widget || !box || (widget != box && !box->isAncestorOf(widget));
}
