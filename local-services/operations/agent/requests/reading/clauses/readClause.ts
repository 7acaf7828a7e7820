// Reads the words of one clause: whether it asks for something or wants it to stay, and what it is about.
import type { Clause, ClauseThing, ClauseReading } from './Clause.ts'
import { plainWords } from './plainWords.ts'
import { GAPS, type Said } from './saidIn.ts'
import { names, findException } from './findException.ts'
import { findVerb, type FoundVerb } from './findVerb.ts'
import { SHOWING, TAKING_AWAY } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import { canBe } from '#local-services/operations/agent/requests/reading/things/things.ts'
import { partsOf, type Part } from './partsOf.ts'
import { areTogether, standRight, takeShown, thingOf, thingsIn } from './thingsInClause.ts'
import {
  CHOICES,
  has,
  isThing,
  isVerb,
  type Role,
  type ThingKind,
  type Word,
} from '#local-services/operations/agent/requests/reading/words/Word.ts'

const COSTS = {
  clause: 1,
  missing: 1.5,
  /** Without a verb. */
  bare: 0.5,
  /** "Set the RSI to 9 and make the averages red" are two. */
  repeatedVerb: 1.5,
  /** "20 day RSI" is rather one thing than two. */
  unjoined: 0.5,
  /** Words behind a verb that ends its clause. */
  behind: 1,
  /** Things of another sort behind a comma. */
  unlike: 1.5,
  unlikely: 0.2,
}

const AVERAGE_VERBS = new Set<string | undefined>(['add', 'create', 'alert'])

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

function readWith(given: readonly Said[], all: readonly Said[]): ClauseReading | undefined {
  const reading = plainWords(given)
  if (reading.length === 0 || reading.some(({ role }) => STRANGE.has(role))) return undefined
  // "Thicker lines for" goes on.
  const last = reading.at(-1)!
  if (last.role === 'to' && last.value === '.') return undefined
  const { spared, rest: others } = findException(reading)
  const rest = others.filter(({ role }) => role !== 'place')
  // "All but the left one"
  const isOfCharts = has(spared, 'place') && rest.length > 0
  const places: readonly Word[] = isOfCharts ? [ALL_CHARTS] : others.filter(({ role }) => role === 'place')
  // "Delete all indicators, but not the RSI"
  if (spared.length > 0 && rest.length === 0)
    return readWish(
      { kind: 'keep', verb: 'keep', side: 'either', verbAt: 0, words: spared },
      { ...KEEPING, places, words: all },
    )
  const remark = rest.findIndex(({ role }) => role === 'remark')
  if (remark >= 0) return readRemark(rest, remark, { ...KEEPING, kind: 'named', verb: undefined, places, words: all })
  const found = findVerb(rest)
  if (!found || new Set(places.map(({ value }) => value)).size > 1) return undefined
  const clause = {
    kind: found.kind,
    verb: found.verb,
    isVerbLast: found.verbAt > 0 && found.verbAt === found.words.length,
    spared,
    places,
  }
  return found.kind === 'do'
    ? readWanted(found, { ...clause, words: all }, reading)
    : readWish(found, { ...clause, words: all })
}

/** "Too many lines, …": the next clause may be about them. */
function readRemark(words: readonly Said[], at: number, clause: Beginning): ClauseReading | undefined {
  // "If it's no use, delete it"
  if (has(words, 'when')) return undefined
  const isWhole = words.slice(at + 1).every(({ gap, role }) => gap < GAPS.comma || role === 'remark')
  if (!isWhole || words.some((word) => isVerb(word) || word.role === 'not')) return undefined
  const things = words.flatMap((word) => (isThing(word) && word.role !== 'chart' ? thingOf(word) : []))
  // "… so that I see the candles"
  if (words[at]!.value === 'see') {
    return words.every(canBeSeen)
      ? { cost: COSTS.clause, needs: undefined, clause: { ...clause, things: [], details: [] } }
      : undefined
  }
  // "Too noisy go weekly"
  if (things.some(({ kind, value }) => CHOICES.has(kind) && value !== 'candles')) return undefined
  return { cost: COSTS.clause, needs: undefined, clause: { ...clause, things, details: [] } }
}

const SEEN = new Set<Role>(['remark', 'it', 'all', 'chart', 'bars', 'drawings', 'word'])

const canBeSeen = ({ role, value }: Word) => SEEN.has(role) || value === 'candles'

type Beginning = Omit<Clause, 'things' | 'details'>

const KEEPING = { kind: 'keep', verb: 'keep', isVerbLast: false, spared: [] } as const

