// Finds out what there is to tell of a trading day, from the same minutes that the charts show.
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { boardStandings, type BoardStanding, type ShareStanding } from '#local-services/market/days/boardStandings.ts'
import { MAINLAND, type Steps } from '#local-services/market/days/MarketDays.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { DayReport } from '#local-services/market/readings/readDay.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { HOUR_MS, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'

/** A move of this size is news, in percent. */
const LARGE_MOVE = 7
/** A board leads the market when it has gained so much, in percent. It is looked for this long after the open and before the close. */
const LEAD = { change: 1, edgeMs: HOUR_MS }
/** How long after the close the day's summary is written. */
const SUMMARY_AFTER_MS = 3 * MINUTE_MS

/** The markets that the news follows, with the index that stands for each. */
export const FOLLOWED = {
  CN: { assetClass: 'cn-stock', index: '000001.SH', region: 'cn', schedule: MAINLAND },
  HK: {
    assetClass: 'hk-stock',
    index: 'HSI.HK',
    region: 'global',
    schedule: tradingScheduleOf({ market: 'HK' }),
  },
  US: { assetClass: 'us-stock', index: 'SPX', region: 'global', schedule: tradingScheduleOf({ market: 'US' }) },
} as const

export type FollowedMarket = keyof typeof FOLLOWED

interface LimitReached extends ShareStanding {
  /** In a row, this one included. */
  days: number
  isFromOpening: boolean
}

interface MarketClose {
  market: FollowedMarket
  index: ShareStanding
  turnover: number
  rise: number
  fall: number
  /** The strongest, and the weakest. */
  board: BoardStanding
  weakest: BoardStanding
}

interface FactsByKind {
  limitUp: LimitReached
  limitDown: LimitReached
  limitUpOpened: ShareStanding
  limitDownOpened: ShareStanding
  rise: ShareStanding
  fall: ShareStanding
  listing: ShareStanding & { issuePrice: number }
  boardLeads: { market: FollowedMarket; board: BoardStanding }
  close: MarketClose
}

export type Happening = {
  [Kind in keyof FactsByKind]: { kind: Kind; timeMs: number } & FactsByKind[Kind]
}[keyof FactsByKind]

/**
 * Returns the whole day, also what is still to come of it: whoever shows the events holds back the later ones. The
 * catalogue may be that of a later day.
 */
export function* happeningsOn(
  market: SimulatedMarket,
  code: FollowedMarket,
  day: Day,
  catalogue: Catalogue,
): Steps<Happening[]> {
  const { assetClass, schedule } = FOLLOWED[code]
  const windows = schedule.windowsOf(day)
  const closeMs = windows.at(-1)?.endMs
  if (closeMs === undefined) return []
  const found: Happening[] = []
  const states: ShareStanding[] = []
  for (const share of catalogue.ofClass(assetClass)) {
    const report = market.day(share, day, closeMs)
    yield
    if (!report) continue
    states.push(stateOf(share, report, report.close, report.turnover))
    if (!isEventful(share, report)) continue
    const limit = windows.reduce((sum, { startMs, endMs }) => sum + (endMs - startMs) / MINUTE_MS, 0)
    const { bars: minutes } = market.bars(share, { interval: '1m', limit, nowMs: closeMs, beforeMs: closeMs })
    const before = market.day(share, schedule.previousTradingDay(day), closeMs)
    const limitUpsBefore = before ? market.days.limitUpsUntil({ share, report: before }, closeMs) : 0
    found.push(...eventsOf(share, report, minutes, limitUpsBefore))
    yield
  }
  let leading: string | undefined
  for (const timeMs of [windows[0]!.startMs + LEAD.edgeMs, closeMs - LEAD.edgeMs]) {
    const [board] = boardStandings(yield* standingsAt(market, catalogue.ofClass(assetClass), timeMs), code)
    if (!board || board.changePct < LEAD.change || board.board.code === leading) continue
    leading = board.board.code
    found.push({ kind: 'boardLeads', timeMs, market: code, board })
  }
  found.push({
    kind: 'close',
    timeMs: closeMs + SUMMARY_AFTER_MS,
    ...summarize(market, { code, day, closeMs, catalogue }, states),
  })
  return found.sort((a, b) => a.timeMs - b.timeMs)
}

