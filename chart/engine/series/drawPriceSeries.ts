import type { PassContext } from '#chart/engine/context/PassContext.ts'

export function drawPriceSeries({ chartType, renderers }: PassContext): void {
  if (chartType !== 'point_figure') return renderers.candlestickRenderer.render(chartType)
  // A motion ends only by being drawn; left alone, it would ask for frames for ever.
  renderers.candlestickRenderer.resetTailMotion()
  renderers.pointFigureRenderer.render()
}
