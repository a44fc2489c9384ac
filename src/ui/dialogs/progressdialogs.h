#pragma once

#include "core/progress.h"
#include <QElapsedTimer>
#include <array>
#include <memory>

class TProgress;

/// Shows long work of the running program: a dialog for the first level and one below it for the second, once the work
/// takes a while. Until it ends nothing else can be clicked or typed into. In force for its lifetime.
class ProgressDialogs : public ProgressView {
public:
    ProgressDialogs();
    ~ProgressDialogs() override;

    void begin(int level, bool dialog, const QString &caption, const QString &message, bool mayBreak) override;
    void message(int level, const QString &text) override;
    void position(int level, int percent, int remaining, int elapsed) override;
    void breathe() override;
    bool breakRequested(int level) const override;
    void end(int level) override;

    int appearAfter = 200; ///< milliseconds

private:
    struct Level {
        QString caption, message;
        bool mayBreak = false;
        QElapsedTimer time; ///< invalid: it has no dialog
        std::unique_ptr<TProgress> dialog; ///< null: not yet
    };
    void show(Level &level);

    std::array<Level, 2> m_levels;
    QElapsedTimer m_lastBreath;
};
