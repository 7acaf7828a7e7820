// What the alerts of a request are to wait for: prices, changes of a price, or signs of an indicator.
import type { AlertCondition, RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { IndicatorSign } from '#local-services/operations/agent/tools/actions/alertTools.ts'
import { ALERT_INDICATORS, OVER_LEVELS } from '#packages/core/alerts/alertIndicators.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { pricesOf, type AskedThing, type Detail, type Spoken } from './AskedThing.ts'

/**
 * A relation with any other value maps to undefined: a price then waits without a direction, while
 * a change in percent is refused.
 */
const DIRECTIONS: Record<string, 'above' | 'below' | undefined> = {
  above: 'above',
  rises: 'above',
  below: 'below',
  falls: 'below',
}
/** Lines that share the scale of the price. */
const PRICE_LINES = new Set(['MA', 'EMA', 'BOLL'])
/**
 * Ids whose alert name differs; codeOf leaves the others as they are.
 */
const CODES: Record<string, string> = { WILLR: 'WR' }

/** One alert for each condition. Several instruments share one, or have one each in their order. */
export function alertsIn(thing: AskedThing, spoken: Spoken): RequestedAction[] | undefined {
  const conditions = conditionsOf(thing, spoken)
  const named = thing.details.flatMap(({ role, value }) => (role === 'instrument' ? value : []))
  const instrumentIds = named.length > 0 ? named : spoken.instrumentIds
  if (!conditions || conditions.length === 0) return undefined
  // Two instruments with two prices pair up by place, and two with one price share it. Two with
  // three prices can't be paired, so the whole request is refused.
  const areApart = named.length > 1 && conditions.length > 1
  if (areApart && named.length !== conditions.length) return undefined
  const { quote, charts } = thing
  return conditions.map((condition, place) => ({
    quote,
    charts,
    kind: 'alert',
    condition,
    instrumentIds: areApart ? [named[place]!] : instrumentIds.length > 0 ? instrumentIds : undefined,
  }))
}

/**
 * Signs and indicators go first, then changes in percent, then plain prices. Both undefined and an
 * empty list make alertsIn give up.
 */
function conditionsOf(thing: AskedThing, spoken: Spoken): AlertCondition[] | undefined {
  const { details } = thing
  if (details.some(({ role }) => role === 'indicator' || role === 'sign')) return signsOf(details)
  const relations = details.filter(({ role }) => role === 'relation')
  const directions = relations.map(({ value }) => DIRECTIONS[value])
  const changes = details.filter(({ role }) => role === 'percent')
  const prices = pricesOf(thing, spoken)
  // A single relation counts for all values: "above 100 and 120" is above both. Several are
  // matched by place.
  const directionAt = (place: number) => (directions.length === 1 ? directions[0] : directions[place])
  if (changes.length > 0) {
    const percents = changes.map(({ number }, place) => {
      const direction = directionAt(place)
      // The sign carries the direction: "falls 5%" becomes -5. Without a direction there is no
      // sign to give, and the check below refuses the whole list.
      return direction && number! * (direction === 'above' ? 1 : -1)
    })
    if (prices.length > 0 || percents.includes(undefined)) return undefined
    return percents.map((percent) => ({ price: { percent: percent! } }))
  }
  if (relations.length > 1 && relations.length !== prices.length) return undefined
  return prices.map((price, place) => ({ price, direction: directionAt(place) }))
}

function signsOf(details: readonly Detail[]): AlertCondition[] | undefined {
  const [indicator, other, ...more] = details.filter(({ role }) => role === 'indicator')
  const [event, ...events] = details.filter(({ role }) => role === 'sign')
  const relations = details.filter(({ role }) => role === 'relation').map(({ value }) => DIRECTIONS[value])
  const levels = details.filter(({ role }) => role === 'number').map(({ number }) => number!)
  // A sign may come without its indicator, so one is assumed from the sign itself.
  const name = codeOf(indicator?.value ?? (event && /over/.test(event.value) ? 'RSI' : 'MACD'))
  if (!name || more.length + events.length > 0) return undefined
  const period = indicator?.number
  if (event) {
    if (levels.length + relations.length > 0) return undefined
    // These two signs become a level to reach, taken from OVER_LEVELS; an indicator without such
    // levels is refused.
    const end = event.value === 'overbought' ? 'rises_to' : event.value === 'oversold' ? 'falls_to' : undefined
    if (!end) return [{ indicator: { name, sign: event.value as IndicatorSign['sign'] } }]
    const level = OVER_LEVELS[name]?.[end]
    return level === undefined ? undefined : [{ indicator: { name, sign: end, level, period } }]
  }
  // Without a sign there must be an indicator, or conditionsOf wouldn't have come here.
  if (other) return crossOf(indicator!, other, relations[0])
  if (PRICE_LINES.has(name)) {
    const [direction, ...others] = relations
    // The count is checked because an undefined direction can also be a relation that DIRECTIONS
    // lacks, which means a crossing either way.
    if (others.length + levels.length > 0 || relations.length === 0) return undefined
    return [{ indicator: { name, sign: direction ? `close_${direction}` : 'close_crosses', period } }]
  }
  if (levels.length === 0 || relations.length !== levels.length) return undefined
  // Decides only where a relation has no direction. With levels of 70 and 30 the middle is 50, so
  // 60 waits for a rise, and 50 or less for a fall.
  const middle = OVER_LEVELS[name] ? (OVER_LEVELS[name].rises_to + OVER_LEVELS[name].falls_to) / 2 : 0
  return levels.map((level, place) => {
    const isAbove = relations[place] ? relations[place] === 'above' : level > middle
    return { indicator: { name, sign: isAbove ? 'rises_to' : 'falls_to', level, period } }
  })
}

/** "When the 5-day average crosses above the 20-day one" */
function crossOf(one: Detail, other: Detail, direction: 'above' | 'below' | undefined): AlertCondition[] | undefined {
  if (one.value !== 'MA' || other.value !== 'MA' || !one.number || !other.number || !direction) return undefined
  // The comparison of numbers binds first. 5 above 20 is true === true, so golden; 20 below 5 is
  // false === false, golden too; 20 above 5 is a death cross.
  const isGolden = (direction === 'above') === one.number < other.number
  // Sorted as numbers, so that period is the shorter one whichever was named first.
  const [period, slowPeriod] = [one.number, other.number].toSorted((a, b) => a - b)
  return [{ indicator: { name: 'MA', sign: isGolden ? 'golden_cross' : 'death_cross', period, slowPeriod } }]
}

function codeOf(indicatorId: string): IndicatorSign['name'] | undefined {
  const code = CODES[indicatorId] ?? indicatorId
  return isOneOf(code, ALERT_INDICATORS) ? code : undefined
}
