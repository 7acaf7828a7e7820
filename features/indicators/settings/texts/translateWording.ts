import type { Translate } from '#app/i18n/i18n.ts'
import { WORDING_KEYS } from './wordingKeys.ts'

/** These three names are shared with other screens. */
const PRESET_LABEL_KEYS: Record<string, string> = {
  短线: 'chartUi.dowTheory.presetIntradayLabel',
  长线: 'chartUi.dowTheory.presetLongLabel',
  经典: 'indicatorsUi.mobileShell.presetClassic',
}

/** Translates a label, description, unit, preset name or line name of the catalogue. A code such as "DIF" stays. */
export function translateWording(wording: string, t: Translate): string {
  const key = WORDING_KEYS[wording]
  if (key) return t(`dataUi.indicatorWording.${key}`)
  const presetKey = PRESET_LABEL_KEYS[wording]
  return presetKey ? t(presetKey) : wording
}

/** Splits a closing remark in parentheses off a label, so that it can be shown muted. */
export function splitLabelSuffix(label: string): { main: string; detail?: string } {
  const [, main, detail] = /^(.*?)\s*[(（](.+)[)）]\s*$/.exec(label) ?? []
  return main === undefined ? { main: label } : { main, detail }
}
