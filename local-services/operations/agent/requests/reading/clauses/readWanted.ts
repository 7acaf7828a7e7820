// Reads a clause that asks for something to be done.
import type { Clause, ClauseReading, ClauseThing } from './Clause.ts'
import type { FoundVerb } from './findVerb.ts'
import { partsOf, type Part } from './partsOf.ts'
import { GAPS, type Said } from './saidIn.ts'
import { areTogether, standRight, takeShown, thingsIn } from './thingsInClause.ts'
import { verbMeant } from './verbMeant.ts'
import { canBe } from '#local-services/operations/agent/requests/reading/things/things.ts'
import { TAKING_AWAY } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import {
  AVERAGES,
  CHOICES,
  has,
  isThing,
  isVerb,
} from '#local-services/operations/agent/requests/reading/words/Word.ts'

/** Of several ways to read a text, the cheapest one is meant. */
const COSTS = {
  clause: 1,
  /** Without a thing, or with one that needs a verb. */
  missing: 1.5,
  withoutVerb: 0.5,
  /** "Set the RSI to 9 and make the averages red" are two. */
  repeatedVerb: 1.5,
  /** "20 day RSI" is rather one thing than two. */
  unjoined: 0.5,
}

/** `all` are the words with those that say nothing beside others. */
export function readWanted(
  found: FoundVerb,
  clause: Omit<Clause, 'things' | 'details'>,
  all: readonly Said[],
): ClauseReading | undefined {
  const verb = verbMeant(found)
  if (!isWhole(found, verb, clause)) return undefined
  // In 21にして、色は赤で, the verb ends a part, and nothing before it is old.
  const parts = partsOf(found.words, found.side === 'behind' ? -1 : found.verbAt, verb)
  const { shown, others } = takeShown(withImplied(parts, found, clause), verb)
  const read = thingsIn(others, verb)
  if (!read || !standRight(read.heads, found) || !areTogether(read.heads, verb)) return undefined
  const { heads, things, details } = read
  if (!isMeaningful(things, verb)) return undefined
  const isMissing = things.length === 0 || (verb === undefined && things.some(({ kind }) => !canBe(kind, verb)))
  const unjoined = heads.filter((head, at) => head.role === heads[at - 1]?.role && !head.isJoined).length
  const repeated = Math.max(0, all.filter(isVerb).length - 1)
  return {
    cost:
      COSTS.clause +
      (isMissing ? COSTS.missing : verb === undefined ? COSTS.withoutVerb : 0) +
      repeated * COSTS.repeatedVerb +
      unjoined * COSTS.unjoined,
    needs: isMissing ? (has(details, 'it') ? undefined : 'another clause') : neededBy(things, heads, verb),
    clause: { ...clause, verb, things, details, places: [...clause.places, ...shown] },
  }
}

function neededBy(
  things: readonly ClauseThing[],
  heads: readonly Part[],
  verb: string | undefined,
): ClauseReading['needs'] {
  // "Undo", "follow it"
  const isBare = ({ details }: ClauseThing) => details.every(({ role }) => role === 'it' || role === 'all')
  if (heads.every(({ start }) => start < 0) && things.every(isBare)) return 'pauses'
  // "AAPL weekly" and "monthly" ask for themselves.
  const areChosen = things.every(({ kind }) => CHOICES.has(kind) || kind === 'instrument')
  const isChosen = areChosen && (heads.length > 1 || !has(heads, 'instrument'))
  return verb === undefined && !isChosen ? 'another clause' : undefined
}

/** Whether nothing in the clause is about something else. */
function isWhole({ words }: FoundVerb, verb: string | undefined, { places }: Pick<Clause, 'places'>): boolean {
  // "Add this to my watchlist and the right one, too" names two shares.
  if (places.length > 0 && has(words, 'it') && has(words, 'watchlist')) return false
  // "Drop it into my watchlist" takes nothing away.
  if (TAKING_AWAY.has(verb) && has(words, 'to') && has(words, 'watchlist')) return false
  // "Make the 50 blue and the 200 red" are two.
  const colored = words.findIndex(({ role }) => role === 'look')
  const isNext = ({ role, gap }: Said, at: number) => role === 'number' && gap >= GAPS.and && at > colored
  if (colored >= 0 && !words.some(isThing) && words.some(isNext)) return false
  return !has(words, 'just') || canBeAlone(words, verb)
}

/** "Only the last 3 months" are a choice, and "delete only the RSI" does that. "Add only" may let the others go. */
function canBeAlone(words: readonly Said[], verb: string | undefined): boolean {
  const things = words.filter(isThing)
  const areChosen = things.every(({ role }) => CHOICES.has(role) || role === 'days' || role === 'bars')
  // "Make only the 20-day line red"
  const isSet = (has(words, 'look') || has(words, 'number')) && (!verb || verb === 'set' || verb === 'change')
  return isSet || TAKING_AWAY.has(verb) || verb === 'pause' || verb === 'add' || (things.length > 0 && areChosen)
}

function withImplied(
  parts: readonly Part[],
  { verb, words }: FoundVerb,
  { places }: Pick<Clause, 'places'>,
): readonly Part[] {
  const nowhere = { value: '.', start: -1, end: -1, gap: GAPS.none }
  // "Close the right one"
  if (places.length > 0 && parts.every(({ role }) => role === 'all') && (verb === 'off' || verb === 'exit'))
    return [{ ...nowhere, role: 'chart' }]
  // "Mute"
  return verb === 'mute' && !words.some(isThing) ? [{ ...nowhere, role: 'alerts', isPlural: true }, ...parts] : parts
}

/** Whether the things can be meant with such a verb. */
function isMeaningful(things: readonly ClauseThing[], verb: string | undefined): boolean {
  // The weekly of "alert me below the weekly average" is an average.
  const isOfSign = ({ details }: ClauseThing) => has(details, 'indicator') || has(details, 'sign')
  if (things.some((thing) => has(thing.details, 'timeframe') && !isOfSign(thing))) return false
  // "RSI 9, MACD gone": a thing with a number of its own is none that a verb behind the next one takes away.
  const isSet = ({ kind, value, details }: ClauseThing) =>
    kind === 'indicator' && !AVERAGES.has(value) && has(details, 'number') && !has(details, 'all')
  const isRemoval = TAKING_AWAY.has(verb) || verb === 'without'
  if (isRemoval && things.length > 1 && things.some(isSet)) return false
  // The thick line of "make the RSI yellow, thick line" is none of the user's drawings.
  const isItsLine = ({ value, details }: ClauseThing) => value === 'line' && details.some(({ role }) => role === 'look')
  if (things.some(isItsLine) && things.some(({ kind }) => kind === 'indicator')) return false
  // Only a new chart is added with a timeframe.
  if (verb === 'add' && things.some(({ kind }) => kind === 'timeframe')) return false
  // "Change the 20-day average" doesn't say to what.
  const isLeftOpen = ({ isOld, details, start }: ClauseThing) =>
    !isOld && details.length > 0 && details.every((word) => word.start === start)
  if (verb === 'change' && things.length > 0 && things.every(isLeftOpen)) return false
  return !verb || things.every(({ kind, isOld }) => isOld || canBe(kind, verb))
}
