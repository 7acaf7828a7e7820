// A percentage counts as every screen shows it, wherever the user meets it.
import { expect, test } from 'vitest'
import { signClass } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { moveAfterSale, type ClosedPosition } from '#features/holdings/view/closedPositions.ts'
import { sidesOf } from '#features/watchlist/groups/useBreadth.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { Screener } from '#local-services/operations/agent/screener/Screener.ts'
import { quoteCondition } from '#local-services/operations/alerts/evaluation/conditions.ts'
import { Feed } from '#local-services/operations/alerts/evaluation/Feed.ts'
import { startTestServices } from '#local-services/services.testing.ts'

/** A mainland share at its upper limit, which is rounded to a cent: 9.997 %. */
const LIMIT_UP = { symbol: '600631.SH', atMs: Date.parse('2026-03-02T20:00:00+08:00') }
/** 0.003 %. */
const UNCHANGED = { symbol: '00700.HK', atMs: Date.parse('2026-02-03T08:00:00+08:00') }

// Both cases lie just off a level that the rounded figure reaches. Unrounded, 9.997 fails >= 10
// and 0.003 fails <= 0, so a place that compares without rounding gives another result than the
// one expected here.
test.each([
  {
    ...LIMIT_UP,
    shown: '+10.00%',
    reached: { market: 'CN', alert: 'crossing_up', search: '>=', level: 10 },
    tells: { side: 'up', afterSale: 'missed', colour: 1, tone: 'up' },
  },
  {
    ...UNCHANGED,
    shown: '0.00%',
    reached: { market: 'HK', alert: 'crossing_down', search: '<=', level: 0 },
    tells: { side: 'flat', afterSale: null, colour: 0, tone: undefined },
  },
] as const)('$symbol at $shown', async ({ symbol, atMs, shown, reached, tells }) => {
  const instrument = market.catalogueAt(atMs).findBySymbol(symbol)!
  const { last, previousClose } = market.quote(instrument, atMs)
  // Stays unrounded, so that each function below has to do the rounding itself.
  const changePercent = (last / previousClose - 1) * 100
  const text = formatPercentLabel(changePercent)
  // Secures the premise: should the market's test prices change, this fails before the comparisons
  // below lose their meaning.
  expect(text).toBe(shown)

  const { alert, search, level } = reached
  const where = { all: [{ field: 'pctChg', op: search, value: level }] }
  // The share is looked for only among the rows returned, so the limit has to leave room for all
  // that match, such as every falling share for <= 0.
  const page = { owner: 'ann', offset: 0, limit: 1000, language: 'en' } as const
  const found = await new Screener(market, () => atMs).run({ spec: { market: reached.market, where }, ...page })
  // Compared as one object, so a failure shows every place that disagrees. With the previous close
  // as the selling price, the move after the sale is the same percentage as the day's.
  expect({
    alert: quoteCondition('change', alert, level).judge(new Feed(market, instrument), atMs, atMs),
    isFound: found.rows.some(([, id]) => id === instrument.instrumentId),
    side: sidesOf({ [symbol]: { changePercent } })[symbol],
    afterSale: moveAfterSale({ sellPrice: previousClose } as ClosedPosition, last).afterKind,
    colour: percentSign(changePercent),
    tone: signClass(changePercent, text),
  }).toEqual({ alert: 'holds', isFound: true, ...tells })
})

test('a day at the upper limit is counted as a rise of 10 %', async () => {
  const services = await startTestServices()
  // 2 March 2026 is a Monday, so the month has had a single weekday by then.
  services.clock.set({ startMs: LIMIT_UP.atMs, speed: 0 })
  const agent = new AgentClient(services, await services.register())
  // The question says only "it"; the chart in its context tells which share is meant.
  const asked = question({
    question: 'How many days did it rise 10% or more in March?',
    context: chartOf(services, LIMIT_UP.symbol),
  })
  // An unrounded 9.997 would make the first count 0.
  expect((await agent.answer(asked)).answer.interpretation).toMatch(
    /^Days up 10% or more .*: 1\. Days down 10% or more: 0/,
  )
})
