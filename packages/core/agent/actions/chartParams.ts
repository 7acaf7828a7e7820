// The charts' settings that the agent can change besides those with an operation of their own, such as the bricks of a Renko
// chart. The service tells a language model of them, and the page checks them again.
import { DISPLAY_SWITCHES } from '#packages/core/agent/workspaceState.ts'
import {
  CHART_CHOICES,
  CHART_NUMBER_LIMITS,
  CHART_SETTINGS_DEFAULTS,
  normalizeChartSettings,
  VOLUME_MA_PERIOD_BOUNDS,
  type ChartSettings,
  type NumberLimits,
} from '#packages/core/chart/ChartSettings.ts'

const OTHER_SETTINGS: readonly string[] = [...DISPLAY_SWITCHES, 'chartType', 'scaleType', 'showVolume']
const CHART_PARAMS = (Object.keys(CHART_SETTINGS_DEFAULTS) as (keyof ChartSettings)[]).filter(
  (name) => !OTHER_SETTINGS.includes(name),
)
const CHOICES: Partial<Record<keyof ChartSettings, readonly string[]>> = CHART_CHOICES
const LIMITS: Partial<Record<keyof ChartSettings, NumberLimits>> = {
  ...CHART_NUMBER_LIMITS,
  volumeMaPeriod: { ...VOLUME_MA_PERIOD_BOUNDS, isWhole: true },
}

export function isValidChartParams(params: Readonly<Record<string, unknown>>): boolean {
  // The settings' own door brings a bad value into its limits. Then it is no longer the one that was asked for.
  const accepted = normalizeChartSettings(params)
  const names = Object.keys(params)
  const isFine = (name: string) => CHART_PARAMS.some((known) => known === name && accepted[known] === params[name])
  return names.length > 0 && names.every(isFine)
}

/** One line for a language model, such as "renkoBrickSizeMode: atr | fixed | percent; renkoAtrPeriod: whole, from 1". */
export function describeChartParams(): string {
  return CHART_PARAMS.map((name) => `${name}: ${describeValues(name)}`).join('; ')
}

function describeValues(name: keyof ChartSettings): string {
  const limits = LIMITS[name]
  if (!limits) return CHOICES[name]?.join(' | ') ?? 'true or false'
  const { min, max, isWhole } = limits
  const range = min === Number.MIN_VALUE ? 'above 0' : `from ${min}${max === undefined ? '' : ` to ${max}`}`
  return isWhole ? `whole, ${range}` : range
}
