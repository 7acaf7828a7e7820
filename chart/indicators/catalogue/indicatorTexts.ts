// The names and explanations of the built-in indicators, in the language of the moment.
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

interface IndicatorInfoTexts {
  readonly name: string
  /** Says what the indicator measures. */
  readonly brief: string
  /** Says how to read the indicator. */
  readonly usage: string
}

/** Each text is looked up when it is read, so it follows a change of language. */
export const INDICATOR_INFO_TEXTS: ReadonlyMap<string, IndicatorInfoTexts> = new Map(
  [...AVAILABLE_INDICATORS.map(({ type }) => type), ...TYPES_WITHOUT_ENTRY].map((type) => [type, textsOf(type)]),
)

export function localizedIndicatorName(type: string, fallback: string = type): string {
  const tool = advancedIndicatorOf(type)
  return tool ? t(tool.labelKey) : (INDICATOR_INFO_TEXTS.get(type)?.name ?? fallback)
}

/** Traders know most types by their code. One such as WEIS_WAVE is a mere key, and its panel shows the name. */
export function indicatorPanelTitle(type: string): string {
  return MERE_KEY.test(type) ? localizedIndicatorName(type) : type
}

function textsOf(type: string): IndicatorInfoTexts {
  return {
    get name() {
      return t(`dataUi.indicator.${type}.name`)
    },
    get brief() {
      return t(`dataUi.indicator.${type}.brief`)
    },
    get usage() {
      return t(`dataUi.indicator.${type}.usage`)
    },
  }
}
