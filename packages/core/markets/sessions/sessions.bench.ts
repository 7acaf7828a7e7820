/*
 * Times `getMarketSessionStatus` and `barCloseTime` over one shared list of 10,000 cases, each
 * against a baseline that formats every instant once with `Intl`. The cases are built before any
 * timing starts, so their cost is not measured. The second comparison waits for the first, which
 * keeps them from disturbing each other.
 */
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { NEW_YORK_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { getMarketSessionStatus } from './getMarketSessionStatus.ts'
import { at, SAMPLES } from './sessions.testing.ts'

const COUNT = 10_000
const TIMEFRAMES = ['1m', '5m', '30m', '1h', '4h', '1d']
const instruments = Object.values(SAMPLES)

/**
 * The 23 samples and 6 timeframes share no factor, so all 138 pairs occur. The instants lie about
 * 53 minutes apart over 365 days, which covers nights, weekends, holidays and clock changes.
 */
const cases = Array.from({ length: COUNT }, (_, index) => ({
  instrument: { ...instruments[index % instruments.length] },
  timeframe: TIMEFRAMES[index % TIMEFRAMES.length]!,
  timeMs: at('01-01 00:00') + Math.floor((index / COUNT) * 365 * DAY_MS),
}))

const formatter = new Intl.DateTimeFormat('en-US', {
  timeZone: NEW_YORK_TIME_ZONE,
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})
const baseline = () => cases.map(({ timeMs }) => formatter.formatToParts(timeMs).length)

await compareSpeed({
  name: 'getMarketSessionStatus of 10,000 mixed instruments, against one formatToParts each',
  goal: 3,
  subject: () => cases.map(({ instrument, timeMs }) => getMarketSessionStatus(instrument, timeMs).open),
  baseline,
})

await compareSpeed({
  name: 'barCloseTime of the same',
  goal: 2,
  subject: () => cases.map(({ instrument, timeframe, timeMs }) => barCloseTime(instrument, timeframe, timeMs)),
  baseline,
})
