/*
 * Checks the parsers of the static files and the choice of an instrument's file. Broken bar data
 * must throw, while a bad market or year entry is merely skipped. The market keys with an
 * underscore and the ids built from bare codes need the "cn" edition.
 */
import { expect, test } from 'vitest'
import { parseKlineHotFile, parseStaticBarsManifest, staticSnapshotTargetFor } from './staticFiles.ts'

const ID = 'cn.stock.sse.600519'
const LISTS = { t: [1, 2], o: [1, 1], h: [1, 1], l: [1, 1], c: [1, 1], v: [1, 1], a: [1, 1] }
/**
 * The adjustment type "hfq" is not one that the parser keeps, so it comes out as "none" below.
 */
const HOT_FILE = { schema: 1, instrument_id: ID, interval: '1d', ...LISTS, adj: { type: 'hfq', points: [] } }

test.each([
  [{ schema: 2 }, 'file schema 2'],
  [{ instrument_id: 'cn.index.sse.000001' }, 'instrument mismatch'],
  [{ c: [1] }, 'c length mismatch'],
  [{ t: [1, 1] }, 't must be strictly ascending'],
  [{ adj: { points: [[1, 0]] } }, 'adj.points entry'],
])('a file with %j is refused', (change, message) => {
  expect(() => parseKlineHotFile({ ...HOT_FILE, ...change }, ID)).toThrow(message)
})

// "../x" and "../c" fail on the slash, and the key 19 fails because a year needs four digits.
test('a version or hash that could lead to another address is skipped', () => {
  const patterns = { hot_pattern: '{instrument_id}/{version}', cold_pattern: '{instrument_id}/{hash8}' }
  const markets = { stock_a: { version: '../x' }, stock_hk: { version: '7.1' } }
  expect([...parseStaticBarsManifest({ schema: 1, ...patterns, markets }).markets.keys()]).toEqual(['stock_hk'])
  const { cold, adj } = parseKlineHotFile({ ...HOT_FILE, hist: { 2021: 'b', 2020: 'a', 2019: '../c', 19: 'd' } }, ID)
  expect({ cold, type: adj.type }).toEqual({
    cold: [
      [2020, 'a'],
      [2021, 'b'],
    ],
    type: 'none',
  })
})

// The suffix outranks the market, so 000001.SH is filed under sse although its market says SZ. The
// last two rows yield no target.
test.each([
  [{ code: '700', market: 'HK' }, 'cn.stock.hkex.00700'],
  [{ code: '000001.SH', market: 'SZ', type: 'index' }, 'cn.index.sse.000001'],
  [{ code: 'RB.SHF', market: 'FUTURES' }, 'cn.futures-continuous.shfe.rb'],
  [{ code: '510300.XX', market: 'SH', type: 'etf' }, undefined],
  [{ code: '113050', market: 'SH', type: 'bond' }, undefined],
])('the files of %j are those of %s', (stock, snapshotId) => {
  expect(staticSnapshotTargetFor(stock)?.snapshotId).toBe(snapshotId)
})
