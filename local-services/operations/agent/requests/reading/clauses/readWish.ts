// Reads clauses that ask for nothing to be done: "keep the RSI", "don't delete my lines", "too many indicators".
import type { Clause, ClauseReading } from './Clause.ts'
import { names } from './findException.ts'
import type { FoundVerb } from './findVerb.ts'
import { GAPS, type Said } from './saidIn.ts'
import { standRight, thingOf } from './thingsInClause.ts'
import {
  CHOICES,
  has,
  isThing,
  isVerb,
  type Role,
  type Word,
} from '#local-services/operations/agent/requests/reading/words/Word.ts'

type Beginning = Omit<Clause, 'things' | 'details'>

const COST = 1
/** Things of another sort may belong to a clause of their own. */
const UNLIKE_COST = 1.5

/** What is to stay may be anything, also what no verb here is for. */
export function readWish(found: FoundVerb, clause: Beginning): ClauseReading | undefined {
  const { words } = found
  const { kind, verb, places } = clause
  const named = words.filter(names)
  if (has(words, 'when') || !(found.side === 'either' || standRight(named, found))) return undefined
  const things = named.flatMap((word) => (isThing(word) ? { ...thingOf(word), details: [] } : []))
  const details = named.filter((word) => !isThing(word) || word.number !== undefined)
  // "Don't remove the RSI, only the KDJ"
  if (kind === 'forbid' && has(words, 'just')) return undefined
  // 别删 and 算了，还是留着 are about what was spoken of.
  const isAlone = clause.words[0]!.isCorrection || (kind === 'forbid' && verb !== 'see')
  if (named.length + places.length === 0 && !isAlone) return undefined
  // "Only the 60-day average, in red", "only the averages on the daily chart"
  const isOfTimeframe = things.length > 1 && things.some((one) => CHOICES.has(one.kind) && one.value !== 'candles')
  if (kind === 'only' && (has(words, 'look') || isOfTimeframe)) return undefined
  const unlike = things.filter((one, at) => at > 0 && one.kind !== things[at - 1]!.kind)
  return { cost: COST + unlike.length * UNLIKE_COST, needs: undefined, clause: { ...clause, things, details } }
}

const SEEN = new Set<Role>(['remark', 'it', 'all', 'chart', 'bars', 'drawings', 'word'])
const canBeSeen = ({ role, value }: Word) => SEEN.has(role) || value === 'candles'

/** "Too many lines, …": the next clause may be about them. */
export function readRemark(words: readonly Said[], at: number, clause: Beginning): ClauseReading | undefined {
  // "If it's no use, delete it"
  const isPart = has(words, 'when') || words.some(isVerb) || words.slice(at + 1).some(({ gap }) => gap >= GAPS.comma)
  if (isPart) return undefined
  // "… so that I see the candles"
  const isSeen = words[at]!.value === 'see'
  const things = isSeen ? [] : words.flatMap((word) => (isThing(word) ? thingOf(word) : []))
  // "Too noisy go weekly"
  const isOther = isSeen
    ? !words.every(canBeSeen)
    : things.some(({ kind, value }) => CHOICES.has(kind) && value !== 'candles')
  return isOther ? undefined : { cost: COST, needs: undefined, clause: { ...clause, things, details: [] } }
}
