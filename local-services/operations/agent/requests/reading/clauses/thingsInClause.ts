// Finds the things that a clause is about, and which detail belongs to which.
import type { Detail } from '#local-services/operations/agent/requests/reading/things/AskedThing.ts'
import type { ClauseThing } from './Clause.ts'
import { ANY_GROUP } from './namesInText.ts'
import { GAPS, type Said } from './saidIn.ts'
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

/** A word of a clause without its verb. */
export type Part = Said & {
  /** It tells what is there, and not what is to be: the 14 of "from 14 to 9". */
  isOld?: boolean
  isNumberOld?: boolean
  /** Joined to the thing before it by a comma or an "and". */
  isJoined?: boolean
}

const COUNTED = new Set<Role>(['alerts', 'drawing', 'drawings'])

const isCount = ({ role }: Word) => role === 'number' || role === 'length'

const isNumber = (word: Word | undefined) => word?.role === 'number'
const RANGING = new Set<Role>(['to', 'object'])

const MARKS = new Set<Role>(['to', 'object', 'just', 'hidden'])

/** In "change it from 9 to 14", 9 is old. What stands before the border is so if the same follows, and numbers always. */
export function partsOf(words: readonly Said[], verbAt: number, verb: string | undefined): Part[] {
  const instead = words.findIndex(({ role }) => role === 'instead')
  const isWord = ({ role }: Word) => !MARKS.has(role)
  // In 12로 바꾸고 파란색으로, the goal stands before its "to".
  const isMark = (word: Said) => !isWord(word) && word.value !== 'behind'
  const marked = words.findLastIndex((word, at) => isMark(word) && words.slice(at).some(isWord))
  // "Make the 150 alert 145"
  const counted = words.findIndex(({ role }) => COUNTED.has(role))
  const isShifted = verb === 'raise' || verb === 'lower'
  const isAround = counted > 0 && words.slice(0, counted).some(isCount) && words.slice(counted).some(isCount)
  const border = CHANGING.has(verb) ? (marked >= 0 ? marked : isAround || isShifted ? counted : verbAt) : -1
  const behind = words.slice(Math.max(0, border)).filter(isWord)
  // RSIをMACDの代わりに入れて: what stands before を is new.
  const taker = words.findLastIndex(({ role }, at) => role === 'object' && at < instead)
  const part = words.findLastIndex((word, at) => {
    // "RSI to 21 and MACD to 5 35 5"
    return at <= border && (word.gap >= GAPS.comma || (word.gap === GAPS.and && isThing(word)))
  })
  const isOld = ({ role }: Word, at: number) => {
    if (instead >= 0 && words[instead]!.value === 'before') return at > taker && at < instead
    if (instead >= 0) return at > instead
    // "Raise the 2000 alert" doesn't say by how much.
    if (verb === 'raise' || verb === 'lower') return at < border && role === 'number'
    // 陽線を緑、陰線を赤に are two changes.
    return (
      at >= part && at < border && behind.length > 0 && (role === 'number' || role === 'length' || has(behind, role))
    )
  }
  let isJoined = false
  // "Mark 1880 to 1920"
  const isBetween = (at: number) =>
    RANGING.has(words[at]!.role) && [at - 1, at + 1].every((place) => isNumber(words[place]))
  return words.flatMap((word, at) => {
    if (!CHANGING.has(verb) && isBetween(at)) return { ...word, role: 'between', isOld: false, isJoined: false }
    isJoined ||= word.gap >= GAPS.and
    const isNumberOld = at < border && behind.some(isCount)
    const part = { ...word, isOld: isOld(word, at), isJoined, isNumberOld }
    if (isThing(word)) isJoined = false
    return isWord(word) && at !== instead ? part : []
  })
}

const OF_CHART = new Set<Role>(['indicator', 'indicators', 'levels', 'analysis', 'volume', 'switch'])

/** "Add the MACD to AAPL" is about the chart that shows it. "Remove the AAPL line" isn't about a drawing there. */
export function takeShown(
  words: readonly Part[],
  verb: string | undefined,
): { shown: readonly Part[]; others: readonly Part[] } {
  const things = words.filter((word) => isThing(word) && word.role !== 'chart')
  const shown = things.filter(({ role, isJoined }) => role === 'instrument' && !isJoined)
  // "The silver one to 4h", 白银那个换成4小时
  const next = words[words.indexOf(shown[0]!) + 1]
  const isChart = next?.gap === GAPS.none && (next.value === 'one' || (next.role === 'it' && next.value === '.'))
  const isMeant = ({ role }: Part) => {
    return OF_CHART.has(role) || (role === 'drawing' && !TAKING_AWAY.has(verb)) || (isChart && CHOICES.has(role))
  }
  const others = things.filter((word) => word !== shown[0])
  const isShown = shown.length === 1 && others.length > 0 && others.every(isMeant) && ON_ONE_CHART.has(verb)
  const isOther = (word: Part) => word !== shown[0] && !(isChart && word === next)
  return isShown ? { shown, others: words.filter(isOther) } : { shown: [], others: words }
}

