// "Only the RSI", "keep the RSI, delete the rest": what becomes of the others.
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import { takesAway } from './kept.ts'
import { NO_THING, textOf, type TextSoFar } from './TextSoFar.ts'
import { actionsFor } from './things/things.ts'
import { AVERAGES, type ThingKind } from './words/Word.ts'

/** "Keep the RSI, delete the rest", RSI만 남기고 다 지워줘 */
export function isAboutOthers({ things, details, spared }: Clause, before: Clause | undefined): boolean {
  const isAll = things.every(({ value }) => value === 'everything') && details.every(({ role }) => role === 'all')
  const isSpared = spared.length > 0 || before?.kind === 'keep' || before?.kind === 'only'
  return things.some(({ kind }) => kind === 'rest') || (isAll && isSpared)
}

/** 均线只要5日和20日的，别的都不要 is about the other averages. */
export function averagesKept({ things: [rest, ...more] }: Clause, before: Clause | undefined): ClauseThing | undefined {
  const topic = before?.things[0]
  const isOfAverages = rest?.kind === 'rest' && more.length === 0 && topic?.number === undefined
  return isOfAverages && before ? averagesAlone(before.things, before.details) : undefined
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
export function othersOf(clauses: readonly Clause[]): ThingKind[] {
  const kinds = clauses.flatMap(({ things, spared }) => [
    ...things.map(({ kind }) => kind),
    ...spared.map(({ role }) => role),
  ])
  // "Keep the RSI alert, delete the others"
  if (kinds.includes('alerts')) return ['alerts']
  return [...new Set(kinds.flatMap((kind) => SORTS[kind as ThingKind] ?? []))]
}

/** "Only the RSI" lets the others go, unless another clause says what becomes of them. */
export function letOthersGo(reading: TextSoFar): void {
  const { clauses, done, text, unclear } = reading
  // 加KDJ和CCI，不对，只要CCI is about no others.
  const only = clauses.find(({ kind, words }, at) => kind === 'only' && !(at > 0 && words[0]!.isCorrection))
  if (!only || done.some(({ actions }) => actions.some(takesAway))) return
  const quote = textOf(text, only.words)
  const actions = endOthers(reading, only, quote)
  if (actions.length === 0) unclear.push(quote)
  done.push({ actions, clause: only })
}

function endOthers({ clauses, memory, charts, spoken }: TextSoFar, only: Clause, quote: string) {
  const ask = (thing: Partial<ClauseThing> & Pick<ClauseThing, 'kind'>, verb: string) =>
    actionsFor({ ...NO_THING, ...thing, verb, quote, charts }, spoken) ?? []
  // "Too many averages, keep only the 20"
  const averages = averagesAlone(only.things.length > 0 ? only.things : memory.things, only.details)
  if (averages) return ask(averages, 'set')
  if (only.places.length > 0) return ask({ kind: 'chart' }, 'only')
  // "Leave only one chart"
  const [grid] = only.things
  if (grid?.kind === 'grid') return ask(grid, 'change')
  const others = othersOf(clauses)
  // "Too many indicators, keep only the 20" doesn't say of which.
  const isOpen = only.details.some(
    ({ role }) => role === 'length' || (role === 'number' && others.includes('indicators')),
  )
  if (isOpen && only.things.length === 0) return []
  const isHidden = only.verb === 'hide'
  // 副图只留MACD
  const details = only.details.filter(({ role }) => role === 'pane')
  const indicators = only.things.filter(({ kind }) => kind === 'indicator')
  return [
    // One that isn't there, or is hidden, is wanted as well.
    ...indicators.flatMap((thing) => ask(thing, isHidden ? 'show' : 'add')),
    // "Only the candles" names no drawings, and what was drawn by hand can't be asked for again.
    ...others.flatMap((kind) => {
      const isUnnamed = kind === 'drawings' && only.things.every((thing) => thing.kind === 'type')
      return ask({ kind, details }, isHidden || isUnnamed ? 'hide' : 'remove')
    }),
  ]
}

/** "Only the 20-day average" lets the other averages go. */
function averagesAlone(things: readonly ClauseThing[], details: Clause['details']): ClauseThing | undefined {
  const [first] = things
  const numbers = details.filter(({ number }) => number !== undefined)
  const isMeant = first && AVERAGES.has(first.value) && things.every(({ value }) => value === first.value)
  return isMeant && numbers.length > 0
    ? { ...first, details: numbers.map((word) => ({ ...word, role: 'number', isOld: false })) }
    : undefined
}
