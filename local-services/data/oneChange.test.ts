// A day's change is one number, whoever tells it.
import { afterAll, expect, test } from 'vitest'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { fillPrevCloseInBatch } from '#chart/engine/bars/limitFlags.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import { barChange } from '#chart/engine/legend/readouts/barReadouts.ts'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { toCandle } from '#market-data/bars/pages/BarsPage.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { deriveQuoteChange } from '#packages/core/quotes/quoteChange.ts'
import type { BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES, type Success } from '#packages/core/wire/dataRoutes.ts'
import type { MarketRankReply } from '#packages/core/wire/marketBoards.ts'
import type { QuoteSnapshotResponseV3 } from '#packages/core/wire/quotes.ts'
import type { ReferenceReply } from '#packages/core/wire/reference.ts'
import { figuresAt } from '#workbench/shell/narrow/useHeadlineFigures.ts'

/**
 * Both tests share these services and their clock, so each one sets the clock through
 * openAfternoon before it reads anything.
 */
const services = await TestServices.open()
afterAll(() => services.close())

/**
 * Sets the clock to 15:30 at UTC+8 with speed 0, so that reads made one after another are answered
 * for the same moment. Then it registers a fresh agent, whose token also authorizes the plain data
 * requests. The two functions it returns are the ways in which the tests collect a change: from a
 * data route, or from the agent's words.
 */
async function openAfternoon(date: string) {
  services.clock.set({ startMs: Date.parse(`${date}T15:30+08:00`), speed: 0 })
  const agent = new AgentClient(services, await services.register())
  const headers = { Authorization: `Bearer ${agent.token}`, 'Content-Type': 'application/json' }
  return {
    // A body turns the request into a POST, otherwise it is a GET. The reply is only cast to its
    // type, so a refusal shows up later, as a missing field.
    read: async <Reply>(path: string, query: Record<string, string> = {}, body?: object): Promise<Reply> => {
      const url = `${services.dataOrigin}${path}?${new URLSearchParams(query).toString()}`
      const sent = body && { method: 'POST', body: JSON.stringify(body) }
      return (await (await fetch(url, { headers, ...sent })).json()) as Reply
    },
    ask: async (asked: string, symbol: string) => {
      const { answer } = await agent.answer(question({ question: asked, context: chartOf(services, symbol) }))
      // Turns the agent's sentence into the form of the other places: "fell 1.84%" becomes −1.84%.
      // If the pattern is not found, the whole sentence is returned, so a failed comparison shows
      // what the agent said instead.
      const [, verb, percent] = /(rose|fell) ([\d.]+)%/.exec(answer.interpretation) ?? []
      return verb ? percentText((verb === 'rose' ? 1 : -1) * Number(percent)) : answer.interpretation
    },
  }
}

/**
 * Writes the sign separately from the size, with a real minus and not a hyphen, since the results
 * are compared as text. Zero gets a plus, as +0.00%.
 */
function percentText(value: number | null | undefined): string {
  return `${value! < 0 ? '−' : '+'}${Math.abs(value!).toFixed(2)}%`
}

