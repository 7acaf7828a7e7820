// What the alerts of a request are to wait for: prices, changes of a price, or signs of an indicator.
import type { AlertCondition } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { IndicatorSign } from '#local-services/operations/agent/tools/actions/alertTools.ts'
import { ALERT_INDICATORS, ALERT_TIMEFRAMES, OVER_LEVELS } from '#packages/core/alerts/alertIndicators.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import {
  instrumentsMeant,
  instrumentsOf,
  pricesOf,
  says,
  type AskedThing,
  type Detail,
  type UnquotedAction,
  type Spoken,
} from './AskedThing.ts'
import { has } from '#local-services/operations/agent/requests/reading/words/Word.ts'
import { timeframeOf } from './timeframeOf.ts'

type Direction = 'above' | 'below' | undefined
const DIRECTIONS: Record<string, Direction> = { above: 'above', rises: 'above', below: 'below', falls: 'below' }
/** Lines that share the scale of the price. */
const PRICE_LINES = new Set(['MA', 'EMA', 'BOLL'])
const CODES: Record<string, string> = { WILLR: 'WR' }

/** One alert for each condition. Several instruments share one, or have one each in their order. */
export function alertsIn(thing: AskedThing, spoken: Spoken): UnquotedAction[] | undefined {
  const conditions = conditionsOf(thing, spoken)
  const subjects = thing.details.filter(({ role }) => role === 'instrument' || role === 'it')
  const areApart = subjects.length > 1 && instrumentsOf(thing) !== undefined && (conditions?.length ?? 0) > 1
  if (!conditions || conditions.length === 0 || (areApart && subjects.length !== conditions.length)) return undefined
  // "At 2100 or when AAPL is under 200" may be about two.
  const places = ['number', 'when', 'instrument'].map((role) => thing.details.findIndex((word) => word.role === role))
  if (conditions.length > 1 && !areApart && places.every((place, at) => place >= 0 && place >= (places[at - 1] ?? 0)))
    return undefined
  const isRepeated = says(thing, 'repeat') || undefined
  return conditions.map((condition, place) => {
    return {
      kind: 'alert',
      condition,
      isRepeated,
      instrumentIds: areApart ? subjectOf(subjects, place, spoken) : instrumentsMeant(thing, spoken),
    }
  })
}

/** "It" is what was named last, and "this one" what the chart shows. */
function subjectOf(
  subjects: readonly Detail[],
  place: number,
  { instrumentIds }: Spoken,
): readonly string[] | undefined {
  const { role, value } = subjects[place]!
  if (role === 'instrument') return [value]
  if (value === 'shown') return undefined
  return place > 0
    ? subjectOf(subjects, place - 1, { instrumentIds } as Spoken)
    : instrumentIds.length > 0
      ? instrumentIds
      : undefined
}

function conditionsOf(thing: AskedThing, spoken: Spoken): AlertCondition[] | undefined {
  const { details } = thing
  const isOfIndicator = details.some(({ role }) => role === 'indicator' || role === 'sign')
  // "2% above the 20-day average" is no level that an alert knows.
  if (isOfIndicator) return says(thing, 'percent') ? undefined : onTimeframe(signsOf(details), details)
  // "When it closes above 2000 on the weekly" waits for the end of a bar.
  if (details.some(({ role, number }) => role === 'timeframe' || role === 'band' || (role === 'number' && number! < 0)))
    return undefined
  // "If the 20 crosses under the 60" is about two averages.
  const crossings = details.flatMap(({ role, value }, at) => (role === 'relation' && value === 'cross' ? at : []))
  const [crossing = -1] = crossings
  const isBetween = has(details.slice(0, crossing), 'number') && has(details.slice(crossing), 'number')
  if (crossings.length === 1 && isBetween) return undefined
  const changes = details.filter(({ role }) => role === 'percent')
  if (changes.length > 0) {
    // "If it goes up or down 5%"
    const isEither = ['rises', 'falls'].every((way) => details.some(({ value }) => value === way))
    if (isEither && changes.length === 1)
      return [1, -1].map((sign) => ({ price: { percent: changes[0]!.number! * sign } }))
    const directions = directionsIn(details, changes.length)
    const percents = changes.map(({ number }, place) => {
      const direction = directions?.[place]
      return direction && number! * (direction === 'above' ? 1 : -1)
    })
    const isOther = details.some(({ role }) => role === 'number' || role === 'field' || role === 'levels')
    return isOther || percents.includes(undefined)
      ? undefined
      : percents.map((percent) => ({ price: { percent: percent! } }))
  }
  if (isAmount(details, spoken) || isCrossing(details)) return undefined
  const prices = pricesOf(thing, spoken)
  const isNamed = thing.start >= 0 || details.some(({ role }) => role === 'relation')
  // 주요 가격대 알려줘 and サポートを教えて want to be told where it is.
  if (!isNamed && prices.some((price) => typeof price !== 'number')) return undefined
  const directions = directionsIn(details, prices.length)
  // "At the open" may be the time.
  const isTime = details.some(({ role, value }) => role === 'field' && (value === 'open' || value === 'close'))
  // "Closes above 2000" waits for the end of a bar.
  const isClose = isTime && prices.length > 1
  if (!directions || isClose || (isTime && directions[0] === undefined)) return undefined
  return prices.map((price, place) => ({ price, direction: directions[place] }))
}

