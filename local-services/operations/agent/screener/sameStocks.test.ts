/*
 * Checks that the screener and the canvas filter, which read the same sentence through separate
 * code, pick the same stocks of the CN market. Each sentence is turned into a search and into a
 * tree of verdicts, and the ids of both results are compared.
 */
import { expect, test } from 'vitest'
import { market } from '#local-services/data/dataService.testing.ts'
import { readStockConditions } from '#local-services/operations/agent/answerer/market/stockConditions.ts'
import { CanvasDay } from '#local-services/operations/canvases/filter/CanvasDay.ts'
import { judgeTree } from '#local-services/operations/canvases/filter/filterStocks.ts'
import { HOLDS } from '#local-services/operations/canvases/filter/verdicts.ts'
import { compileSentence } from '#local-services/operations/canvases/sentences/compileSentence.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { Screener } from './Screener.ts'

const day = dayOfDateKey('2026-03-06')
/**
 * Hours after the close, because some sentences ask for flows and lists that come out late.
 */
const EVENING = Date.parse('2026-03-06T20:00:00+08:00')
const member = {
  held: new Map(),
  watched: new Set<string>(),
  entries: [],
  unknownHoldings: 0,
  hiddenHoldings: 0,
  counted: [],
}

test.each(['涨幅达到3%，换手率大于1%', '净流入大于0，涨幅大于0', '龙虎榜净买入大于0', '净流入占比大于5%的半导体股票'])(
  'a search and a canvas find the same stocks in the evening: %s',
  async (sentence) => {
    const screener = new Screener(market, () => EVENING)
    const { where } = readStockConditions(sentence, { market: 'CN', language: 'en' })!
    // The limit must exceed the number of matches, or the page would cut the search short.
    const page = { owner: 'ann', offset: 0, limit: 1000, language: 'en' } as const
    const { rows } = await screener.run({ spec: { market: 'CN', where: where! }, ...page })

    const canvasDay = new CanvasDay(market, day)
    const { root } = compileSentence(sentence)
    const verdicts = await judgeTree(root, { owner: 'ann', day: canvasDay, member, entering: [] })
    const kept = canvasDay.table.stocks.filter((_, index) => verdicts![index] === HOLDS)

    // Two empty results would be equal and prove nothing.
    expect(kept.length).toBeGreaterThan(0)
    // Both sides are sorted, as only membership matters here.
    expect(rows.map(([, id]) => String(id)).toSorted()).toEqual(
      kept.map(({ instrument }) => instrument.instrumentId).toSorted(),
    )
  },
)
