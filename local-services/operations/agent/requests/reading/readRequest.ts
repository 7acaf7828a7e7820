// What a typed text asks to be done. Nothing is done unless each of its words was understood.
import {
  NOTHING_KEPT,
  type ActionOf,
  type ChartMeant,
  type RequestedAction,
  type RequestReading,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import type { AskedThing, Detail, Spoken } from './AskedThing.ts'
import { clausesOf } from './clauses.ts'
import { corrected } from './corrected.ts'
import { cutIntoWords } from './cutIntoWords.ts'
import type { Meaning } from './knownWords.ts'
import { keptBy, takesAway, withoutKept } from './kept.ts'
import type { Clause, ClauseThing } from './readClause.ts'
import { remembered } from './remembered.ts'
import { GAPS, saidIn } from './saidIn.ts'
import { sideBySide } from './sideBySide.ts'
import { ADDING, CHOICES, ENDING } from './takeVerb.ts'
import { actionsFor, canBe, takes } from './things.ts'
import { AVERAGES, has, type Role, type ThingKind, type Word } from './Word.ts'
import type { WordIndex } from './WordIndex.ts'

export interface ReadingContext {
  language: string
  /** Of instruments, scripts and groups. */
  names: readonly WordIndex<Meaning>[]
  /** Where the text names days. */
  daysIn: (text: string) => readonly { start: number; end: number }[]
  /** What the last answer has done. "It" is about that. */
  before: readonly RequestedAction[]
  /** The question before. If nothing was done for it, "it" may be what that asked about. */
  askedBefore?: string | undefined
  /** Then "faster" and "pause" are about the replay. */
  isReplaying?: boolean
  chartCount?: number
  /** What the chart shows that the user looks at. */
  shownId?: string | undefined
}

/** What was said last, in the same text or in the last answer. */
interface Memory {
  verb: string | undefined
  /** What "it" can be. */
  things: readonly ClauseThing[]
}

interface Reading {
  readonly text: string
  readonly clauses: readonly Clause[]
  /** "And BOLL", RSIも: a thing alone has the verb of the last answer. */
  readonly goesOn: boolean
  /** By clause. */
  readonly done: { actions: readonly RequestedAction[]; clause: Clause }[]
  readonly mayAsk: string[]
  /** Words that stand in no table, and others that make no sense together. */
  readonly unknown: string[]
  readonly unclear: string[]
  /** "No, the MACD", "make it red" */
  restsOnBefore: boolean
  /** It ends in "?", and nobody can tell whether it asks or requests. */
  isDoubted: boolean
  readonly spoken: Spoken
  memory: Memory
  /** Those that were named last hold for what follows. */
  charts: readonly ChartMeant[] | undefined
}

/** "Show me the weekly RSI" may ask for the chart and for a figure. */
const MAY_ASK = new Set([undefined, 'show', 'see', 'want', 'open'])
const GAP_ROLES = new Set<Role>(['stop', 'link', 'and', 'ask'])
const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u

/** Nobody types a longer one, and what is pasted asks for nothing here. */
const LONGEST_REQUEST = 1000
const TOO_LONG: RequestReading = {
  isUnderstood: false,
  isAsking: true,
  unclear: [],
  actions: [],
  kept: NOTHING_KEPT,
  questions: [],
  hasVerb: false,
  mayAsk: [],
  isFollowUp: false,
}

export function readRequest(question: string, context: ReadingContext): RequestReading {
  if (question.length > LONGEST_REQUEST) return TOO_LONG
  const words = wordsOf(question, context)
  const said = saidIn(words, question)
  const reading = beginReading(question, context, clausesOf(said), has(words, 'also') || (said[0]?.gap ?? 0) > 0)
  const quoteOf = (clause: Clause) => question.slice(clause.words[0]!.start, endWithTail(clause.words.at(-1)!, words))
  for (const [at, clause] of reading.clauses.entries()) readClause(reading, clause, at, quoteOf(clause))
  letOthersGo(reading)
  const [alone] = [aloneIn(reading)]
  if (alone.length > 0) reading.done.push({ actions: alone, clause: reading.clauses[0]! })
  const isUnclear = reading.unknown.length + reading.unclear.length > 0 || reading.isDoubted
  const whole = reading.done.filter(({ clause }) => !isUnclear || canBeOffered(clause, reading.clauses))
  // "Keep an eye on it and tell me when it hits 80" only wants the alert.
  const isAlert = whole.some(({ actions }) => actions.some(({ kind }) => kind === 'alert'))
  const isOfAlert = ({ verb, things }: Clause, at: number) => {
    return isAlert && verb === 'guard' && (at === 0 || things.every(({ details }) => !has(details, 'instrument')))
  }
  const wanted = whole.filter(({ clause }, at) => !isOfAlert(clause, at))
  const asked = withJoined(distinct(wanted.flatMap(({ actions }) => actions)))
  const placed = sideBySide(asked, has(said, 'beside')) ?? []
  const keptThings = keptBy(reading.clauses, placed)
  const actions = withoutKept(placed, keptThings)
  if (placed.length < asked.length || actions.length < placed.length || contradict(actions))
    reading.unclear.push(question)
  const unclear = reading.unknown.length > 0 ? reading.unknown : reading.unclear
  const questions = reading.clauses.flatMap((clause) => (clause.kind === 'ask' ? textOf(question, clause.words) : []))
  const hasVerb = reading.clauses.some(({ words }) => has(words, 'verb'))
  const { mayAsk, restsOnBefore: isFollowUp } = reading
  const result = { actions, kept: keptThings.kept, questions, hasVerb, mayAsk, isFollowUp }
  if (!reading.isDoubted && unclear.length === 0) return { ...result, isUnderstood: true }
  const isWaiting = !isAlert && said.some(waits)
  return { ...result, isUnderstood: false, unclear, isWaiting, isAsking: has(said, 'ask') }
}

function wordsOf(question: string, { language, names, daysIn }: ReadingContext): Word[] {
  const text = readableQuestion(question, language).toLowerCase().replaceAll('’', "'")
  const days = daysIn(text).map(({ start, end }) => ({ role: 'days' as const, value: '.', start, end }))
  const known = new Map(days.map((word) => [word.start, word]))
  const isJapanese = KANA.test(text) || language.startsWith('ja')
  return cutIntoWords({ text, typed: question, names, known, isJapanese })
}

/** "If it drops below 1900, delete my lines" */
function waits({ role, value }: Word): boolean {
  return role === 'when' || (role === 'relation' && value !== 'cross')
}

const OF_INSTRUMENTS = new Set<ThingKind>(['watchlist', 'group', 'position', 'alerts'])

/** What rests on words that nobody understood isn't: the watchlist of "add Acme to my watchlist". */
function canBeOffered(clause: Clause, clauses: readonly Clause[]): boolean {
  const at = clauses.indexOf(clause)
  const isTorn = (one: Clause | undefined, next: Clause | undefined) => {
    return (one?.kind === 'unclear' || next?.kind === 'unclear') && (next?.words[0]!.gap ?? GAPS.end) < GAPS.and
  }
  const isOfOthers = clause.things.some(({ kind, details }) => OF_INSTRUMENTS.has(kind) && !has(details, 'instrument'))
  const isBeside = isTorn(clauses[at - 1], clause) || isTorn(clause, clauses[at + 1])
  return clause.things.length > 0 && !(isOfOthers && isBeside)
}

function beginReading(text: string, context: ReadingContext, clauses: readonly Clause[], goesOn: boolean): Reading {
  const { before, isReplaying, chartCount = 1, shownId } = context
  const last = before.flatMap((action) => remembered(action) ?? [])
  const things = before.length > 0 ? last.map(({ thing }) => thing) : thingsAskedAbout(context)
  // Who was told of a share may mean it, also where no chart shows it.
  const instrumentIds = before.flatMap((one) => (one.kind === 'show' && one.quote === '' ? one.instrumentId : []))
  return {
    text,
    clauses,
    goesOn,
    done: [],
    mayAsk: [],
    unknown: [],
    unclear: [],
    isDoubted: false,
    restsOnBefore: false,
    spoken: { instrumentIds, group: groupOf(things), shownId, chartCount, textOf: (word) => nameAt(text, word) },
    memory: {
      verb: last.at(-1)?.verb,
      things: isReplaying && things.length === 0 ? [{ ...NO_THING, kind: 'replay' }] : things,
    },
    charts: undefined,
  }
}

/** "Where is the support?", "draw it" */
function thingsAskedAbout({ askedBefore, ...context }: ReadingContext): ClauseThing[] {
  if (askedBefore === undefined) return []
  const words = wordsOf(askedBefore, context)
  return words.flatMap(({ role, value }) =>
    ASKED_ABOUT.has(role) ? { ...NO_THING, kind: role as ThingKind, value } : [],
  )
}
const ASKED_ABOUT = new Set<Role>(['indicator', 'levels', 'alerts'])

function nameAt(text: string, { start, end, value }: Pick<Word, 'start' | 'end' | 'value'>): string {
  // Of the last answer.
  if (start < 0) return value
  return text.slice(start, end).replaceAll(/^["'“‘「『«]|["'”’」』»]$/g, '')
}

function textOf(text: string, words: readonly Word[]): string {
  return text.slice(words[0]!.start, words.at(-1)!.end).trim()
}

const TAIL = new Set<Role>(['ending', 'can', 'drop', 'space'])

/** With what is dropped behind its last word: the 줘 of 추세선 그어줘. Without it, the words may ask or tell. */
function endWithTail({ start, end }: Word, words: readonly Word[]): number {
  const behind = words.slice(words.findIndex((word) => word.start === start) + 1)
  const next = behind.findIndex(({ role }) => !TAIL.has(role))
  const isPause = next < 0 || GAP_ROLES.has(behind[next]!.role)
  const tail = behind.slice(0, next < 0 ? undefined : next)
  // In 去掉RSI把MACD加上, 把 belongs to what follows.
  return tail.findLast(({ role }) => role === 'ending' || (isPause && role !== 'space'))?.end ?? end
}

// --- What each clause asks for

function readClause(reading: Reading, clause: Clause, at: number, quote: string): void {
  const { done, spoken, memory } = reading
  if (clause.kind === 'unclear' && clause.words.every(({ value }) => value === '?')) {
    reading.isDoubted = true
    return
  }
  if (clause.kind === 'unclear') {
    const isUnknown = clause.words.some(({ role }) => role === 'unknown')
    reading[isUnknown ? 'unknown' : 'unclear'].push(quote)
    return
  }
  if (clause.places.length > 0) reading.charts = chartsOf(clause)
  const isCorrection = clause.words[0]!.isCorrection === true
  // "Add the RSI, no, the MACD"
  const takenBack = isCorrection || clause.kind === 'taken back' ? done.pop() : undefined
  if (clause.kind !== 'do') {
    if (clause.things.length > 0) reading.memory = { ...memory, things: clause.things }
    return
  }
  // "The volume profile, turn it on"
  const next = reading.clauses[at + 1]
  const isNamed = clause.verb === undefined && clause.things.length > 0 && next?.things.length === 0
  if (isNamed && has(next!.details, 'it')) {
    reading.memory = { ...memory, things: clause.things }
    return
  }
  const verb = verbOf(reading, clause, at, takenBack !== undefined)
  const things = thingsOf(reading, clause, verb, at)
  // "Cancel the alert at 2100, make it 2200"
  const isReplaced = verb === 'change' && clause.things.length === 0 && ENDING.has(memory.verb)
  if (isReplaced) done.pop()
  const isOfLastAnswer = isCorrection && !takenBack && at === 0
  const isIncomplete = clause.things.length === 0 || (clause.verb === undefined && verb !== undefined)
  if (at === 0 && memory.things.length > 0 && (isOfLastAnswer || isIncomplete)) reading.restsOnBefore = true
  const actions =
    (isOfLastAnswer && corrected(clause, memory, quote, spoken)) || actionsOf(reading, things, verb, quote)
  // "No indicators" alone may only tell what is there.
  const isRemark =
    verb === 'without' && at === 0 && things.some(({ kind }) => kind === 'indicators' || kind === 'drawings')
  // "AAPL" asks how it is.
  const isQuestion =
    reading.clauses.length === 1 && verb === undefined && clause.words.length === 1 && things[0]?.kind === 'instrument'
  const isOnlyNamed =
    actions?.length === 0 && things.some(({ kind }) => kind === 'instrument') && at < reading.clauses.length - 1
  if (!actions || (actions.length === 0 && !isOnlyNamed) || isRemark || isQuestion) reading.unclear.push(quote)
  else done.push({ actions, clause })
  const canAsk = MAY_ASK.has(verb) || !has(clause.words, 'verb')
  // "Weekly please"
  const isChosen = verb === 'want' && things.every(({ kind }) => CHOICES.has(kind))
  if (canAsk && !isChosen) reading.mayAsk.push(quote)
  reading.memory = { verb, things }
  remember(spoken, things)
}

function actionsOf(
  { spoken, charts }: Reading,
  things: readonly ClauseThing[],
  verb: string | undefined,
  quote: string,
): readonly RequestedAction[] | undefined {
  const grid = things.find(({ kind }) => kind === 'grid')?.value
  if (grid === 'more') spoken.newChart = 'last'
  if (grid === 'next') spoken.newChart = spoken.chartCount > 1 ? 'other' : 'last'
  const replaced = things.filter(({ isOld }) => isOld)
  const changed = changedAverage(things, replaced)
  if (changed) return actionsFor({ ...changed, verb: 'change', quote, charts }, spoken)
  const actions = things.map((thing) => {
    // "BTC and ETH, both hourly"
    const isOfOne = thing.kind === 'instrument' && charts?.includes('all')
    const asked: AskedThing = { ...thing, verb, quote, charts: isOfOne ? undefined : charts }
    // RSIじゃなくてKDJを消して
    if (thing.isOld && ENDING.has(verb)) return []
    return replaced.length > 0 && !ENDING.has(verb)
      ? replacing(asked, thing.isOld, replaced, spoken)
      : actionsFor(asked, spoken)
  })
  return actions.includes(undefined) ? undefined : actions.flatMap((one) => one!)
}

/** "The 20-day average to a 30-day one" */
function changedAverage(things: readonly ClauseThing[], replaced: readonly ClauseThing[]): ClauseThing | undefined {
  const [[old], [average]] = [replaced, things.filter(({ isOld }) => !isOld)]
  const isOne = things.length === 2 && old !== undefined && average !== undefined
  if (!isOne || !AVERAGES.has(old.value) || old.value !== average.value) return undefined
  const details = [...old.details.map((word) => ({ ...word, isOld: true })), ...average.details]
  return average.details.length > 0 ? { ...average, details } : undefined
}

/** "Replace the RSI with MACD" removes one and adds the other. A chart of AAPL that is to be one of BTC changes. */
function replacing(thing: AskedThing, isOld: boolean, replaced: readonly ClauseThing[], spoken: Spoken) {
  if (replaced.some(({ kind }) => kind !== thing.kind)) return undefined
  // "Move the MACD above the RSI"
  if (thing.kind === 'indicator' && thing.verb === 'move') return undefined
  if (thing.kind === 'indicator') {
    const [old] = replaced
    const areAverages = AVERAGES.has(thing.value) && AVERAGES.has(old!.value)
    // The 14 of "replace RSI 14" only says more of it.
    const details = isOld
      ? AVERAGES.has(thing.value)
        ? thing.details.map((word) => ({ ...word, isOld: false }))
        : []
      : areAverages && thing.details.length === 0
        ? old!.details.map((word) => ({ ...word, isOld: false }))
        : thing.details
    return actionsFor({ ...thing, details, verb: isOld ? 'remove' : 'add' }, spoken)
  }
  if (isOld) return []
  // "Move AAPL from Drinks to Daily"
  if (thing.kind === 'group') return actionsFor({ ...thing, verb: 'move' }, spoken)
  const showing = thing.kind === 'instrument' ? [{ showing: replaced[0]!.value }] : thing.charts
  return actionsFor({ ...thing, verb: 'change', charts: showing }, spoken)
}

const NO_THING = { value: '.', isOld: false, details: [], start: 0, end: 0 }

function chartsOf({ places }: Clause): ChartMeant[] {
  return places.map(({ role, value }) => {
    if (role === 'instrument') return { showing: value }
    return /^\d$/.test(value) ? { number: Number(value) } : (value as ChartMeant)
  })
}

/** A clause without a verb has that of the one before ("hide RSI, MACD") or of the one behind ("RSI、MACDを消して"). */
function verbOf(
  { clauses, memory, goesOn }: Reading,
  { verb, things, details }: Clause,
  at: number,
  isCorrection: boolean,
): string | undefined {
  // "Remove the MACD and change to KDJ"
  const isInstead = verb === 'change' && ENDING.has(clauses[at - 1]?.verb) && things.every(isPlainIndicator)
  if (verb !== undefined) return isInstead && things.length > 0 ? 'add' : verb
  const isWhole = ({ kind }: ClauseThing) => CHOICES.has(kind) || kind === 'view' || kind === 'days' || kind === 'bars'
  // "Line to 84 please, it's at 80 now"
  const isRemark = things.length === 0 && has(details, 'it') && has(details, 'number')
  if (at > 0 && isRemark) return undefined
  const areChosen = things.length > 0 && things.every(isWhole)
  if (isCorrection || (at === 0 && goesOn && !areChosen)) {
    // "Weekly", "MACD too"
    const isOther = memory.things.every(({ kind }) => things.every((thing) => thing.kind !== kind))
    return things.length > 0 && isOther ? 'add' : memory.verb
  }
  if (things.length > 0 && things.every(({ kind }) => canBe(kind, undefined))) return undefined
  const before = clauses.slice(0, at).findLast((clause) => clause.verb)
  const behind = clauses.slice(at + 1).find((clause) => clause.verb)
  if (things.length === 0) return undefined
  return before && !before.isVerbLast ? before.verb : behind?.isVerbLast ? behind.verb : before?.verb
}

const isPlainIndicator = ({ kind, details }: ClauseThing) => kind === 'indicator' && details.length === 0

/** With what "it", a bare color or a bare verb is about. */
function thingsOf({ clauses, memory }: Reading, clause: Clause, verb: string | undefined, at: number) {
  const { things, details } = clause
  if (isAboutOthers(clause, clauses[at - 1])) return othersOf(clauses).map((kind) => ({ ...NO_THING, kind }))
  const [only] = things
  // 线加粗 behind "RSI" is about that one's line.
  const isItsLine =
    things.length === 1 &&
    only!.value === 'line' &&
    only!.details.length > 0 &&
    only!.details.every(({ role }) => role === 'look')
  if (isItsLine && memory.things[0]?.kind === 'indicator')
    return memory.things.map((thing): ClauseThing => ({ ...thing, details: saidAgain(thing, only!.details) }))
  if (things.length > 0) return things
  const isTaken = (kind: ThingKind) =>
    details.every(({ role }) => role === 'it' || role === 'all' || role === 'both' || takes(kind, verb, role))
  // "Remove the 50" is about an average or a line.
  const isCounted = ENDING.has(verb) && details.some(({ role }) => role === 'number' || role === 'length')
  return memory.things
    .filter(({ kind, value }) => isTaken(kind) && !(isCounted && kind === 'indicator' && !AVERAGES.has(value)))
    .map((thing): ClauseThing => ({ ...thing, isOld: false, details: saidAgain(thing, details, verb) }))
}

const OF_ONE = new Set<ThingKind>(['alerts', 'drawing', 'watchlist', 'group'])

/** What is said now, with what tells which of several things was spoken of before. */
function saidAgain({ kind, value, details }: ClauseThing, said: readonly Detail[], verb?: string): Detail[] {
  const tellsWhich = OF_ONE.has(kind) || AVERAGES.has(value)
  const isChanged = said.some(({ role }) => role === 'number' || role === 'length' || role === 'look')
  const isCounted = said.some(({ role }) => role === 'number' || role === 'length')
  const known = details.filter(({ role, isOld }) => {
    return (
      !isOld &&
      ((role === 'number' && !(isCounted && (ENDING.has(verb) || ADDING.has(verb)))) ||
        role === 'instrument' ||
        role === 'name')
    )
  })
  const which = known.map((word) => ({ ...word, isOld: isChanged && word.role === 'number' }))
  return [...(tellsWhich ? which : []), ...said]
}

function remember(spoken: Spoken, things: readonly ClauseThing[]): void {
  const details = things.flatMap((thing) => thing.details)
  const named = [
    ...things.flatMap(({ kind, value }) => (kind === 'instrument' ? value : [])),
    ...details.flatMap(({ role, value }) => (role === 'instrument' ? value : [])),
  ]
  if (named.length > 0) spoken.instrumentIds = named
  const line = things.find(({ kind }) => kind === 'drawing')
  spoken.price = line?.details.find(({ role, isOld }) => role === 'number' && !isOld)?.number ?? spoken.price
  const group = things.find(({ kind }) => kind === 'group')?.details.findLast(({ role }) => role === 'name')
  if (group) spoken.group = spoken.textOf(group)
}

function groupOf(things: readonly ClauseThing[]): string | undefined {
  return things.find(({ kind }) => kind === 'group')?.details.find(({ role }) => role === 'name')?.value
}

// --- The others

/** "Keep the RSI, delete the rest", RSI만 남기고 다 지워줘 */
function isAboutOthers({ things, details, spared }: Clause, before: Clause | undefined): boolean {
  const isAll = things.length === 0 && details.every(({ role }) => role === 'all')
  const isSpared = spared.length > 0 || before?.kind === 'keep' || before?.kind === 'only'
  return things.some(({ kind }) => kind === 'rest') || (isAll && isSpared)
}

const SORTS: Partial<Record<ThingKind, readonly ThingKind[]>> = {
  indicator: ['indicators'],
  indicators: ['indicators'],
  drawing: ['drawings'],
  drawings: ['drawings'],
  alerts: ['alerts'],
  // "Only the candles"
  type: ['indicators', 'drawings'],
}

/** They are of the same sorts as what was named. */
function othersOf(clauses: readonly Clause[]): ThingKind[] {
  const kinds = clauses.flatMap(({ things, spared }) => [
    ...things.map(({ kind }) => kind),
    ...spared.map(({ role }) => role),
  ])
  // "Keep the RSI alert, delete the others"
  if (kinds.includes('alerts')) return ['alerts']
  return [...new Set(kinds.flatMap((kind) => SORTS[kind as ThingKind] ?? []))]
}

/** "Scratch that" alone is about the last answer. */
function aloneIn({ clauses, memory, text }: Reading): readonly RequestedAction[] {
  const isMeant = clauses.length === 1 && clauses[0]!.kind === 'taken back' && memory.things.length > 0
  return isMeant ? [{ kind: 'undo', quote: text.trim() }] : []
}

/** "Only the RSI" lets the others go, unless another clause says what becomes of them. */
function letOthersGo({ clauses, done, text, charts, spoken, unclear }: Reading): void {
  const only = clauses.find(({ kind }) => kind === 'only')
  if (!only || done.some(({ actions }) => actions.some(takesAway))) return
  const quote = textOf(text, only.words)
  const ask = (thing: Pick<ClauseThing, 'kind'>, verb: string) =>
    actionsFor({ ...NO_THING, ...thing, verb, quote, charts }, spoken) ?? []
  const isHidden = only.verb === 'hide'
  const others = othersOf(clauses).flatMap((kind) => ask({ kind }, isHidden ? 'hide' : 'remove'))
  const indicators = only.things.filter(({ kind }) => kind === 'indicator')
  const shown = isHidden ? indicators.flatMap((thing) => ask(thing, 'show')) : []
  const averages = averagesAlone(only)
  const actions = averages
    ? ask(averages, 'set')
    : only.places.length > 0
      ? ask({ kind: 'chart' }, 'only')
      : [...shown, ...others]
  if (actions.length === 0) unclear.push(quote)
  done.push({ actions, clause: only })
}

/** "Only the 20-day average" lets the other averages go. */
function averagesAlone({ things, details }: Clause): ClauseThing | undefined {
  const [first] = things
  const numbers = details.filter(({ number }) => number !== undefined)
  const isMeant = first && AVERAGES.has(first.value) && things.every(({ value }) => value === first.value)
  return isMeant && numbers.length > 0
    ? { ...first, details: numbers.map((word) => ({ ...word, role: 'number', isOld: false })) }
    : undefined
}

// --- The actions

type PlainColors = ActionOf<'priceColors'> & { colors: object }
const isPlainColors = (action: ActionOf<'priceColors'>): action is PlainColors => typeof action.colors === 'object'

/** "Put AAPL and BTC into it" is one change of the watchlist, and "up red, down green" one of the colors. */
function withJoined(actions: readonly RequestedAction[]): RequestedAction[] {
  const joined: RequestedAction[] = []
  for (const action of actions) {
    const last = joined.at(-1)
    const isSame =
      last && 'group' in last && 'group' in action && last.kind === action.kind && last.group === action.group
    if (last?.kind === 'priceColors' && action.kind === 'priceColors' && isPlainColors(last) && isPlainColors(action))
      joined[joined.length - 1] = { ...last, colors: { ...last.colors, ...action.colors } }
    else if (last && areAlike(last, action)) {
      const numbers = [...last.numbers!, ...(action as AveragesAction).numbers!]
      joined[joined.length - 1] = { ...last, numbers }
    } else if (isSame && 'instrumentIds' in last && 'instrumentIds' in action) {
      const instrumentIds = [...(last.instrumentIds ?? []), ...(action.instrumentIds ?? [])]
      joined[joined.length - 1] = { ...last, instrumentIds }
    } else joined.push(action)
  }
  return joined
}

/** 다우 이론 표시 꺼줘, cut at the wrong place, shows it and hides it. */
function contradict(actions: readonly RequestedAction[]): boolean {
  const plain = actions.map((action) => JSON.stringify({ ...action, quote: '', isShown: undefined }))
  return new Set(plain).size < plain.length
}

type AveragesAction = ActionOf<'addIndicator'> | ActionOf<'removeIndicator'>

/** "The 5-day line and the 10-day line" are of one indicator. */
function areAlike(one: RequestedAction, other: RequestedAction): one is AveragesAction {
  const isOfAverages = (action: RequestedAction) =>
    'numbers' in action && action.numbers && 'indicatorId' in action && AVERAGES.has(action.indicatorId)
  const plain = (action: RequestedAction) => JSON.stringify({ ...action, numbers: undefined, quote: '' })
  const isKind = one.kind === 'addIndicator' || one.kind === 'removeIndicator' || one.kind === 'hideIndicator'
  return isKind && Boolean(isOfAverages(one) && isOfAverages(other)) && plain(one) === plain(other)
}

function distinct(actions: readonly RequestedAction[]): RequestedAction[] {
  const texts = actions.map((action) => JSON.stringify({ ...action, quote: '' }))
  return actions.filter((_, place) => texts.indexOf(texts[place]!) === place)
}
