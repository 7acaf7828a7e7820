// Reads the words of one clause: whether it asks for something or wants it to stay, and what it is about.
import type { ClauseReading } from './Clause.ts'
import { findException } from './findException.ts'
import { findVerb } from './findVerb.ts'
import { plainWords } from './plainWords.ts'
import { readWanted } from './readWanted.ts'
import { readRemark, readWish } from './readWish.ts'
import type { Said } from './saidIn.ts'
import { has, type Role, type Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

/** With more, a text of many ambiguous words would take too long. */
const MOST_READINGS = 8

/** With the first meanings of its words that make sense together. Undefined if a word is left over. */
export function readClause(words: readonly Said[]): ClauseReading | undefined {
  let best: ClauseReading | undefined
  for (const reading of readingsOf(words)) {
    const read = readWith(reading, words)
    if (read && (!best || read.cost < best.cost)) best = read
  }
  return best
}

/** A list for each choice of what its ambiguous words mean. */
function readingsOf(words: readonly Said[]): Said[][] {
  let readings: Said[][] = [[]]
  for (const word of words) {
    const meanings = readings.length < MOST_READINGS ? [word, ...(word.others ?? [])] : [word]
    readings = meanings.flatMap((meaning) => {
      const isSilent = meaning.role === 'drop' || meaning.role === 'ending'
      return readings.map((before) => (isSilent ? before : [...before, { ...word, ...meaning, gap: word.gap }]))
    })
  }
  return readings
}

const ALL_CHARTS: Word = { role: 'place', value: 'all', start: -1, end: -1 }
const STRANGE = new Set<Role>(['unknown', 'strange', 'ask', 'or', 'called', 'calledBefore'])
const KEEPING = { kind: 'keep', verb: 'keep', isVerbLast: false, spared: [] } as const

function readWith(given: readonly Said[], all: readonly Said[]): ClauseReading | undefined {
  const reading = plainWords(given)
  const last = reading.at(-1)
  // "Thicker lines for" goes on.
  const isOpen = last?.role === 'to' && last.value === '.'
  if (!last || isOpen || reading.some(({ role }) => STRANGE.has(role))) return undefined
  const { spared, rest: others } = findException(reading)
  const rest = others.filter(({ role }) => role !== 'place')
  // "All but the left one"
  const places = has(spared, 'place') ? [ALL_CHARTS] : others.filter(({ role }) => role === 'place')
  // "Delete all indicators, but not the RSI"
  if (spared.length > 0 && rest.length === 0) {
    const found = { kind: 'keep', verb: 'keep', side: 'either', verbAt: 0, words: spared } as const
    return readWish(found, { ...KEEPING, places, words: all })
  }
  const remark = rest.findIndex(({ role }) => role === 'remark')
  if (remark >= 0) return readRemark(rest, remark, { ...KEEPING, kind: 'named', verb: undefined, places, words: all })
  const found = findVerb(rest)
  if (!found || new Set(places.map(({ value }) => value)).size > 1) return undefined
  const { kind, verb, verbAt } = found
  const isVerbLast = verbAt > 0 && verbAt === found.words.length
  const clause = { kind, verb, isVerbLast, spared, places, words: all }
  return kind === 'do' ? readWanted(found, clause, reading) : readWish(found, clause)
}
