// Cuts the words of a text into clauses with one verb each: "hide the volume | add RSI and MACD". Each word belongs to one.
import type { Detail } from './AskedThing.ts'
import { canBe, takes } from './things.ts'
import { has, isThing, type Role, type ThingKind, type Word } from './Word.ts'

/** What stands between a word and the one before it. */
const GAPS = { none: 0, blank: 1, and: 2, comma: 3, link: 4, end: 5 } as const
export type Gap = (typeof GAPS)[keyof typeof GAPS]

/** A word that says something. */
export interface Said extends Word {
  gap: Gap
  /** Behind "no, sorry" or 不对. */
  isCorrection?: boolean
}

/** A word of a clause. One is joined to the thing before it by a comma, an "and" or a particle. */
type Part = Said & { isOld?: boolean; isJoined?: boolean }

export interface ClauseThing {
  kind: ThingKind
  value: string
  number?: number | undefined
  isOld: boolean
  details: Detail[]
  start: number
  end: number
}

export interface Clause {
  /** "Keep" names what is to stay, "forbid" what must not be done to it, and "only" what stays alone. */
  kind: 'do' | 'keep' | 'forbid' | 'only' | 'ask' | 'unclear'
  verb: string | undefined
  isVerbLast: boolean
  things: ClauseThing[]
  /** For a thing that was said before: "make it red". */
  details: Detail[]
  /** What an exception names: "all but the RSI". */
  spared: Word[]
  places: Word[]
  words: readonly Said[]
}

/** What a clause costs beside its first 1. The cheapest way to cut a text is the one that is meant. */
const COSTS = {
  unclear: 8,
  /** Its verb has to be found in another clause, or its thing. */
  missing: 1.5,
  bare: 0.5,
  /** "Set the RSI to 9 and make the averages red" */
  repeatedVerb: 1.5,
  /** "20 day RSI" is rather one thing than two. */
  unjoined: 0.5,
  question: 4,
}
/** A clause that goes on behind a gap, and one that begins without any. */
const GOES_ON = [0, 0.3, 0.3, 0.7, 3, 9]
const BEGINS = [1.6, 0.5, 0.5, 0, 0, 0]
const LONGEST_CLAUSE = 18
const MOST_READINGS = 8

interface Step {
  cost: number
  from: number
  clause: Clause
}

export function clausesOf(said: readonly Said[]): Clause[] {
  const best: (Step | undefined)[] = []
  // Nothing is torn from its neighbours that can't stand alone: 昨日引いた線 isn't about yesterday.
  const isTorn = (at: number) => {
    const [before, behind] = [said[at - 1], said[at]]
    return before && behind?.gap === GAPS.none && before.side !== 'behind' && behind.side !== 'before'
  }
  for (let from = 0; from < said.length; from++) {
    const costBefore = from === 0 ? 0 : best[from]?.cost
    if (costBefore === undefined) continue
    for (let end = from + 1; end <= Math.min(said.length, from + LONGEST_CLAUSE); end++) {
      if (end > from + 1 && said[end - 1]!.gap === GAPS.end) break
      const words = said.slice(from, end)
      const read = clauseOf(words)
      const isWhole = read && !(read.isDependent && (isTorn(from) || isTorn(end)))
      const found = isWhole ? read : end === from + 1 ? unclear(words) : undefined
      if (!found) continue
      const inner = words.reduce((sum, word, at) => sum + (at === 0 ? 0 : goingOn(words[at - 1]!, word)), 0)
      const before = best[from]?.clause
      const isAmiss = isTorn(from) && before && areApart(before, found.clause)
      const cost =
        costBefore +
        found.cost +
        (isAmiss ? COSTS.unclear * 2 : 0) +
        inner +
        (from === 0 ? 0 : BEGINS[said[from]!.gap]!)
      const other = best[end]
      if (!other || cost < other.cost) best[end] = { cost, from, clause: found.clause }
    }
  }
  const clauses: Clause[] = []
  for (let end = said.length; end > 0; end = best[end]!.from) clauses.push(best[end]!.clause)
  return clauses.reverse()
}

/** Who deletes "the weekly alert" doesn't want the weekly chart. */
function areApart(one: Clause, other: Clause): boolean {
  const ends = ({ verb }: Clause) => ENDING.has(verb) || verb === 'pause'
  return (one.verb === undefined && ends(other)) || (other.verb === undefined && ends(one))
}

/** "RSI, KDJ and MACD" is a list. */
function goingOn(before: Said, word: Said): number {
  const isListed = before.role === word.role && word.gap <= GAPS.comma
  return isListed ? 0.1 : GOES_ON[word.gap]!
}

