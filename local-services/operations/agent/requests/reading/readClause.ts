// Reads the words of one clause: its verb, the things that it is about, and which detail belongs to which thing.
import type { Detail } from './AskedThing.ts'
import { ANY_GROUP, GAPS, type Said } from './saidIn.ts'
import { CHOICES, ENDING, takeVerb, type ClauseKind, type FoundVerb } from './takeVerb.ts'
import { canBe, takes } from './things.ts'
import { AVERAGES, has, isThing, isVerb, type Role, type ThingKind, type Word } from './Word.ts'

export interface ClauseThing {
  kind: ThingKind
  value: string
  number?: number | undefined
  isPlural?: boolean | undefined
  isOld: boolean
  details: Detail[]
  start: number
  end: number
}

export interface Clause {
  kind: ClauseKind | 'ask' | 'unclear' | 'taken back' | 'named'
  verb: string | undefined
  isVerbLast: boolean
  things: ClauseThing[]
  /** For a thing that was said before: "make it red". */
  details: Detail[]
  /** What an exception names: "all but the RSI". */
  spared: readonly Word[]
  places: readonly Word[]
  words: readonly Said[]
}

export interface Read {
  /** Of several ways to cut a text, the cheapest one is meant. */
  cost: number
  /** One that lacks a verb or a thing can't be torn from its neighbours, and a lone "undo" stands between pauses. */
  needs: 'another clause' | 'pauses' | undefined
  clause: Clause
}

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
export function readClause(words: readonly Said[]): Read | undefined {
  let best: Read | undefined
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

const STRANGE = new Set<Role>(['unknown', 'strange', 'ask', 'or', 'called', 'calledBefore'])

/** "Alert me at 2150 or 1900" wants both. */
function withAlternatives(words: readonly Said[]): readonly Said[] {
  return has(words, 'alerts') || has(words, 'verb', 'alert') ? words.filter(({ role }) => role !== 'or') : words
}

/** 四个图都切到5分钟 is about the charts that are there. */
function withAllCharts(words: readonly Said[]): readonly Said[] {
  const verb = words.findIndex(isVerb)
  const at = words.findIndex(({ role, value }, place) => {
    return role === 'grid' && value === '#charts' && (words[place + 1]?.role === 'all' || place < verb)
  })
  const isOther = words.some(({ role }) => role !== 'grid' && CHOICES.has(role))
  if (at < 0 || !isOther) return words
  return words.flatMap((word, place) => {
    return place === at
      ? { ...word, role: 'place' as const, value: 'all' }
      : place === at + 1 && word.role === 'all'
        ? []
        : word
  })
}

function readWith(given: readonly Said[], all: readonly Said[]): Read | undefined {
  const reading = withoutGeneral(withNewNames(withAllCharts(withAlternatives(given))))
  if (reading.length === 0 || reading.some(({ role }) => STRANGE.has(role))) return undefined
  // "Thicker lines for" goes on.
  const last = reading.at(-1)!
  if (last.role === 'to' && last.value === '.') return undefined
  const places = reading.filter(({ role }) => role === 'place')
  const { spared, rest } = takeException(reading.filter(({ role }) => role !== 'place'))
  // "Delete all indicators, but not the RSI"
  if (spared.length > 0 && rest.length === 0)
    return readWish(
      { kind: 'keep', verb: 'keep', side: 'either', verbAt: 0, words: spared },
      { ...KEEPING, places, words: all },
    )
  const remark = rest.findIndex(({ role }) => role === 'remark')
  if (remark >= 0) return readRemark(rest, remark, { ...KEEPING, kind: 'named', verb: undefined, places, words: all })
  const found = takeVerb(rest)
  if (!found || new Set(places.map(({ value }) => value)).size > 1) return undefined
  const clause = {
    kind: found.kind,
    verb: found.verb,
    isVerbLast: found.verbAt > 0 && found.verbAt === found.words.length,
    spared,
    places,
  }
  return found.kind === 'do'
    ? readRequest(found, { ...clause, words: all }, reading)
    : readWish(found, { ...clause, words: all })
}

/** "Too many lines, …": the next clause may be about them. */
function readRemark(words: readonly Said[], at: number, clause: Beginning): Read | undefined {
  const isWhole = words.slice(at + 1).every(({ gap, role }) => gap < GAPS.comma || role === 'remark')
  if (!isWhole || words.some((word) => isVerb(word) || word.role === 'not')) return undefined
  const things = words.flatMap((word) => (isThing(word) && word.role !== 'chart' ? thingOf(word) : []))
  // "Too noisy go weekly"
  if (things.some(({ kind, value }) => CHOICES.has(kind) && value !== 'candles')) return undefined
  return { cost: COSTS.clause, needs: undefined, clause: { ...clause, things, details: [] } }
}

type Beginning = Omit<Clause, 'things' | 'details'>
const KEEPING = { kind: 'keep', verb: 'keep', isVerbLast: false, spared: [] } as const

/** What is to stay may be anything, also what no verb here is for. */
function readWish(found: FoundVerb, clause: Beginning): Read | undefined {
  const { words } = found
  const named = words.filter(names)
  const isOnSide = found.side === 'either' || standRight(named, found)
  if (has(words, 'when') || !isOnSide) return undefined
  const things = named.flatMap((word) => (isThing(word) ? { ...thingOf(word), details: [] } : []))
  const details = named.filter((word) => !isThing(word) || word.number !== undefined)
  const isAlone = clause.kind === 'forbid' && clause.verb !== 'set' && clause.verb !== 'see'
  if (named.length === 0 && clause.places.length === 0 && !isAlone) return undefined
  // "An alert at 1980, and keep the RSI" are two.
  const unlike = things.filter(({ kind, start }, at) => {
    return (
      kind !== things[at - 1]?.kind && at > 0 && named.some((word) => word.start === start && word.gap >= GAPS.comma)
    )
  })
  return {
    cost: COSTS.clause + unlike.length * COSTS.unlike,
    needs: undefined,
    clause: { ...clause, things, details },
  }
}

function readRequest(found: FoundVerb, clause: Beginning, reading: readonly Said[]): Read | undefined {
  // "The RSI on the chart please"
  const isOnChart =
    (found.verb === undefined || found.verb === 'set' || found.isTo) &&
    has(found.words, 'chart') &&
    has(found.words, 'indicator') &&
    !has(found.words, 'look') &&
    !has(found.words, 'number')
  const named = found.words.filter(names)
  // 7203を追加、ウォッチリストに
  if (found.isTo && named.length === 1 && named[0]!.role === 'watchlist') return undefined
  // "Add it to the Banks group" is no wish for a new one.
  const isInto =
    found.verb === 'put' || (found.verb === 'add' && (has(found.words, 'to') || has(found.words, 'group', 'in')))
  const added = isInto && has(found.words, 'group') ? 'move' : found.verb === 'put' ? 'add' : found.verb
  const isShown =
    (found.verb === 'add' || found.verb === 'overlay') && has(found.words, 'beside') && has(found.words, 'instrument')
  const verb = isOnChart ? 'add' : isShown ? 'show' : added === 'mute' ? 'pause' : added
  if (has(reading, 'just') && !canBeAlone(found.words, verb)) return undefined
  const parts = partsOf(found.words, found.verbAt, verb)
  // "Close the right one"
  // "Drop the line to 1990" moves it.
  const to = found.words.findIndex(({ role }) => role === 'to')
  const isPlace = to >= 0 && found.words[to + 1]?.role === 'number'
  if (ENDING.has(verb) && isPlace && found.side === 'before') return undefined
  // "Drop it into my watchlist"
  const isListed = has(found.words, 'watchlist') || has(found.words, 'group')
  if (ENDING.has(verb) && isListed && has(found.words, 'to') && found.side === 'before') return undefined
  if (clause.places.length > 0 && parts.length === 0 && (verb === 'off' || verb === 'exit'))
    parts.push({ role: 'chart', value: '.', start: -1, end: -1, gap: GAPS.none })
  // "Mute"
  if (found.verb === 'mute' && !found.words.some(isThing))
    parts.unshift({ role: 'alerts', value: '.', isPlural: true, start: -1, end: -1, gap: GAPS.none })
  const { shown, others } = takeShown(parts, verb)
  const read = thingsIn(others, verb)
  if (!read || !standRight(read.heads, found) || !areTogether(read.heads, verb)) return undefined
  const { heads, things, details } = read
  if (!isMeaningful(things, verb)) return undefined
  const isReplaced = things.some(({ isOld }) => isOld)
  if (verb === 'change' && things.length > 0 && !isReplaced && things.every(isLeftOpen)) return undefined
  if (verb && things.some(({ kind, isOld }) => !isOld && kind !== 'rest' && !canBe(kind, verb))) return undefined
  const isMissing = things.length === 0 || (verb === undefined && things.some(({ kind }) => !canBe(kind, verb)))
  const isImplied =
    things.length > 0 &&
    heads.every(({ start }) => start < 0) &&
    things.every((thing) => thing.details.every(({ role }) => role === 'it' || role === 'all'))
  // "AAPL weekly", "monthly"
  const isChosen = has(heads, 'instrument') ? heads.length > 1 : things.length > 0
  const isBare =
    verb === undefined && !(isChosen && things.every(({ kind }) => CHOICES.has(kind) || kind === 'instrument'))
  const unjoined = heads.filter((head, at) => head.role === heads[at - 1]?.role && !head.isJoined).length
  const repeated = Math.max(0, reading.filter(isVerb).length - 1)
  // 加季线 and 跌破月线提醒我 rather mean averages.
  const isRatherAverage = AVERAGE_VERBS.has(verb) && has(reading, 'timeframe')
  return {
    cost:
      COSTS.clause +
      (isMissing ? COSTS.missing : verb === undefined ? COSTS.bare : 0) +
      repeated * COSTS.repeatedVerb +
      (found.side === 'behind' && found.verbAt < found.words.length ? COSTS.behind : 0) +
      (isRatherAverage ? COSTS.unlikely : 0) +
      unjoined * COSTS.unjoined,
    needs: isImplied ? 'pauses' : (isMissing ? !has(details, 'it') : isBare) ? 'another clause' : undefined,
    clause: { ...clause, verb, things, details, places: [...clause.places, ...shown] },
  }
}

/** The weekly of "below the weekly average" is an average, and only a new chart is added with a timeframe. */
function isMeaningful(things: readonly ClauseThing[], verb: string | undefined): boolean {
  const isAdded =
    verb === 'add' &&
    has(
      things.map(({ kind, value }) => ({ role: kind, value, start: 0, end: 0 })),
      'timeframe',
    )
  const isOfSign = ({ details }: ClauseThing) => has(details, 'indicator') || has(details, 'sign')
  const isLoose = things.some((thing) => thing.kind === 'alerts' && has(thing.details, 'timeframe') && !isOfSign(thing))
  return !isLoose && (!isAdded || things.some(({ kind }) => kind === 'grid'))
}

/** "Change the 20-day average" doesn't say to what. */
function isLeftOpen({ kind, isOld, details, start }: ClauseThing): boolean {
  return !isOld && kind === 'indicator' && details.length > 0 && details.every((word) => word.start === start)
}

/** "Only the last 3 months" are a choice, and "delete only the RSI" does that. "Add only" may let the others go. */
function canBeAlone(words: readonly Said[], verb: string | undefined): boolean {
  const things = words.filter(isThing)
  const areChosen = things.every(({ role }) => CHOICES.has(role) || role === 'days' || role === 'bars')
  return ENDING.has(verb) || verb === 'pause' || verb === 'add' || (things.length > 0 && areChosen)
}

// --- Words that say nothing beside others

/** "Rename the Tech group to Chips": what no other word explains is a name. */
function withNewNames(words: readonly Said[]): readonly Said[] {
  // "Put AAPL in 'Tech'"
  const isListed = words.every(
    ({ role, value }) => LISTED.has(role) || value === 'put' || value === 'add' || value === 'move',
  )
  if (isListed && has(words, 'instrument') && has(words, 'name'))
    return words.map((word) => (word.role === 'name' ? { ...word, role: 'group' as const, value: 'named' } : word))
  // "Change the order of the groups" names none.
  const isNaming = words.some(
    (word) => isVerb(word) && NAMING.has(word.value) && (word.value !== 'change' || has(words, 'to')),
  )
  if (!isNaming) return words
  // "A watchlist called Swing trades" is a group.
  const isGroup = ({ role, value }: Word) => role === 'watchlist' || (role === 'panel' && value === 'watchlist')
  const withGroup =
    has(words, 'group') || !has(words, 'name')
      ? words
      : words.map((word) => (isGroup(word) ? { ...word, role: 'group' as const, value: '.', others: undefined } : word))
  if (!has(withGroup, 'group')) return words
  return withGroup.map((word) => (word.role === 'unknown' ? { ...word, role: 'name' as const } : word))
}
const LISTED = new Set<Role>(['instrument', 'name', 'to', 'and', 'object'])
const NAMING = new Set(['rename', 'create', 'change'])

/** By what they say more of, which has to stand beside them. */
const SAY_MORE: Record<string, readonly Role[]> = {
  indicators: ['indicator'],
  drawings: ['drawing', 'indicator', 'levels', 'analysis'],
  'word analysis': ['analysis'],
  'word indicator': ['indicator'],
  'word pane': ['indicator', 'volume', 'analysis', 'panel', 'watchlist'],
}
/** By what they say more of anywhere in the clause. */
const SAY_MORE_ANYWHERE: Record<string, ReadonlySet<Role>> = {
  candles: new Set([
    'type',
    'timeframe',
    'days',
    'bars',
    'instrument',
    'view',
    'replay',
    'look',
    'grid',
    'colors',
    'direction',
  ]),
  bars: new Set(['timeframe', 'days', 'instrument', 'view', 'replay']),
  axis: new Set(['scale', 'switch']),
  name: new Set(['name']),
  price: new Set(['relation', 'number', 'percent', 'alerts', 'field', 'scale', 'switch']),
  color: new Set(['look', 'direction', 'colors', 'theme']),
  width: new Set(['look']),
}

/** "The MACD indicator", "the RSI line" and "hollow candles" name one thing each. */
function withoutGeneral(words: readonly Said[]): readonly Said[] {
  return words.filter((word, at) => {
    const { role, value } = word
    const anywhere = SAY_MORE_ANYWHERE[value]
    // "Change the line to candles" has a verb between them.
    const isNear = (place: number) =>
      words[place]!.role !== 'type' || !words.slice(Math.min(at, place), Math.max(at, place)).some(isVerb)
    if (anywhere)
      return !words.some((other, place) => other.value !== value && anywhere.has(other.role) && isNear(place))
    if (role === 'it' && value === '.' && ANY_GROUP.has(words[at + 1]?.value ?? '') && words[at + 1]!.role === 'group')
      return !words.some((other) => other.role === 'name')
    if (role === 'group' && ANY_GROUP.has(value))
      return !words.some((other) => other.role === role && other.value !== value)
    if (role === 'speed' && value === '.') return !words.some((other) => other.role === role && other.value !== value)
    const key = role === 'word' ? `word ${value}` : role === 'drawing' && value === 'line' ? 'drawings' : role
    const isBeside = (other: Said | undefined, gap: number) => {
      return other !== undefined && gap <= GAPS.blank && SAY_MORE[key]!.includes(other.role) && other.value !== value
    }
    const [before, behind] = [words[at - 1], words[at + 1]]
    // 画一条MACD的线 is about the MACD, and 画线趋势线 about the trend line. "A line and the RSI" are two.
    const isLineBefore = key === 'drawings' && behind?.role !== 'drawing'
    return !(key in SAY_MORE && (isBeside(before, word.gap) || (!isLineBefore && isBeside(behind, behind?.gap ?? 0))))
  })
}

// --- Exceptions

const SILENT = new Set<Role>(['just', 'hidden', 'to', 'object', 'verb', 'not', 'particle', 'forbid', 'word', 'instead'])
const names = ({ role }: Word) => !SILENT.has(role)
const BORDERS = new Set<Role>(['all', 'rest', 'indicators', 'drawings', 'alerts', 'verb', 'forbid'])

/** "All but the RSI", "RSI 以外": what is to be spared, and the words without it. */
function takeException(words: readonly Said[]): { spared: readonly Said[]; rest: readonly Said[] } {
  const at = words.findIndex(({ role }) => role === 'except')
  if (at < 0) return { spared: [], rest: words }
  if (words[at]!.value === 'before') {
    const start = words.slice(0, at).findLastIndex(isVerb) + 1
    const spared = words.slice(start, at).filter(names)
    // 移動平均線は20日以外 is about the averages.
    const isOfAverages = AVERAGES.has(spared[0]?.value ?? '') && spared[0]!.number === undefined && spared.length > 1
    const [average, ...numbers] = spared
    const rest = [...words.slice(0, start), ...(isOfAverages ? [average!] : []), ...words.slice(at + 1)]
    return { spared: isOfAverages ? numbers : spared, rest }
  }
  const border = words.findIndex(({ role }, place) => place > at + 1 && BORDERS.has(role))
  const end = border < 0 ? words.length : border
  return { spared: words.slice(at + 1, end).filter(names), rest: [...words.slice(0, at), ...words.slice(end)] }
}

// --- Things and their details

/** Joined to the thing before it by a comma or an "and". */
type Part = Said & { isOld?: boolean; isJoined?: boolean; isNumberOld?: boolean }
const COUNTED = new Set<Role>(['alerts', 'drawing', 'drawings'])
const isCount = ({ role }: Word) => role === 'number' || role === 'length'

const CHANGING = new Set<string | undefined>(['change', 'set', 'move', 'rename', 'raise', 'lower'])
const MARKS = new Set<Role>(['to', 'object', 'just', 'hidden'])

/** In "change it from 9 to 14", 9 is old. What stands before the border is so if the same follows, and numbers always. */
function partsOf(words: readonly Said[], verbAt: number, verb: string | undefined): Part[] {
  const instead = words.findIndex(({ role }) => role === 'instead')
  const isWord = ({ role }: Word) => !MARKS.has(role)
  const marked = words.findLastIndex((word, at) => !isWord(word) && words.slice(at).some(isWord))
  // "Make the 150 alert 145"
  const counted = words.findIndex(({ role }) => COUNTED.has(role))
  const isShifted = verb === 'raise' || verb === 'lower'
  const isAround = counted > 0 && words.slice(0, counted).some(isCount) && words.slice(counted).some(isCount)
  const border = CHANGING.has(verb) ? (marked >= 0 ? marked : isAround || isShifted ? counted : verbAt) : -1
  const behind = words.slice(Math.max(0, border)).filter(isWord)
  const part = words.findLastIndex(({ gap }, at) => at <= border && gap >= GAPS.comma)
  const isOld = ({ role }: Word, at: number) => {
    if (instead >= 0) return at < instead === (words[instead]!.value === 'before')
    // "Raise the 2000 alert" doesn't say by how much.
    if (verb === 'raise' || verb === 'lower') return at < border && role === 'number'
    // 陽線を緑、陰線を赤に are two changes.
    return (
      at >= part && at < border && behind.length > 0 && (role === 'number' || role === 'length' || has(behind, role))
    )
  }
  let isJoined = false
  return words.flatMap((word, at) => {
    isJoined ||= word.gap >= GAPS.and
    const isNumberOld = at < border && behind.some(isCount)
    const part = { ...word, isOld: isOld(word, at), isJoined, isNumberOld }
    if (isThing(word)) isJoined = false
    return isWord(word) && at !== instead ? part : []
  })
}

const OF_CHART = new Set<Role>(['indicator', 'indicators', 'levels', 'analysis', 'volume', 'switch'])

/** "Add the MACD to AAPL" is about the chart that shows it. "Remove the AAPL line" isn't about a drawing there. */
function takeShown(
  words: readonly Part[],
  verb: string | undefined,
): { shown: readonly Part[]; others: readonly Part[] } {
  const things = words.filter((word) => isThing(word) && word.role !== 'chart')
  const shown = things.filter(({ role, isJoined }) => role === 'instrument' && !isJoined)
  const isMeant = ({ role }: Part) => OF_CHART.has(role) || (role === 'drawing' && !ENDING.has(verb))
  const others = things.filter((word) => word !== shown[0])
  const isShown = shown.length === 1 && others.length > 0 && others.every(isMeant) && ON_ONE_CHART.has(verb)
  return isShown ? { shown, others: words.filter((word) => word !== shown[0]) } : { shown: [], others: words }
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
  if (has(words, 'pane') && !words.some(isThing) && ENDING.has(verb)) return { role: 'indicators', value: '.' }
  // "Add this stock"
  if (verb === 'add' && has(words, 'it', 'shown') && words.length === 1) return { role: 'watchlist', value: '.' }
  // "Put it in there"
  if (has(words, 'into') && !has(words, 'instrument')) return { role: 'watchlist', value: '.' }
  // "Where is the support?", "draw it"
  const isKnown = verb === 'draw' && words.length > 0 && words.every(({ role }) => role === 'it')
  return verb && !isKnown ? IMPLIED[verb] : undefined
}

interface ReadThings {
  heads: readonly Part[]
  things: ClauseThing[]
  details: Detail[]
}

/** Each thing with its details, or undefined if a word is left over. */
function thingsIn(words: readonly Part[], verb: string | undefined): ReadThings | undefined {
  const implied = words.some((word) => isThing(word) && canBe(word.role, verb)) ? undefined : impliedBy(words, verb)
  const all: Part[] = implied ? [{ ...implied, start: -1, end: -1, gap: GAPS.none }, ...words] : [...words]
  // "Delete the alerts and the RSI"
  const isListed = ({ role, isJoined }: Part) => role === 'indicator' && isJoined && ENDING.has(verb)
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
    return isThing(word) && !isTaken(word) && isAlone
  }
  const heads = all.filter(isHead)
  const things = new Map<Part, ClauseThing>(heads.map((head) => [head, thingOf(head)]))
  const details: Detail[] = []
  const isInFront = heads.length > 0 && !isHead(all[0]!) && isHead(all.at(-1)!)
  for (const [at, word] of all.entries()) {
    if (things.has(word)) continue
    const fits = (other: Part) => things.has(other) && takes(other.role as ThingKind, verb, word.role)
    const [before, behind] = [all.slice(0, at).findLast(fits), all.slice(at).find(fits)]
    // "The MACD and a red line"
    const isOfNext = isInFront || (word.isJoined && word.role === 'look')
    const head = isOfNext ? (behind ?? before) : (before ?? behind)
    if (head) things.get(head)!.details.push(word)
    else if (heads.length === 0) details.push(word)
    else if (!canDrop(word, heads, verb)) return undefined
  }
  return { heads, things: withShared([...things.values()], verb), details }
}

