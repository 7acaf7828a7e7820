/*
 * Checks how answers from the exchanges and the vendor amend the holiday calendars, and when the
 * refresh asks for them. The sample answers are derived from the calendars in force at load time,
 * so applying them, even damaged, should leave each day as it was. The first two groups call the
 * apply functions directly and compare the days before and after. The last group drives
 * TradingCalendarRefresh through fake services with a clock, a sign-in and a poll that the test
 * sets off by hand.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { HK_HALF_DAY, US_HALF_DAY } from '#packages/core/markets/calendars/builtinCalendars.ts'
import { restoreCalendarsAfterTest } from '#packages/core/markets/calendars/calendars.testing.ts'
import { getHolidayCalendar } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { isCnTradingDay, isExchangeOpenOn, isHkTradingDay } from '#packages/core/markets/calendars/tradingDays.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { dateKeyOfDay, DAY_MS, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { watchReachability } from '#services/http/reachability.ts'
import { daysFrom } from './amendCalendars.ts'
import { applyExchangeCalendar } from './applyExchangeCalendar.ts'
import { injectInfowayCalendar } from './injectInfowayCalendar.ts'
import { TradingCalendarRefresh, type CalendarServices } from './TradingCalendarRefresh.ts'

/**
 * The same span that the refresh requests in 2026: from the start of the year before to the end of
 * the year after.
 */
const ASKED = { first: dayOfDateKey('2025-01-01'), last: dayOfDateKey('2027-12-31') }
const YEAR = daysFrom(dayOfDateKey('2026-01-01'), dayOfDateKey('2026-12-31'))
const SSE_ROWS = YEAR.map((day) => ({ calDate: dateKeyOfDay(day), isOpen: isExchangeOpenOn('cn-stock', day) }))
const HK_DATES = YEAR.filter((day) => isExchangeOpenOn('hk-stock', day)).map(dateKeyOfDay)

/**
 * Noon at +08:00 falls on the named date in both Shanghai and Hong Kong.
 */
const noon = (date: string) => Date.parse(`${date}T12:00+08:00`)
/**
 * The given fields are spread last, so a case can replace the range or the list. The answer has
 * one row because injectInfowayCalendar reads just the first.
 */
const vendorRows = (fields: object) => [{ beginDay: '20260101', endDay: '20261231', trade_days: HK_DATES, ...fields }]

/**
 * Takes both views of a calendar, because amendCalendars writes to two places: the holiday entries
 * and the separate list of open dates.
 */
function everyDay(id: 'cn-stock' | 'hk-stock') {
  const days = daysFrom(ASKED.first, ASKED.last)
  return { calendar: getHolidayCalendar(id), open: days.filter((day) => isExchangeOpenOn(id, day)) }
}

describe('an exchange calendar', () => {
  test('opens and closes the dates that it lists, for futures too', () => {
    // Amended calendars are registered outside the test, so without a restore the changes would
    // reach the tests after it.
    restoreCalendarsAfterTest()
    const rows = [
      { calDate: '20261007', isOpen: true },
      { calDate: '2026-10-09', isOpen: false },
    ]
    expect(applyExchangeCalendar('SSE', rows, ASKED)).toBe(true)
    // The 6th has no row and stays a holiday. The 8th has none either, but lies between the two
    // ruled days, so it stays open only because openDatesOf fills the span from the amended
    // calendar.
    expect(['06', '07', '08', '09'].map((day) => isCnTradingDay(noon(`2026-10-${day}`)))).toEqual([
      false,
      true,
      true,
      false,
    ])
    expect(getHolidayCalendar('cn-futures-commodity')?.get('2026-10-09')).toBe('closed')
  })

  test("leaves Friday's night session running into Saturday", () => {
    restoreCalendarsAfterTest()
    applyExchangeCalendar('SSE', SSE_ROWS, ASKED)
    const copper = { symbol: 'CU9999.SHF', market: 'FUTURES' }
    // 7 March 2026 is a Saturday, and SSE_ROWS marks it as not open. Half past midnight still
    // belongs to Friday's session, which holds because amendCalendars skips weekend rulings.
    expect(getMarketSessionStatus(copper, Date.parse('2026-03-07T00:30+08:00')).open).toBe(true)
  })

  // The last column is the returned value. Accepted answers must change nothing either: their rows
  // agree with the calendar, contradict each other, as for 1 October, or rule on a weekend. In the
  // garbled case two rows are no records, one names 30 February and one lacks `isOpen`.
  test.each([
    ['empty', [], false],
    ['all closed', SSE_ROWS.map((row) => ({ ...row, isOpen: false })), false],
    ['about another year', [{ calDate: '20190102', isOpen: true }], false],
    ['garbled', [null, 7, { calDate: '20260230', isOpen: true }, { calDate: '20260302' }], false],
    ['cut short', SSE_ROWS.slice(0, 100), true],
    ['full of holes', SSE_ROWS.filter((_, index) => index % 3 === 0), true],
    ['doubled and out of order', [...SSE_ROWS.toReversed(), ...SSE_ROWS], true],
    ['of two minds', [...SSE_ROWS, { calDate: '20261001', isOpen: true }], true],
    ['open on a working Sunday', [{ calDate: '20260104', isOpen: true }, SSE_ROWS[4]], true],
  ])('changes nothing when %s', (_name, rows, isAccepted) => {
    restoreCalendarsAfterTest()
    const before = everyDay('cn-stock')
    expect(applyExchangeCalendar('SSE', rows, ASKED)).toBe(isAccepted)
    expect(everyDay('cn-stock')).toEqual(before)
  })
})

