/*
 * Draws a training plan over the chart as labelled price lines and shaded zones, moving them
 * without a React render. React renders the elements and their text when props change, while the
 * callback given to usePlaceOnChart turns prices into canvas heights and writes them straight into
 * the element styles. Label widths and obstacle boxes are measured at most once after a render and
 * kept for later placements. Heights of the lines inside the plot go out through heightsRef.
 */
import { useLayoutEffect, useRef, type ReactNode, type RefObject } from 'react'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { formatTrainingPercent } from '#features/training/archive/trainingFormat.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { centsText } from '#packages/core/training/position.ts'
import { LABEL_HEIGHT_PX, placeLineLabels, placePlanLineLabel } from './placePlanLineLabel.ts'
import type { LineKind } from './planRules.ts'
import { useTrainingShades } from './trainingShades.ts'
import { plotAreaOf, usePlaceOnChart, type PlotArea } from './trainingViewportTicker.ts'

export type LineTone = 'entry' | 'stop' | 'target' | 'quiet'

export interface PlanLine {
  key: string
  cents: number
  tone: LineTone
  name: string
  detail: string
  /** An order that has not filled is dotted. */
  isWaiting: boolean
  isEditable: boolean
  isInvalid?: boolean
}

/**
 * The two ends may come in either order, since placeZones sorts their heights. The tone serves as
 * the React key, so a list can hold at most one zone of each tone.
 */
export interface PlanZone {
  tone: 'stop' | 'target'
  fromCents: number
  toCents: number
}

interface PlanLinesProps {
  lines: readonly PlanLine[]
  zones: readonly PlanZone[]
  priceScale: number
  /** Receives the height of each visible line on the canvas, by its key. */
  heightsRef: RefObject<Map<string, number>>
}

/** Elements over the chart that a label must not cover. */
const OBSTACLES = '.training-capsule, .training-coach, .chart-legend .indicator-panel'

/** The plan's lines and the zones between them. A moving chart moves them without rendering anything. */
export function PlanLines({ lines, zones, priceScale, heightsRef }: PlanLinesProps) {
  const rootRef = useRef<HTMLDivElement>(null)
  const drawnKey = useRef('')
  const { zone: shade } = useTrainingShades()
  const measured = useRef<Measured>(null)
  // Without a dependency list this runs after every render, because new text may have changed the
  // label widths. The void keeps the effect from returning a value.
  useLayoutEffect(() => void (measured.current = null))

  usePlaceOnChart((chart) => {
    const root = rootRef.current!
    const area = plotAreaOf(chart)
    const viewport = chart.controller.getViewport()
    // The viewport takes prices rather than cents: 1150 at a scale of 100 becomes 11.5. Rounding
    // to whole pixels also keeps the key below unchanged when the chart moves by less than a
    // pixel.
    const heightOf = (cents: number) => Math.round(viewport.priceToY(cents / priceScale))
    const heights = lines.map(({ cents }) => heightOf(cents))
    const spans = zones.map(({ fromCents, toCents }) => [heightOf(fromCents), heightOf(toCents)] as const)
    const key = JSON.stringify([area, heights, spans, lines.map(({ key: id }) => id)])
    if (key === drawnKey.current) return
    drawnKey.current = key
    root.hidden = !area
    // Cleared before the early return, so that a chart without a plot area leaves no old heights
    // behind.
    heightsRef.current.clear()
    if (!area) return
    Object.assign(root.style, { left: `${area.left}px`, width: `${area.right - area.left}px` })
    // The order matches the JSX: the first child holds the zones, the second the lines. Within
    // each, an element has the same index as its entry in the props.
    const [zoneElements, lineElements] = [...root.children].map(({ children }) => [...children] as HTMLElement[])
    placeZones(zoneElements!, spans, area)
    // Has to run before placeVisible, because measuring shows every line and placeVisible hides
    // those outside the plot again.
    measured.current ??= measure(lineElements!, chart)
    for (const index of placeVisible(lineElements!, heights, area, measured.current)) {
      heightsRef.current.set(lines[index]!.key, heights[index]!)
    }
  })

  return (
    <div ref={rootRef} className="training-lines">
      <div>
        {zones.map(({ tone }) => (
          <TrainingPlanZone key={tone} tone={tone} shade={shade} />
        ))}
      </div>
      <div>
        {lines.map((line) => (
          <DraggablePlanLine key={line.key} line={line} price={centsText(line.cents, priceScale)} />
        ))}
      </div>
    </div>
  )
}

