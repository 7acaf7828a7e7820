import { useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent, type PointerEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { hasCommandModifier } from '#app/kit/interaction/keyEvents.ts'
import { usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useDrillReviewStore } from '#state/workspace/replay/useDrillReviewStore.ts'
import { chartCountOf } from '#state/workspace/symbols/chartSlots.ts'
import { useIsNarrow } from '#workbench/places/useShownRows.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { ChartCell } from './ChartCell.tsx'
import { moveDivider, sharesOf, sumOf, useGridFractions, type Axis, type Weights } from './gridFractions.ts'
import './ChartGrid.css'

const SINGLE = { rows: 1, cols: 1 }

/** Tab passes through the active chart alone. The arrow keys choose it. */
const cellsAsOneStop = asOneStop('.chart-cell', { chosen: '[aria-current="true"]' })

interface ChartGridResizerProps {
  axis: Axis
  /** The divider lies behind the track with this index. */
  index: number
  weights: Weights
  onChange: (axis: Axis, weights: Weights) => void
  onChanged: (axis: Axis, weights: Weights) => void
}

/**
 * One to nine charts in rows and columns. A cell is keyed by its chart's index, so a new layout rebuilds no chart that
 * stays. A narrow window shows the active chart alone, and leaves the stored layout as it is.
 */
export function ChartGrid() {
  const { t } = useI18n()
  const showsOneChart = useShowsOneChart()
  const layout = useAppStore((state) => (showsOneChart ? SINGLE : state.chartLayout))
  const activeChartIndex = useAppStore((state) => state.activeChartIndex)
  const { weights, setWeights, storeWeights } = useGridFractions(layout)
  const count = chartCountOf(layout)
  const indices = showsOneChart ? [activeChartIndex] : Array.from({ length: count }, (_, index) => index)
  const cellKeys = useCellKeys(count, layout.cols)
  const builtCharts = useBuiltCharts(indices, activeChartIndex)

  useChartLinking()
  // The status bar shows the zoom of the active chart, which reports it only when it draws.
  useEffect(() => chartSyncManager.controllerOf(chartIdOf(activeChartIndex))?.syncZoomPercent(), [activeChartIndex])

  return (
    <div
      ref={cellsAsOneStop}
      className="chart-grid"
      {...(count > 1 && { role: 'group', 'aria-label': t('shellUi.chartGrid.multiLayoutAria'), ...cellKeys })}
      style={{ gridTemplateRows: trackSizesOf(weights.rows), gridTemplateColumns: trackSizesOf(weights.cols) }}
    >
      {indices.map((index) => (
        <ChartCell
          key={index}
          chartIndex={index}
          chartCount={count}
          isActive={index === activeChartIndex}
          isBuilt={builtCharts.has(index)}
        />
      ))}
      {(['cols', 'rows'] as const).flatMap((axis) =>
        weights[axis]
          .slice(1)
          .map((_, index) => (
            <ChartGridResizer
              key={`${axis}-${index}`}
              axis={axis}
              index={index}
              weights={weights[axis]}
              onChange={setWeights}
              onChanged={storeWeights}
            />
          )),
      )}
    </div>
  )
}

/** Links the page's charts with each other, and with those of the other windows, while the user wants that. */
export function useChartLinking(): void {
  const isLinked = useAppStore((state) => state.chartSyncEnabled)
  useEffect(() => chartSyncManager.setEnabled(isLinked), [isLinked])
}

/**
 * Questions and reviews stand alone on the main chart. One that a narrow window has begun keeps the other charts away when
 * the window grows, and its end brings back the chart that the user was on.
 */
function useShowsOneChart(): boolean {
  const isNarrow = useIsNarrow()
  const hasReview = useDrillReviewStore(({ active }) => active !== null)
  const isTaken = useAppStore((state) => state.replayTrainingMode) || hasReview
  const showsOneChart = useAppStore((state) => isNarrow || (isTaken && state.showsOneChart))
  useLayoutEffect(() => useAppStore.setState({ showsOneChart }), [showsOneChart])
  useEffect(() => {
    if (!isTaken) useAppStore.getState().leaveMainChart()
  }, [isTaken])
  return showsOneChart
}

/**
 * Returns the shown charts whose turn has come: first the active one, then the others. A chart takes tens of milliseconds
 * to build, which would hold up the first paint of a new layout, or of the whole workbench.
 */
function useBuiltCharts(shown: readonly number[], activeIndex: number): ReadonlySet<number> {
  const [built, setBuilt] = useState<ReadonlySet<number>>(new Set())
  const isLeftOver = [...built].some((index) => !shown.includes(index))
  if (isLeftOver) setBuilt(new Set(shown.filter((index) => built.has(index))))
  const isActiveWaiting = shown.includes(activeIndex) && !built.has(activeIndex)
  const next = isActiveWaiting ? [activeIndex] : shown
  const isWaiting = next.some((index) => !built.has(index))
  useEffect(() => {
    if (!isWaiting) return undefined
    const timer = setTimeout(() => setBuilt(new Set([...built, ...next])))
    return () => clearTimeout(timer)
  })
  return built
}

function ChartGridResizer({ axis, index, weights, onChange, onChanged }: ChartGridResizerProps) {
  const drag = usePointerDrag()
  const isColumn = axis === 'cols'
  const percent = 100 * sumOf(sharesOf(weights).slice(0, index + 1))

  function startDrag(press: PointerEvent<HTMLElement>): void {
    const grid = press.currentTarget.parentElement!
    const lengthPx = isColumn ? grid.clientWidth : grid.clientHeight
    if (press.button !== 0 || lengthPx <= 0) return
    press.preventDefault()
    // The captured pointer keeps the divider's cursor, and the charts that it passes show no crosshair.
    press.currentTarget.setPointerCapture(press.pointerId)
    let moved: Weights | undefined
    drag.start(press, {
      onMove({ x, y }) {
        moved = moveDivider(weights, index, (isColumn ? x : y) / lengthPx)
        onChange(axis, moved)
      },
      onEnd: () => moved && onChanged(axis, moved),
    })
  }

  return (
    <div
      role="separator"
      aria-hidden
      aria-orientation={isColumn ? 'vertical' : 'horizontal'}
      className="chart-grid__divider"
      style={{ [isColumn ? 'left' : 'top']: `calc(${percent.toFixed(4)}% - 3px)` }}
      onPointerDown={startDrag}
    />
  )
}

/**
 * The arrow keys move between the cells only after a cell was reached by Tab. After a click or Enter they belong to the
 * cell's chart, which pans and zooms with them.
 */
function useCellKeys(count: number, cols: number) {
  const isChoosing = useRef(false)
  const cellIndexOf = ({ currentTarget, target }: KeyboardEvent) =>
    [...currentTarget.children].findIndex((cell) => cell === target)
  return {
    onPointerDownCapture: () => void (isChoosing.current = false),
    onKeyUp(event: KeyboardEvent) {
      if (event.key === 'Tab') isChoosing.current = cellIndexOf(event) >= 0
    },
    onKeyDown(event: KeyboardEvent) {
      const index = cellIndexOf(event)
      if (!isChoosing.current || index < 0 || hasCommandModifier(event)) return
      const next = nextCellIndex(event.key, index, count, cols)
      if (next === undefined) return
      event.preventDefault()
      event.stopPropagation()
      isChoosing.current = event.key.startsWith('Arrow')
      useAppStore.getState().setActiveChartIndex(next)
      const cell = event.currentTarget.children[next] as HTMLElement
      const chart = cell.querySelector<HTMLElement>('.chart-container')
      const focused = isChoosing.current ? cell : chart
      focused?.focus()
    },
  }
}

/** At an edge, and for the keys that confirm, the cell stays the same. */
function nextCellIndex(key: string, index: number, count: number, cols: number): number | undefined {
  const moves: Record<string, number> = {
    ArrowLeft: index % cols > 0 ? -1 : 0,
    ArrowRight: index % cols < cols - 1 ? 1 : 0,
    ArrowUp: index >= cols ? -cols : 0,
    ArrowDown: index + cols < count ? cols : 0,
    Enter: 0,
    ' ': 0,
  }
  return key in moves ? index + moves[key]! : undefined
}

function trackSizesOf(weights: Weights): string {
  return sharesOf(weights)
    .map((share) => `minmax(0, ${(100 * share).toFixed(4)}fr)`)
    .join(' ')
}
