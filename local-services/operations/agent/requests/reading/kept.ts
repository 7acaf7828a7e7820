// What a text wants to stay as it is, collected from all of its clauses before anything is done.
import type {
  ActionOf,
  ChartMeant,
  DrawingsMeant,
  Kept,
  RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Clause } from './clauses/Clause.ts'
import { chartMeant } from './TextSoFar.ts'
import { AVERAGES, type Role, type ThingKind, type Word } from './words/Word.ts'

const TAKES_AWAY = /^(?:remove|hide|pause|close|unwatch|delete)/
export const takesAway = ({ kind }: RequestedAction) => TAKES_AWAY.test(kind)

export interface KeptThings {
  kept: Kept
  /** Of these, nothing may change: "all averages red, except the 20". */
  spared: ReadonlySet<string>
  /** The words don't tell what it is: "all but the last one". */
  isOpen: boolean
}

type Named = Pick<Word, 'role' | 'value' | 'number'>
type Collected = { [Sort in 'indicators' | 'drawings' | 'alerts']: Kept[Sort][number][] }

/** They pick one of several, and nobody can tell which. */
const OPEN = new Set<Role>(['some', 'position', 'look', 'last', 'levels', 'it', 'undo', 'group'])

export function keptBy(clauses: readonly Clause[], actions: readonly RequestedAction[]): KeptThings {
  const ends = actions.filter(takesAway)
  const areLeft = ends.every(({ kind }) => /^(?:hide|pause)/.test(kind))
  const collected: Collected = { indicators: [], drawings: [], alerts: [] }
  let isOpen = false
  for (const clause of clauses) {
    const words = wordsKeptBy(clause, areLeft)
    // "The one for AAPL" is told.
    const isTold = words.some(({ role }) => role === 'instrument' || role === 'number')
    isOpen ||= !isTold && words.some(({ role }) => OPEN.has(role))
    collect(collected, words, actions)
  }
  const spared = new Set(clauses.flatMap((clause) => clause.spared.map(({ value }) => value)))
  return { spared, kept: { ...collected, charts: clauses.flatMap((clause) => chartsKeptBy(clause)) }, isOpen }
}

/** "All but the left one", "leave the right chart alone" */
function chartsKeptBy({ kind, spared, details, places }: Clause): readonly ChartMeant[] {
  const isWish = kind === 'keep' || kind === 'forbid'
  const words = isWish ? [...places, ...details] : spared
  return words.flatMap((word) => (word.role === 'place' ? chartMeant(word) : []))
}

function wordsKeptBy({ kind, verb, things, details, spared }: Clause, areLeft: boolean): readonly Named[] {
  if (kind === 'do' || (kind === 'forbid' && (verb === 'alert' || verb === 'needless'))) return spared
  if (kind === 'ask' || kind === 'unclear' || kind === 'named') return []
  // "Don't delete my alerts, just pause them" takes none away.
  if (kind === 'forbid' && verb === 'remove' && areLeft) return []
  return [...things.map((thing) => ({ role: thing.kind, value: thing.value, number: thing.number })), ...details]
}

function collect(
  { indicators, drawings, alerts }: Collected,
  words: readonly Named[],
  actions: readonly RequestedAction[],
) {
  const ends = actions.filter(takesAway)
  const has = (role: ThingKind) => words.some((word) => word.role === role)
  const areOf = (sort: string) => ends.some(({ kind }) => kind.endsWith(sort))
  const numbers = words.flatMap(({ role, number }) => (role === 'number' || role === 'length' ? number! : []))
  const instrumentIds = words.flatMap(({ role, value }) => (role === 'instrument' ? value : []))
  const isOfAlerts = has('alerts') || (areOf('Alerts') && numbers.length + instrumentIds.length > 0)
  if (isOfAlerts) {
    alerts.push({
      instrumentIds: instrumentIds.length > 0 ? instrumentIds : undefined,
      prices: numbers.length > 0 ? numbers : undefined,
      indicatorId: words.find(({ role }) => role === 'indicator')?.value,
    })
    return
  }
  // "Delete my lines, but keep the one at 2000"
  const isOfLines = areOf('Drawings') && !words.some(({ role }) => role === 'indicator' || role === 'drawing')
  if (isOfLines) drawings.push(...numbers.map((price) => ({ price })))
  // "Hide the averages except the 20"
  const changed = actions.flatMap((action) =>
    'indicatorId' in action && action.kind !== 'addIndicator' && AVERAGES.has(action.indicatorId!)
      ? action.indicatorId!
      : [],
  )
  if (numbers.length > 0 && words.every(({ role }) => role === 'number' || role === 'length'))
    indicators.push(...changed.map((indicatorId) => ({ indicatorId, numbers })))
  for (const { role, value } of words) {
    if (role === 'indicator') {
      const periods = words.flatMap((word) => (word.role === role && word.value === value ? (word.number ?? []) : []))
      const all = [...new Set([...numbers, ...periods])]
      indicators.push({ indicatorId: value, numbers: AVERAGES.has(value) && all.length > 0 ? all : undefined })
    }
    if (role === 'drawing') drawings.push(drawingOf(value, numbers[0]))
    // 画线只留趋势线 keeps that one alone.
    if (role === 'drawings' && !has('drawing')) drawings.push({})
  }
}

function drawingOf(type: string, price: number | undefined): DrawingsMeant {
  return { type: type === 'line' ? undefined : type, price }
}

/** Without those that touch what is to stay. */
export function withoutKept(
  actions: readonly RequestedAction[],
  { kept, spared, isOpen }: KeptThings,
): RequestedAction[] {
  return actions.flatMap((action): readonly RequestedAction[] => {
    const own = 'indicatorId' in action && kept.indicators.find(({ indicatorId }) => indicatorId === action.indicatorId)
    if (takesAway(action) && isOpen) return []
    if (!own) return [action]
    // "Don't hide the averages, make them red"
    const isFree = !takesAway(action) && !spared.has(own.indicatorId) && !own.numbers
    if (isFree || action.kind === 'addIndicator' || action.kind === 'removeAlerts') return [action]
    // "All averages in red, except the 20"
    const isOfOthers = (action.kind === 'setIndicator' || action.kind === 'hideIndicator') && !action.numbers
    if (isOfOthers && own.numbers && spared.size > 0) return [action]
    const { numbers } = action as ActionOf<'removeIndicator'>
    // "Only the 20-day average"
    if (action.kind === 'setIndicator' && numbers?.every((number) => own.numbers?.includes(number))) return [action]
    if (numbers) return numbers.some((number) => own.numbers?.includes(number)) ? [] : [action]
    // "Remove the averages, but leave the 20"
    const isCut = action.kind === 'removeIndicator' && own.numbers
    return isCut ? [{ ...action, kind: 'setIndicator', numbers: own.numbers }] : []
  })
}
