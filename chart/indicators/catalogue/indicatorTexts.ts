// The explanations of the built-in indicators, in the language of the moment. They load after the first bars.
import { t } from '#app/i18n/i18n.ts'
import { DESCRIBED_TYPES } from './indicatorNames.ts'

interface IndicatorInfoTexts {
  readonly name: string
  /** Says what the indicator measures. */
  readonly brief: string
  /** Says how to read the indicator. */
  readonly usage: string
}

/** Each text is looked up when it is read, so it follows a change of language. */
export const INDICATOR_INFO_TEXTS: ReadonlyMap<string, IndicatorInfoTexts> = new Map(
  [...DESCRIBED_TYPES].map((type) => [type, textsOf(type)]),
)

function textsOf(type: string): IndicatorInfoTexts {
  return {
    get name() {
      return t(`dataUi.indicatorNames.${type}`)
    },
    get brief() {
      return t(`dataUi.indicator.${type}.brief`)
    },
    get usage() {
      return t(`dataUi.indicator.${type}.usage`)
    },
  }
}