const ON_ONE_CHART = new Set<string | undefined>(['add', 'draw', 'overlay', 'remove', 'hide', 'set', 'change'])

type Implied = Pick<Word, 'value'> & { role: ThingKind }

/** Verbs that need no thing beside them. */
const IMPLIED: Partial<Record<string, Implied>> = {
  alert: { role: 'alerts', value: '.' },
  follow: { role: 'watchlist', value: '.' },
  guard: { role: 'watchlist', value: '.' },
  unfollow: { role: 'watchlist', value: '.' },
  undo: { role: 'undo', value: '.' },
  redo: { role: 'undo', value: '.' },
  cancel: { role: 'undo', value: '.' },
  step: { role: 'replay', value: '.' },
  play: { role: 'replay', value: '.' },
  draw: { role: 'drawing', value: 'line' },
  pin: { role: 'position', value: 'first' },
}

function impliedBy(words: readonly Part[], verb: string | undefined): Implied | undefined {
  // "Add a 50-day one"
  const isAverage = has(words, 'length') && !words.some(isThing) && ['add', 'want', 'draw'].includes(verb ?? '')
  if (isAverage) return { role: 'indicator', value: 'MA' }
  // 清一下副图
  if (has(words, 'pane') && !words.some(isThing) && TAKING_AWAY.has(verb)) return { role: 'indicators', value: '.' }
  // 把你画的都删了
  if (has(words, 'agents') && !words.some(isThing)) return { role: 'drawings', value: '.' }
  // "Remove everything"
  const isEverything = has(words, 'all', 'everything') && words.every(({ role }) => role === 'all' || role === 'chart')
  if (isEverything && (verb === 'remove' || verb === 'clear')) return { role: 'chart', value: 'everything' }
  // "Add this stock"
  if (verb === 'add' && has(words, 'it', 'shown') && words.length === 1) return { role: 'watchlist', value: '.' }
  // "Put it in there"
  if (has(words, 'into') && !has(words, 'instrument')) return { role: 'watchlist', value: '.' }
  // "Where is the support?", "draw it"
  const isKnown = verb === 'draw' && words.every(({ role }) => role === 'it')
  return verb && !isKnown ? IMPLIED[verb] : undefined
}

interface ReadThings {
  heads: readonly Part[]
  things: ClauseThing[]
  details: Detail[]
}

/** Each thing with its details, or undefined if a word is left over. */
export function thingsIn(words: readonly Part[], verb: string | undefined): ReadThings | undefined {
  const implied = words.some((word) => isThing(word) && canBe(word.role, verb)) ? undefined : impliedBy(words, verb)
  const all: Part[] = implied ? [{ ...implied, start: -1, end: -1, gap: GAPS.none }, ...words] : [...words]
  // "Delete the alerts and the RSI"
  const isListed = ({ role, isJoined }: Part) => role === 'indicator' && isJoined && TAKING_AWAY.has(verb)
  // Of "support and resistance", the second says more of the first.
  const canTake = (other: Part, word: Part) => other.role !== word.role || all.indexOf(other) < all.indexOf(word)
  const isTaken = (word: Part) =>
    !isListed(word) &&
    all.some((other) => {
      return other !== word && isThing(other) && takes(other.role, verb, word.role) && canTake(other, word)
    })
  const isHead = (word: Part): word is Part & { role: ThingKind } => {
    // "The chart" is one only where nothing else is named.
    const isAlone = word.role !== 'chart' || all.every((other) => other === word || !isThing(other))
    // "Delete AAPL's" is about what was spoken of.
    const isOwner = word.role === 'instrument' && TAKING_AWAY.has(verb) && !canBe(word.role, verb)
    return isThing(word) && !isTaken(word) && isAlone && !isOwner
  }
  const heads = all.filter(isHead)
  const things = new Map<Part, ClauseThing>(heads.map((head) => [head, thingOf(head)]))
  const details: Detail[] = []
  const isInFront = heads.length > 0 && !isHead(all[0]!) && isHead(all.at(-1)!)
  for (const [at, word] of all.entries()) {
    if (things.has(word)) continue
    const fits = (other: Part) => things.has(other) && takes(other.role as ThingKind, verb, word.role)
    const [before, behind] = [all.slice(0, at).findLast(fits), all.slice(at).find(fits)]
    // Of "the background white, thicker averages", no look belongs to what stands behind the comma.
    const isApart =
      behind &&
      !before &&
      word.role === 'look' &&
      all.slice(at + 1, all.indexOf(behind) + 1).some(({ gap }) => gap >= GAPS.comma)
    if (isApart) return undefined
    // "The MACD and a red line"
    const isOfNext = isInFront || (word.isJoined && (word.role === 'look' || word.role === 'one'))
    const head = isOfNext ? (behind ?? before) : (before ?? behind)
    if (head) things.get(head)!.details.push(word)
    else if (heads.length === 0) details.push(word)
    else if (!canDrop(word, heads, verb)) return undefined
  }
  return { heads, things: withShared([...things.values()], verb), details }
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
}: Part & { role: ThingKind }): ClauseThing {
  const details: Detail[] = []
  if (role === 'indicator' && number !== undefined)
    details.push({ role: 'number', value: '#', number, isOld: isOld || isNumberOld, start, end })
  // A group of the user's is its own name.
  if (role === 'group' && !ANY_GROUP.has(value)) details.push({ role: 'name', value, isOld, start, end })
  return { kind: role, value, number, isPlural, isOld, details, start, end }
}

