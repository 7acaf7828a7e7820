/*
 * Draws the full training question, for the right panel and for the host below the chart, and
 * lends its playback buttons, action button and rate to the capsule. The dock comes down through
 * props. The parts read its changing state through useDock and send what the user does back as
 * calls on the dock, its plan or its playback. While the question goes on, the middle shows the
 * controls for the trade in the chosen style; once it is over, buttons to reveal, repeat, continue
 * or replace it stand there.
 */
import { Contrast, Minimize2, Pause, Play, RotateCcw, StepForward, X } from 'lucide-react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { SpeedButton } from '#chart/host/replay/SpeedButton.tsx'
import { formatTrainingPercent, returnTone } from '#features/training/archive/trainingFormat.ts'
import { TrainingPlanCard } from '#features/training/plan/TrainingPlanCard.tsx'
import { TrainingPlanSetup } from '#features/training/plan/TrainingPlanSetup.tsx'
import { TrainingShadeDialog } from '#features/training/plan/TrainingShadeDialog.tsx'
import { TrainingStyleSwitch } from '#features/training/plan/TrainingStyleSwitch.tsx'
import { useShownPlan } from '#features/training/plan/useShownPlan.ts'
import { TrainingQuickPanel } from '#features/training/quick/TrainingQuickPanel.tsx'
import { DrillStatusStrip } from '#features/training/results/DrillStatusStrip.tsx'
import { TrainingSessionStats } from '#features/training/results/TrainingSessionStats.tsx'
import { TrainingSettleCard } from '#features/training/results/TrainingSettleCard.tsx'
import { TrainingTradeSummary } from '#features/training/results/TrainingTradeSummary.tsx'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { requestTrainingQuestion, useDealing } from '#features/training/start/dealing.ts'
import { TrainingDealingProgress } from '#features/training/start/TrainingDealingProgress.tsx'
import { useTrainingFutureStore } from '#market-data/charts/research/useTrainingFutureStore.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { continueQuestion, hasLaterBars, hideFuture, redoQuestion, revealDrillFuture } from './questionEnd.ts'
import type { TrainingDock } from './TrainingDock.ts'
import { useTrainingDock } from './trainingDocks.ts'
import { TrainingScalePanel } from './TrainingScalePanel.tsx'
import { useDock, useProgress } from './useDock.ts'
import './TrainingBottomDock.css'

/** The question in the right panel. */
export function TrainingPane() {
  const dock = useTrainingDock((state) => state.dock)
  // Folding clears the passing pane. FloatingTraining watches the same field and then shows its
  // capsule over the chart.
  return dock && <TrainingBottomDock dock={dock} onFold={() => useAppStore.getState().setPassingPane(null)} />
}

export function TrainingBottomDock({ dock, onFold }: { dock: TrainingDock; onFold: () => void }) {
  const { t } = useI18n()
  const { run, figures, message, isActing, isOver, canPlay } = useDock(dock)
  // The parts below take both the run and its figures as given. The check follows the hooks,
  // because React needs them called in the same order on each rendering.
  if (!run || !figures) return null
  // Clearing is offered for a question that the page plays itself, while it goes on and has at
  // least one round. The button that ends the question becomes the primary one when no bar can be
  // played and no order is under way. Without the isActing test it would light up for the moment
  // in which an order holds up playback.
  return (
    <div className="training-dock">
      <PanelHeader
        title={t('miscUi.appShell.training')}
        count={<Progress dock={dock} run={run} />}
        actions={
          <>
            {!isOver && !dock.isServerRun && figures.roundCount > 0 && (
              <Action
                icon={RotateCcw}
                label={t('miscUi.training.dock.clearAction')}
                onClick={() => dock.resetTraining()}
              />
            )}
            <ShadeButton />
            <Action icon={Minimize2} label={t('miscUi.training.dock.foldPanel')} onClick={onFold} />
            <Action
              icon={X}
              label={t('miscUi.training.dock.leave')}
              onClick={() => eventBus.emit('replay:exit-request')}
            />
          </>
        }
      />
      <DrillStatusStrip
        sessionId={dock.isServerRun ? run.id : null}
        finished={isOver}
        questionReturn={figures.questionReturn}
        // A new round begins when a trade is closed. One in which nothing is traded doesn't count.
        roundCount={figures.report.settledCount}
      />
      <section>
        <Trade dock={dock} run={run} />
        {isOver && <QuestionEndActions dock={dock} />}
        <p className="training-dock__message" role="status">
          {message}
        </p>
      </section>
      <TrainingSessionStats report={figures.report} />
      <footer>
        <PlaybackControls dock={dock} />
        <SpeedButton />
        {!isOver && (
          <Button
            variant={canPlay || isActing ? 'ghost' : 'primary'}
            className="training-dock__end"
            onClick={() => void dock.endDrillQuestion()}
          >
            {t('drillSessionUi.endQuestion')}
          </Button>
        )}
      </footer>
    </div>
  )
}

