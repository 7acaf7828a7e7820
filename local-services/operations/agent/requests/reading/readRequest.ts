// What a typed text asks to be done. Nothing is done unless each of its words was understood.
import {
  NOTHING_KEPT,
  type RequestedAction,
  type RequestReading,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import { clausesOf } from './clauses/clausesOf.ts'
import { cutIntoWords, readableText } from './words/cutIntoWords.ts'
import { contradict, distinct, withJoined, withoutTakenBack } from './joinedActions.ts'
import { keptBy, withoutKept } from './kept.ts'
import type { Meaning } from './words/knownWords.ts'
import { letOthersGo } from './others.ts'
import { NO_THING, textOf, type TextSoFar } from './TextSoFar.ts'
import { remembered } from './remembered.ts'
import { GAPS, saidIn } from './clauses/saidIn.ts'
import { sideBySide } from './sideBySide.ts'
import { SHOWING } from './words/verbs.ts'
import { takeClause } from './takeClause.ts'
import { has, type Role, type ThingKind, type Word } from './words/Word.ts'
import type { WordIndex } from './words/WordIndex.ts'

export interface ReadingContext {
  language: string
  /** Of instruments, scripts and groups. */
  names: readonly Pick<WordIndex<Meaning>, 'at'>[]
  /** Where the text names days. */
  daysIn: (text: string) => readonly { start: number; end: number }[]
  /** What the last answer has done. "It" is about that. */
  before: readonly RequestedAction[]
  /** The chart that it has changed beside the one that the user looks at. */
  chartBefore?: string | undefined
  /** The question before. If nothing was done for it, "it" may be what that asked about. */
  askedBefore?: string | undefined
  /** It was about the watchlist and changed nothing, so that "put it in Tech" may be about any share. */
  isListOpen?: boolean
  /** Then "faster" and "pause" are about the replay. */
  isReplaying?: boolean
  chartCount?: number
  /** What the chart shows that the user looks at. */
  shownId?: string | undefined
  /** What the charts beside it show. */
  otherIds?: readonly string[]
}

/** Nobody types a longer one, and what is pasted asks for nothing here. */
export const LONGEST_REQUEST = 1000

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
  const soFar = beginText(question, context, clausesOf(said), has(words, 'also') || (said[0]?.gap ?? 0) > 0)
  const { clauses, done, unknown, unclear, mayAsk } = soFar
  const quoteOf = (clause: Clause) => question.slice(clause.words[0]!.start, endWithTail(clause.words.at(-1)!, words))
  for (const [at, clause] of clauses.entries()) takeClause(soFar, clause, at, quoteOf(clause))
  letOthersGo(soFar)
  // "Scratch that" alone is about the last answer.
  const isTakenBack = clauses.length === 1 && clauses[0]!.kind === 'taken back' && soFar.memory.things.length > 0
  if (isTakenBack) done.push({ actions: [{ kind: 'undo', quote: question.trim() }], clause: clauses[0]! })
  const asked = askedIn(soFar)
  const placed = sideBySide(asked, has(said, 'beside'), soFar.spoken.chartCount) ?? []
  const keptThings = keptBy(clauses, placed)
  const actions = withoutKept(placed, keptThings)
  if (placed.length < asked.length || actions.length < placed.length || contradict(actions)) unclear.push(question)
  const result = {
    actions,
    kept: keptThings.kept,
    questions: clauses.flatMap((clause) => (clause.kind === 'ask' ? textOf(question, clause.words) : [])),
    hasVerb: clauses.some(({ words: own }) => has(own, 'verb') || has(own, 'particle', 'off')),
    mayAsk,
    isFollowUp: soFar.restsOnBefore,
  }
  if (!soFar.isDoubted && unknown.length + unclear.length === 0) return { ...result, isUnderstood: true }
  const isWaiting = asked.every(({ kind }) => kind !== 'alert') && said.some(waits)
  const isAsking = has(said, 'ask') || has(said, 'verb', 'compare')
  return { ...result, isUnderstood: false, unclear: unknown.length > 0 ? unknown : unclear, isWaiting, isAsking }
}

/** Of a text that wasn't understood as a whole, only what can be offered by itself. */
function askedIn({ text, done, clauses, unknown, unclear, isDoubted }: TextSoFar): RequestedAction[] {
  const isUnclear = isDoubted || unknown.length + unclear.length > 0
  const whole = done.filter(({ clause }) => !isUnclear || canBeOffered(text, clause, clauses))
  // "Keep an eye on it and tell me when it hits 80" only wants the alert.
  const isAlert = whole.some(({ actions }) => actions.some(({ kind }) => kind === 'alert'))
  const isOfAlert = ({ verb, things }: Clause, at: number) => {
    return isAlert && verb === 'guard' && (at === 0 || things.every(({ details }) => !has(details, 'instrument')))
  }
  const wanted = whole.filter(({ clause }, at) => !isOfAlert(clause, at))
  return withJoined(withoutTakenBack(distinct(wanted.flatMap(({ actions }) => actions))))
}

function wordsOf(question: string, { language, names, daysIn }: ReadingContext): Word[] {
  const readable = readableText(question, language)
  const days = daysIn(readable.text).map(({ start, end }) => ({ role: 'days' as const, value: '.', start, end }))
  const known = new Map(days.map((word) => [word.start, word]))
  return cutIntoWords({ ...readable, names, known })
}

/** "If it drops below 1900, delete my lines" */
function waits({ role, value }: Word): boolean {
  return role === 'when' || (role === 'relation' && value !== 'cross')
}

