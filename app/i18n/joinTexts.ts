// Puts texts together with the marks of the reader's language, which are full-width in Chinese and Japanese.
import { t } from './i18n.ts'

const MAX_LISTED = 12

/** "Theme: dark" */
export function withLabel(label: string, text: string): string {
  return t('residualUi.list.labelled', { label, text })
}

/** "up 3, flat 1, down 2" */
export function listTexts(texts: readonly string[]): string {
  return texts.join(t('residualUi.list.separator'))
}

/** For a list of any length in a message that must stay short. */
export function listSomeTexts(texts: readonly string[]): string {
  return listTexts(texts.slice(0, MAX_LISTED)) + (texts.length > MAX_LISTED ? '…' : '')
}

/** "1h (main timeframe)" */
export function withNote(text: string, note: string): string {
  return t('residualUi.list.noted', { text, note })
}

/** Chinese and Japanese have no space between sentences. */
export function joinSentences(first: string, second: string): string {
  return t('residualUi.list.sentences', { first, second })
}
