/*
 * Checks that the identifier is lower-cased before matching, and that other vendors and mainland
 * stocks get null.
 */
import { expect, test } from 'vitest'
import { staticSnapshotIdOf } from './instrumentId.ts'

test("the global edition has static files for one vendor's instruments only", () => {
  const ids = ['Global.US-stock.infoway.aapl', 'global.crypto.binance.btcusdt', 'cn.stock.sse.600519']
  expect(ids.map(staticSnapshotIdOf)).toEqual([
    { market: 'us-stock', snapshotId: 'global.us-stock.infoway.aapl' },
    null,
    null,
  ])
})
