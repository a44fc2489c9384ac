#pragma once

#include <QWidget>

/// The picture with a status line while the program starts. Afterwards the same window lies behind the program's
/// windows as their background, with the user's own picture.
class TSplashF : public QWidget {
    Q_OBJECT

public:
    TSplashF();
    ~TSplashF() override;

    void becomeBackground();
    void ApplyBackgroundSettings(); ///< picture and transparency from the user's settings

Q_SIGNALS:
    void closeWindowsAsked();
    void quitAsked();
    void hideAsked();
    void settingsAsked();

protected:
    void paintEvent(QPaintEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    bool m_background = false;
    QPixmap m_picture;
    QString m_status;
};