/** What is to stay may be anything, also what no verb here is for. */
function readWish(found: FoundVerb, clause: Beginning): ClauseReading | undefined {
  const { words } = found
  const named = words.filter(names)
  const isOnSide = found.side === 'either' || standRight(named, found)
  if (has(words, 'when') || !isOnSide) return undefined
  const things = named.flatMap((word) => (isThing(word) ? { ...thingOf(word), details: [] } : []))
  const details = named.filter((word) => !isThing(word) || word.number !== undefined)
  // "Don't remove the RSI, only the KDJ"
  if (clause.kind === 'forbid' && has(words, 'just')) return undefined
  // "Only the 60-day average, in red"
  if (clause.kind === 'only' && has(words, 'look')) return undefined
  // 算了，还是留着
  const isAfterAll = clause.kind === 'keep' && clause.words[0]!.isCorrection === true
  const isAlone = (clause.kind === 'forbid' && clause.verb !== 'set' && clause.verb !== 'see') || isAfterAll
  if (named.length === 0 && clause.places.length === 0 && !isAlone) return undefined
  // "Only the averages on the daily chart"
  const isOfTimeframe = things.some(({ kind, value }) => CHOICES.has(kind) && value !== 'candles')
  if (clause.kind === 'only' && isOfTimeframe && things.length > 1) return undefined
  // "An alert at 1980, and keep the RSI" are two.
  const unlike = things.filter(({ kind, start }, at) => {
    return (
      kind !== things[at - 1]?.kind && at > 0 && named.some((word) => word.start === start && word.gap >= GAPS.comma)
    )
  })
  return {
    cost: COSTS.clause + unlike.length * COSTS.unlike,
    needs: clause.kind === 'only' && found.side === undefined ? 'another clause' : undefined,
    clause: { ...clause, things, details },
  }
}

function readWanted(found: FoundVerb, clause: Beginning, reading: readonly Said[]): ClauseReading | undefined {
  const verb = verbMeant(found)
  // "Add this to my watchlist and the right one, too" names two shares.
  if (clause.places.length > 0 && has(found.words, 'it') && has(found.words, 'watchlist')) return undefined
  const isOnOne = has(found.words, 'indicator') && has(found.words, 'timeframe')
  const isAmiss = isElsewhere(found, verb) || (has(reading, 'just') && (isOnOne || !canBeAlone(found.words, verb)))
  if (isAmiss) return undefined
  // In 21にして、色は赤で, the verb ends a part, and nothing before it is old.
  const border = found.side === 'behind' ? -1 : found.verbAt
  const parts = withImplied(partsOf(found.words, border, verb), found, clause)
  const { shown, others } = takeShown(parts, verb)
  const read = thingsIn(others, verb)
  if (!read || !standRight(read.heads, found) || !areTogether(read.heads, verb)) return undefined
  const { heads, things, details } = read
  if (!isMeaningful(things, verb)) return undefined
  // "画线，RSI删掉" draws and removes.
  if (things.length > 1 && things[0]!.value === 'drawn' && TAKING_AWAY.has(verb)) return undefined
  const isMissing = things.length === 0 || (verb === undefined && things.some(({ kind }) => !canBe(kind, verb)))
  const isImplied =
    things.length > 0 &&
    heads.every(({ start }) => start < 0) &&
    things.every((thing) => thing.details.every(({ role }) => role === 'it' || role === 'all'))
  // "AAPL weekly", "monthly"
  const isChosen = has(heads, 'instrument') ? heads.length > 1 : things.length > 0
  const isBare =
    verb === undefined && !(isChosen && things.every(({ kind }) => CHOICES.has(kind) || kind === 'instrument'))
  return {
    cost:
      COSTS.clause +
      (isMissing ? COSTS.missing : verb === undefined ? COSTS.bare : 0) +
      extraCost(found, verb, { reading, heads }),
    needs: isImplied ? 'pauses' : (isMissing ? !has(details, 'it') : isBare) ? 'another clause' : undefined,
    clause: { ...clause, verb, things, details, places: [...clause.places, ...shown] },
  }
}

/** Of several ways to read a clause, the plain one is meant. */
function extraCost(
  { side, verbAt, words }: FoundVerb,
  verb: string | undefined,
  { reading, heads }: { reading: readonly Said[]; heads: readonly Part[] },
): number {
  const unjoined = heads.filter((head, at) => head.role === heads[at - 1]?.role && !head.isJoined).length
  const repeated = Math.max(0, reading.filter(isVerb).length - 1)
  // 2つに分けて | 左はビットコイン
  const isPlaceLast = reading.length > 1 && reading.at(-1)!.role === 'place'
  // 加季线 and 跌破月线提醒我 rather mean averages.
  const isRatherAverage = AVERAGE_VERBS.has(verb) && has(reading, 'timeframe')
  return (
    repeated * COSTS.repeatedVerb +
    (side === 'behind' && (verbAt < words.length || isPlaceLast) ? COSTS.behind : 0) +
    (isRatherAverage ? COSTS.unlikely : 0) +
    unjoined * COSTS.unjoined
  )
}