function TrainingPlanZone({ tone, shade }: { tone: PlanZone['tone']; shade: number }) {
  // The shade is a percentage, so 15 becomes an opacity of 0.15.
  return <div className="training-zone" data-tone={tone} style={{ opacity: shade / 100 }} />
}

function DraggablePlanLine({ line, price }: { line: PlanLine; price: ReactNode }) {
  // For the data attributes, false is turned into undefined because React would write "false" as
  // text, and a selector that tests only for the attribute would match.
  const { key, tone, name, detail, isWaiting, isEditable, isInvalid } = line
  return (
    <div
      className="training-line"
      data-line={key}
      data-tone={tone}
      data-waiting={isWaiting || undefined}
      data-locked={!isEditable || undefined}
      data-invalid={isInvalid || undefined}
    >
      <div className="training-chart-actions__line-label">
        <span>{name}</span>
        <span>{price}</span>
        <span>{detail}</span>
      </div>
    </div>
  )
}

function placeZones(elements: HTMLElement[], spans: readonly (readonly [number, number])[], { top, bottom }: PlotArea) {
  for (const [index, element] of elements.entries()) {
    // Canvas heights grow downwards, so the smaller one is the upper edge. A span of 300 and 120
    // in a plot from 0 to 250 is cut to 120 and 250, a height of 130. A zone wholly outside ends
    // with to at or below from and is hidden.
    const from = Math.max(top, Math.min(...spans[index]!))
    const to = Math.min(bottom, Math.max(...spans[index]!))
    element.hidden = !(to > from)
    Object.assign(element.style, { top: `${from}px`, height: `${to - from}px` })
  }
}

/** Returns the indices of the lines that lie within the plot. */
function placeVisible(
  elements: HTMLElement[],
  heights: readonly number[],
  area: PlotArea,
  { widths, obstacles }: Measured,
): number[] {
  // A line exactly on the bottom edge counts as outside. The result holds indices into the full
  // list, whereas labelTops is ordered by rank among the visible lines.
  const visible = heights.flatMap((y, index) => (y >= area.top && y < area.bottom ? index : []))
  const labelTops = placeLineLabels(
    visible.map((index) => heights[index]!),
    area,
  )
  elements.forEach((element) => (element.hidden = true))
  for (const [rank, index] of visible.entries()) {
    const element = elements[index]!
    element.hidden = false
    element.style.transform = `translateY(${heights[index]}px)`
    const label = element.firstElementChild as HTMLElement
    // The label sits inside the line that has just been moved, so it gets only the difference: a
    // label top of 191 on a line at 200 gives -9px.
    label.style.transform = `translateY(${labelTops[rank]! - heights[index]!}px)`
    const width = widths[index]!
    const box = { x: area.right - width, y: labelTops[rank]!, width, height: LABEL_HEIGHT_PX }
    element.dataset['side'] = placePlanLineLabel(box, area.left, obstacles)
  }
  return visible
}

/** What the labels need to know of the page. Measuring makes the browser lay it out, so no frame does that. */
interface Measured {
  widths: number[]
  obstacles: Rect[]
}

function measure(lines: HTMLElement[], { container }: HostedChart): Measured {
  const elements = container.parentElement?.querySelectorAll<HTMLElement>(OBSTACLES) ?? []
  const origin = container.getBoundingClientRect()
  // Client rectangles include the page zoom. At a zoom of 1.25, an obstacle 250 pixels from the
  // chart's origin is stored at 200.
  const zoom = readZoomFactor()
  // A hidden element reports an offsetWidth of 0, so every line is shown before its label is
  // measured.
  lines.forEach((line) => (line.hidden = false))
  return {
    widths: lines.map((line) => (line.firstElementChild as HTMLElement).offsetWidth),
    obstacles: [...elements].map((element) => {
      const { x, y, width, height } = element.getBoundingClientRect()
      return { x: (x - origin.x) / zoom, y: (y - origin.y) / zoom, width: width / zoom, height: height / zoom }
    }),
  }
}

/** A stop stands for a loss and a target for a gain, for a short too. */
export function toneOfLine(kind: LineKind): 'up' | 'down' {
  return kind === 'stop' ? 'down' : 'up'
}

export function distanceText(cents: number, fromCents: number | null): string {
  // A missing or zero entry gives an empty text instead of a division by zero. With 1200 against
  // 1000 the ratio is 0.2, a distance of +20%.
  return fromCents ? formatTrainingPercent(cents / fromCents - 1) : ''
}
