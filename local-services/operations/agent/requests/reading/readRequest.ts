// What a typed text asks to be done. Nothing is done unless each of its words was understood.
import type {
  ChartMeant,
  RequestedAction,
  RequestReading,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { clausesOf } from './clauses.ts'
import type { Clause, ClauseThing } from './readClause.ts'
import { saidIn } from './saidIn.ts'
import { cutIntoWords, type Meaning } from './cutIntoWords.ts'
import { keptBy, takesAway, withoutKept } from './kept.ts'
import { sideBySide } from './sideBySide.ts'
import type { AskedThing, Detail, Spoken } from './AskedThing.ts'
import { actionsFor, canBe, takes } from './things.ts'
import { has, type ThingKind, type Word } from './Word.ts'
import type { WordIndex } from './WordIndex.ts'

export interface ReadingContext {
  language: string
  /** Of instruments, scripts and groups. */
  names: readonly WordIndex<Meaning>[]
  /** Where the text names days. */
  daysIn: (text: string) => readonly { start: number; end: number }[]
  /** What the last answer has done. "It" is about that. */
  before: readonly RequestedAction[]
  /** Then "faster" and "pause" are about the replay. */
  isReplaying?: boolean
  chartCount?: number
}

interface Reading {
  text: string
  done: { actions: RequestedAction[]; clause: Clause }[]
  /** Words that stand in no table, and others that make no sense together. */
  unknown: string[]
  unclear: string[]
  spoken: Spoken & { instrumentIds: string[] }
  /** What "it" can be. */
  things: ClauseThing[]
  verb: string | undefined
  charts: readonly ChartMeant[] | undefined
  /** Charts of several places were named, so nobody knows where the rest is to go. */
  areSeveral: boolean
}

export function readRequest(question: string, context: ReadingContext): RequestReading {
  const text = readableQuestion(question, context.language).toLowerCase().replaceAll('’', "'")
  const known = new Map(
    context.daysIn(text).map(({ start, end }) => [start, { role: 'days' as const, value: '.', start, end }]),
  )
  const said = saidIn(cutIntoWords({ text, typed: question, names: context.names, known }), question)
  const clauses = clausesOf(said)
  const reading: Reading = {
    text: question,
    done: [],
    unknown: [],
    unclear: [],
    spoken: {
      instrumentIds: [],
      chartCount: context.chartCount ?? 1,
      textOf: ({ start, end }) => nameAt(question, start, end),
    },
    things: context.isReplaying ? [{ ...NO_THING, kind: 'replay' }] : [],
    verb: undefined,
    charts: undefined,
    areSeveral: false,
  }
  for (const [at, clause] of clauses.entries()) readClause(reading, clause, at, clauses)
  // "Only the RSI" lets the others go, unless another clause says what becomes of them.
  const [only] = clauses.filter(({ kind }) => kind === 'only')
  if (only && !reading.done.some((one) => one.actions.some(takesAway))) removeOthers(reading, only, clauses)
  const asked = withWatchedJoined(distinct(reading.done.flatMap((one) => one.actions)))
  const actions = sideBySide(asked, has(said, 'beside')) ?? []
  if (actions.length < asked.length) reading.unclear.push(question)
  const keptThings = keptBy(clauses, actions)
  const left = withoutKept(actions, keptThings)
  const { kept } = keptThings
  if (left.length < actions.length) reading.unclear.push(question)
  const unclear = reading.unknown.length > 0 ? reading.unknown : reading.unclear
  const questions = clauses.filter(({ kind }) => kind === 'ask').map(({ words }) => textOf(question, words))
  if (unclear.length > 0) return { isUnderstood: false, actions: left, kept, questions, unclear }
  return { isUnderstood: true, actions: left, kept, questions }
}

/** "Put AAPL and BTC into it" is one change of the watchlist. */
function withWatchedJoined(actions: readonly RequestedAction[]): RequestedAction[] {
  const joined: RequestedAction[] = []
  for (const action of actions) {
    const last = joined.at(-1)
    const isSame =
      (action.kind === 'watch' || action.kind === 'unwatch') &&
      last?.kind === action.kind &&
      last.group === action.group
    if (isSame)
      joined[joined.length - 1] = {
        ...last,
        instrumentIds: [...(last.instrumentIds ?? []), ...(action.instrumentIds ?? [])],
      }
    else joined.push(action)
  }
  return joined
}

function distinct(actions: readonly RequestedAction[]): RequestedAction[] {
  const texts = actions.map((action) => JSON.stringify({ ...action, quote: '' }))
  return actions.filter((_, place) => texts.indexOf(texts[place]!) === place)
}

function nameAt(text: string, start: number, end: number): string {
  return text.slice(start, end).replaceAll(/^["'“‘「『]|["'”’」』]$/g, '')
}

function textOf(text: string, words: readonly Word[]): string {
  return text.slice(words[0]!.start, words.at(-1)!.end).trim()
}

// --- What each clause asks for

function readClause(reading: Reading, clause: Clause, at: number, clauses: readonly Clause[]): void {
  if (clause.words[0]?.isCorrection) reading.done.pop()
  const quote = textOf(reading.text, clause.words)
  if (clause.kind === 'unclear') {
    const isUnknown = clause.words.some(({ role }) => role === 'unknown')
    reading[isUnknown ? 'unknown' : 'unclear'].push(quote)
    return
  }
  if (clause.places.length > 0) {
    const charts = chartsOf(clause)
    reading.areSeveral = reading.charts !== undefined && JSON.stringify(charts) !== JSON.stringify(reading.charts)
    reading.charts = charts
  }
  if (clause.kind !== 'do') {
    reading.things = clause.things
    return
  }
  const verb = verbOf(clause, at, clauses)
  const things = isAboutOthers(clause, clauses[at - 1])
    ? othersOf(clauses).map((kind) => ({ ...NO_THING, kind }))
    : thingsOf(reading, clause, verb)
  const grid = things?.find(({ kind }) => kind === 'grid')?.value
  if (grid === 'more') reading.spoken.newChart = 'last'
  if (grid === 'next') reading.spoken.newChart = reading.spoken.chartCount > 1 ? 'other' : 'last'
  const replaced = things?.filter(({ isOld }) => isOld) ?? []
  const actions = things?.map((thing) => {
    const asked: AskedThing = { ...thing, verb, quote, charts: reading.charts }
    return replaced.length > 0
      ? replacing(asked, thing.isOld, replaced, reading.spoken)
      : actionsFor(asked, reading.spoken)
  })
  if (!actions || actions.length === 0 || actions.includes(undefined)) {
    reading.unclear.push(quote)
    return
  }
  reading.done.push({ actions: actions.flatMap((one) => one!), clause })
  remember(reading, things!, verb)
}

const NO_THING = { value: '.', isOld: false, details: [], start: 0, end: 0 }

/** "Keep the RSI, delete the rest", RSI만 남기고 다 지워줘 */
function isAboutOthers({ things, details, spared }: Clause, before: Clause | undefined): boolean {
  const isAll = things.length === 0 && details.every(({ role }) => role === 'all')
  const isSpared = spared.length > 0 || before?.kind === 'keep' || before?.kind === 'only'
  return things.some(({ kind }) => kind === 'rest') || (isAll && isSpared)
}

const SORTS: Partial<Record<ThingKind, ThingKind>> = {
  indicator: 'indicators',
  indicators: 'indicators',
  drawing: 'drawings',
  drawings: 'drawings',
  alerts: 'alerts',
}

/** The others are of the same sorts as what was named. */
function othersOf(clauses: readonly Clause[]): ThingKind[] {
  const named = clauses.flatMap(({ things, spared }) => [
    ...things.map(({ kind }) => kind),
    ...spared.map(({ role }) => role),
  ])
  return [...new Set(named.flatMap((kind) => SORTS[kind as ThingKind] ?? []))]
}

function removeOthers(reading: Reading, only: Clause, clauses: readonly Clause[]): void {
  const quote = textOf(reading.text, only.words)
  const kinds = only.places.length > 0 ? (['chart'] as const) : othersOf(clauses)
  const verb = only.places.length > 0 ? 'only' : only.verb === 'hide' ? 'hide' : 'remove'
  const actions = kinds.flatMap((kind) => {
    return actionsFor({ ...NO_THING, kind, verb, quote, charts: reading.charts }, reading.spoken) ?? []
  })
  if (actions.length === 0) reading.unclear.push(quote)
  reading.done.push({ actions, clause: only })
}

/** "Replace the RSI with MACD" removes one and adds the other. A chart of AAPL that is to be one of BTC changes. */
function replacing(thing: AskedThing, isOld: boolean, replaced: readonly ClauseThing[], spoken: Spoken) {
  if (replaced.some(({ kind }) => kind !== thing.kind)) return undefined
  if (thing.kind === 'indicator') return actionsFor({ ...thing, verb: isOld ? 'remove' : 'add' }, spoken)
  if (isOld) return []
  const showing = thing.kind === 'instrument' ? [{ showing: replaced[0]!.value }] : thing.charts
  return actionsFor({ ...thing, verb: 'change', charts: showing }, spoken)
}

function chartsOf({ places }: Clause): ChartMeant[] {
  return places.map(({ value }) => (/^\d$/.test(value) ? { number: Number(value) } : (value as ChartMeant)))
}

/** A clause without a verb has that of the one before ("hide RSI, MACD") or of the one behind ("RSI、MACDを消して"). */
function verbOf({ verb, things }: Clause, at: number, clauses: readonly Clause[]): string | undefined {
  if (verb !== undefined || things.every(({ kind }) => canBe(kind, undefined))) return verb
  const before = clauses.slice(0, at).findLast((clause) => clause.verb)
  const behind = clauses.slice(at + 1).find((clause) => clause.verb)
  if (before && !before.isVerbLast) return before.verb
  return behind?.isVerbLast ? behind.verb : before?.verb
}

/** With what "it", a bare color or a bare verb is about. */
function thingsOf(reading: Reading, clause: Clause, verb: string | undefined): ClauseThing[] | undefined {
  const { things, details } = clause
  if (things.length > 0) return things
  const meant = reading.things.filter(({ kind }) => details.every(({ role }) => isTaken(kind, verb, role)))
  return meant.length > 0 ? meant.map((thing) => ({ ...thing, details: [...details] })) : undefined
}

function isTaken(kind: ClauseThing['kind'], verb: string | undefined, role: Detail['role']): boolean {
  return role === 'it' || role === 'chart' || role === 'all' || takes(kind, verb, role)
}

function remember(reading: Reading, things: ClauseThing[], verb: string | undefined): void {
  reading.things = things
  reading.verb = verb
  const { spoken } = reading
  const named = things.flatMap((thing) => [
    ...(thing.kind === 'instrument' ? [thing.value] : []),
    ...thing.details.flatMap(({ role, value }) => (role === 'instrument' ? value : [])),
  ])
  if (named.length > 0) spoken.instrumentIds = named
  const price = things.find(({ kind }) => kind === 'drawing')?.details.find(({ role }) => role === 'number')?.number
  if (price !== undefined) spoken.price = price
  const name = things.find(({ kind }) => kind === 'group')?.details.findLast(({ role }) => role === 'name')
  if (name) spoken.group = spoken.textOf(name)
}
