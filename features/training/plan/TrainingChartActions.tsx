/*
 * Lays the active run's plan over the chart and turns presses on the chart back into changes of
 * that plan or of an order being prepared. The run, the shown plan and the scale state are merged
 * into one list of lines, whose string keys connect the drawing, the press handling and the
 * editor. A drag or a pick calls the dock's plan or scale object; their stores then change and the
 * lines are built again from them. Line heights travel outside React state, in a map held by a
 * ref, which the press handling reads when a press comes.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { formatWholePercent } from '#features/training/archive/trainingFormat.ts'
import { parseCents, scaleOrderBounds } from '#features/training/dock/scaleTarget.ts'
import type { ScaleState } from '#features/training/dock/ScaleOperations.ts'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { useTrainingDock } from '#features/training/dock/trainingDocks.ts'
import { TrainingFutureOverlay } from '#features/training/results/TrainingFutureOverlay.tsx'
import { toCents } from '#packages/core/training/position.ts'
import { isBetweenExits } from '#packages/core/training/validateTrainingPlan.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { ChartPresses, type LineGrip } from './ChartPresses.ts'
import { distanceText, PlanLines, toneOfLine, type PlanLine, type PlanZone } from './PlanLines.tsx'
import type { ShownPlan } from './PlanOperations.ts'
import type { LineKind } from './planRules.ts'
import { TrainingCoach } from './TrainingCoach.tsx'
import { TrainingLineEditor } from './TrainingLineEditor.tsx'
import { TrainingPickTip } from './TrainingPickTip.tsx'
import { TrainingTradeOverlay } from './TrainingTradeOverlay.tsx'
import { useShownPlan } from './useShownPlan.ts'
import './TrainingChartActions.css'

/**
 * The order matters a little: lines are built in this order, and on a tie in distance the earlier
 * one gets the press. Each kind also serves as the key of its line.
 */
const KINDS = ['entry', 'stop', 'target'] as const
/**
 * Must differ from each plan kind, because the press handling takes any other key it gets for a
 * LineKind.
 */
const DRAFT_KEY = 'draft'

/** The plan on the chart: its lines, the price that is being chosen, and the bars on which the user has traded. */
export function TrainingChartActions() {
  const dock = useTrainingDock((state) => state.dock)
  return dock && <PlanOfDock dock={dock} />
}

function PlanOfDock({ dock }: { dock: TrainingDock }) {
  const run = useStore(dock.view, (state) => state.activeRun)
  // Mounting the inner component only while a run is active lets its hooks work with a run that is
  // never null.
  return run && <ChartActions dock={dock} run={run} />
}

function ChartActions({ dock, run }: { dock: TrainingDock; run: TrainingRun }) {
  const { t } = useI18n()
  const hasNoKeys = useUsesSheets()
  const { plan, scale } = dock
  const pastRuns = useStore(dock.view, (state) => state.pastRuns)
  const pickMode = useStore(plan.view, (state) => state.pickMode)
  const scaleState = useStore(scale.view)
  const shown = useShownPlan(dock, run)
  // The plan line whose price is being typed, or null while the editor is closed. An order draft
  // never gets here, as its grip has no double press.
  const [editing, setEditing] = useState<LineKind | null>(null)
  const editedRef = useRef<HTMLElement>(null)
  // Height of each line by its key, in the same pixels as a press. It is a ref so that a new
  // height causes no render; readers look it up at the moment of the press.
  const heightsRef = useRef(new Map<string, number>())
  const { priceScale } = run.source
  // Memoised so that renders which touch none of these inputs, such as opening the editor, keep
  // the same array.
  const lines = useMemo(
    () => [...planLines(run, shown, t), ...orderLines(run, t), ...draftLine(run, scaleState, t)],
    [run, shown, scaleState, t],
  )
  const zones = useMemo(() => planZones(shown), [shown])
  useChartPresses(dock, {
    gripAt: (y, reachPx) => nearestLine(lines, heightsRef.current, y, reachPx),
    onDoublePress(kind, container) {
      // The lines are not inside the chart's container, so the search starts from its parent. The
      // anchor is stored before the state is set, because the editor receives this ref as soon as
      // it renders.
      editedRef.current = container.parentElement!.querySelector(`[data-line="${kind}"] > *`)
      setEditing(kind)
    },
  })
  // Listens in the capture phase, so the pick is cancelled before handlers that wait for the
  // bubbling event.
  useEscapeClose(() => plan.handlePickCancel(), pickMode !== null, undefined, { capture: true })

  const picked = pickMode ?? (isChoosingPrice(scaleState) ? 'order' : null)
  const action = t(`miscUi.training.dock.pickTip.${picked}`)
  return (
    <div className="training-chart-actions">
      <PlanLines lines={lines} zones={zones} priceScale={priceScale} heightsRef={heightsRef} />
      <TrainingFutureOverlay />
      <TrainingTradeOverlay run={run} pastRuns={pastRuns} />
      {picked && (
        <>
          <p role="status" className="sr-only">
            {t('miscUi.training.dock.pickBanner', { kind: action })}
          </p>
          <TrainingPickTip
            action={action}
            refCents={picked === 'entry' ? null : shown.prices.entry}
            scale={priceScale}
          />
        </>
      )}
      {!hasNoKeys && <TrainingCoach dock={dock} />}
      {editing && shown.prices[editing] !== null && (
        <TrainingLineEditor
          key={editing}
          playback={dock.playback}
          anchorRef={editedRef}
          title={t('miscUi.training.dock.lineEdit.title', { name: t(`miscUi.training.kind.${editing}`) })}
          tone={toneOfLine(editing)}
          cents={shown.prices[editing]}
          scale={priceScale}
          refCents={editing === 'entry' ? null : shown.prices.entry}
          bounds={plan.lineBounds(editing)}
          onCommit={(cents) => {
            // The editor commits only a price inside the bounds it was given, so no check is
            // repeated here. Clearing the state unmounts the editor, which also lets the bars run
            // again.
            plan.setPrice(editing, cents)
            setEditing(null)
          }}
          onCancel={() => setEditing(null)}
        />
      )}
    </div>
  )
}

