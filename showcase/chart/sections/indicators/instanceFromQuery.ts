import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { readSetting } from '#showcase/chart/controls/useSetting.ts'

/** A setting that is a list with commas. */
export function readList(name: string): string[] {
  return readSetting(name)?.split(',').filter(Boolean) ?? []
}

/**
 * The default instance, changed by the settings that start with its type: each parameter (`BOLL.period=30`,
 * `MA.periods=5,20`), `colors`, `widths`, `hiddenLines` (positions), and `visible=off`.
 */
export function instanceFromQuery(type: string): IndicatorConfig {
  const config = createIndicatorInstance(type, { visible: readSetting(`${type}.visible`) !== 'off' })
  const { params, style } = config
  const numbers = (name: string) => readList(`${type}.${name}`).map(Number).filter(Number.isFinite)
  for (const [key, value] of Object.entries(params)) {
    const asked = numbers(key)
    if (asked.length > 0) params[key] = Array.isArray(value) ? asked : asked[0]!
  }
  // Not by commas alone: rgba() has some of its own.
  const colors = readSetting(`${type}.colors`)?.split(/,(?![^(]*\))/)
  const widths = numbers('widths')
  const hiddenLines = numbers('hiddenLines')
  if (colors) style.colors = colors
  if (widths.length > 0) style.lineWidths = widths
  if (hiddenLines.length > 0) style.lineVisibility = style.colors.map((_, line) => !hiddenLines.includes(line))
  return config
}
