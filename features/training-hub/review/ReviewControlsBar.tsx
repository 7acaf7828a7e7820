/*
 * Draws the bar that controls a review: the choice of mode, the controls of that mode, and the
 * exit. Playing offers steps, speed, a progress slider and a caption, while a static review moves
 * from round to round. Nothing is kept here; each control calls the review session, and the new
 * state comes back through the active review.
 */
import { ChevronLeft, ChevronRight, Pause, Play, StepBack, StepForward, X } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Slider } from '#app/kit/form/value/Slider.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { SpeedButton } from '#chart/host/replay/SpeedButton.tsx'
import {
  exitDrillReview,
  focusReviewRound,
  pauseReview,
  resumeReview,
  seekReview,
  showReviewStatic,
  startReviewPlay,
  stepReview,
} from '#features/training/review/drillReviewSession.ts'
import type { ReviewCursorModel } from '#features/training/review/reviewCursor.ts'
import { formatReviewOpCaption, lastReviewOpNear } from '#features/training/review/reviewModel.ts'
import { useChartInstrumentTitle } from '#state/workspace/replay/useTrainingBlindStore.ts'
import type { ActiveDrillReview, DrillReviewMode } from '#state/workspace/replay/useDrillReviewStore.ts'

const MODES: readonly DrillReviewMode[] = ['static', 'play']

interface ReviewControlsProps {
  active: ActiveDrillReview
  model: ReviewCursorModel
}

/** Below the chart: how a review is shown, where it stands, and the way out. */
export function ReviewControlsBar({ active, model }: ReviewControlsProps) {
  const { t } = useI18n()
  const { mode, symbol } = active
  const { title } = useChartInstrumentTitle(0)(symbol)
  const text = (name: string, values?: Record<string, number>) => t(`drillReviewUi.controls.${name}`, values)
  const chooseMode = (chosen: DrillReviewMode) => {
    if (chosen === 'play') return startReviewPlay()
    // Dropping the focus makes the chart fit the operations of the whole review, not the round
    // that was last looked at.
    focusReviewRound(null)
    showReviewStatic()
  }
  return (
    <div className="replay-bar drill-review__bar">
      <div className="replay-controls" role="group" aria-label={text('aria')}>
        <strong className="drill-review__title">{title}</strong>
        <Segmented
          aria-label={text('modeAria')}
          value={mode}
          options={MODES.map((value) => ({ value, label: text(value === 'static' ? 'modeStatic' : 'modePlay') }))}
          onChange={chooseMode}
        />
        <span className="replay-bar__divider" />
        {mode === 'play' ? <PlayControls active={active} model={model} /> : <RoundControls active={active} />}
        <span className="replay-bar__divider" />
        <Control icon={X} label={text('exit')} onClick={exitDrillReview} />
      </div>
    </div>
  )
}

function PlayControls({ active, model }: ReviewControlsProps) {
  const { t } = useI18n()
  const { cursor, playing, bars, timeline } = active
  const text = (name: string, values?: Record<string, number>) => t(`drillReviewUi.controls.${name}`, values)
  // The index of the last finished bar in the shown timeframe, one less than the number done. With
  // none done it stays at 0.
  const shown = Math.max(0, model.doneAt(cursor) - 1)
  // Progress is counted from the question's first bar, not from the history before it. With first
  // 20, 80 bars in total and 26 done, shown is 25 and the text says bar 6 of 60. With 15 done, the
  // slider stays at 20 and the text at bar 1.
  const first = model.viewIndexOf(timeline.startIndex)
  const step = (direction: 1 | -1) => {
    pauseReview()
    stepReview(direction)
  }
  const [from, to] = model.stepRange(cursor)
  // Looks back from the end of the current step by the step's own width, so the caption fits what
  // the last step has brought into view.
  const op = lastReviewOpNear(timeline, to, to - from)
  // The operation's bar, counted from 1 at the question's start: view index 24 with first 20 gives
  // 5. An operation before the start counts as 1. Without an operation there is no number, and no
  // caption uses it.
  const stepNo = op && Math.max(1, model.viewIndexOf(op.barIndex) - first + 1)
  return (
    <>
      <Control
        icon={StepBack}
        label={text('stepBack')}
        isOff={model.prev(cursor) === cursor}
        onClick={() => step(-1)}
      />
      <Control
        icon={playing ? Pause : Play}
        label={text(playing ? 'pause' : 'play')}
        onClick={playing ? pauseReview : resumeReview}
      />
      <Control
        icon={StepForward}
        label={text('stepForward')}
        isOff={cursor >= bars.length - 1}
        onClick={() => step(1)}
      />
      <SpeedButton />
      <Slider
        className="drill-review__progress"
        aria-label={text('progress')}
        min={first}
        max={model.total - 1}
        value={Math.max(first, shown)}
        valueText={text('barCount', { n: Math.max(1, shown - first + 1), total: Math.max(1, model.total - first) })}
        onChange={(viewIndex) => {
          // The timer must stop first, or it would move the cursor on from the place the user is
          // choosing. The slider's value is an index in the shown timeframe, not in the base bars.
          pauseReview()
          seekReview(viewIndex)
        }}
      />
      <p role="status" className="drill-review__caption">
        {op && formatReviewOpCaption(op, timeline, t, stepNo!)}
      </p>
    </>
  )
}

function RoundControls({ active: { timeline, focusRoundNo } }: { active: ActiveDrillReview }) {
  const { t } = useI18n()
  // A round counts once it has filled, as it does beside the chart of the question.
  const rounds = timeline.rounds.filter(({ entryIndex }) => entryIndex !== null)
  const text = (name: string, values?: Record<string, number>) => t(`drillReviewUi.controls.${name}`, values)
  // It is -1 when no round is in focus, and also when the one in focus has not filled.
  const index = rounds.findIndex(({ roundNo }) => roundNo === focusRoundNo)
  // Goes round at both ends. With three rounds, next from the last is 3 % 3 = 0, the first; back
  // from the first is -1, which at() reads as the last. Without a focus, next starts at the first
  // and back at the last. An empty list gives null.
  const focus = (next: number) => focusReviewRound(rounds.at(next % rounds.length)?.roundNo ?? null)
  const isOff = rounds.length === 0
  return (
    <>
      <Control
        icon={ChevronLeft}
        label={text('prevRound')}
        isOff={isOff}
        onClick={() => focus(Math.max(index, 0) - 1)}
      />
      <Control icon={Play} label={text('play')} onClick={startReviewPlay} />
      <Control icon={ChevronRight} label={text('nextRound')} isOff={isOff} onClick={() => focus(index + 1)} />
      <span className="drill-review__count">
        {index < 0
          ? t('miscUi.training.facts.sessionShort', { count: rounds.length })
          : text('roundCount', { n: index + 1, total: rounds.length })}
      </span>
    </>
  )
}

interface ControlProps {
  icon: Glyph
  label: string
  isOff?: boolean
  onClick: () => void
}

/**
 * Only aria-disabled is set, so that the button can still be focused and show its tooltip. That
 * attribute doesn't stop clicks, which is why the handler is taken away as well.
 */
function Control({ icon, label, isOff = false, onClick }: ControlProps) {
  return (
    <Tooltip content={label}>
      <IconButton
        icon={<Icon icon={icon} />}
        aria-label={label}
        aria-disabled={isOff}
        onClick={isOff ? undefined : onClick}
      />
    </Tooltip>
  )
}
