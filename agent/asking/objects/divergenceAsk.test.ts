/*
 * Follows a divergence from its detail to the question that the user would read and the data that
 * goes with it. The first test opens the menu and reads its state back, so the payload and the
 * menu are covered together. The second calls the payload function directly, as nothing should
 * open.
 */
import { expect, test } from 'vitest'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { presetQuestionText } from '#agent/asking/entry/askScenes.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { askAboutDivergence, divergenceAskPayload, type DivergenceDetail } from './divergenceAsk.ts'

const STOCK: StockInfo = {
  code: '600519',
  market: 'SH',
  type: 'stock',
  name: 'Lanchuan Spirits',
  instrumentId: 'cn.stock.sse.600519',
}
/**
 * Months count from zero in `Date.UTC`, so 11 is December.
 */
const DETAIL: DivergenceDetail = {
  stock: STOCK,
  timeframe: '1d',
  chartIndex: 0,
  indicator: 'RSI',
  kind: 'hidden',
  direction: 'bull',
  confirmation: 'forming',
  time: Date.UTC(2026, 11, 21, 1, 30),
  fromPrice: 1400.5,
}

test('a divergence is asked about by its day, its indicator and its bars', async () => {
  await speak('en')
  askAboutDivergence(DETAIL)
  const { scene, values, mentions, data } = getAskAiMenuState()!
  expect(presetQuestionText(scene, 'meaning', values, { mentions }).text).toBe(
    'The hidden bullish divergence of Lanchuan Spirits and its RSI on 2026-12-21 (still forming): What does it say?',
  )
  // The kind and the confirmation appear in the wording alone, not in the data.
  expect(data).toEqual({
    kind: 'chart_object',
    object: 'divergence',
    instrumentId: 'cn.stock.sse.600519',
    interval: '1d',
    adjustment: 'qfq',
    divergence: { indicator: 'RSI', direction: 'bull', toMs: DETAIL.time, fromPrice: 1400.5 },
  })
})

test('an instrument that the service can not know is not asked about', () => {
  expect(divergenceAskPayload({ ...DETAIL, stock: { ...STOCK, instrumentId: undefined } })).toBeNull()
})