/** "Switch RSI and CCI to 9" is for both. */
function withShared(things: ClauseThing[], verb: string | undefined): ClauseThing[] {
  const last = things.at(-1)
  if (last?.kind === 'group') return withSharedInstruments(things)
  const isList = verb === 'change' || verb === 'set' || verb === 'move' || (last && has(last.details, 'into'))
  const isShared = ({ kind, details, isOld }: ClauseThing) => kind === last?.kind && details.length === 0 && !isOld
  return isList && last
    ? things.map((thing) => (isShared(thing) ? { ...thing, details: last.details } : thing))
    : things
}

/** "Put AAPL in Drinks and Daily" */
function withSharedInstruments(things: ClauseThing[]): ClauseThing[] {
  const isOwn = ({ role }: Detail) => role === 'instrument' || role === 'it'
  const instruments = things.flatMap(({ details }) => details.filter(isOwn))
  return things.map((thing) =>
    thing.details.some(isOwn) ? thing : { ...thing, details: [...thing.details, ...instruments] },
  )
}

const TOGETHER = new Set<Role>([...CHOICES, 'instrument'])

const SHOWN_APART = new Set<Role>(['volume', 'switch', 'indicator'])

/** "AAPL weekly" are two things of one chart, and "the volume alert" is one that no word here names. */
export function areTogether(heads: readonly Part[], verb: string | undefined): boolean {
  // 선 말고 알림 지워줘 is about the alerts.
  const isMeant = ({ start, isOld }: Part) => start >= 0 && !(isOld && TAKING_AWAY.has(verb))
  const inOrder = heads.filter(isMeant).toSorted((one, other) => one.start - other.start)
  // "Add BTC and a chart" doesn't say where it is to go.
  const isMixed =
    verb === 'add' &&
    has(heads, 'instrument') &&
    heads.some(({ role, value }) => role !== 'instrument' && value !== 'more' && value !== 'next')
  if (isMixed) return false
  return inOrder.every((head, at) => {
    const before = inOrder[at - 1]
    if (!before || before.role === head.role || head.isJoined) return true
    // 거래량 격자 꺼줘
    if (TAKING_AWAY.has(verb)) return SHOWN_APART.has(before.role) && SHOWN_APART.has(head.role)
    // "The RSI on the weekly chart", but "the weekly RSI" is a figure.
    const isWithin = TOGETHER.has(before.role) && TOGETHER.has(head.role)
    return isWithin || (before.role === 'indicator' && head.role === 'timeframe')
  })
}

const SEVERAL = new Set<Role>(['indicators', 'drawings', 'alerts', 'group', 'replay'])

const ON_CHARTS = new Set<Role>([
  ...TOGETHER,
  'indicator',
  'indicators',
  'analysis',
  'analysisPart',
  'volume',
  'switch',
  'drawing',
  'drawings',
  'levels',
  'view',
  'days',
  'bars',
  'rest',
])

/** "This" and "all" say nothing of some things, and "chart" nothing of what every chart shows. */
function canDrop({ role, value }: Word, heads: readonly Word[], verb: string | undefined): boolean {
  // "Move everything in Tech to Coal" is about more than one share.
  if (role === 'all' || role === 'both') return value !== 'everything'
  // "This indicator" is one of them, and nobody can tell which.
  if (role === 'it') return heads.every((head) => !SEVERAL.has(head.role))
  if (role !== 'chart') return false
  // "Add AAPL to the chart" compares the two, which nothing here does.
  const isCompared = has(heads, 'instrument') && !has(heads, 'grid') && (verb === 'add' || verb === 'overlay')
  return !isCompared && heads.every((head) => ON_CHARTS.has(head.role))
}

/** English verbs stand before their things, Japanese and Korean ones behind them, and Chinese ones on either side. */
export function standRight(heads: readonly Word[], { verb, side, verbAt, words }: FoundVerb): boolean {
  const named = heads.filter(({ start }) => start >= 0)
  const before = named.filter(({ start }) => words.findIndex((word) => word.start === start) < verbAt).length
  const behind = named.length - before
  if (verb === undefined) return true
  if (side === 'before') return before === 0
  if (side === 'behind') return behind === 0
  return before === 0 || behind === 0 || CHANGING.has(verb)
}
