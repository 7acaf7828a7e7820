/*
 * Compares the speed of drawing work with baselines that do similar work. openChart sets up a
 * chart with a given number of trend lines in and out of view, and bareFrame paints the same lines
 * with plain canvas calls. The comparisons cover panning, hovering and finishing a new line with
 * its save. They are awaited one after another, so that none runs during another's measurement.
 */
import { openDrawingBench } from '#chart/drawings/openDrawingBench.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { clearSurface } from '#chart/engine/frames/Surface.ts'
import { LINE_DASH_PATTERNS } from '#packages/core/indicators/lineDashPatterns.ts'
import { replaceDrawings, restoreDrawingsFromLocalCache } from '#state/drawings/DrawingsStore.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { recordDrawingSteps } from './commands/recordDrawingSteps.ts'
import { DrawingSync } from './saving/DrawingSync.ts'

const BARS = generateBars({ count: 20_000 })
const COLORS = ['#3b82f6', '#eab308', '#ee6570']

function openChart(visibleCount: number, offScreenCount: number) {
  const { context, manager, clock } = openDrawingBench(BARS)
  clock.settle()

  const { viewport, drawingLayer } = context
  const { start, end } = viewport.getVisibleRange()
  const anchorAt = (bar: number, y: number) => ({ time: BARS[bar]!.time, price: viewport.yToPrice(y) })
  const lines = Array.from({ length: visibleCount + offScreenCount }, (_, i) => {
    // A line spans 20 bars, so both formulas keep that much room. If the view started at bar
    // 19,000, an off-screen line would start at bar 18,979 at the latest and end at 18,999, just
    // outside.
    const bar = i < visibleCount ? start + ((i * 7) % (end - start - 20)) : (i * 37) % (start - 20)
    const y = 40 + ((i * 53) % 400)
    const style = { lineColor: COLORS[i % 3]!, lineWidth: 1 + (i % 2), lineStyle: i % 5 ? 'solid' : 'dashed' } as const
    return { id: `line${i}`, type: 'trendLine', points: [anchorAt(bar, y), anchorAt(bar + 20, y + 40)], style }
  })
  manager.importDrawings(lines)
  clock.settle()

  let turn = 0
  // The direction alternates, so two pans bring the view back and long runs do not drift away from
  // the lines.
  const pan = () => viewport.pan(turn++ % 2 ? 20 : -20)
  const panFrame = () => (pan(), drawingLayer.syncDrawingLayer())
  const hover = () => {
    // `turn` is raised while x is computed, and y uses the raised value: from 0, the pointer goes
    // to x 131 and y 71.
    manager.handleMouseMove(manager.scene.pointUnder({ x: 100 + ((turn += 31) % 800), y: 40 + (turn % 400) }))
    drawingLayer.paintIfDirty()
  }
  return { context, manager, lines, pan, panFrame, hover }
}

/**
 * Uses the chart's own pan, so moving the viewport costs the same on both sides of the comparison.
 */
function bareFrame({ context, lines, pan }: ReturnType<typeof openChart>) {
  const { viewport } = context
  const { ctx } = context.canvasManager.ensureLayer('drawing')
  return () => {
    pan()
    clearSurface(ctx, 1)
    ctx.lineCap = 'round'
    for (const { points, style } of lines) {
      ctx.strokeStyle = style.lineColor
      ctx.lineWidth = style.lineWidth
      ctx.setLineDash(LINE_DASH_PATTERNS[style.lineStyle] as number[])
      ctx.beginPath()
      // On an empty path the first lineTo acts as a moveTo, so no separate call is needed for the
      // first point.
      for (const { time, price } of points)
        ctx.lineTo(viewport.indexToX(viewport.timeToIndex(time)), viewport.priceToY(price))
      ctx.stroke()
    }
  }
}

/**
 * Both charts have 500 lines in view, placed by the same formula, so what differs is the number
 * outside it.
 */
const [few, many] = [openChart(500, 0), openChart(500, 2000)]
await compareSpeed({
  name: 'a pan frame with 500 visible lines',
  goal: 2,
  subject: few.panFrame,
  baseline: bareFrame(few),
})
await compareSpeed({
  name: 'that frame with 2,000 more off screen',
  goal: 1.5,
  subject: many.panFrame,
  baseline: few.panFrame,
})
await compareSpeed({ name: 'a hover with 2,000 more off screen', goal: 1.5, subject: many.hover, baseline: few.hover })

const { manager, lines } = openChart(500, 1500)
await restoreDrawingsFromLocalCache()
replaceDrawings('AAPL', lines)
recordDrawingSteps(manager, 0)
new DrawingSync(manager, 0, { isOpen: () => false, commit() {} }).showInstrument({ code: 'AAPL', market: 'US' })
let written = 0
await compareSpeed({
  name: 'finishing a line among 2,000, with its undo step and its save',
  goal: 4,
  // Each run places both points of a new line, so the chart grows as the measurement goes on. The
  // baseline exports from the same manager and grows with it.
  async subject() {
    manager.setCurrentTool('trendLine')
    for (const x of [100, 300]) manager.handleMouseDown(manager.scene.pointUnder({ x, y: 100 }))
    // The save passes through a chain of promises, all of which have run by the next task.
    await scheduler.postTask(() => {})
    await persistenceManager.flushPendingWrites()
  },
  // The counter makes each written string different from the one before.
  baseline: () => localStorage.setItem('bench', JSON.stringify([written++, manager.exportDrawings()])),
})
