/**
 * Defines how a custom timeframe is written, as a count and a unit letter behind the prefix, and
 * what a unit is worth in minutes. The split yields the letter that keys the traits table, so
 * `custom_90m` gives 90 and `m`, which is 90 × 1 minutes.
 */
export const CUSTOM_TIMEFRAME_PREFIX = 'custom_'
/**
 * Case is significant and the count has no leading zero, so neither `custom_4h` nor `custom_07H`
 * matches.
 */
export const CUSTOM_TIMEFRAME_REGEX = /^custom_([1-9]\d*)([mHDWM])$/

/** The units in menu order. "m" is minutes, "M" months. */
export const CUSTOM_TIMEFRAME_UNITS = ['m', 'H', 'D', 'W', 'M'] as const
type CustomTimeframeUnit = (typeof CUSTOM_TIMEFRAME_UNITS)[number]

export const CUSTOM_UNIT_TRAITS: Record<CustomTimeframeUnit, { minutes: number; label: string; labelKey: string }> = {
  m: { minutes: 1, label: '分', labelKey: 'residualUi.timeframe.unit.minute' },
  H: { minutes: 60, label: '小时', labelKey: 'residualUi.timeframe.unit.hour' },
  D: { minutes: 1440, label: '日', labelKey: 'residualUi.timeframe.unit.day' },
  W: { minutes: 10_080, label: '周', labelKey: 'residualUi.timeframe.unit.week' },
  M: { minutes: 43_200, label: '月', labelKey: 'residualUi.timeframe.unit.month' },
}

/** Count and unit of a canonical custom identifier such as `custom_90m`. */
export function splitCustomTimeframe(timeframe: string): { count: number; unit: CustomTimeframeUnit } | null {
  const match = CUSTOM_TIMEFRAME_REGEX.exec(timeframe)
  return match && { count: Number(match[1]), unit: match[2] as CustomTimeframeUnit }
}