interface Found {
  cost: number
  /** It lacks a verb or a thing. */
  isDependent?: boolean
  clause: Clause
}

function unclear(words: readonly Said[]): Found {
  const clause = { kind: 'unclear' as const, verb: undefined, isVerbLast: false, things: [], details: [], spared: [] }
  return { cost: COSTS.unclear, clause: { ...clause, places: [], words } }
}

/** With the first meanings of its words that make sense together. */
function clauseOf(words: readonly Said[]): Found | undefined {
  let best: Found | undefined
  for (const reading of readingsOf(words)) {
    const found = readClause(reading, words)
    if (found && (!best || found.cost < best.cost)) best = found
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

/** "Rename the Tech group to Chips": what no other word explains is a name. */
function withNewNames(words: readonly Said[]): readonly Said[] {
  const isNaming =
    words.some(({ role }) => role === 'group') && words.some((word) => NAMING.has(word.value) && isVerb(word))
  return isNaming ? words.map((word) => (word.role === 'unknown' ? { ...word, role: 'name' as const } : word)) : words
}
const NAMING = new Set(['rename', 'create', 'change', 'add'])

/** "The MACD indicator" and "the RSI line" name one thing, and so do "hollow candles". */
function withoutGeneral(words: readonly Said[]): readonly Said[] {
  const isBeside = (at: number, ...roles: Role[]) => {
    const [before, behind] = [words[at - 1], words[at + 1]]
    return (
      (before && words[at]!.gap <= GAPS.blank && roles.includes(before.role)) ||
      (behind && behind.gap <= GAPS.blank && roles.includes(behind.role))
    )
  }
  return words.filter(({ role, value }, at) => {
    if (role === 'indicators') return !isBeside(at, 'indicator')
    if (role === 'word') return !isBeside(at, ...OF_WORD[value]!)
    if (value === 'candles') return !words.some((other) => other.value !== value && WITH_CANDLES.has(other.role))
    const isLine = role === 'drawings' || (role === 'drawing' && value === 'line')
    return (
      !isLine || !['indicator', 'levels', 'drawing'].includes(words[at - 1]?.role ?? '') || words[at]!.gap > GAPS.blank
    )
  })
}
/** What such words only say more of. */
const OF_WORD: Record<string, readonly Role[]> = {
  analysis: ['analysis'],
  indicator: ['indicator'],
  pane: ['indicator', 'volume', 'analysis', 'pane'],
}
const WITH_CANDLES = new Set<Role>([
  'type',
  'timeframe',
  'days',
  'bars',
  'instrument',
  'view',
  'replay',
  'look',
  'grid',
])

const STRANGE = new Set<Role>(['unknown', 'strange', 'ask', 'or', 'called', 'calledBefore', 'oops'])

function readClause(given: readonly Said[], all: readonly Said[]): Found | undefined {
  const reading = withoutGeneral(withNewNames(given))
  if (reading.length === 0 || reading.some(({ role }) => STRANGE.has(role))) return undefined
  const places = reading.filter(({ role }) => role === 'place')
  const { spared, rest } = takeException(reading.filter(({ role }) => role !== 'place'))
  const found = takeVerb(rest)
  if (!found || new Set(places.map(({ value }) => value)).size > 1) return undefined
  const { kind, isVerbLast } = found
  if (has(reading, 'just') && kind === 'do' && !canBeAlone(reading, found.verb)) return undefined
  const clause = { kind, verb: found.verb, isVerbLast, spared, places, words: all }
  if (kind !== 'do') {
    const named = found.words.filter(({ role }) => !SILENT.has(role))
    if (named.some(({ role }) => role === 'when')) return undefined
    const things = named.flatMap((word) => (isThing(word) ? thingOf(word, false) : []))
    const details = named.filter((word) => !isThing(word) || word.number !== undefined)
    return { cost: 1 + (named.length === 0 ? COSTS.missing : 0), clause: { ...clause, things, details } }
  }
  // "The RSI on the chart please"
  const isOnChart = found.verb === undefined && has(rest, 'chart') && has(rest, 'indicator')
  const verb = isOnChart ? 'add' : found.verb
  const parts = withOld(found.words, found.verbAt, verb)
  if (places.length > 0 && parts.length === 0 && verb && ['remove', 'off', 'hide', 'exit', 'clear'].includes(verb))
    parts.push({ role: 'chart', value: '.', start: -1, end: -1, gap: 0 })
  const read = thingsIn(parts, verb)
  if (!read || !standRight(read.heads, found) || !areTogether(read.heads, verb)) return undefined
  const isMissing =
    read.things.length === 0 || (verb === undefined && read.things.some((thing) => !canBe(thing.kind, verb)))
  const unjoined = read.heads.filter((head, at) => at > 0 && head.role === read.heads[at - 1]!.role && !head.isJoined)
  const repeated = Math.max(0, reading.filter(isVerb).length - 1) * COSTS.repeatedVerb
  const cost =
    1 + repeated + unjoined.length * COSTS.unjoined + (isMissing ? COSTS.missing : verb === undefined ? COSTS.bare : 0)
  const isDependent = isMissing
    ? !has(read.details, 'it')
    : verb === undefined && !read.things.every(({ kind }) => CHOICES.has(kind))
  return { cost, isDependent, clause: { ...clause, verb, things: read.things, details: read.details } }
}

/** "Only the last 3 months" are a choice, and "delete only the RSI" does that. "Add only" may let the others go. */
function canBeAlone(words: readonly Word[], verb: string | undefined): boolean {
  const things = words.filter(isThing)
  const areChoices =
    things.length > 0 && things.every(({ role }) => CHOICES.has(role) || role === 'days' || role === 'bars')
  return ENDING.has(verb) || verb === 'pause' || areChoices
}

/** Rather chosen than added: "weekly" asks for itself. */
const CHOICES = new Set<Role>(['timeframe', 'type', 'scale', 'theme', 'colors', 'grid'])
const TOGETHER = new Set<Role>([...CHOICES, 'instrument'])
const ENDING = new Set<string | undefined>(['remove', 'clear', 'off', 'cancel', 'hide'])

/** "AAPL weekly" are two things of one chart, and "the volume alert" is one that no word here names. */
function areTogether(heads: readonly Part[], verb: string | undefined): boolean {
  const inOrder = heads.filter(({ start }) => start >= 0).toSorted((one, other) => one.start - other.start)
  return inOrder.every((head, at) => {
    const before = inOrder[at - 1]
    if (!before || before.role === head.role || head.isJoined) return true
    // "The RSI on the weekly chart", but "the weekly RSI" is a figure.
    const isWithin = TOGETHER.has(before.role) || before.role === 'indicator'
    return isWithin && TOGETHER.has(head.role) && !ENDING.has(verb)
  })
}

const SILENT = new Set<Role>(['just', 'to', 'object', 'verb', 'not', 'particle', 'forbid', 'word', 'instead'])

// --- Exceptions

const BORDERS = new Set<Role>(['all', 'rest', 'indicators', 'drawings', 'alerts', 'verb', 'forbid'])

/** "All but the RSI", "RSI 以外": what is to be spared, and the words without it. */
function takeException(words: readonly Said[]): { spared: Word[]; rest: Said[] } {
  const at = words.findIndex(({ role }) => role === 'except')
  if (at < 0) return { spared: [], rest: [...words] }
  if (words[at]!.value === 'before') return { spared: words.slice(0, at).filter(names), rest: words.slice(at + 1) }
  const end = words.findIndex(({ role }, place) => place > at + 1 && BORDERS.has(role))
  const [before, behind] = [words.slice(0, at), end < 0 ? [] : words.slice(end)]
  return { spared: words.slice(at + 1, end < 0 ? undefined : end).filter(names), rest: [...before, ...behind] }
}

const names = ({ role }: Word) => !SILENT.has(role)

// --- Verbs

interface FoundVerb {
  kind: 'do' | 'keep' | 'forbid' | 'only'
  verb: string | undefined
  side: Word['side']
  /** Where it stood among the words, which come without it. */
  verbAt: number
  isVerbLast: boolean
  words: Said[]
}

/** They add nothing to another verb: "make it invisible", 加上看看. */
const WEAK_VERBS = ['want', 'see', 'set', 'show']
const STAYING = new Set(['keep', 'only'])
const SHOWING = new Set(['show', 'see', 'want'])
const ADDING = new Set(['add', 'draw', 'create', 'open', 'on', 'start'])
const isVerb = ({ role }: Word) => role === 'verb' || role === 'forbid' || role === 'particle'

/** Undefined when a clause has several verbs. */
function takeVerb(given: readonly Said[]): FoundVerb | undefined {
  const words = withParticle(given)
  const verbs = words.filter(isVerb)
  const strong = WEAK_VERBS.reduce(
    (left, weak) =>
      left.some((verb) => verb.value !== weak && !STAYING.has(verb.value))
        ? left.filter(({ value }) => value !== weak)
        : left,
    verbs,
  )
  if (new Set(strong.map(({ role, value }) => `${role} ${value}`)).size > 1) return undefined
  const [verb] = strong
  const nots = words.filter(({ role }) => role === 'not')
  const rest = words.filter((word) => !verbs.includes(word) && word.role !== 'not')
  const verbAt = verb ? words.slice(0, words.indexOf(verb)).filter((word) => rest.includes(word)).length : -1
  const found = { side: verb?.side, verbAt, isVerbLast: verbAt > 0 && verbAt === rest.length, words: rest }
  if (nots.length > 1) return undefined
  if (verb?.role === 'forbid') return nots.length > 0 ? undefined : { ...found, kind: 'forbid', verb: verb.value }
  if (verb?.value === 'keep' || verb?.value === 'only')
    return nots.length > 0 ? undefined : { ...found, kind: verb.value, verb: verb.value }
  // "Show only the RSI" hides the others.
  const areIndicators = words.some(isThing) && words.filter(isThing).every(({ role }) => role === 'indicator')
  if (has(words, 'just') && areIndicators && verb?.value === 'show' && nots.length === 0)
    return { ...found, kind: 'only', verb: 'hide' }
  // "The line at 150 to 155"
  const isTo = !verb && words.some(({ role }) => role === 'to')
  if (nots.length === 0) return { ...found, kind: 'do', verb: isTo ? 'change' : verb?.value }
  const areChoices = words.some(isThing) && words.filter(isThing).every(({ role }) => CHOICES.has(role))
  // "Weekly, not monthly"
  if (areChoices && (!verb || SHOWING.has(verb.value) || verb.value === 'set'))
    return { ...found, kind: 'forbid', verb: 'change' }
  if (!verb) return nots[0]!.value === 'want' ? { ...found, kind: 'do', verb: 'without', side: 'either' } : undefined
  if (verb.value === 'alert')
    return { ...found, kind: 'do', verb: 'pause', words: [...rest, { ...verb, role: 'alerts', value: '.' }] }
  if (SHOWING.has(verb.value)) return { ...found, kind: 'do', verb: 'hide' }
  return { ...found, kind: 'forbid', verb: ADDING.has(verb.value) ? 'add' : verb.value }
}

/** "Turn the grid on" ends in its verb; in "the alerts on AAPL" the same word is none. "Off" always means it. */
function withParticle(words: readonly Said[]): Said[] {
  const isLast = (at: number) => words.slice(at + 1).every(({ role }) => SILENT.has(role) || role === 'it')
  const particle = words.find(({ role, value }, at) => role === 'particle' && (value === 'off' || isLast(at)))
  const others = words.filter(({ role }) => role !== 'particle')
  const strong = others.filter((word) => isVerb(word) && !['set', 'change', 'see', 'add', 'show'].includes(word.value))
  if (!particle || strong.length > 0) return others
  return words.flatMap((word) => {
    if (word === particle) return { ...word, role: 'verb' as const, side: 'either' as const }
    return isVerb(word) ? [] : word
  })
}

// --- Things and their details

const CHANGING = new Set([undefined, 'change', 'set', 'move', 'rename', 'raise', 'lower'])

/** In "change it from 9 to 14", 9 is old. What stands before the border is so if the same follows, and numbers always. */
function withOld(words: readonly Said[], verbAt: number, verb: string | undefined): Part[] {
  const instead = words.findIndex(({ role }) => role === 'instead')
  if (instead >= 0) {
    const isBefore = words[instead]!.value === 'before'
    return words.flatMap((word, at) => (at === instead ? [] : { ...word, isOld: at < instead === isBefore }))
  }
  const isWord = ({ role }: Word) => role !== 'to' && role !== 'object' && role !== 'just'
  const marked = words.findLastIndex(({ role }, at) => !isWord({ role } as Word) && words.slice(at).some(isWord))
  const border = CHANGING.has(verb) ? (marked >= 0 ? marked : verbAt) : -1
  const behind = words.slice(Math.max(0, border)).filter(isWord)
  const isOld = ({ role }: Word, at: number) => {
    return at < border && behind.length > 0 && (role === 'number' || role === 'length' || has(behind, role))
  }
  let isJoined = false
  return words.flatMap((word, at) => {
    isJoined ||= word.gap >= GAPS.and
    const part = { ...word, isOld: isOld(word, at), isJoined }
    if (isThing(word)) isJoined = false
    return isWord(word) ? part : []
  })
}

/** Verbs that need no thing beside them. */
const IMPLIED: Partial<Record<string, { kind: ThingKind; value: string }>> = {
  alert: { kind: 'alerts', value: '.' },
  follow: { kind: 'watchlist', value: '.' },
  unfollow: { kind: 'watchlist', value: '.' },
  undo: { kind: 'undo', value: '.' },
  step: { kind: 'replay', value: '.' },
  play: { kind: 'replay', value: '.' },
  draw: { kind: 'drawing', value: 'line' },
  pin: { kind: 'position', value: 'first' },
  cancel: { kind: 'undo', value: '.' },
}
/** Such words need something to be about, and are dropped beside it. */
const POINTING = new Set<Role>(['it', 'chart'])

function thingOf(
  { role, value, number, isOld = false, start, end }: Detail & { role: ThingKind },
  withDetails = true,
): ClauseThing {
  const own = role === 'indicator' && number !== undefined && withDetails
  const details: Detail[] = own ? [{ role: 'number', value: '#', number, isOld, start: 0, end: 0 }] : []
  return { kind: role, value, number, isOld, details, start, end }
}

interface ReadThings {
  heads: readonly Part[]
  things: ClauseThing[]
  details: Detail[]
}

/** Each thing with its details, or undefined if a word is left over. */
function thingsIn(words: readonly Part[], verb: string | undefined): ReadThings | undefined {
  // "Add a 50-day one"
  const isAverage = has(words, 'length') && !words.some(isThing) && ['add', 'want', 'draw'].includes(verb ?? '')
  const implied = isAverage ? { kind: 'indicator' as const, value: 'MA' } : verb ? IMPLIED[verb] : undefined
  const isOwn = (word: Word) => isThing(word) && canBe(word.role, verb)
  const usesImplied = implied && !words.some(isOwn)
  const added: Part[] = usesImplied ? [{ role: implied.kind, value: implied.value, start: -1, end: -1, gap: 0 }] : []
  const all = [...added, ...words]
  const isTakenBy = (word: Detail, other: Detail) => {
    return other !== word && isThing(other) && takes(other.role, verb, word.role)
  }
  const isTaken = (word: Detail) => all.some((other) => isTakenBy(word, other))
  const heads = all.filter((word): word is Part & { role: ThingKind } => {
    if (!isThing(word) || isTaken(word)) return false
    return !POINTING.has(word.role) || all.every((other) => other === word || !isThing(other))
  })
  const things = new Map(heads.map((head) => [head as Detail, thingOf(head)]))
  const details: Detail[] = []
  const isInFront = heads.length > 0 && !heads.includes(all[0] as never) && heads.includes(all.at(-1) as never)
  for (const [at, word] of all.entries()) {
    if (things.has(word)) continue
    const fits = (other: Detail) => things.has(other) && takes(other.role as ThingKind, verb, word.role)
    const [before, behind] = [all.slice(0, at).findLast(fits), all.slice(at).find(fits)]
    const head = isInFront ? (behind ?? before) : (before ?? behind)
    if (head) things.get(head)!.details.push(word)
    else if (heads.length === 0) details.push(word)
    else if (!canDrop(word, heads, verb)) return undefined
  }
  return { heads, things: [...things.values()], details }
}

/** "This" and "all" say nothing of some things, and "chart" nothing of what every chart shows. */
function canDrop({ role }: Word, heads: readonly Word[], verb: string | undefined): boolean {
  if (role !== 'chart') return POINTING.has(role) || role === 'all' || role === 'both'
  return heads.every((head) => {
    return ON_CHARTS.has(head.role) && (head.role !== 'instrument' || (verb !== 'add' && verb !== 'overlay'))
  })
}
const ON_CHARTS = new Set<Role>([
  ...TOGETHER,
  'indicator',
  'indicators',
  'analysis',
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

/** English verbs stand before their things, Japanese and Korean ones behind them, and Chinese ones on either side. */
function standRight(heads: readonly Word[], { verb, side, verbAt, words }: FoundVerb): boolean {
  if (verb === undefined) return true
  const placeOf = (head: Word) => words.findIndex(({ start }) => start === head.start)
  const before = heads.filter((head) => head.start >= 0 && placeOf(head) < verbAt).length
  const behind = heads.filter((head) => head.start >= 0).length - before
  if (side === 'before') return before === 0
  if (side === 'behind') return behind === 0
  return before === 0 || behind === 0 || CHANGING.has(verb)
}
