import { indicatorColors } from '#chart/engine/color/indicatorColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { drawDivergenceMarkers } from './drawDivergenceMarkers.ts'
import { renderGenericSubIndicator } from './genericSubIndicator.ts'
import type {
  SubIndicatorCall,
  SubIndicatorOperation,
  SubIndicatorOperations,
  SubIndicatorPlot,
} from './SubIndicatorPainter.ts'
import { subIndicatorCallOf } from './subIndicatorTable.ts'

/** The content of a built-in indicator's panel. It stays empty where its painter was not handed in. */
export function renderSubIndicator(context: PassContext, entry: SubIndicatorEntry, rect: Rect): void {
  const { ctx, theme } = context
  const call = subIndicatorCallOf(entry, theme)
  if (!call) return renderGenericSubIndicator(context, entry, rect)
  const painter = context.renderers.subIndicatorRenderer
  if (!painter) return

  const { bullish: up, bearish: down } = theme.colors
  const plot = { result: entry.result, top: rect.y, height: rect.height, up, down }
  ctx.save()
  painter.setActiveSubIndicator(entry.colors && indicatorColors(entry.type, entry.colors, theme), entry.config)
  perform(painter, call, plot)
  painter.setActiveSubIndicator()
  ctx.restore()
  if (entry.type === 'DIVERGENCE') drawDivergenceMarkers(context, plot)
}

function perform<Name extends SubIndicatorOperation>(
  operations: SubIndicatorOperations,
  { operation, options }: SubIndicatorCall<Name>,
  plot: SubIndicatorPlot,
): void {
  operations[operation](plot, options)
}
