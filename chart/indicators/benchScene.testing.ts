import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { clearSurface, type Surface } from '#chart/engine/frames/Surface.ts'
import { renderSubIndicator } from '#chart/engine/panels/indicators/renderSubIndicator.ts'
import { BENCH_SIZE } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { computeEntry, showEntries } from './computeEntry.testing.ts'
import { indicatorParts } from './indicatorParts.testing.ts'

const OVERLAYS = ['MA', 'EMA', 'BOLL', 'VWAP', 'SUPERTREND', 'ICHIMOKU', 'KELTNER', 'ZIGZAG']
const PANELS = ['MACD', 'RSI', 'KDJ', 'OBV']

/** A stroke or a fill with its ready coordinates: x and y of each point, or x, y, width and height of each bar. */
export interface Shape {
  paint: 'stroke' | 'fill'
  style: string
  width: number
  runs: number[][]
  bars: number[]
}

export function openScene(count: number) {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  const chart = new ChartController({
    container,
    theme: CLASSIC_DARK_THEME,
    parts: indicatorParts(),
    showVolume: false,
  })
  const viewport = chart.getViewport()
  chart.setTimeframe('1m')
  // The same last bars at any count, so that both charts have the same to draw.
  chart.setCandles(generateBars({ count: 100_000, volatility: 0.005 }).slice(-count))
  showEntries(
    chart,
    [...OVERLAYS, ...PANELS].map((type) => computeEntry(type, viewport.getAllCandles())),
  )
  viewport.setRightEdgeWithCandleWidth(count - 1, 1)
  return chart.getContext()
}

/** The indicators alone: no candles, axes or titles. */
export function drawIndicators(context: ChartContext): void {
  const { ctx, renderers, subPanels, subIndicators } = context
  clearSurface(ctx, 1)
  renderers.indicatorRenderer!.renderOverlayFills()
  renderers.indicatorRenderer!.renderOverlays()
  renderers.indicatorRenderer!.flushOverlayValueTags({ top: 0, bottom: subPanels[0]?.top ?? BENCH_SIZE.height }, [])
  subPanels.forEach(({ plotTop, plotHeight }, i) =>
    renderSubIndicator(context, subIndicators[i]!, { x: 0, y: plotTop, width: BENCH_SIZE.width, height: plotHeight }),
  )
}

/**
 * Records the shapes that the indicators draw. Run it in another frame: once the drawing code has seen both a recorder
 * and a canvas, it stays a third slower.
 */
export function recordShapes(count: number): Shape[] {
  const context = openScene(count)
  const real = context.ctx
  const shapes: Shape[] = []
  let path: Pick<Shape, 'runs' | 'bars'> = { runs: [], bars: [] }
  const add = (paint: Shape['paint'], outline = path) =>
    shapes.push({ paint, style: real[`${paint}Style`] as string, width: real.lineWidth, ...outline })
  const recorders: Record<string | symbol, (...args: number[]) => unknown> = {
    beginPath: () => (path = { runs: [], bars: [] }),
    moveTo: (...point) => path.runs.push(point),
    lineTo: (...point) => path.runs.at(-1)?.push(...point) ?? path.runs.push(point),
    rect: (...bar) => path.bars.push(...bar),
    fillRect: (...bars) => add('fill', { runs: [], bars }),
    stroke: () => add('stroke'),
    fill: () => add('fill'),
  }
  context.ctx = new Proxy(real, {
    get(_, name: keyof Surface) {
      const member = real[name]
      return recorders[name] ?? (typeof member === 'function' ? member.bind(real) : member)
    },
    set: (_, name, value) => Reflect.set(real, name, value),
  })
  drawIndicators(context)
  context.ctx = real
  return shapes.filter(({ runs, bars }) => runs.length + bars.length > 0)
}