interface PressHandlers {
  /**
   * Answers with the key of the line within reach of the height, or undefined when the press
   * belongs to no line.
   */
  gripAt: (y: number, reachPx: number) => string | undefined
  onDoublePress: (kind: LineKind, container: HTMLElement) => void
}

/**
 * Connects one ChartPresses to the chart for as long as chart and dock stay the same. The handlers
 * go through effect events because dragging a line changes the lines, and with them the handlers,
 * at each step; as ordinary dependencies they would dispose of the presses in the middle of that
 * drag.
 */
function useChartPresses(dock: TrainingDock, handlers: PressHandlers): void {
  const chart = useHostedChart()
  const gripAt = useEffectEvent(handlers.gripAt)
  const onDoublePress = useEffectEvent(handlers.onDoublePress)
  useEffect(() => {
    const { plan, scale } = dock
    // The run is read at each call and not captured, so the price scale is that of the run at that
    // moment. A run must therefore exist whenever a press is handled.
    const centsOf = (price: number) => toCents(price, dock.run!.source.priceScale)
    const draftGrip: LineGrip = {
      key: DRAFT_KEY,
      onDragStart: () => scale.handleOrderDragStart(),
      // The second argument tells the scale operations how the price came about: 'drag' here,
      // 'pick' for a click on the chart.
      onDrag: (price) => scale.handleOrderDraft(centsOf(price), 'drag'),
      onDragEnd: () => scale.handleOrderDragEnd(),
    }
    // Built for each grip, since a plan line needs its own kind in the callbacks. The draft has no
    // such parameter and shares one object.
    const planGrip = (kind: LineKind): LineGrip => ({
      key: kind,
      onDragStart: () => plan.handlePlanDragStart(),
      onDrag: (price) => plan.handleLineDrag(kind, centsOf(price)),
      onDragEnd: () => plan.handleDragEnd(),
      onDoublePress: () => onDoublePress(kind, chart.container),
    })
    const presses = new ChartPresses(chart, {
      gripAt(y, reachPx) {
        const key = gripAt(y, reachPx)
        // The cast holds because nearestLine returns only editable lines, and those are the plan
        // kinds and the draft. Resting orders, with keys such as order-add, are never editable.
        return key === undefined ? undefined : key === DRAFT_KEY ? draftGrip : planGrip(key as LineKind)
      },
      getPick() {
        // Both stores are read when the press asks, not when the effect ran, so a mode that has
        // just been switched on or off counts at once. Without a mode the answer is undefined and
        // the press picks nothing.
        if (isChoosingPrice(scale.view.getState())) return (price) => scale.handleOrderDraft(centsOf(price), 'pick')
        const { pickMode } = plan.view.getState()
        return pickMode ? (price) => plan.applyPick(pickMode, centsOf(price)) : undefined
      },
    })
    return () => presses.dispose()
  }, [chart, dock])
}

/**
 * True while an add or reduce panel is open in its order mode. The tip, the draft line and the
 * pick share this test, so they appear and end together.
 */
function isChoosingPrice({ scaleOpen, scaleMode }: ScaleState): boolean {
  return scaleOpen !== null && scaleMode === 'order'
}

