// Names and records of the texts that a user keeps, which are the skills.
import { isRecord } from '#packages/core/records/isRecord.ts'

/** The length is counted in code points. */
const MAX_TITLE_LENGTH = 20
const MIN_CLAUSE_LENGTH = 4
/** A title is cut back to a whole word only when at least this much of it stays. */
const MIN_WORD_CUT_INDEX = 8

const OPENING_PHRASE = /^(?:(?:请|請|帮我|幫我|麻烦|麻煩|please\b|(?:can|could) you\b|help me\b)[\s,，]*)+/i
const PLACEHOLDER_WORDS = /(?:这只股票|這檔股票|当前标的|目前標的|this stock|this symbol)(?:的|'s)?/gi
const CLAUSE_END = /[，。；！？,;!?]|\.(?:\s|$)/
const WORD_CHARACTER = /[A-Za-z0-9]/
const TRAILING_MARKS = /[\s，。；：、！？,.;:!?]+$/

export interface SavedTextItem {
  id: string
  name: string
  text: string
  updatedAt: number
  /** The shared text that it was saved from. */
  sourceId?: string
  /** The copy of it that the user has shared. */
  sharedId?: string
}

/** Reads the stored list, however long two devices have made it together. What is no whole item is left out. */
export function normalizeSavedTextItems(value: unknown): SavedTextItem[] {
  if (!Array.isArray(value)) return []
  return value.filter(isRecord).flatMap(({ id, name, text, updatedAt, sourceId, sharedId }) => {
    const hasTexts = typeof id === 'string' && typeof name === 'string' && typeof text === 'string'
    if (!hasTexts || !text.trim() || typeof updatedAt !== 'number') return []
    return {
      id,
      name,
      text,
      updatedAt,
      ...(typeof sourceId === 'string' && sourceId && { sourceId }),
      ...(typeof sharedId === 'string' && sharedId && { sharedId }),
    }
  })
}

/** Suggests a name for a free text: its first clause, without the words that every request has. */
export function deriveShortTitle(text: string): string {
  const line = text.trim().split('\n', 1)[0]!.trim()
  const essence = line.replace(OPENING_PHRASE, '').replace(PLACEHOLDER_WORDS, '').replace(/\s+/g, ' ').trim()
  const clause = essence.split(CLAUSE_END, 1)[0]!.trim()
  return shorten(clause.length >= MIN_CLAUSE_LENGTH ? clause : essence).replace(TRAILING_MARKS, '') || shorten(line)
}

function shorten(text: string): string {
  const points = Array.from(text)
  if (points.length <= MAX_TITLE_LENGTH) return text
  const cut = points.slice(0, MAX_TITLE_LENGTH).join('')
  const splitsWord = points
    .slice(MAX_TITLE_LENGTH - 1, MAX_TITLE_LENGTH + 1)
    .every((point) => WORD_CHARACTER.test(point))
  const lastBlank = cut.lastIndexOf(' ')
  return splitsWord && lastBlank >= MIN_WORD_CUT_INDEX ? cut.slice(0, lastBlank) : cut
}
