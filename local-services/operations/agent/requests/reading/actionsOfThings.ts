// The actions for the things of a clause, of which some may take the place of others: "replace the RSI with MACD".
import type { RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { AskedThing, Spoken } from './things/AskedThing.ts'
import type { ClauseThing } from './clauses/Clause.ts'
import type { TextSoFar } from './TextSoFar.ts'
import { TAKING_AWAY } from './words/verbs.ts'
import { actionsFor } from './things/things.ts'
import { AVERAGES, has } from './words/Word.ts'

export function actionsOfThings(
  { spoken, charts }: TextSoFar,
  things: readonly ClauseThing[],
  verb: string | undefined,
  quote: string,
): readonly RequestedAction[] | undefined {
  const grid = things.find(({ kind }) => kind === 'grid')?.value
  if (grid === 'more') spoken.newChart = 'last'
  if (grid === 'next') spoken.newChart = spoken.chartCount > 1 ? 'other' : 'last'
  // "Delete the lines and alerts of AAPL" beside another chart
  const instruments = things.flatMap(({ details }) => details.filter(({ role }) => role === 'instrument'))
  const isOfOther = instruments.some(({ value }) => value !== spoken.shownId)
  if (TAKING_AWAY.has(verb) && isOfOther && things.some(({ kind }) => kind === 'drawing' || kind === 'drawings'))
    return undefined
  const replaced = isMoved(things) ? [] : things.filter(({ isOld }) => isOld)
  const changed = changedAverage(things, replaced)
  if (changed) return actionsFor({ ...changed, verb: 'change', quote, charts }, spoken)
  const actions = things.map((thing) => {
    // "BTC and ETH, both hourly"
    const isOfOne = thing.kind === 'instrument' && things.length > 1 && charts?.includes('all')
    // "BTC on both"
    const isOnBoth = thing.kind === 'instrument' && things.length === 1 && has(thing.details, 'both')
    const asked: AskedThing = {
      ...thing,
      verb,
      quote,
      charts: isOnBoth ? ['all'] : isOfOne ? undefined : charts,
    }
    // RSIじゃなくてKDJを消して
    if (thing.isOld && TAKING_AWAY.has(verb)) return []
    return replaced.length > 0 && !TAKING_AWAY.has(verb)
      ? replacing(asked, thing.isOld, replaced, spoken)
      : actionsFor(asked, spoken)
  })
  return actions.includes(undefined) ? undefined : actions.flatMap((one) => one!)
}

/** 2100 알림 말고 2200으로 is about one alert, and only its price is old. */
function isMoved([thing, ...others]: readonly ClauseThing[]): boolean {
  const numbers = thing?.details.filter(({ role }) => role === 'number') ?? []
  return others.length === 0 && numbers.length > 1 && numbers.some(({ isOld }) => !isOld)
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
  // "Move AAPL from Drinks to Daily", but not "everything in Drinks"
  if (thing.kind === 'group') {
    const isNamed = [thing, ...replaced].some(({ details }) => has(details, 'instrument') || has(details, 'it'))
    return isNamed ? actionsFor({ ...thing, verb: 'move' }, spoken) : undefined
  }
  const showing = thing.kind === 'instrument' ? [{ showing: replaced[0]!.value }] : thing.charts
  return actionsFor({ ...thing, verb: 'change', charts: showing }, spoken)
}