/** The key of the line that a press at a height means. */
function nearestLine(
  lines: readonly PlanLine[],
  heights: ReadonlyMap<string, number>,
  y: number,
  reachPx: number,
): string | undefined {
  // A line whose height is not known yet counts as infinitely far away, so it can't fall within a
  // finite reach.
  const distanceOf = ({ key }: PlanLine) => Math.abs((heights.get(key) ?? Infinity) - y)
  // With stop at 210, target at 260, a press at 215 and a reach of 8, the distances are 5 and 45,
  // so only the stop is left.
  const near = lines.filter((line) => line.isEditable && distanceOf(line) <= reachPx)
  // filter has already made a new array, so sorting in place leaves the memoised lines alone. The
  // sort is stable, and an empty result gives undefined.
  return near.sort((a, b) => distanceOf(a) - distanceOf(b))[0]?.key
}

/**
 * Makes one line for each kind that has a price. Once the entry is a cost, its line turns quiet
 * and gets another name, and none of the lines counts as waiting any more.
 */
function planLines(run: TrainingRun, shown: ShownPlan, t: Translate): PlanLine[] {
  const { prices, entryMode, entryIsCost, conflicts, editable } = shown
  const isWaiting = !entryIsCost
  return KINDS.flatMap((kind) => {
    const cents = prices[kind]
    if (cents === null) return []
    // The rule that this price breaks, or undefined. It both marks the line as invalid and adds
    // its text to the detail.
    const rule = conflicts[kind]
    const name =
      kind !== 'entry'
        ? t(`miscUi.training.kind.${kind}`)
        : entryIsCost
          ? t('miscUi.training.dock.lineCost')
          : t(entryMode === 'next_open' ? 'miscUi.training.dock.lineNextOpen' : 'miscUi.training.kind.entry')
    // Stop and target show how far they are from the entry; the entry has nothing to be measured
    // against.
    const distance = kind === 'entry' ? '' : distanceText(cents, prices.entry)
    return {
      key: kind,
      cents,
      tone: kind === 'entry' && entryIsCost ? 'quiet' : kind,
      name,
      detail: rule ? `${distance} · ${t(`miscUi.training.lineErr.${rule}`)}` : distance,
      isWaiting,
      isEditable: editable[kind] && run.status === 'active',
      isInvalid: rule !== undefined,
    }
  })
}

/** The resting orders of the open position. */
function orderLines({ position }: TrainingRun, t: Translate): PlanLine[] {
  return (['add', 'reduce'] as const).flatMap((scale) => {
    const order = position?.scaleOrders?.[scale]
    if (!order) return []
    // A reduce order for the whole position, a fraction of 1 or more, is named as closing it.
    const name = scale === 'reduce' && order.fraction >= 1 ? 'closePosition' : scale
    // An add order shows its fraction as it is. A reduce order's fraction is a part of the
    // position, so it is multiplied by the size: 0.5 of a position of 0.6 shows as 0.3 in percent.
    // The prefix in the key keeps these lines apart from the plan kinds.
    return {
      key: `order-${scale}`,
      cents: order.priceCents,
      tone: 'quiet',
      name: t(`miscUi.training.dock.${name}`),
      detail: formatWholePercent(scale === 'add' ? order.fraction : order.fraction * position!.size),
      isWaiting: true,
      isEditable: false,
    }
  })
}

/** The price of the order that is being prepared. */
function draftLine({ position, source }: TrainingRun, state: ScaleState, t: Translate): PlanLine[] {
  // The price is kept as typed text, so it may not be readable as a number. Then, as without a
  // position, no draft is drawn.
  const cents = isChoosingPrice(state) ? parseCents(state.scaleOrderPrice, source.priceScale) : null
  if (!position || cents === null) return []
  // A draft outside these bounds is still drawn and can still be dragged, only marked as invalid,
  // so the user can pull it back into range. The bounds themselves are allowed prices.
  const { min, max } = scaleOrderBounds(position)
  return [
    {
      key: DRAFT_KEY,
      cents,
      tone: 'quiet',
      name: t(`miscUi.training.dock.${state.scaleOpen}`),
      detail: '',
      isWaiting: true,
      isEditable: true,
      isInvalid: cents < min || cents > max,
    },
  ]
}

/** A stop that already saves a gain lies beyond the entry, and there is no loss to show. */
function planZones({ prices: { entry, stop, target } }: ShownPlan): PlanZone[] {
  if (entry === null || stop === null || target === null) return []
  // The side is worked out from the exits, so zones need no side chosen by the user. A stop of
  // 9500 and a target of 11000 mean long, and an entry of 10000 gives one zone up to 11000 and one
  // down to 9500. With the stop at 10200 the side is still long, but the entry is no longer
  // between the two.
  if (!isBetweenExits({ side: target > stop ? 'long' : 'short', stopCents: stop, targetCents: target }, entry))
    return []
  return [
    { tone: 'target', fromCents: entry, toCents: target },
    { tone: 'stop', fromCents: entry, toCents: stop },
  ]
}
