import { Minimize2, Pause, Play, StepForward, X } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { SpeedButton } from '#chart/host/replay/SpeedButton.tsx'
import { formatTrainingPercent, formatWholePercent, returnTone } from '#features/training/archive/trainingFormat.ts'
import { TrainingQuickPanel } from '#features/training/quick/TrainingQuickPanel.tsx'
import { requestTrainingQuestion, useDealing } from '#features/training/start/dealing.ts'
import { TrainingDealingProgress } from '#features/training/start/TrainingDealingProgress.tsx'
import { useTrainingFutureStore } from '#market-data/charts/research/useTrainingFutureStore.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { averageEntryCents, centsText } from '#packages/core/training/position.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { continueQuestion, hideFuture, redoQuestion, revealDrillFuture } from './questionEnd.ts'
import type { TrainingDock } from './TrainingDock.ts'
import { useTrainingDock } from './trainingDocks.ts'
import { useDock, useProgress, type DockFigures } from './useDock.ts'
import './TrainingBottomDock.css'

/** The question in the right panel. */
export function TrainingPane() {
  const dock = useTrainingDock((state) => state.dock)
  return dock && <TrainingBottomDock dock={dock} onFold={() => useAppStore.getState().setPassingPane(null)} />
}

export function TrainingBottomDock({ dock, onFold }: { dock: TrainingDock; onFold: () => void }) {
  const { t } = useI18n()
  const { run, figures, message, isActing, quickLastReturn, isOver, canPlay } = useDock(dock)
  if (!run || !figures) return null
  return (
    <div className="training-dock">
      <PanelHeader
        title={t('miscUi.training.dock.title')}
        count={<Progress run={run} />}
        actions={
          <>
            <Action icon={Minimize2} label={t('miscUi.training.dock.foldPanel')} onClick={onFold} />
            <Action
              icon={X}
              label={t('miscUi.training.dock.leave')}
              onClick={() => eventBus.emit('replay:exit-request')}
            />
          </>
        }
      />
      <section>
        <Row label={t('drillSessionUi.returnSoFar')}>
          <Rate rate={figures.questionReturn} />
        </Row>
        <Row label={t('drillSessionUi.rounds')}>{figures.roundCount}</Row>
      </section>
      <section>
        <Trade run={run} figures={figures} lastReturn={quickLastReturn} />
        {!isOver && (
          <TrainingQuickPanel
            run={run}
            isActing={isActing}
            onTarget={(direction) => void dock.stableQuickTarget(direction)}
            onClose={() => void dock.quickClose()}
          />
        )}
        {isOver && <QuestionEndActions dock={dock} />}
        <p className="training-dock__message" role="status">
          {message}
        </p>
      </section>
      <footer>
        <PlaybackControls dock={dock} />
        <SpeedButton />
        {!isOver && (
          <Button
            variant={canPlay || isActing || run.position ? 'ghost' : 'primary'}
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

/** Play and one bar on. The capsule has them too. */
export function PlaybackControls({ dock }: { dock: TrainingDock }) {
  const { t } = useI18n()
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
  keys?: string
  isDisabled?: boolean
  onClick: () => unknown
}

/** It stays focusable while it has nothing to do, so that the last bar does not take the keyboard's place away. */
export function Action({ icon, label, keys, isDisabled = false, onClick }: ActionProps) {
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

function Progress({ run }: { run: TrainingRun }) {
  const { t } = useI18n()
  const { done, total, unit } = useProgress(run)
  return t(unit === 'days' ? 'drillSessionUi.progressDays' : 'drillSessionUi.progressBars', { done, total })
}

interface TradeProps {
  run: TrainingRun
  figures: DockFigures
  lastReturn: number | null
}

function Trade({ run, figures: { openReturn, accountReturn }, lastReturn }: TradeProps) {
  const { t } = useI18n()
  return (
    <div className="training-trade">
      <div className="training-row">
        <span>{t('miscUi.training.dock.openReturn')}</span>
      </div>
      <div className="training-row">
        <strong className="training-trade__return" data-tone={openReturn === null ? 'none' : returnTone(openReturn)}>
          {openReturn === null ? MISSING_NUMBER : formatTrainingPercent(openReturn)}
        </strong>
        {accountReturn !== null && (
          <span>{t('miscUi.training.dock.accountReturn', { rate: formatTrainingPercent(accountReturn) })}</span>
        )}
      </div>
      <p role="status">{describeTrade(run, lastReturn, t)}</p>
    </div>
  )
}

function describeTrade({ position, source }: TrainingRun, lastReturn: number | null, t: Translate): string {
  if (position) {
    return t('trainingQuickUi.holdingNoPnl', {
      side: t(`miscUi.training.side.${position.side}`),
      size: formatWholePercent(position.size),
      price: centsText(averageEntryCents(position), source.priceScale),
    })
  }
  if (lastReturn === null) return t('trainingQuickUi.flat')
  return t('trainingQuickUi.lastTrade', { rate: formatTrainingPercent(lastReturn) })
}

function QuestionEndActions({ dock }: { dock: TrainingDock }) {
  const { t } = useI18n()
  const { isReading } = useDock(dock)
  const { busy, floor } = useDealing()
  const isRevealed = useTrainingFutureStore((state) => state.revealed !== null)
  const text = (name: string) => t(`miscUi.training.dock.${name}`)
  const isQuestion = dock.mode === 'random'
  return (
    <div className="training-dock__actions">
      {isQuestion && (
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
          <Tooltip content={text('continueQuestionHint')}>
            <Button disabled={isReading} onClick={() => void continueQuestion(dock)}>
              {text('continueQuestion')}
            </Button>
          </Tooltip>
        </>
      )}
      <Button variant="primary" loading={busy} onClick={() => void requestTrainingQuestion()}>
        {text('newQuestion')}
      </Button>
      <TrainingDealingProgress active={busy} floor={floor} />
    </div>
  )
}

function Row({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="training-row">
      <span>{label}</span>
      <strong>{children}</strong>
    </div>
  )
}

export function Rate({ rate }: { rate: number | null }) {
  return <span data-tone={returnTone(rate)}>{formatTrainingPercent(rate)}</span>
}
