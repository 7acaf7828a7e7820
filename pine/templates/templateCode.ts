// A template's code is written once, as a function of the language of its texts, so both languages compute the same.
import { byEdition } from '#packages/core/markets/edition.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'

export type TemplateCodeLanguage = 'zh' | 'en'

/** Picks one of two texts. */
export type Say = (zh: string, en: string) => string
export type TemplateCode = (say: Say) => string

export const TEMPLATE_UP_COLOR = EDITION_UP_COLOR
export const TEMPLATE_DOWN_COLOR = EDITION_DOWN_COLOR

export const COLOR_CONVENTION_NOTE: Record<TemplateCodeLanguage, string> = byEdition({
  cn: { zh: '红涨绿跌', en: 'Red is up, green is down' },
  global: { zh: '绿涨红跌', en: 'Green is up, red is down' },
})

export const AVWAP_TEMPLATE_ID = 'pine-click-anchored-vwap'

/** The input holds the open time of the anchor's bar in milliseconds, or 0. */
export const AVWAP_ANCHOR_INPUT_TITLE: Record<TemplateCodeLanguage, string> = {
  zh: '锚点时间（0 为自动）',
  en: 'Anchor time (0 = automatic)',
}

export function colorNote(say: Say): string {
  return `// ${say(COLOR_CONVENTION_NOTE.zh, COLOR_CONVENTION_NOTE.en)}`
}

/** The Pine text of the two colours, at a transparency in percent. */
export function tints(transparency: number): { up: string; down: string } {
  return {
    up: `color.new(${TEMPLATE_UP_COLOR}, ${transparency})`,
    down: `color.new(${TEMPLATE_DOWN_COLOR}, ${transparency})`,
  }
}