function thingOf({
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

/** "AAPL weekly" are two things of one chart, and "the volume alert" is one that no word here names. */
function areTogether(heads: readonly Part[], verb: string | undefined): boolean {
  const inOrder = heads.filter(({ start }) => start >= 0).toSorted((one, other) => one.start - other.start)
  // "Add BTC and a chart" doesn't say where it is to go.
  const isMixed =
    verb === 'add' &&
    has(heads, 'instrument') &&
    heads.some(({ role, value }) => role !== 'instrument' && value !== 'more' && value !== 'next')
  if (isMixed) return false
  return inOrder.every((head, at) => {
    const before = inOrder[at - 1]
    if (!before || before.role === head.role || head.isJoined) return true
    if (ENDING.has(verb)) return false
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
function canDrop({ role }: Word, heads: readonly Word[], verb: string | undefined): boolean {
  if (role === 'all' || role === 'both') return true
  // "This indicator" is one of them, and nobody can tell which.
  if (role === 'it') return heads.every((head) => !SEVERAL.has(head.role))
  if (role !== 'chart') return false
  // "Add AAPL to the chart" compares the two, which nothing here does.
  const isCompared = has(heads, 'instrument') && !has(heads, 'grid') && (verb === 'add' || verb === 'overlay')
  return !isCompared && heads.every((head) => ON_CHARTS.has(head.role))
}

/** English verbs stand before their things, Japanese and Korean ones behind them, and Chinese ones on either side. */
function standRight(heads: readonly Word[], { verb, side, verbAt, words }: FoundVerb): boolean {
  const named = heads.filter(({ start }) => start >= 0)
  const before = named.filter(({ start }) => words.findIndex((word) => word.start === start) < verbAt).length
  const behind = named.length - before
  if (verb === undefined) return true
  if (side === 'before') return before === 0
  if (side === 'behind') return behind === 0
  return before === 0 || behind === 0 || CHANGING.has(verb)
}
