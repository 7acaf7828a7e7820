// Finds the things that a clause is about, and which detail belongs to which.
import type { Detail } from '#local-services/operations/agent/requests/reading/things/AskedThing.ts'
import type { ClauseThing } from './Clause.ts'
import { impliedThing } from './impliedThing.ts'
import { ANY_GROUP } from './namesInText.ts'
import type { Part } from './partsOf.ts'
import { GAPS } from './saidIn.ts'
import type { FoundVerb } from './findVerb.ts'
import { CHANGING, TAKING_AWAY } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import { canBe, takes } from '#local-services/operations/agent/requests/reading/things/things.ts'
import {
  CHOICES,
  has,
  isThing,
  type Role,
  type ThingKind,
  type Word,
} from '#local-services/operations/agent/requests/reading/words/Word.ts'

type Head = Part & { role: ThingKind }

interface ReadThings {
  heads: readonly Head[]
  things: ClauseThing[]
  /** For a thing that was said before: "make it red". */
  details: Detail[]
}

/** Each thing with its details, or undefined if a word is left over. */
export function thingsIn(words: readonly Part[], verb: string | undefined): ReadThings | undefined {
  const implied = words.some((word) => isThing(word) && canBe(word.role, verb)) ? undefined : impliedThing(words, verb)
  const all: readonly Part[] = implied ? [{ ...implied, start: -1, end: -1, gap: GAPS.none }, ...words] : words
  const heads = all.filter((word): word is Head => isHead(word, all, verb))
  const things = new Map(heads.map((head) => [head, thingOf(head)]))
  const details: Detail[] = []
  for (const word of all) {
    if (things.has(word as Head)) continue
    const owner = ownerOf(word, { all, heads, verb })
    // Of "the background white, thicker averages", no look belongs to what stands behind the comma.
    const isBehindComma = (one: Part) => one.start > word.start && one.start <= owner!.start && one.gap >= GAPS.comma
    if (owner && word.role === 'look' && all.some(isBehindComma)) return undefined
    if (owner) things.get(owner)!.details.push(word)
    else if (heads.length === 0) details.push(word)
    else if (!canDrop(word, heads, verb)) return undefined
  }
  return { heads, things: withShared([...things.values()], verb), details }
}

/** Whether a word names a thing, and doesn't say more of another: the instrument of an alert is none. */
function isHead(word: Part, all: readonly Part[], verb: string | undefined): boolean {
  if (!isThing(word)) return false
  // "The chart" is one only where nothing else is named.
  if (word.role === 'chart') return all.every((other) => other === word || !isThing(other))
  // "Delete AAPL's" is about what was spoken of.
  if (word.role === 'instrument' && TAKING_AWAY.has(verb) && !canBe(word.role, verb)) return false
  // "Delete the alerts and the RSI"
  if (word.role === 'indicator' && word.isJoined && TAKING_AWAY.has(verb)) return true
  return !all.some((other) => {
    // Of "support and resistance", the second says more of the first.
    const canTake = other.role !== word.role || all.indexOf(other) < all.indexOf(word)
    return isThing(other) && takes(other.role, verb, word.role) && canTake
  })
}

/** Details stand behind their thing, unless the clause ends in one: "add a line at 1900", "a red 20-day average". */
function ownerOf(
  word: Part,
  { all, heads, verb }: { all: readonly Part[]; heads: readonly Head[]; verb: string | undefined },
): Head | undefined {
  const at = all.indexOf(word)
  // In 両方とも日足から4時間足に, "both" tells where the new one is to be.
  const isOfNew = (word.role === 'all' || word.role === 'both') && heads.some(({ isOld }) => !isOld)
  const able = heads.filter(({ role, isOld }) => takes(role, verb, word.role) && !(isOfNew && isOld))
  const [before, behind] = [
    able.findLast((head) => all.indexOf(head) < at),
    able.find((head) => all.indexOf(head) > at),
  ]
  // "The MACD and a red line"
  const isOfNext = word.isJoined && (word.role === 'look' || word.role === 'one')
  const isInFront = heads.length > 0 && heads.at(-1) === all.at(-1) && heads[0] !== all[0]
  return isInFront || isOfNext ? (behind ?? before) : (before ?? behind)
}

export function thingOf({
  role,
  value,
  number,
  isPlural,
  isOld = false,
  isNumberOld = false,
  start,
  end,
}: Head): ClauseThing {
  const details: Detail[] = []
  if (role === 'indicator' && number !== undefined)
    details.push({ role: 'number', value: '#', number, isOld: isOld || isNumberOld, start, end })
  // A group of the user's is its own name.
  if (role === 'group' && !ANY_GROUP.has(value)) details.push({ role: 'name', value, isOld, start, end })
  return { kind: role, value, number, isPlural, isOld, details, start, end }
}