/** "If the 20 crosses under the 60" is about two averages, and "at 2200 and below 1900" about two prices. */
function isCrossing(details: readonly Detail[]): boolean {
  const [one, ...others] = details.filter(({ role }) => role === 'number' || role === 'relation')
  const other = others.pop()
  const areBetween = others.length > 0 && others.every(({ role, isJoined }) => role === 'relation' && !isJoined)
  return areBetween && one?.role === 'number' && other?.role === 'number' && !other.isJoined
}

/** "If it drops 50 yuan", 100円上がったら: by so much, which no alert here waits for. */
function isAmount(details: readonly Detail[], { textOf }: Spoken): boolean {
  const relations = details.filter(({ role }) => role === 'relation')
  const [relation] = relations
  const number = details.find(({ role }) => role === 'number')
  if (!relation || !number || relations.some(({ value }) => value !== 'rises' && value !== 'falls')) return false
  // 2100円に上がったら waits for that price.
  const between = { start: number.end, end: relation.start, value: '' }
  return relation.start < number.start || textOf(between).trim() === ''
}

/**
 * One for each condition. Words such as "drops" and "below" may stand before its number and behind it: 跌到1900以下. Undefined
 * if they contradict one another.
 */
function directionsIn(details: readonly Detail[], count: number): Direction[] | undefined {
  const groups: Detail[][] = [[]]
  let isNumberSeen = false
  for (const word of details) {
    if (word.role === 'number' || word.role === 'percent') isNumberSeen = true
    if (word.role !== 'relation') continue
    if (isNumberSeen && groups.length < count && groups.at(-1)!.length > 0) groups.push([])
    groups.at(-1)!.push(word)
    isNumberSeen = false
  }
  const directions = groups.map(directionOf)
  if (directions.includes(null)) return undefined
  const told = directions as Direction[]
  if (told.length === 1) return Array.from({ length: count }, () => told[0])
  return told.length === count ? told : undefined
}

/** Null for two that contradict one another. Beside "drops", "over 3%" only tells how much. */
function directionOf(group: readonly Detail[]): Direction | null {
  const directions = new Set(group.flatMap(({ value }) => DIRECTIONS[value] ?? []))
  if (directions.size < 2) return [...directions][0]
  return group.some(({ value }) => value === 'falls') ? 'below' : null
}

/** Of the indicators that are overbought somewhere. */
const HIGHEST_LEVEL = 300

