import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { IndicatorConfig, IndicatorLineStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import { LINE_DASH_PATTERNS } from '#packages/core/indicators/lineDashPatterns.ts'
import { normalizeCanvasColor } from '#packages/core/theme/colorText.ts'

export interface Pen {
  color: string
  /** CSS px; 1 when absent. */
  width?: number
  /** Solid when absent or unknown. */
  style?: string
}

/** The pen for the line at this position: what the instance says, and for the rest `usual`. */
export function penAt(config: IndicatorConfig | undefined, position: number, usual: Pen): Pen {
  const style = config?.style
  return {
    color: usual.color,
    width: style?.lineWidths?.[position] ?? style?.lineWidth ?? usual.width,
    style: style?.lineStyles?.[position] ?? usual.style,
  }
}

export function isLineVisible(config: IndicatorConfig | undefined, position: number): boolean {
  return config?.style.lineVisibility?.[position] !== false
}

/** Strokes the current path and leaves the dash solid. Joins are round: a mitre would spike at every sharp turn. */
export function strokePath(ctx: Surface, { color, width = 1, style = 'solid' }: Pen): void {
  ctx.strokeStyle = normalizeCanvasColor(color)
  ctx.lineWidth = width
  ctx.lineJoin = 'round'
  ctx.setLineDash(Object.hasOwn(LINE_DASH_PATTERNS, style) ? LINE_DASH_PATTERNS[style as IndicatorLineStyle] : [])
  ctx.stroke()
  ctx.setLineDash([])
}