describe("the vendor's list", () => {
  test('closes unlisted weekdays and shortens half days, also those that stand in no other list', () => {
    restoreCalendarsAfterTest()
    // 11 August is in neither list and gets closed. 12 August is missing from the trading days but
    // listed as a half day, and that ruling is set last, so it replaces "closed".
    const rows = vendorRows({
      trade_days: HK_DATES.filter((date) => date !== '2026-08-11' && date !== '2026-08-12'),
      half_trade_days: ['20260812'],
    })
    for (const market of ['HK', 'US', 'JP'] as const) expect(injectInfowayCalendar(market, rows)).toBe(true)
    expect([isHkTradingDay(noon('2026-08-11')), isHkTradingDay(noon('2026-08-12'))]).toEqual([false, true])
    const halfDays = (['hk-stock', 'us-stock-extended', 'jp-stock-rth'] as const).map((id) =>
      getHolidayCalendar(id)?.get('2026-08-12'),
    )
    // Japan has no half-day entry in MARKETS, so its ruling becomes "open", which removes a
    // closure and leaves no entry.
    expect(halfDays).toEqual([HK_HALF_DAY, US_HALF_DAY, undefined])
  })

  test('closes the holidays between its last trading day and the end of its range', () => {
    restoreCalendarsAfterTest()
    // The list ends on the 29th and the range on the 31st. Two days are within the four allowed at
    // an edge, so the 30th and 31st count as holidays and not as a list cut short.
    const trade_days = ['20261221', '20261222', '20261223', '20261224', '20261228', '20261229']
    injectInfowayCalendar('KS', [{ beginDay: '20261221', endDay: '20261231', trade_days }])
    const entries = ['2026-12-29', '2026-12-30', '2026-12-31'].map((date) =>
      getHolidayCalendar('kr-stock-rth')?.get(date),
    )
    expect(entries).toEqual([undefined, 'closed', 'closed'])
  })

  // The long range spans 410 days against a limit of 400. Taking 40 trading days from the middle
  // leaves a gap far above 14 days, so the whole list is refused. A list cut at either end is
  // accepted, but vouches only for the days from its first date to its last. The half day on 24
  // December then stretches the ruled span over months without rulings, which must stay as they
  // were.
  test.each([
    ['empty', { trade_days: [] }, false],
    ['no list', { trade_days: 'none' }, false],
    ['about another year', { trade_days: ['20250303'] }, false],
    ['over 400 days long', { endDay: '2027-02-15' }, false],
    ['ending on no real date', { endDay: '20260230' }, false],
    ['missing its middle', { trade_days: HK_DATES.toSpliced(50, 40) }, false],
    ['cut short', { trade_days: HK_DATES.slice(0, 100), half_trade_days: ['20261224'] }, true],
    ['missing its start', { trade_days: HK_DATES.slice(100) }, true],
    ['doubled and out of order', { trade_days: [...HK_DATES.toReversed(), ...HK_DATES] }, true],
  ])('changes nothing when %s', (_name, fields, isAccepted) => {
    restoreCalendarsAfterTest()
    const before = everyDay('hk-stock')
    expect(injectInfowayCalendar('HK', vendorRows(fields))).toBe(isAccepted)
    expect(everyDay('hk-stock')).toEqual(before)
  })
})