/** "The 4-hour RSI", "above the upper band" */
function onTimeframe(signs: AlertCondition[] | undefined, details: readonly Detail[]): AlertCondition[] | undefined {
  const [[timeframe, ...others], [band]] = [
    details.filter(({ role }) => role === 'timeframe'),
    details.filter(({ role }) => role === 'band'),
  ]
  const interval = timeframe && timeframeOf(timeframe)
  if (others.length > 0 || (timeframe && !isOneOf(interval, ALERT_TIMEFRAMES))) return undefined
  return signs?.map((sign) => {
    if (!('indicator' in sign)) return sign
    const indicator = { ...sign.indicator, line: band?.value ?? sign.indicator.line }
    return { indicator: isOneOf(interval, ALERT_TIMEFRAMES) ? { ...indicator, timeframe: interval } : indicator }
  })
}

/** "When the RSI 9 falls below 20": the number that stands before the relation is a period. */
function withPeriods(details: readonly Detail[]): readonly Detail[] {
  const isPeriod = ({ role }: Detail, at: number) => {
    const before = details[at - 1]
    const isBehindName = role === 'number' && before?.role === 'indicator' && before.number === undefined
    return isBehindName && details[at + 1]?.role === 'relation' && details[at + 2]?.role === 'number'
  }
  return details.flatMap((word, at) => {
    if (isPeriod(word, at)) return []
    const next = details[at + 1]
    return next && isPeriod(next, at + 1) ? { ...word, number: next.number } : word
  })
}

function signsOf(given: readonly Detail[]): AlertCondition[] | undefined {
  const details = withPeriods(given)
  const [indicator, other, ...more] = details.filter(({ role }) => role === 'indicator')
  const [event, ...events] = details.filter(({ role }) => role === 'sign')
  const levels = details.flatMap(({ role, number }) => (role === 'number' ? number! : []))
  const hasRelation = details.some(({ role }) => role === 'relation')
  const name = codeOf(indicator?.value ?? (event?.value.startsWith('over') ? 'RSI' : 'MACD'))
  if (!name || more.length + events.length > 0) return undefined
  const period = indicator?.number
  if (event) {
    if (levels.length > 0 || other) return undefined
    const end = event.value === 'overbought' ? 'rises_to' : event.value === 'oversold' ? 'falls_to' : undefined
    if (!end) return [{ indicator: { name, sign: event.value as IndicatorSign['sign'] } }]
    const level = OVER_LEVELS[name]?.[end]
    return level === undefined ? undefined : [{ indicator: { name, sign: end, level, period } }]
  }
  const directions = hasRelation ? directionsIn(details, Math.max(1, levels.length)) : undefined
  if (!directions) return undefined
  if (other) return crossOf(indicator!, other, directions[0])
  if (PRICE_LINES.has(name)) {
    const sign = directions[0] ? (`close_${directions[0]}` as const) : 'close_crosses'
    return levels.length > 0 ? undefined : [{ indicator: { name, sign, period } }]
  }
  const middle = OVER_LEVELS[name] ? (OVER_LEVELS[name].rises_to + OVER_LEVELS[name].falls_to) / 2 : 0
  if (levels.length === 0) return undefined
  // "When the RSI falls below 30 and it falls below 1700" waits for both.
  const areAlike = levels.length > 1 && directions[0] !== undefined && directions[0] === directions[1]
  if (areAlike || levels.some((level) => OVER_LEVELS[name] && Math.abs(level) > HIGHEST_LEVEL)) return undefined
  return levels.map((level, place) => {
    const isAbove = directions[place] ? directions[place] === 'above' : level > middle
    return { indicator: { name, sign: isAbove ? 'rises_to' : 'falls_to', level, period } }
  })
}

/** "When the 5-day average crosses above the 20-day one" */
function crossOf(one: Detail, other: Detail, direction: Direction): AlertCondition[] | undefined {
  if (one.value !== 'MA' || other.value !== 'MA' || !one.number || !other.number || !direction) return undefined
  const isGolden = (direction === 'above') === one.number < other.number
  const [period, slowPeriod] = [one.number, other.number].toSorted((a, b) => a - b)
  return [{ indicator: { name: 'MA', sign: isGolden ? 'golden_cross' : 'death_cross', period, slowPeriod } }]
}

function codeOf(indicatorId: string): IndicatorSign['name'] | undefined {
  const code = CODES[indicatorId] ?? indicatorId
  return isOneOf(code, ALERT_INDICATORS) ? code : undefined
}
