import { GREEN, indicatorColors, paletteColor, RED } from '#chart/engine/color/indicatorColors.ts'
import { subIndicatorCallOf } from '#chart/engine/panels/indicators/subIndicatorTable.ts'
import type { IndicatorStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

interface Reading {
  type: string
  values: IndicatorResult['values']
  key: string
  position: number
  index: number
  colors: readonly string[]
  style: IndicatorStyle | undefined
  theme: ThemeConfig
}

type ColorRule = (reading: Reading) => string | undefined

const themeBySign: ColorRule = (r) => themeColor(r, at(r) >= 0)
/** A value that has no line in the panel is grey, so that nobody looks for one. */
const muted: ColorRule = (r) => r.theme.colors.textSecondary
const barsBySign: ColorRule = (r) => barColor(r, at(r) >= 0)
const fixedMacd: ColorRule = (r) => ['#5b5ef4', '#ff6d00'][r.position] ?? themeBySign(r)

/**
 * Colour rules for series that do not simply take the colour at their position. The key is "type.series", a type, or
 * the operation that draws it. Each rule must match the choice that the painter makes.
 */
const RULES = new Map<string, ColorRule>(
  Object.entries<ColorRule>({
    'MACD.histogram': themeBySign,
    MACDV: fixedMacd,
    PPO: fixedMacd,
    'CVD.delta': themeBySign,
    NETVOL: barsBySign,
    SQUEEZE: barsBySign,
    'WADDAH.trend': barsBySign,
    'WADDAH.explosion': (r) => lineColor({ ...r, position: 2 }),
    'WADDAH.deadZone': muted,
    'VR.mavr': muted,
    'NVI_PVI.nviEma': muted,
    'NVI_PVI.pviEma': muted,
    'ADR.adrPct': muted,
    BULLBEAR: (r) => barColor(r, r.key === 'bull'),
    GATOR: (r) => barColor(r, !(Math.abs(at(r)) <= Math.abs(before(r)))),
    WEIS_WAVE: (r) => barColor(r, !(at(r, 'dir') < 0)),
    EFFORT_RESULT: (r) => barColor(r, !(at(r, 'up') < 1)),
    POCKETVOL: (r) => lineColor({ ...r, position: 4 - (at(r, 'volType') || 0) }),
    MKTBREADTH: (r) => r.colors[0],
    'DIVERGENCE.bull': (r) => themeColor(r, true),
    'DIVERGENCE.bear': (r) => themeColor(r, false),
    'QQE_MOD.secondaryHist': () => '#94a3b8',
    SUPERTREND: (r) => r.colors[at(r, 'direction') < 0 ? 1 : 0],
    // The third and fourth colours are the channel's fills, which are too faint for text.
    HALFTREND: (r) => lineColor({ ...r, position: Number.isNaN(at(r, 'up')) ? 1 : 0 }),
    HEIKIN_ASHI: (r) => r.colors[at(r, 'haClose') >= at(r, 'haOpen') ? 0 : 1],
    renderColoredHistogram: (r) => barColor(r, Number.isNaN(before(r)) ? at(r) >= 0 : at(r) > before(r)),
    renderFourColorHistogram: themeBySign,
  }),
)

/** Returns the colour in which this series is drawn at this bar. */
export function readoutColor(reading: Reading): string {
  const { type, key, theme } = reading
  const call = subIndicatorCallOf({ type }, theme)
  if (call?.operation === 'renderAreaSub' && call.options.directionColored)
    return at(reading) < before(reading) ? RED : GREEN
  const rule = RULES.get(`${type}.${key}`) ?? RULES.get(type) ?? RULES.get(call?.operation ?? '')
  return rule?.(reading) || lineColor(reading)
}

function lineColor({ type, colors, position, theme }: Reading): string {
  return indicatorColors(type, colors, theme)[position % colors.length] || paletteColor(position)
}

function themeColor({ theme }: Reading, isRising: boolean): string {
  return isRising ? theme.colors.bullish : theme.colors.bearish
}

/** Bars take the instance's own colours only when it has a pair. */
function barColor(reading: Reading, isRising: boolean): string {
  const [rising, falling] = reading.style?.colors ?? []
  return rising && falling ? (isRising ? rising : falling) : themeColor(reading, isRising)
}

function at(reading: Reading, key = reading.key): number {
  return reading.values[key]?.[reading.index] ?? NaN
}

function before({ values, key, index }: Reading): number {
  return values[key]?.[index - 1] ?? NaN
}
