/*
 * Draws letter marks for traded bars into an SVG over the chart. React renders only an empty
 * frame; the callback of usePlaceOnChart fills it, grouping trade points into marks, placing these
 * in pixels and handing them to draw. The drawn ref carries results from one call to the next, so
 * grouping runs again only for new points or bars, and elements are touched only when the placed
 * marks or the plot area differ.
 */
import { useId, useMemo, useRef } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import {
  barIndexOf,
  groupTradeMarks,
  MARK_RADIUS_PX,
  placeTradeMarks,
  tradePointsOf,
  type PlacedMark,
  type TradedRun,
  type TradeMark,
} from './groupTradeMarks.ts'
import { plotAreaOf, usePlaceOnChart, type PlotArea } from './trainingViewportTicker.ts'
import './TrainingTradeOverlay.css'

const SVG = 'http://www.w3.org/2000/svg'

interface TrainingTradeOverlayProps {
  run: TradedRun
  pastRuns: readonly TradedRun[]
}

/** Marks the bars on which the user has traded. It draws by itself, so a moving chart renders no component. */
export function TrainingTradeOverlay({ run, pastRuns }: TrainingTradeOverlayProps) {
  // A clip path is found by its id in the whole document, so each overlay needs its own.
  const clipId = useId()
  const svgRef = useRef<SVGSVGElement>(null)
  const points = useMemo(() => [...pastRuns, run].flatMap(tradePointsOf), [pastRuns, run])
  // A ref, because writing to it in the middle of a frame must not cause a render.
  const drawn = useRef({ key: '', marks: [] as readonly TradeMark[], points, barsVersion: -1 })

  usePlaceOnChart((chart) => {
    const svg = svgRef.current
    if (!svg) return
    const area = plotAreaOf(chart)
    const state = drawn.current
    const bars = chart.controller.getViewport().getAllCandles()
    if (state.points !== points || state.barsVersion !== bars.version) {
      state.marks = groupTradeMarks(points, (time) => barIndexOf(bars.time, bars.length, time))
      Object.assign(state, { points, barsVersion: bars.version })
    }
    // Places are measured from the first mark's bar, or from bar 0 when there are no marks.
    const originX = chart.controller.slotOfBar(state.marks[0]?.index ?? 0).x
    const placed = area ? placeTradeMarks(state.marks, barPlacer(chart.controller, originX), area) : []
    // A chart that only moves sideways moves its marks as one.
    svg.querySelector('.training-trade-overlay__marks')!.setAttribute('transform', `translate(${originX})`)
    // Slots at 100.4 and 130.6 give x 0 and 30. After a pan by 7.3 the origin is 107.7 and x is
    // still 0 and 30, so the key matches and only the group's transform has changed.
    const key = JSON.stringify([placed, area])
    if (key === state.key) return
    state.key = key
    draw(svg, placed, area)
  })

  if (points.length === 0) return null
  return (
    <svg ref={svgRef} className="training-trade-overlay" aria-hidden>
      <clipPath id={clipId}>
        <rect />
      </clipPath>
      <g clipPath={`url(#${clipId})`}>
        <g className="training-trade-overlay__marks" />
      </g>
    </svg>
  )
}

function barPlacer(controller: ChartController, originX: number) {
  const viewport = controller.getViewport()
  const { high, low } = viewport.getAllCandles()
  // Rounding comes after the subtraction. Rounding the slot alone would let x flicker by a pixel
  // during a pan and force a redraw.
  return (index: number) => ({
    x: Math.round(controller.slotOfBar(index).x - originX),
    highY: viewport.priceToY(high[index]!),
    lowY: viewport.priceToY(low[index]!),
  })
}

function draw(svg: SVGSVGElement, placed: readonly PlacedMark[], area: PlotArea | null): void {
  const clip = svg.querySelector('clipPath rect')!
  // Without a plot area the clip shrinks to nothing, and the empty list of marks removes the
  // elements.
  const { left, right, top, bottom } = area ?? { left: 0, right: 0, top: 0, bottom: 0 }
  // The clip belongs to the outer group and the pan's transform to the inner one, so the clip
  // stays put while the marks slide beneath it.
  setAttributes(clip, { x: left, y: top, width: right - left, height: bottom - top })
  const group = svg.querySelector('.training-trade-overlay__marks')!
  // A pan moves the same marks, so their elements are kept.
  while (group.childElementCount > placed.length) group.lastElementChild!.remove()
  while (group.childElementCount < placed.length) group.append(createMark())
  placed.forEach((mark, index) => update(group.children[index]!, mark))
}

/**
 * The order of the children matters: update finds the line as the first and the text as the last.
 */
function createMark(): SVGGElement {
  const mark = document.createElementNS(SVG, 'g')
  const leader = document.createElementNS(SVG, 'line')
  leader.setAttribute('class', 'training-trade-overlay__leader')
  const circle = document.createElementNS(SVG, 'circle')
  circle.setAttribute('r', String(MARK_RADIUS_PX))
  mark.append(leader, circle, document.createElementNS(SVG, 'text'))
  return mark
}

function update(mark: Element, { x, y, letter, leaderFromY }: PlacedMark): void {
  mark.setAttribute('transform', `translate(${x} ${y})`)
  // Elements are reused by position, so one that showed B may now have to show S. Class and text
  // are rewritten only then.
  if (mark.getAttribute('data-letter') !== letter) {
    setAttributes(mark, {
      class: `training-trade-overlay__mark training-trade-overlay__mark--${letter}`,
      'data-letter': letter,
    })
    mark.lastElementChild!.textContent = letter
  }
  const leader = mark.firstElementChild!
  if (leaderFromY === null) return leader.setAttribute('visibility', 'hidden')
  // The line ends at the circle's rim, not under the letter. With the mark at y 60 and the bar at
  // 20, it runs from −40 to −9 in the mark's own coordinates.
  const edge = leaderFromY < y ? -MARK_RADIUS_PX : MARK_RADIUS_PX
  setAttributes(leader, { visibility: 'visible', y1: leaderFromY - y, y2: edge })
}

function setAttributes(element: Element, attributes: Record<string, string | number>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value))
}
