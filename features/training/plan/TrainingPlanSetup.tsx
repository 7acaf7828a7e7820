/*
 * Holds the controls with which a plan is put together: side, entry mode, prices, reward ratio and
 * opening size. It keeps no state of its own; each control calls the dock's plan object, and the
 * new values come back through its store and the shown plan passed in. One button leads through
 * the prices still missing by starting a pick on the chart, and gives way to a hint when none is
 * missing.
 */
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { TrainingPositionSlider } from '#features/training/slider/TrainingPositionSlider.tsx'
import { hasNextBar } from '#packages/core/training/position.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import type { ShownPlan } from './PlanOperations.ts'
import { nextMissingKind } from './planRules.ts'
import { PriceRows } from './PriceRows.tsx'
import { TrainingRewardRow } from './TrainingRewardRow.tsx'

const SIDES = ['long', 'short'] as const
const ENTRY_MODES = [
  { value: 'price', text: 'entryModePrice' },
  { value: 'next_open', text: 'entryModeNextOpen' },
] as const
/**
 * In percent, like the slider, whereas the store keeps the size as a fraction.
 */
const OPEN_SIZE_RANGE = { min: 5, max: 100 }

interface TrainingPlanSetupProps {
  dock: TrainingDock
  run: TrainingRun
  shown: ShownPlan
}

/** Where a plan is made: side, prices and size. It takes effect as soon as it is whole. */
export function TrainingPlanSetup({ dock, run, shown }: TrainingPlanSetupProps) {
  const { t } = useI18n()
  const { plan, playback } = dock
  const { openSize, pickMode } = useStore(plan.view)
  const text = (name: string) => t(`miscUi.training.dock.${name}`)
  const { side, prices, entryMode } = shown
  // Rounding removes floating-point remains: 0.29 times 100 is slightly less than 29.
  const sizePercent = Math.round(openSize * 100)
  // The kind the main button will pick next. The entry mode is part of the question, as an entry
  // at the next open is not picked as a price.
  const missing = nextMissingKind(prices, entryMode)
  // Decides whether there is something to clear. An entry price counts only in price mode, because
  // otherwise it isn't the user's choice.
  const hasChosen = side !== null || prices.stop !== null || (entryMode === 'price' && prices.entry !== null)
  // The reward row needs a side, an entry and a stop, since there is no risk to multiply without
  // them. Dragging the slider holds playback under a name of its own, which the end of the drag
  // must release. The main button starts a pick or, while one is running, cancels it.
  return (
    <div className="training-plan-setup">
      <div className="training-plan-setup__choices">
        <Segmented
          aria-label={text('sideAria')}
          value={side ?? undefined}
          options={SIDES.map((value) => ({ value, label: t(`miscUi.training.side.${value}`) }))}
          onChange={(value) => void plan.handleSideChange(value)}
        />
        <Segmented
          aria-label={text('entryModeAria')}
          value={entryMode}
          options={ENTRY_MODES.map(({ value, text: name }) => ({ value, label: text(name) }))}
          onChange={(value) => void plan.handleEntryModeChange(value)}
        />
      </div>
      <PriceRows dock={dock} run={run} shown={shown} />
      {side && prices.entry !== null && prices.stop !== null && (
        <TrainingRewardRow
          side={side}
          entryCents={prices.entry}
          stopCents={prices.stop}
          targetCents={prices.target}
          onApply={(cents) => plan.stableApplyTarget(cents)}
        />
      )}
      <div className="training-row">
        <span>{text('openSize')}</span>
        <strong>{sizePercent}%</strong>
      </div>
      <TrainingPositionSlider
        value={sizePercent}
        range={OPEN_SIZE_RANGE}
        ariaLabel={text('openSize')}
        bubbleText=""
        onChange={(percent) => plan.stableOpenSizeChange(percent)}
        onDragStart={() => playback.hold('slider')}
        onDragEnd={() => playback.release('slider')}
      />
      <div className="training-plan-setup__actions">
        {missing ? (
          <Button
            variant={pickMode || !hasNextBar(run) ? 'secondary' : 'primary'}
            onClick={() => (pickMode ? plan.handlePickCancel() : plan.startPick(missing))}
          >
            {text(pickMode ? 'pickCancel' : `pickTip.${missing}`)}
          </Button>
        ) : (
          <p role="status">{t('miscUi.training.panel.readyHint')}</p>
        )}
        {hasChosen && (
          <Button variant="ghost" onClick={() => void plan.clearPlan()}>
            {text('clearPlan')}
          </Button>
        )}
      </div>
    </div>
  )
}
