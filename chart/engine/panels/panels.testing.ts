import { onTestFinished, vi } from 'vitest'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import type { TestChart } from '#chart/engine/openTestChart.testing.ts'

/** A result for the 300 bars of a test chart. */
export function panelEntry(
  type: string,
  series: Record<string, (index: number) => number>,
  colors?: string[],
): SubIndicatorEntry {
  const columns = Object.entries(series).map(([key, valueAt]) => [
    key,
    Float64Array.from({ length: 300 }, (_, i) => valueAt(i)),
  ])
  return { type, title: type, result: { type, values: Object.fromEntries(columns) }, colors }
}

export function showPanels({ context, settle }: TestChart, ...entries: SubIndicatorEntry[]): void {
  context.subIndicators = entries
  context.renderPipeline.updateLayout()
  context.redraw()
  settle()
}

/** Asks for an overlay frame only, as a pointer move does. */
export function pointAt({ context, viewport }: TestChart, index: number, y = 100): void {
  const time = viewport.indexToTime(index)
  context.mousePosition = {
    x: viewport.indexToX(index),
    y,
    index,
    time,
    price: viewport.yToPrice(y),
    inPricePane: y === 100,
  }
  context.render('overlay')
}

/** What the next frame writes on one canvas, in reading order and without the crosshair's labels. */
export function textsDrawn({ context, frame }: TestChart, canvas: 'main' | 'overlay') {
  const fillText = vi.spyOn(context.canvasManager[canvas].ctx, 'fillText')
  onTestFinished(() => fillText.mockRestore())
  context.showCrosshair = false
  context.render(canvas === 'main' ? 'all' : 'overlay')
  frame()
  const texts = fillText.mock.calls.map(([text, x, y]) => ({ text, x, y }))
  fillText.mockRestore()
  return texts.toSorted((a, b) => a.y - b.y || a.x - b.x)
}