// The expected changes are written out as text, so the places are held to a fixed number and not
// only to each other. The last two cases share a date and a change: the same move must come out
// under either futures symbol.
test.each([
  { day: 'an ordinary day', symbol: '600519.SH', date: '2026-12-23', change: '+4.30%' },
  { day: 'an ex-dividend day', symbol: '600925.SH', date: '2026-07-23', change: '−1.84%' },
  { day: 'a day at the limit', symbol: '601058.SH', date: '2026-07-17', change: '−9.98%' },
  { day: 'the first day of another main contract', symbol: 'JM9999.DCE', date: '2026-12-16', change: '+0.24%' },
  { day: 'the same day', symbol: 'JM2702.DCE', date: '2026-12-16', change: '+0.24%' },
])('chart, title, lists, review and agent tell one change on $day of $symbol', async ({ symbol, date, change }) => {
  // The clock has to stand at the case's date before chartOf and the reads below, which all use
  // the shared services.
  const { read, ask } = await openAfternoon(date)
  const { instrumentId } = chartOf(services, symbol)
  const market = symbol.endsWith('.SH') ? 'SH' : 'FUTURES'
  const told: Record<string, string> = {}
  // Adjusting may alter the prices of earlier bars, but the change of the day has to stay the
  // same, so both forms are expected to give one number.
  for (const adjustment of ['raw', 'qfq']) {
    const asked = { instrument_id: instrumentId!, interval: '1d', adjustment, prepost: 'false', limit: '5' }
    const candles = (await read<BarsResponseV3>(DATA_ROUTES.bars, asked)).bars.map((bar) => toCandle(bar))
    const bars = new ChartBars(candles)
    // Works on the bars in place, so it has to run before barChange reads the last of them.
    fillPrevCloseInBatch(bars)
    // Only these three fields are filled in, and the cast hides the rest. If barChange comes to
    // need another one, it has to be added here.
    const chart = { currentMarket: market, currentSymbolCode: symbol, priceDecimals: 2 } as ChartState
    // This percent is already text with a sign, unlike the other figures, which go through
    // percentText.
    told[`chart, ${adjustment}`] = barChange(chart, bars.last!, bars.at(bars.length - 2)).percent
    const instrument: StockInfo = {
      instrumentId: instrumentId!,
      code: symbol,
      name: '',
      market,
      type: market === 'SH' ? 'stock' : 'futures',
    }
    // The title gets the candles themselves, not the ChartBars that were filled in above, so it
    // has to find the change by its own way.
    const { changePercent } = figuresAt({ candles, timeframe: '1d', symbol: instrument })
    told[`title, ${adjustment}`] = percentText(changePercent)
  }
  const { quotes } = await read<QuoteSnapshotResponseV3>(DATA_ROUTES.quotes, {}, { instrumentIds: [instrumentId] })
  // Both bases are handed on, and deriveQuoteChange picks the one that fits the instrument.
  const { last, previousClose: preClose, previousSettlement } = quotes[0]!
  const quote = { instrumentId: instrumentId!, price: last!, preClose, previousSettlement }
  told['lists'] = percentText(deriveQuoteChange(quote).changePercent)
  told['agent'] = await ask('How did it do today?', symbol)
  // The daily review table is read only for the shares; the futures cases compare the chart, the
  // title, the lists and the agent.
  if (market === 'SH') {
    const { data } = await read<Success<ReferenceReply>>(`${DATA_ROUTES.reference}/daily`, {
      ts_code: symbol,
      trade_date: date.replaceAll('-', ''),
    })
    told['review'] = percentText(data.rows[0]!['pct_chg'] as number)
  }
  // The expectation is built from the places that were collected, so cases with and without a
  // review share it, and a failure names each place that differs.
  expect(told).toEqual(Object.fromEntries(Object.keys(told).map((place) => [place, change])))
})

test('a board has one change in the lists, the review, a company’s concepts and the agent’s answer', async () => {
  const { read, ask } = await openAfternoon('2026-12-28')
  const reference = async (path: string, query: Record<string, string>) =>
    (await read<Success<ReferenceReply>>(`${DATA_ROUTES.reference}/${path}`, query)).data.rows
  // The momentum table is searched by the Chinese name, while the agent is asked below about the
  // same board by its English one.
  const momentum = (await reference('board_momentum', {})).find(({ name }) => name === '汽车')!
  const [company] = await reference('infoway_security_intelligence', {
    symbol: 'AAPL',
    lang: 'en',
    sections: 'concepts',
  })
  const { tags } = (company!['concepts'] as { concept: { tags: { name: string; chg: number }[] } }).concept
  const ranked = { market: 'US', key: 'concepts', lang: 'en' }
  const { rows } = await read<MarketRankReply>(DATA_ROUTES.marketRank, ranked)
  // The agent's answer is compared as text with two decimals, the concepts as numbers. Each tag is
  // looked up by name in the ranking, so both replies are requested in English; a tag that the
  // ranking lacks makes the test fail at the lookup.
  expect({
    agent: await ask('How is the Automobiles sector?', '600519.SH'),
    concepts: tags.map(({ name, chg }) => ({ name, chg })),
  }).toEqual({
    agent: expect.stringContaining(percentText(momentum['avg_change_percent'] as number)),
    concepts: tags.map(({ name }) => ({ name, chg: rows.find((row) => row.name === name)!.chg_pct })),
  })
})
