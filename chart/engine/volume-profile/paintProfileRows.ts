import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { wickEnds } from '#chart/engine/series/primitives/barGeometry.ts'
import { fillWithGradient } from '#chart/engine/series/primitives/fillWithGradient.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { VolumeProfileParams } from '#packages/core/indicators/VolumeProfileParams.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import type { VolumeProfileResult } from './computeVolumeProfile.ts'

/** The alpha at the strong end of a row, inside and outside the value area. The other end has half of it. */
const ROW_ALPHA = { side: { inside: 0.5, outside: 0.31 }, neutral: { inside: 0.55, outside: 0.32 } }
/** A profile that was drawn by hand is what the user looks at, and only its own opacity fades it. */
const PROMINENT_ROW_ALPHA = { inside: 1, outside: 0.6 }
/** The lengths of a row, in CSS px. */
const ROW = { gap: 1, radius: 3 }

/** Paints one row for each price. The rows grow from `baseX` towards `endX`, with the buying volume first. */
export function paintProfileRows(
  { ctx, viewport, theme }: { ctx: Surface; viewport: ReadonlyViewport; theme: ThemeConfig },
  { levels, maxLevelVol, valPrice, vahPrice }: VolumeProfileResult,
  { widthPercent, opacity, colorBySide }: VolumeProfileParams,
  { baseX, endX, isProminent = false }: { baseX: number; endX: number; isProminent?: boolean },
): void {
  const halfRow = (levels[1]!.price - levels[0]!.price) / 2
  const alphas = isProminent ? PROMINENT_ROW_ALPHA : ROW_ALPHA[colorBySide ? 'side' : 'neutral']
  const { globalAlpha } = ctx
  ctx.globalAlpha *= opacity
  for (const { price, volume, buyVolume } of levels) {
    if (volume <= 0) continue
    const [y, bottom] = wickEnds(viewport.priceToY(price + halfRow), viewport.priceToY(price - halfRow))
    const height = Math.max(1, bottom - y - ROW.gap)
    const length = (volume / maxLevelVol) * (endX - baseX) * widthPercent
    const radius = Math.min(ROW.radius, height / 2)
    const alpha = alphas[price >= valPrice && price <= vahPrice ? 'inside' : 'outside']
    const base = { x: baseX, alpha, radius }
    const tip = { x: baseX + length, alpha, radius }
    if (!colorBySide) {
      fillPart(ctx, y, height, theme.colors.textTertiary, base, { ...tip, alpha: alpha / 2 })
      continue
    }
    const split = { x: baseX + (buyVolume / volume) * length, alpha: alpha / 2, radius: 0 }
    fillPart(ctx, y, height, theme.colors.bearish, split, tip)
    fillPart(ctx, y, height, theme.colors.bullish, base, split)
  }
  ctx.globalAlpha = globalAlpha
}

/**
 * Returns the colour of the point of control: an amber that differs from both price colours and is dark enough for
 * white text.
 */
export function pocColorForTheme(theme: ThemeConfig): string {
  return isLightTheme(theme) ? '#a86a00' : '#c98512'
}

interface PartEnd {
  x: number
  alpha: number
  radius: number
}

function fillPart(ctx: Surface, y: number, height: number, color: string, one: PartEnd, other: PartEnd): void {
  const [left, right] = one.x < other.x ? [one, other] : [other, one]
  const width = right.x - left.x
  if (!(width > 0 && Number.isFinite(y + height))) return
  ctx.beginPath()
  ctx.roundRect(left.x, y, width, height, [left.radius, right.radius, right.radius, left.radius])
  fillWithGradient(
    ctx,
    { x: left.x, y, width, height },
    'right',
    withAlpha(color, left.alpha),
    withAlpha(color, right.alpha),
  )
}