function ShadeButton() {
  const { t } = useI18n()
  // The open state also switches the tooltip off, so that it does not lie over the dialog that the
  // same button has opened.
  const { button, dropdown } = useDropdown()
  const label = t('miscUi.training.shade.title')
  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <IconButton {...button} icon={<Icon icon={Contrast} />} aria-label={label} aria-haspopup="dialog" />
      </Tooltip>
      <TrainingShadeDialog {...dropdown} />
    </>
  )
}

/** Play and one bar on. The capsule has them too. */
export function PlaybackControls({ dock }: { dock: TrainingDock }) {
  const { t } = useI18n()
  // One flag governs both buttons, so pausing is out of reach too while nothing can be played.
  const { isPlaying, canPlay } = useDock(dock)
  const { playback } = dock
  return (
    <>
      <Action
        icon={isPlaying ? Pause : Play}
        label={t(isPlaying ? 'chartUi.replay.pause' : 'chartUi.replay.play')}
        isDisabled={!canPlay}
        onClick={() => playback.setPlaying(!isPlaying)}
      />
      <Action
        icon={StepForward}
        label={t('chartUi.replay.stepForward')}
        keys="→"
        isDisabled={!canPlay}
        onClick={() => playback.stepForward()}
      />
    </>
  )
}

interface ActionProps {
  icon: Glyph
  label: string
  /**
   * Shown in brackets in the tooltip, as in "label (→)". The key itself is not bound here, and the
   * aria-label leaves it out.
   */
  keys?: string
  isDisabled?: boolean
  /**
   * May return a promise. Action discards the result, so a handler has to deal with its own
   * failures.
   */
  onClick: () => unknown
}

/** It stays focusable while it has nothing to do, so that the last bar does not take the keyboard's place away. */
export function Action({ icon, label, keys, isDisabled = false, onClick }: ActionProps) {
  // The handler is taken away as well, because aria-disabled tells assistive technology about the
  // state but does not stop a click.
  return (
    <Tooltip content={keys ? `${label} (${keys})` : label}>
      <IconButton
        icon={<Icon icon={icon} />}
        aria-label={label}
        aria-disabled={isDisabled}
        onClick={isDisabled ? undefined : () => void onClick()}
      />
    </Tooltip>
  )
}

function Progress({ dock, run }: { dock: TrainingDock; run: TrainingRun }) {
  const { t } = useI18n()
  const { done, total, unit } = useProgress(dock, run)
  // Days have a sentence of their own; other units share the general one. Both take the same two
  // numbers.
  return t(unit === 'days' ? 'drillUi.arena.activeProgressDays' : 'drillUi.arena.activeProgress', { done, total })
}

