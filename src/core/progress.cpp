#include "core/progress.h"

#include <QElapsedTimer>
#include <cmath>
#include <vector>

namespace {

struct Level {
    bool dialog = false;
    QString caption;
    QString message;
    double stepSize = 0; ///< percent
    double position = 0;
    int shown = 0;
    QElapsedTimer time;
};

std::vector<Level> levels;
ProgressView *view = nullptr;

constexpr size_t deepestShown = 2;

/// The level that steps count for; null when it shows no dialog.
Level *shownLevel()
{
    return view && !levels.empty() && levels.size() <= deepestShown && levels.back().dialog ? &levels.back() : nullptr;
}

void moveTo(Level &level, double position)
{
    level.position = position;
    const int percent = int(std::lround(position));
    if (percent == level.shown)
        return;
    const int elapsed = int(level.time.elapsed() / 1000);
    // An estimate makes sense once the bar has moved by more than two steps.
    const bool canTell = percent > 0 && percent <= 100 && percent > std::lround(level.stepSize) * 2;
    level.shown = percent;
    view->position(int(levels.size()), percent,
                   canTell ? int((100 - percent) * level.time.elapsed() / percent / 1000) : -1, elapsed);
}

} // namespace

ProgressView *setProgressView(ProgressView *newView)
{
    return std::exchange(view, newView);
}

void ProgressBegin(int threshold, int steps, const QString &caption, bool breakForbidden, const QString &message)
{
    Level level;
    level.dialog = steps >= threshold;
    level.caption = caption;
    level.message = message;
    level.stepSize = steps > 0 ? 100.0 / steps : 0;
    level.time.start();
    levels.push_back(level);
    if (view && levels.size() <= deepestShown)
        view->begin(int(levels.size()), level.dialog, caption, message + " . . .", !breakForbidden);
}

void ProgressStep(const QString &newMessage)
{
    Level *level = shownLevel();
    if (!level)
        return;
    view->breathe();
    if (level->stepSize == 0)
        return;
    if (!newMessage.isEmpty() && newMessage != level->message) {
        level->message = newMessage;
        view->message(int(levels.size()), newMessage);
    }
    moveTo(*level, level->position + level->stepSize);
}

void progressSetPosition(int stepsDone)
{
    Level *level = shownLevel();
    if (!level || level->stepSize == 0)
        return;
    moveTo(*level, level->stepSize * stepsDone);
    view->breathe();
}

bool ProgressBreakRequested()
{
    return shownLevel() && view->breakRequested(int(levels.size()));
}

void ProgressEnd()
{
    if (levels.empty())
        return;
    if (view && levels.size() <= deepestShown)
        view->end(int(levels.size()));
    levels.pop_back();
}

void progressBreathe()
{
    if (shownLevel())
        view->breathe();
}

QString progressCaption()
{
    return levels.empty() ? QString() : levels.front().caption;
}

Progress::Progress(int threshold, int steps, const QString &caption, const QString &message, Break mayBreak)
{
    ProgressBegin(threshold, steps, caption, mayBreak == NoBreak, message);
}

Progress::~Progress()
{
    ProgressEnd();
}

bool Progress::step(const QString &newMessage)
{
    ProgressStep(newMessage);
    return !broken();
}

void Progress::setPosition(int stepsDone)
{
    progressSetPosition(stepsDone);
}

bool Progress::broken() const
{
    return ProgressBreakRequested();
}