/** "Switch RSI and CCI to 9" is for both, and so is "put AAPL in Drinks and Daily". */
function withShared(things: ClauseThing[], verb: string | undefined): ClauseThing[] {
  const last = things.at(-1)
  if (last?.kind === 'group') {
    const isOwn = ({ role }: Detail) => role === 'instrument' || role === 'it'
    const instruments = things.flatMap(({ details }) => details.filter(isOwn))
    return things.map((thing) =>
      thing.details.some(isOwn) ? thing : { ...thing, details: [...thing.details, ...instruments] },
    )
  }
  const isOwn = (thing: ClauseThing) => (detail: Detail) => detail.start === thing.start
  const isBare = (thing: ClauseThing) => thing.kind === last?.kind && !thing.isOld && thing.details.every(isOwn(thing))
  const isForAll = CHANGING.has(verb) || (last && has(last.details, 'all') && has(last.details, 'look'))
  if (!last || !isForAll) return things
  // 5日线10日线换成红色
  const shared = last.details.filter((detail) => !isOwn(last)(detail))
  return things.map((thing) =>
    thing !== last && isBare(thing) ? { ...thing, details: [...thing.details, ...shared] } : thing,
  )
}

const OF_CHART = new Set<Role>(['indicator', 'indicators', 'levels', 'analysis', 'volume', 'switch'])
const ON_ONE_CHART = new Set<string | undefined>(['add', 'draw', 'overlay', 'remove', 'hide', 'set', 'change'])

/** "Add the MACD to AAPL" is about the chart that shows it. */
export function takeShown(
  words: readonly Part[],
  verb: string | undefined,
): { shown: readonly Part[]; others: readonly Part[] } {
  const shown = words.find(({ role }) => role === 'instrument')
  const things = words.filter((word) => isThing(word) && word !== shown && word.role !== 'chart')
  // "The silver one to 4h", 白银那个换成4小时
  const next = shown && words[words.indexOf(shown) + 1]
  const isChart = next?.gap === GAPS.none && (next.value === 'one' || (next.role === 'it' && next.value === '.'))
  // "Show the levels of AAPL on the chart"
  const isOnChart = isChart || ON_ONE_CHART.has(verb) || (verb === 'show' && has(words, 'chart'))
  if (!shown || things.length === 0 || !isOnChart) return { shown: [], others: words }
  // "Draw a trend line of AAPL". Those to be removed are only known beside their own chart.
  const isDrawn = verb === 'draw' || verb === 'add'
  const isMeant = things.every(({ role }) => {
    return OF_CHART.has(role) || (isChart && CHOICES.has(role)) || (isDrawn && role === 'drawing')
  })
  return isMeant
    ? { shown: [shown], others: words.filter((word) => word !== shown && !(isChart && word === next)) }
    : { shown: [], others: words }
}

const TOGETHER = new Set<Role>([...CHOICES, 'instrument'])

/** "AAPL weekly" are two things of one chart, and "the volume alert" is one that no word here names. */
export function areTogether(heads: readonly Part[], verb: string | undefined): boolean {
  // 선 말고 알림 지워줘 is about the alerts.
  const meant = TAKING_AWAY.has(verb) ? heads.filter(({ isOld }) => !isOld) : heads
  const inOrder = meant.toSorted((one, other) => one.start - other.start)
  return inOrder.every((head, at) => {
    const before = inOrder[at - 1]
    if (!before || before.role === head.role || head.isJoined) return true
    // "The RSI on the weekly chart", but "the weekly RSI" is a figure.
    const isWithin = TOGETHER.has(before.role) && TOGETHER.has(head.role)
    return isWithin || (before.role === 'indicator' && head.role === 'timeframe')
  })
}

const SEVERAL = new Set<Role>(['indicators', 'drawings', 'alerts', 'group', 'replay'])
const NOT_ON_CHARTS = new Set<Role>(['alerts', 'watchlist', 'group', 'position', 'panel', 'replay', 'undo', 'script'])

/** "This" and "all" say nothing of some things, and "chart" nothing of what every chart shows. */
function canDrop({ role, value }: Word, heads: readonly Word[], verb: string | undefined): boolean {
  // "Move everything in Tech to Coal" is about more than one share.
  if (role === 'all' || role === 'both') return value !== 'everything'
  // "This indicator" is one of them, and nobody can tell which.
  if (role === 'it') return heads.every((head) => !SEVERAL.has(head.role))
  // "Add AAPL to the chart" compares the two, which nothing here does.
  const isCompared = has(heads, 'instrument') && (verb === 'add' || verb === 'overlay')
  return role === 'chart' && !isCompared && heads.every((head) => !NOT_ON_CHARTS.has(head.role))
}

/** English verbs stand before their things, Japanese and Korean ones behind them, and Chinese ones on either side. */
export function standRight(heads: readonly Word[], { verb, side, verbAt, words }: FoundVerb): boolean {
  const places = heads.flatMap(({ start }) => (start < 0 ? [] : words.findIndex((word) => word.start === start)))
  const areBefore = places.every((place) => place < verbAt)
  const areBehind = places.every((place) => place >= verbAt)
  if (side === 'before') return areBehind
  if (side === 'behind') return areBefore
  return areBehind || areBefore || CHANGING.has(verb)
}
