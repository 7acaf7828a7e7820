// The names of the built-in indicators, in the language of the moment.
import { t } from '#app/i18n/i18n.ts'
import { AVAILABLE_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { advancedIndicatorOf } from './advancedIndicatorCatalog.ts'

/** The engine computes these, and templates or the agent may put them on a chart, but no picker lists them. */
const TYPES_WITHOUT_ENTRY = [
  'VOL',
  'DEMA',
  'TEMA',
  'PPO',
  'MCGINLEY',
  'CHANDELIER',
  'SMMA',
  'LSMA',
  'HAMMING',
  'CHANDEKROLL',
  'WEEKHIGHLOW',
  'STOCH',
  'MACDV',
  'FRACTAL',
  'PIVOT',
]

/** Joined or run-together words, and BETA, which is no market beta. */
const MERE_KEY = /_|^(?!STOCHRSI).{8,}$|^BETA$/

/** The types that have texts of their own. */
export const DESCRIBED_TYPES: ReadonlySet<string> = new Set([
  ...AVAILABLE_INDICATORS.map(({ type }) => type),
  ...TYPES_WITHOUT_ENTRY,
])

export function localizedIndicatorName(type: string, fallback: string = type): string {
  const tool = advancedIndicatorOf(type)
  if (tool) return t(tool.labelKey)
  return DESCRIBED_TYPES.has(type) ? t(`dataUi.indicatorNames.${type}`) : fallback
}

/** Traders know most types by their code. One such as WEIS_WAVE is a mere key, and its panel shows the name. */
export function indicatorPanelTitle(type: string): string {
  return MERE_KEY.test(type) ? localizedIndicatorName(type) : type
}