describe('the refresh', () => {
  function openRefresh() {
    restoreCalendarsAfterTest()
    // Already 2026 in Shanghai, still 2025 in New York.
    const world = { nowMs: Date.parse('2026-01-01T02:00Z'), isSignedIn: false, login() {}, tick() {} }
    // One spy ends both the poll and the login subscription, so disposal should call it twice.
    const stop = vi.fn<() => void>()
    const services = {
      now: () => world.nowMs,
      isSignedIn: () => world.isSignedIn,
      onLogin: (listener) => ((world.login = listener), stop),
      startVisibilityAwarePoll: (task) => ((world.tick = task), stop),
      fetchTradeCal: vi.fn<CalendarServices['fetchTradeCal']>(async () => SSE_ROWS),
      fetchInfowayReference: vi.fn<CalendarServices['fetchInfowayReference']>(async () => vendorRows({})),
      // Without a coverage, the range comes from the row's own `beginDay` and `endDay`.
      readInfowayCoverage: () => undefined,
    } satisfies CalendarServices
    return { world, stop, services, refresh: new TradingCalendarRefresh(services) }
  }

  test('waits for a sign-in, reads once for all callers, and again after a day', async () => {
    const { world, stop, services, refresh } = openRefresh()
    await refresh.initTradingCalendarHydration()
    // The second start must return at once, or the poll and the login listener would be registered
    // twice.
    await refresh.initTradingCalendarHydration()
    world.tick()
    expect(services.fetchTradeCal).not.toHaveBeenCalled()

    world.isSignedIn = true
    world.login()
    // Joins the refresh that the login has just begun, so the exchange is still read once.
    await refresh.ensureTradingCalendarHydrated()
    // One millisecond short of a day the calendars are still fresh, so this tick reads nothing.
    world.nowMs += DAY_MS - 1
    world.tick()
    expect(services.fetchTradeCal.mock.calls).toEqual([['SSE', '20250101', '20271231']])
    const asked = services.fetchInfowayReference.mock.calls.map(([, { market, beginDay }]) => `${market} ${beginDay}`)
    // The clock is within a day of New Year, so the year is taken from each market's zone: New
    // York still asks for 2025. Hong Kong comes first because its load starts before the other
    // markets are mapped.
    expect(asked).toEqual(['HK 20260101', 'US 20250101', 'KS 20260101'])

    world.nowMs += 1
    world.tick()
    // Needs no wait, as the tick runs synchronously as far as the request.
    expect(services.fetchTradeCal).toHaveBeenCalledTimes(2)
    // Lets the second refresh finish before the owner is disposed.
    await refresh.ensureTradingCalendarHydrated()
    refresh.dispose()
    expect(stop).toHaveBeenCalledTimes(2)
  })

  test('falls back for Hong Kong, warns of what failed, and retries only that', async () => {
    const { services, refresh } = openRefresh()
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    onTestFinished(() => warn.mockRestore())
    services.fetchInfowayReference.mockRejectedValue(new Error('offline'))
    // The single rejection goes to Shanghai, which is asked first. Hong Kong's vendor list fails
    // as well, but its fallback to HKEX then gets the default rows.
    services.fetchTradeCal.mockRejectedValueOnce(new Error('offline'))

    expect(await refresh.hydrateRuntimeTradingCalendars()).toBe(false)
    await refresh.ensureTradingCalendarHydrated()
    expect(services.fetchTradeCal.mock.calls.map(([exchange]) => exchange)).toEqual(['SSE', 'HKEX', 'SSE'])
    // The failed lists for the other markets are not counted, and the second refresh succeeds, so
    // there is one warning for one calendar.
    expect(warn.mock.calls).toEqual([[expect.any(String), expect.stringContaining('1 runtime calendars unavailable')]])
    refresh.dispose()
  })

  test('reads again what failed during an outage, though the rest is still on its way when the service is back', async () => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    vi.stubGlobal('window', new EventTarget())
    onTestFinished(() => void vi.unstubAllGlobals())
    const answer = async () => new Response()
    onTestFinished(watchReachability({ data: answer, operations: answer }))
    const { world, services, refresh } = openRefresh()
    onTestFinished(() => refresh.dispose())
    // The repeat after an outage goes through refreshIfSignedIn and would read nothing for a
    // signed-out user.
    world.isSignedIn = true
    services.fetchTradeCal.mockRejectedValueOnce(new HttpError('away', { status: 503 }))
    let finish = (_rows: unknown[]) => {}
    // Keeps the Hong Kong list pending, so the first refresh stays in flight after Shanghai has
    // failed.
    services.fetchInfowayReference.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))

    // Not awaited here, because it cannot end before `finish` is called.
    const start = refresh.initTradingCalendarHydration()
    await vi.advanceTimersByTimeAsync(10_000)
    finish(vendorRows({}))
    await start
    // Gives the follow-up refresh, which waits for the first one to end, a chance to run.
    await vi.advanceTimersByTimeAsync(0)
    // Both calls are for Shanghai. Had the repeat joined the refresh in flight instead of waiting
    // for it, the count would stay at one.
    expect(services.fetchTradeCal).toHaveBeenCalledTimes(2)
  })
})
