// The tools that repeat the distance in time between their two anchors.
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { boundsBetween } from '#chart/drawings/model/geometry.ts'
import type { Point } from '#packages/core/math/Point.ts'

const MAX_CYCLE_LINES = 2000
/** With a shorter step a tool shows nothing, since it would fill the plot. In CSS px. */
const MIN_STEP_PX = { cycleLines: 5, timeCycles: 2, sinePeriod: 5 }
/** The running sums of the Fibonacci numbers. */
const TIME_CYCLE_MULTIPLES = [1, 2, 4, 7, 12, 20, 33, 54, 88, 143, 232]
const TIME_CYCLE_COLORS = ['#2196f3', '#4caf50', '#ff9800', '#e91e63', '#9c27b0']
const CYCLE_DASH = [4, 4]
const SINE_STEP_PX = 2
const SINE_BASELINE = { color: '#4c525e', width: 0.5, dash: [2, 2] }

export class CycleLinesDrawing extends Figure {
  protected override readonly isEndless = true

  constructor() {
    super('cycleLines')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const cycle = this.getCycle(anchors)
    if (!cycle) return
    const { start, interval, top, bottom } = cycle
    const { plot } = this.scene
    const first = Math.max(1, Math.floor(-start / interval))
    const last = Math.min(first + MAX_CYCLE_LINES - 1, (plot.x + plot.width - start) / interval)
    pen.use({ dash: CYCLE_DASH })
    for (let k = first; k <= last; k++) pen.vertical(start + k * interval, top, bottom)
    pen.use({ width: 2 }).vertical(start, top, bottom)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    const cycle = this.getCycle(anchors)
    if (!cycle) return false
    const { start, interval, top, bottom } = cycle
    const nearest = Math.max(0, Math.round((probe.x - start) / interval))
    return probe.betweenY(top, bottom) && probe.atX(start + nearest * interval)
  }

  private getCycle([a, b]: Anchors) {
    const { minX, maxX, minY, maxY } = boundsBetween(a, b)
    return maxX - minX >= MIN_STEP_PX.cycleLines
      ? { start: minX, interval: maxX - minX, top: minY, bottom: maxY }
      : null
  }
}

/** Its lines always run to the right of the first anchor. */
export class TimeCyclesDrawing extends Figure {
  protected override readonly isEndless = true

  constructor() {
    super('timeCycles')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const { minY, maxY } = boundsBetween(anchors[0], anchors[1])
    const [start, ...lines] = this.lineXs(anchors)
    if (start === undefined) return
    pen.use({ color: TIME_CYCLE_COLORS[0], width: 2 }).vertical(start, minY, maxY)
    lines.forEach((x, i) => {
      const color = TIME_CYCLE_COLORS[i % TIME_CYCLE_COLORS.length]
      pen.use({ color, dash: CYCLE_DASH }).vertical(x, minY, maxY)
      pen.renderLabelWithBg(String(TIME_CYCLE_MULTIPLES[i]), { x, y: minY + 8 }, { color, size: 10.5, baseline: 'top' })
    })
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return probe.betweenY(anchors[0].y, anchors[1].y) && this.lineXs(anchors).some((x) => probe.atX(x))
  }

  /** The first anchor's line comes first. */
  private lineXs([a, b]: Anchors): number[] {
    const unit = Math.abs(b.x - a.x)
    return unit < MIN_STEP_PX.timeCycles ? [] : [0, ...TIME_CYCLE_MULTIPLES].map((multiple) => a.x + multiple * unit)
  }
}

/** The anchors lie half a period apart, and their difference in height is the amplitude. */
export class SineLineDrawing extends Figure {
  protected override readonly isEndless = true

  constructor() {
    super('sineLine')
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [start, second] = anchors
    const { plot } = this.scene
    const right = plot.x + plot.width
    const period = 2 * Math.abs(second.x - start.x)
    if (period < MIN_STEP_PX.sinePeriod || start.x > right) return
    // The samples count from the anchor and not from the plot's edge, or a short wave would shimmer in a pan.
    const skippedPx = Math.max(0, Math.floor((plot.x - start.x) / SINE_STEP_PX) * SINE_STEP_PX)
    const dashOffset = this.style.lineStyle === 'solid' ? 0 : waveLength(anchors, skippedPx)
    pen.useLineStyle().polyline(sampleWave(anchors, start.x + skippedPx, right), dashOffset)
    pen.use(SINE_BASELINE).horizontal(start.y, start.x)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    const [start, second] = anchors
    if (2 * Math.abs(second.x - start.x) < MIN_STEP_PX.sinePeriod) return false
    return probe.onPolyline(sampleWave(anchors, Math.max(start.x, probe.x - probe.reach), probe.x + probe.reach))
  }
}

function sampleWave([a, b]: Anchors, fromX: number, toX: number): Point[] {
  const radiansPerPx = Math.PI / Math.abs(b.x - a.x)
  const amplitude = Math.abs(b.y - a.y)
  const points: Point[] = []
  for (let x = fromX; x < toX + SINE_STEP_PX; x += SINE_STEP_PX)
    points.push({ x, y: a.y + amplitude * Math.sin((x - a.x) * radiansPerPx) })
  return points
}

/**
 * The length of the curve over the first `widthPx` from its start, which keeps the dashes in place when the start is
 * out of view. All quarter waves are equally long, so the cost does not grow with the distance.
 */
function waveLength([a, b]: Anchors, widthPx: number): number {
  const quarterPx = Math.abs(b.x - a.x) / 2
  const steepest = (Math.abs(b.y - a.y) * Math.PI) / (2 * quarterPx)
  const lengthTo = (quarters: number, steps = 32) => {
    let slopes = 0
    for (let i = 0.5; i < steps; i++)
      slopes += Math.hypot(1, steepest * Math.cos((i / steps) * quarters * (Math.PI / 2)))
    return (slopes / steps) * quarters * quarterPx
  }
  const quarters = widthPx / quarterPx
  return (quarters - (quarters % 2)) * lengthTo(1) + lengthTo(quarters % 2, 64)
}
