/*
 * Checks that a stock without an instrumentId is asked about as 600519.SH, its code and market,
 * with no mentions.
 */
import { expect, test } from 'vitest'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { askAboutStock } from './askAboutStock.ts'

test('a stock without an identifier, as a guest has them, is asked about by its code', () => {
  askAboutStock({ code: '600519', market: 'SH', type: 'stock', name: 'Lanchuan Spirits' })
  expect(getAskAiMenuState()).toMatchObject({ values: { symbol: '600519.SH' }, mentions: [] })
})