/** Beside some words, a verb asks for something else than it says. */
function verbMeant({ verb, isTo, words }: FoundVerb): string | undefined {
  const isChanged = has(words, 'look') || has(words, 'number')
  // "The RSI on the chart please"
  const isOnChart = (verb === undefined || verb === 'set' || isTo) && has(words, 'chart') && has(words, 'indicator')
  if (isOnChart && !isChanged) return 'add'
  // AAPLの節目をチャートに表示して
  if (SHOWING.has(verb) && has(words, 'chart') && has(words, 'levels')) return 'draw'
  // "Compare BTC and ETH side by side"
  if ((verb === 'add' || verb === 'overlay' || verb === 'compare') && has(words, 'beside') && has(words, 'instrument'))
    return 'show'
  // "Add it to the Banks group" is no wish for a new one.
  const isInto = verb === 'put' || (verb === 'add' && (has(words, 'to') || has(words, 'group', 'in')))
  // "Add a group called Coal to my watchlist" is one.
  const isNew = verb === 'add' && has(words, 'watchlist') && !has(words, 'instrument') && !has(words, 'it')
  if (isInto && has(words, 'group')) return isNew ? 'create' : 'move'
  return verb === 'put' ? 'add' : verb === 'mute' ? 'pause' : verb
}

/** Whether a verb of removal is beside words that tell where something is to go. */
function isElsewhere({ side, isTo, words }: FoundVerb, verb: string | undefined): boolean {
  const named = words.filter(names)
  // 7203を追加、ウォッチリストに
  if (isTo && named.length === 1 && named[0]!.role === 'watchlist') return true
  if (!TAKING_AWAY.has(verb) || side !== 'before' || !has(words, 'to')) return false
  // "Drop the line to 1990" moves it, and "drop it into my watchlist" adds it there.
  const isPrice = words[words.findIndex(({ role }) => role === 'to') + 1]?.role === 'number'
  return isPrice || has(words, 'watchlist') || has(words, 'group')
}

function withImplied(parts: readonly Part[], { verb, words }: FoundVerb, { places }: Beginning): readonly Part[] {
  const nowhere = { value: '.', start: -1, end: -1, gap: GAPS.none }
  // "Close the right one"
  if (places.length > 0 && parts.every(({ role }) => role === 'all') && (verb === 'off' || verb === 'exit'))
    return [{ ...nowhere, role: 'chart' }]
  // "Mute"
  return verb === 'mute' && !words.some(isThing) ? [{ ...nowhere, role: 'alerts', isPlural: true }, ...parts] : parts
}

/** Whether the things can be meant with such a verb. */
function isMeaningful(things: readonly ClauseThing[], verb: string | undefined): boolean {
  const isOfSign = ({ details }: ClauseThing) => has(details, 'indicator') || has(details, 'sign')
  // The weekly of "below the weekly average" is an average.
  if (things.some((thing) => thing.kind === 'alerts' && has(thing.details, 'timeframe') && !isOfSign(thing)))
    return false
  const isNamed = (kind: ThingKind) => things.some((thing) => thing.kind === kind)
  // Only a new chart is added with a timeframe.
  if (verb === 'add' && isNamed('timeframe') && !isNamed('grid')) return false
  const isReplaced = things.some(({ isOld }) => isOld)
  if (verb === 'change' && things.length > 0 && !isReplaced && things.every(isLeftOpen)) return false
  return !verb || things.every(({ kind, isOld }) => isOld || kind === 'rest' || canBe(kind, verb))
}

/** "Change the 20-day average" doesn't say to what. */
function isLeftOpen({ kind, isOld, details, start }: ClauseThing): boolean {
  return !isOld && kind === 'indicator' && details.length > 0 && details.every((word) => word.start === start)
}

/** "Only the last 3 months" are a choice, and "delete only the RSI" does that. "Add only" may let the others go. */
function canBeAlone(words: readonly Said[], verb: string | undefined): boolean {
  const things = words.filter(isThing)
  const areChosen = things.every(({ role }) => CHOICES.has(role) || role === 'days' || role === 'bars')
  // "Make only the 20-day line red"
  const isOfOne = has(words, 'look') || has(words, 'number')
  const isSet = isOfOne && (verb === undefined || verb === 'set' || verb === 'change')
  return isSet || TAKING_AWAY.has(verb) || verb === 'pause' || verb === 'add' || (things.length > 0 && areChosen)
}