/** The shares that had traded by then. */
function* standingsAt(market: SimulatedMarket, shares: readonly Instrument[], timeMs: number): Steps<ShareStanding[]> {
  const standings: ShareStanding[] = []
  for (const share of shares) {
    // A tick shows from its start on, and the next one starts just then.
    const { last, previousClose, volume, turnover } = market.quote(share, timeMs - 1)
    const day = share.schedule.tradingDayOf(timeMs)
    if (volume > 0) standings.push({ share, day, price: last, changePct: 100 * (last / previousClose - 1), turnover })
    yield
  }
  return standings
}

function isEventful({ isNewListing, listedDay }: Instrument, report: DayReport): boolean {
  const { high, low, previousClose, limits, day } = report
  const largest = 100 * Math.max(high / previousClose - 1, 1 - low / previousClose)
  return largest >= LARGE_MOVE || high === limits?.up || low === limits?.down || (!!isNewListing && listedDay === day)
}

/** Each kind of event is told once a day, at the end of the minute in which it happened. */
function eventsOf(share: Instrument, report: DayReport, minutes: MarketBar[], limitUpsBefore: number): Happening[] {
  const { limits, previousClose } = report
  const found = new Map<Happening['kind'], Happening>()
  let [turnover, wasAtUp, wasAtDown] = [0, false, false]
  for (const [i, { endMs, close, turnover: traded }] of minutes.entries()) {
    turnover += traded
    const state = { timeMs: endMs, ...stateOf(share, report, close, turnover) }
    const tell = (happening: Happening) => found.has(happening.kind) || found.set(happening.kind, happening)
    const [isAtUp, isAtDown] = [close === limits?.up, close === limits?.down]
    if (i === 0 && share.isNewListing && share.listedDay === report.day)
      tell({ kind: 'listing', issuePrice: previousClose, ...state })
    else if (isAtUp) tell({ kind: 'limitUp', days: limitUpsBefore + 1, isFromOpening: i === 0, ...state })
    else if (isAtDown) tell({ kind: 'limitDown', days: 1, isFromOpening: i === 0, ...state })
    else if (wasAtUp) tell({ kind: 'limitUpOpened', ...state })
    else if (wasAtDown) tell({ kind: 'limitDownOpened', ...state })
    else if (state.changePct >= LARGE_MOVE && !found.has('limitUp')) tell({ kind: 'rise', ...state })
    else if (state.changePct <= -LARGE_MOVE && !found.has('limitDown')) tell({ kind: 'fall', ...state })
    wasAtUp = isAtUp
    wasAtDown = isAtDown
  }
  return [...found.values()]
}

function summarize(
  market: SimulatedMarket,
  { code, day, closeMs, catalogue }: { code: FollowedMarket; day: Day; closeMs: number; catalogue: Catalogue },
  states: ShareStanding[],
) {
  const index = catalogue.findBySymbol(FOLLOWED[code].index)!
  const report = market.day(index, day, closeMs)!
  const boards = boardStandings(states, code)
  return {
    market: code,
    index: stateOf(index, report, report.close, report.turnover),
    turnover: states.reduce((sum, state) => sum + state.turnover, 0),
    rise: states.filter(({ changePct }) => changePct > 0).length,
    fall: states.filter(({ changePct }) => changePct < 0).length,
    board: boards[0]!,
    weakest: boards.at(-1)!,
  }
}

function stateOf(share: Instrument, { day, previousClose }: DayReport, price: number, turnover: number): ShareStanding {
  return { share, day, price, changePct: 100 * (price / previousClose - 1), turnover }
}
