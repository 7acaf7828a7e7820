import { readText, readTexts, type Body } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import type { Turns } from '#local-services/http/turns.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { MAX_DAILY_CLOSES, type DailyClose, type DailyClosesReply } from '#packages/core/wire/marketBoards.ts'

export async function answerDailyCloses(
  market: SimulatedMarket,
  body: Body,
  nowMs: number,
  turns: Turns,
): Promise<DailyClosesReply> {
  const tradeDate = readText('tradeDate', body['tradeDate'])
  const day = dayOfDateKey(tradeDate)
  if (Number.isNaN(day)) throw invalid('tradeDate must be a date, written YYYY-MM-DD.')
  const instrumentIds = readTexts('instrumentIds', body['instrumentIds'], MAX_DAILY_CLOSES)
  return { tradeDate, items: await turns.map(instrumentIds, (id) => closeOf(market, id, day, nowMs)) }
}

/** The last close up to that day. A day that has not closed yet counts as not there. */
function closeOf(market: SimulatedMarket, instrumentId: string, day: Day, nowMs: number): DailyClose {
  const instrument = market.catalogueAt(nowMs).find(instrumentId)
  const query = { interval: '1d', limit: 3, nowMs, beforeMs: instrument?.schedule.dailyBarTime(day + 1) } as const
  const bar = instrument && market.bars(instrument, query).bars.findLast(({ isFinal }) => isFinal)
  const report = bar && market.day(instrument, instrument.schedule.dayOfDailyBar(bar.startMs), nowMs)
  if (!report) return { instrumentId, state: 'missing', close: null, changePercent: null, barDate: null }
  return {
    instrumentId,
    state: report.day === day ? 'ok' : 'stale',
    close: report.close,
    // Not rounded, because reviews work the close before out of it, and from that what the day has earned a holding.
    changePercent: 100 * (report.close / report.previousClose - 1),
    barDate: dateKeyOfDay(report.day),
  }
}
