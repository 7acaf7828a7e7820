/*
 * Times drawing work against a baseline in three cases: panning across many drawings, dashed
 * figures with far anchors, and price ticks over a long history. openChart gives each side its
 * chart and a frame function that ends by reading a pixel. The comparisons are awaited one after
 * another, so none runs while another is being timed.
 */
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { openDrawingBench } from '#chart/drawings/openDrawingBench.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { clearSurface, type Surface } from '#chart/engine/frames/Surface.ts'
import { VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { ALL_TYPES, placeSample } from './placeSample.testing.ts'

function openChart(count = 20_000) {
  const bars = generateBars({ count })
  const { chart, context, manager, clock } = openDrawingBench(bars)
  context.viewport.setRightEdgeWithCandleWidth(count - 1, 1)
  clock.settle()

  const { ctx } = context.canvasManager.ensureLayer('drawing')
  let turn = 0
  /** Reading a pixel makes the browser rasterise, which is where a long dashed line costs its time. */
  const finish = () => ctx.getImageData(0, 0, 1, 1)
  const panFrame = () => {
    // Goes back and forth by 20 pixels, so the view never drifts however many frames are timed.
    context.viewport.pan(turn++ % 2 ? 20 : -20)
    context.drawingLayer.syncDrawingLayer()
    return finish()
  }
  return { chart, context, manager, bars, ctx, finish, panFrame }
}

/** Returns the canvas calls of one frame, ready to be made again without any of the work that led to them. */
function recordCalls(ctx: Surface, paint: (recorder: Surface) => void): (() => unknown)[] {
  const calls: (() => unknown)[] = []
  const recorder = new Proxy(ctx, {
    // push returns the new length, which is above 0, so the second half runs too and sets the
    // value on the real context. Its true is what a set trap must return, or the assignment would
    // throw.
    set: (_, name, value) => calls.push(() => Reflect.set(ctx, name, value)) > 0 && Reflect.set(ctx, name, value),
    get(_, name) {
      // Read from the real context, because native canvas getters don't work on a proxy.
      const member: unknown = Reflect.get(ctx, name)
      if (typeof member !== 'function') return member
      return (...args: unknown[]): unknown => {
        // Measuring paints nothing, so it isn't part of the replay. The call below still runs, as
        // the painter needs its result.
        if (name !== 'measureText') calls.push(member.bind(ctx, ...args) as () => unknown)
        return member.apply(ctx, args)
      }
    },
  })
  paint(recorder)
  return calls
}

await startLocaleCatalogLoad()

const mixed = openChart()
// The types take turns and the remainders scatter them: number 8 gets x 40 + 76 = 116 and y 40 +
// 174 = 214.
for (let i = 0; i < 500; i++)
  placeSample(mixed.manager, ALL_TYPES[i % ALL_TYPES.length]!, {
    x: 40 + ((i * 97) % 700),
    y: 40 + ((i * 53) % 250),
    width: 240,
    height: 150,
  })
mixed.manager.selectDrawing(null)
const calls = recordCalls(mixed.ctx, mixed.manager.render)
await compareSpeed({
  name: 'a pan frame with 500 drawings of all kinds',
  goal: 2,
  subject: mixed.panFrame,
  // Clears, replays and reads a pixel as well, so the difference left is the work of deciding what
  // to paint.
  baseline() {
    clearSurface(mixed.ctx, 1)
    for (const call of calls) call()
    return mixed.finish()
  },
})

/** Each figure crosses the whole plot, however far away its anchors are. */
function dashedFrom(awayPx: number) {
  const { manager, panFrame } = openChart()
  const { width } = manager.scene.plot
  const [left, right] = [
    { x: -awayPx, y: 200 },
    { x: width + awayPx, y: 300 },
  ]
  const places: Record<string, Point[]> = {
    extendedLine: [left, right],
    rectangle: [left, right],
    gannBox: [left, right],
    ellipse: [left, right],
    fibRetracement: [left, right],
    parallelChannel: [left, right, { ...left, y: 100 }],
    curve: [left, { x: 500, y: 100 }, right],
    arc: [left, { x: 300, y: 200 }],
    sineLine: [left, { x: left.x + 200, y: 300 }],
  }
  // Ten of each type, each 9 pixels below the last, make 90 drawings.
  const records = Object.entries(places).flatMap(([type, points]) =>
    Array.from({ length: 10 }, (_, i) => ({
      id: type + i,
      type,
      points: points.map(({ x, y }) => manager.scene.pointUnder({ x, y: y + 9 * i })),
      style: { lineStyle: 'dashed' },
    })),
  )
  manager.importDrawings(records)
  return panFrame
}
await compareSpeed({
  name: 'dashed figures and sine lines whose anchors lie a million pixels away',
  goal: 1.5,
  subject: dashedFrom(1e6),
  baseline: dashedFrom(50),
})

/** Both charts show the same 1,000 bars' worth, so that only the length of the history differs. */
function tickOver(count: number) {
  const { chart, context, manager, bars } = openChart(count)
  const anchor = (bar: number, price: number) => ({ time: bars[bar]!.time, price })
  // Sixty drawings in all. The regions and regressions run from one of the first 20 bars to 500
  // before the end: about 99,500 bars in the long history, and 500 in one of 1,000.
  const records = Array.from({ length: 20 }, (_, i) => [
    { id: `vwap${i}`, type: 'anchoredVwap', points: [anchor(i, 0)] },
    ...['volumeProfileRegion', 'regressionTrend'].map((type) => ({
      id: type + i,
      type,
      points: [anchor(i, 1), anchor(count - 500, 1000)],
    })),
  ])
  manager.importDrawings(records.flat())
  const last = bars.at(-1)!
  let turn = 0
  return () => {
    // The close switches between low and high, so successive ticks differ.
    chart.updateLatestCandles([{ ...last, close: turn++ % 2 ? last.high : last.low }])
    return context.drawingLayer.syncDrawingLayer()
  }
}
await compareSpeed({
  name: 'a tick with 20 VWAPs, regions and regressions over 100,000 bars, against 1,000',
  goal: 1.2,
  subject: tickOver(100_000),
  baseline: tickOver(VISIBLE_BARS),
})
