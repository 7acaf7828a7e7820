/*
 * Runs the ranking over small hand-made record lists and checks which instruments come out, and in
 * what order. The real pinyin scorer is passed in wherever Latin letters may stand for a Chinese
 * name. Names registered with the catalogue are shared by the tests here, so a test registers its
 * own before it ranks.
 */
import { expect, test } from 'vitest'
import { registerCatalogNames } from '#market-data/instruments/instrumentNames.ts'
import { scoreQuickJumpPinyin } from '#market-data/instruments/pinyin/scoreQuickJumpPinyin.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { rankSymbolCandidates } from './rankSymbolCandidates.ts'

/**
 * 600519 is listed twice, bare and with its suffix, to show that both spellings end up under one
 * key. 600001 would match "600" but is unsupported, so it must never appear.
 */
const RECORDS: StockInfo[] = [
  { code: '000600', name: '青山能源', aliases: ['SZSE.000600'], market: 'SZ', type: 'stock' },
  { code: '600519', name: '岚川酒业', market: 'SH', type: 'stock' },
  { code: '600519.SH', name: '岚川酒业', market: 'SH', type: 'stock' },
  { code: '600001', name: '已退市', market: 'SH', type: 'stock', availabilityStatus: 'unsupported' },
  { code: 'LCX', name: 'Lakeside', market: 'US', type: 'stock' },
  { code: 'LC', name: 'Lantern', market: 'US', type: 'stock' },
  { code: 'ALC', name: 'Alcove', market: 'US', type: 'stock' },
]

// For "la", Lakeside and Lantern both score 90 for the start of a name plus 2 as stocks, so the
// code length decides.
test.each([
  { name: 'the start of a code beats its middle, each instrument once', query: '6 00', codes: ['600519', '000600'] },
  {
    name: 'exact code, start of a code, pinyin, letters inside a code',
    query: 'lc',
    codes: ['LC', 'LCX', '600519', 'ALC'],
  },
  { name: 'equal scores go by the shorter code', query: 'la', codes: ['LC', 'LCX', '600519'] },
  { name: 'the letters of an exchange are no name', query: 'sz', codes: [] },
  { name: 'nothing matches nothing', query: ' ', codes: [] },
])('$name', ({ query, codes }) => {
  expect(rankSymbolCandidates(RECORDS, query, 6, scoreQuickJumpPinyin).map(({ code }) => code)).toEqual(codes)
})

test('an instrument is found by its name in another language', () => {
  const copper: StockInfo = { code: 'HG1', name: '纽约铜', market: 'FX', type: 'futures' }
  // No scorer is passed below, so only this registered name can make "copper" match.
  registerCatalogNames({ displaySymbol: 'HG1', localizedNames: { en: 'Copper Futures' } } as never)
  for (const query of ['copper', 'copper fut', '纽约'])
    expect(rankSymbolCandidates([copper], query, 6), query).toHaveLength(1)
})

test.each([
  { query: 'hs300', first: '沪深300' },
  { query: 'ta', first: 'PTA主连' },
])('"$query" means $first, although others begin so, too', ({ query, first }) => {
  // Neither expected record comes first among those that match its query, so input order cannot
  // pass for ranking. For "ta", the start of a code gives at most 180 plus 2, while a whole code
  // gives 220.
  const records: StockInfo[] = [
    { code: 'IF9999.CFX', name: '沪深300主连', market: 'FUTURES', type: 'futures' },
    { code: '000300', name: '沪深300', market: 'SH', type: 'index' },
    { code: 'TASQ', name: '澄衡软件', market: 'US', type: 'stock' },
    { code: 'TA9999.ZCE', name: 'PTA主连', market: 'FUTURES', type: 'futures' },
  ]
  expect(rankSymbolCandidates(records, query, 6, scoreQuickJumpPinyin)[0]?.name).toBe(first)
})
