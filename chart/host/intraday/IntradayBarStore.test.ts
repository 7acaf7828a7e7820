/*
 * Checks how the store settles competing versions of a minute, how quotes move or create minutes,
 * and how its bars land on the plot's axis. Each test starts from a store with one minute of
 * history and adds live bars or quotes to it.
 */
import { expect, test } from 'vitest'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { IntradayBarStore, type LiveMinuteBar } from './IntradayBarStore.ts'
import { mapBarsToAxis } from './intraDayUtils.ts'

const at = (time: string) => Date.parse(`2026-03-03T${time}+08:00`)
/**
 * History and live bars share these figures, so a case differs only in the fields it names.
 */
const FIGURES = { open: 10, high: 12, low: 9, close: 11, volume: 100, turnover: 1100 }

/**
 * Revision and origin match those of the history, so an unchanged bar is a second copy of equal
 * rank.
 */
function liveBar(changes: Partial<LiveMinuteBar>): LiveMinuteBar {
  return { ...FIGURES, interval: '1m', start: at('09:30'), end: at('09:31'), revision: 4, origin: 'a', ...changes }
}

/** The day's first minute came with the history, at 09:30:30. */
function openStore() {
  const store = new IntradayBarStore('CN')
  const time = at('09:30')
  store.replaceHistory(
    [{ ...FIGURES, time, endTime: time + MINUTE_MS, _factRevision: 4, _factOrigin: 'a' }],
    at('09:30:30'),
  )
  return store
}

// Each bar arrives ten seconds after the history. The refused close of 13 lies above the shared
// high of 12.
test.each([
  { name: 'a later revision wins', bar: { close: 12, revision: 5 }, shown: { close: 12 } },
  { name: 'an earlier revision loses', bar: { close: 12, revision: 3 }, shown: { close: 11 } },
  {
    name: 'another origin counts its own revisions',
    bar: { close: 12, revision: 3, origin: 'b' },
    shown: { close: 12 },
  },
  { name: 'a copy without turnover loses', bar: { turnover: 0 }, shown: { turnover: 1100 } },
  { name: 'a correction may take the turnover away', bar: { turnover: 0, state: 'corrected' }, shown: { turnover: 0 } },
  { name: 'a close above the high is refused', bar: { close: 13 }, shown: { close: 11 } },
  { name: 'another interval is refused', bar: { close: 12, interval: '5m' }, shown: { close: 11 } },
] as const)('of two versions of a minute, $name', ({ bar, shown }) => {
  const store = openStore()
  store.upsertBar(liveBar(bar), at('09:30:40'))
  // The expected array has one element, so this also proves that the live bar did not add a second
  // minute.
  expect(store.values(1)).toMatchObject([shown])
})

// The history was taken at 09:30:30, and a quote counts against that moment: one from 09:30:40
// lifts the close and the high to 13, one from 09:30:20 is too old. Expected times are the ends of
// minutes, so the minute from 09:30 appears as 09:31.
test.each([
  { name: 'after its bar moves it', timestamp: at('09:30:40'), last: { time: at('09:31'), close: 13, high: 13 } },
  { name: 'in seconds does too', timestamp: at('09:30:40') / 1000, last: { time: at('09:31'), close: 13 } },
  { name: 'before its bar leaves it', timestamp: at('09:30:20'), last: { time: at('09:31'), close: 11 } },
  {
    name: 'without a bar makes a minute',
    timestamp: at('09:31:00'),
    last: { time: at('09:32'), quantityKnown: false },
  },
  { name: 'at the midday close ends the morning', timestamp: at('11:30:00'), last: { time: at('11:30') } },
  { name: 'in the break makes none', timestamp: at('12:10:00'), last: { time: at('09:31'), close: 11 } },
  { name: 'after the close ends the day', timestamp: at('15:20:00'), last: { time: at('15:00'), close: 13 } },
  { name: 'of a Saturday makes no day', timestamp: Date.parse('2026-03-07T10:00+08:00'), last: { close: 11 } },
])('a quote $name', ({ timestamp, last }) => {
  const store = openStore()
  store.upsertQuote({ price: 13, open: 10, timestamp })
  expect(store.values(1).at(-1)).toMatchObject(last)
})

test("the average is the mean of the day's prices from the opening slot on, and begins anew each day", () => {
  const store = openStore()
  store.upsertQuote({ price: 15, timestamp: at('09:32:10') })
  // A quote from before 09:30 falls into the opening slot of its day.
  store.upsertQuote({ price: 20, timestamp: Date.parse('2026-03-04T09:26+08:00') })
  const { bars, sessionOpens } = store.plotData(2)
  const { axis, avgPrices, volumes } = mapBarsToAxis(bars, 'CN', 2, sessionOpens)
  expect({ slots: axis.length, secondDay: axis[241] }).toEqual({ slots: 482, secondDay: '2026-03-04 09:30' })
  // The opening slot holds the open of 10, then (10 + 11) / 2 = 10.5. The minute ending at 09:32
  // has no bar and stays null, and the next gives (10 + 11 + 15) / 3 = 12. With 241 slots a day,
  // index 241 opens the second day at 20.
  expect([...avgPrices.slice(0, 4), avgPrices[241]]).toEqual([10, 10.5, null, 12, 20])
  // The volume of 100 stands in the slot of its minute, not in the opening slot, and a minute made
  // by a quote has none.
  expect(volumes.slice(0, 4)).toEqual([null, 100, null, null])
})