/** The open trade or the last one, and what can be done now, in the user's style. */
function Trade({ dock, run }: { dock: TrainingDock; run: TrainingRun }) {
  const { t } = useI18n()
  const { isActing, isOver, lastSettledRun } = useDock(dock)
  // The plan has its own store, so a change of style redraws this part through this subscription
  // and not through useDock.
  const style = useStore(dock.plan.view, (state) => state.style)
  const shown = useShownPlan(dock, run)
  const { position } = run
  // False once the question is over, which the cards receive as their action, and React draws
  // nothing for it.
  const styleSwitch = !isOver && (
    <TrainingStyleSwitch
      style={style}
      locked={dock.plan.isStyleLocked}
      onChange={(chosen) => dock.plan.chooseTradeStyle(chosen)}
    />
  )
  // A plan alone is not enough. On the bar where the round began it can still be set up, so the
  // setup stays. With a startIndex of 0, a plan placed at cursor 0 keeps the setup; one bar on, at
  // cursor 1, the card and the button to abandon the trade replace it.
  const isWaiting = run.plan !== null && run.cursor > run.startIndex
  // The order of the cases matters. The end of the question comes first, so no control can give a
  // further order. The quick style comes before the position because its panel serves with and
  // without one. A position is tested before isWaiting, since a run that holds something may still
  // carry its plan, and abandoning is meant for a trade that has not been filled. The summary
  // above gives way to the settled card when nothing is held and an earlier round has ended.
  return (
    <>
      {!position && lastSettledRun ? (
        <TrainingSettleCard run={lastSettledRun} action={styleSwitch} />
      ) : (
        <TrainingTradeSummary run={run} action={styleSwitch} />
      )}
      {dock.canRedoLastTrade && (
        <Tooltip content={t('miscUi.training.settle.redoHint')}>
          <Button onClick={() => dock.redoLastTrade()}>{t('miscUi.training.settle.redo')}</Button>
        </Tooltip>
      )}
      {isOver ? null : style === 'quick' ? (
        <TrainingQuickPanel
          run={run}
          isActing={isActing}
          onTarget={(direction) => void dock.stableQuickTarget(direction)}
          onClose={() => void dock.quickClose()}
        />
      ) : position ? (
        <>
          <TrainingPlanCard dock={dock} run={run} shown={shown} />
          <TrainingScalePanel dock={dock} run={run} position={position} isActing={isActing} />
        </>
      ) : isWaiting ? (
        <>
          <TrainingPlanCard dock={dock} run={run} shown={shown} />
          <Button disabled={isActing} onClick={() => void dock.abandonTrade()}>
            {t('miscUi.training.dock.abandonTrade')}
          </Button>
        </>
      ) : (
        <TrainingPlanSetup dock={dock} run={run} shown={shown} />
      )}
    </>
  )
}

function QuestionEndActions({ dock }: { dock: TrainingDock }) {
  const { t } = useI18n()
  const { isReading } = useDock(dock)
  // Dealing a new question is a wait of its own. It shows on the last button and its progress,
  // while isReading governs the buttons that work on the present question.
  const { busy, floor } = useDealing()
  const isRevealed = useTrainingFutureStore((state) => state.revealed !== null)
  const text = (name: string) => t(`miscUi.training.dock.${name}`)
  // Decides about revealing, redoing and continuing. A dock of another mode gets the button for a
  // new question, and the practice button if the question is official.
  const isQuestion = dock.mode === 'random'
  // Until the day closes, nobody is told more of its question. It can only be practised.
  const isOfficial = drillViewStore(({ kind }) => kind === 'official')
  // The two groups exclude each other: an official question offers practice, another dealt one
  // offers its future, a second try and, if there are later bars, its continuation. Beside the
  // practice button the new question steps back to a secondary look. Hiding the future is
  // immediate, but showing it has to be read first, hence the loading state on that button.
  return (
    <div className="training-dock__actions">
      {isOfficial && (
        <Button disabled={isReading} onClick={() => void redoQuestion(dock)}>
          {t('drillSessionUi.reveal.practice')}
        </Button>
      )}
      {isQuestion && !isOfficial && (
        <>
          <Tooltip content={text(isRevealed ? 'hideReveal' : 'revealFutureHint')}>
            <Button
              aria-pressed={isRevealed}
              loading={isReading}
              onClick={() => (isRevealed ? hideFuture() : void revealDrillFuture(dock))}
            >
              {text(isRevealed ? 'hideReveal' : 'revealFuture')}
            </Button>
          </Tooltip>
          <Tooltip content={text('redoQuestionHint')}>
            <Button disabled={isReading} onClick={() => void redoQuestion(dock)}>
              {text('redoQuestion')}
            </Button>
          </Tooltip>
          {hasLaterBars(dock) && (
            <Tooltip content={text('continueQuestionHint')}>
              <Button disabled={isReading} onClick={() => void continueQuestion(dock)}>
                {text('continueQuestion')}
              </Button>
            </Tooltip>
          )}
        </>
      )}
      <Button
        variant={isOfficial ? 'secondary' : 'primary'}
        loading={busy}
        onClick={() => void requestTrainingQuestion()}
      >
        {text('newQuestion')}
      </Button>
      <TrainingDealingProgress active={busy} floor={floor} />
    </div>
  )
}

export function Rate({ rate }: { rate: number | null }) {
  // Tone and text round alike, so colour and figure agree. A rate of 0.0125 is written +1.25% and
  // points up. A rate of 0.00004 is 0.004 %, which reads 0.00% and stays flat. Null gives the sign
  // for a missing number, also flat.
  return <span data-tone={returnTone(rate)}>{formatTrainingPercent(rate)}</span>
}