const OF_INSTRUMENTS = new Set<ThingKind>(['watchlist', 'group', 'position', 'alerts'])

/** What rests on words that nobody understood isn't: the watchlist of "add Acme to my watchlist". */
function canBeOffered(text: string, clause: Clause, clauses: readonly Clause[]): boolean {
  const at = clauses.indexOf(clause)
  const isTorn = (one: Clause | undefined, next: Clause | undefined) => {
    return (one?.kind === 'unclear' || next?.kind === 'unclear') && (next?.words[0]!.gap ?? GAPS.end) < GAPS.and
  }
  // Of 上海総合を開いて、25日線を足して, the second half is about an instrument that nobody found.
  const isShown = (one: Clause) => one.kind === 'unclear' && one.words.some(({ value }) => SHOWING.has(value))
  const before = clauses.slice(0, at)
  if (before.some(isShown) && before.some((one) => one.kind === 'unclear' && has(one.words, 'unknown'))) return false
  const isOfOthers = clause.things.some(({ kind, details }) => OF_INSTRUMENTS.has(kind) && !has(details, 'instrument'))
  const isBeside = isTorn(clauses[at - 1], clause) || isTorn(clause, clauses[at + 1])
  // 加了布林带也看不懂 is one remark, and "dark mode pls my eyes" a request with more behind it.
  const touches = (one: Clause | undefined, next: Clause | undefined) => {
    return isTorn(one, next) && !/[\s、，。]/.test(text.slice(one!.words.at(-1)!.end, next!.words[0]!.start))
  }
  if (touches(clauses[at - 1], clause) || touches(clause, clauses[at + 1])) return false
  return clause.things.length > 0 && !(isOfOthers && isBeside)
}

function beginText(text: string, context: ReadingContext, clauses: readonly Clause[], goesOn: boolean): TextSoFar {
  const { before, isListOpen = false, isReplaying, chartCount = 1, chartBefore, shownId, otherIds = [] } = context
  // Who was told of a share may mean it, also where no chart shows it.
  const told = before.flatMap((action) => (action.kind === 'show' && action.quote === '' ? action : []))
  const made = before.filter((action) => action.quote !== '')
  const done = (made.length > 0 ? made : told).flatMap((action) => remembered(action) ?? [])
  // "It" is what took the place of another.
  const stays = done.filter(({ verb }) => verb !== 'remove')
  const last = stays.length > 0 ? stays : done
  const things = [...(made.length > 0 ? [] : thingsAskedAbout(context)), ...last.map(({ thing }) => thing)]
  const instrumentIds = told.map(({ instrumentId }) => instrumentId)
  const opened = made.findLast((action) => action.kind === 'show')?.instrumentId
  const listed = made.flatMap((action) =>
    LISTING.has(action.kind) && 'instrumentIds' in action ? (action.instrumentIds ?? []) : [],
  )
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
    chartBefore,
    isListOpen,
    hasBegun: context.askedBefore !== undefined,
    spoken: {
      instrumentIds,
      listedIds: listed.length === 0 && opened !== undefined ? [opened] : listed,
      group: groupOf(things),
      newGroup: groupOf(things),
      shownId,
      otherIds,
      chartCount,
      textOf: (word) => nameAt(text, word),
    },
    memory: {
      verb: last.at(-1)?.verb,
      things: isReplaying && things.length === 0 ? [{ ...NO_THING, kind: 'replay' }] : things,
    },
    charts: undefined,
  }
}

const LISTING = new Set<RequestedAction['kind']>(['alert', 'watch', 'unwatch', 'reorder', 'createGroup'])

const ASKED_ABOUT = new Set<Role>(['indicator', 'levels', 'alerts'])

/** "Where is the support?", "draw it" */
function thingsAskedAbout({ askedBefore, ...context }: ReadingContext): ClauseThing[] {
  if (askedBefore === undefined) return []
  const words = wordsOf(askedBefore, context)
  // "Add the 20-day average" and then "remove it" is about no other average.
  if (words.some(({ number }) => number !== undefined)) return []
  return words.flatMap(({ role, value }) =>
    ASKED_ABOUT.has(role) ? { ...NO_THING, kind: role as ThingKind, value } : [],
  )
}

function groupOf(things: readonly ClauseThing[]): string | undefined {
  return things.find(({ kind }) => kind === 'group')?.details.find(({ role }) => role === 'name')?.value
}

function nameAt(text: string, { start, end, value }: Pick<Word, 'start' | 'end' | 'value'>): string {
  // Of the last answer.
  if (start < 0) return value
  return text.slice(start, end).replaceAll(/^["'“‘「『«]|["'”’」』»]$/g, '')
}

const TAIL = new Set<Role>(['ending', 'can', 'drop', 'space'])

const GAP_ROLES = new Set<Role>(['stop', 'link', 'and', 'ask'])

/** With what is dropped behind its last word: the 줘 of 추세선 그어줘. Without it, the words may ask or tell. */
function endWithTail({ start, end }: Word, words: readonly Word[]): number {
  const behind = words.slice(words.findIndex((word) => word.start === start) + 1)
  const next = behind.findIndex(({ role }) => !TAIL.has(role))
  const isPause = next < 0 || GAP_ROLES.has(behind[next]!.role)
  const tail = behind.slice(0, next < 0 ? undefined : next)
  // In 去掉RSI把MACD加上, 把 belongs to what follows.
  return tail.findLast(({ role }) => role === 'ending' || (isPause && role !== 'space'))?.end ?? end
}
