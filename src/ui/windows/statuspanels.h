#pragma once

#include <QIcon>
#include <QWidget>
#include <functional>

class QLabel;

/// The status line at the bottom of a window: panels with a text or an icon, the last one as wide as the rest. A panel
/// without both takes no room. Windows add panels by writing to the next number.
class StatusPanels : public QWidget {
public:
    explicit StatusPanels(QWidget *parent = nullptr);

    void setText(int panel, const QString &text);
    QString text(int panel) const;
    /// The texts from this panel on, for printouts: "AKTYWNE, TYLKO PODŚWIETLONE POZYCJE".
    QString rowsText(int from, bool highlightedOnly) const;
    void setIcon(int panel, const QIcon &icon);
    void setHint(int panel, const QString &hint);
    int count() const { return int(m_panels.size()); }

    std::function<void(int panel)> click;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QLabel &panel(int number);
    QList<QLabel *> m_panels;
};
