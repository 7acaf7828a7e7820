/*
 * Times three paths of the workspace against a plainer baseline: loading it, saving one value, and
 * patching the last bar of a chart. The parts run in order on one shared store and one
 * localStorage, so the later ones work on top of what the earlier ones left there.
 */
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { resetAppStore, useAppStore } from './AppStore.ts'
import { loadAppStoreFromPersistence } from './load/loadAppStore.ts'
import { APP_STORE_PERSISTED_KEYS } from './load/persistedFields.ts'

const workspace = () => useAppStore.getState()

const watchlist = Array.from({ length: 500 }, (_, index): StockInfo => {
  const code = `${600_000 + index}`
  return {
    code,
    displaySymbol: `${code}.SH`,
    name: `股票${index}`,
    market: 'SH',
    type: 'stock',
    instrumentId: `cn.stock.sse.${code}`,
  }
})

await loadAppStoreFromPersistence()
workspace().setCurrentSymbol(watchlist[0]!)
// The grid of four also provides 'chart-0' and 'chart-1' for the last comparison.
workspace().setChartLayout({ rows: 2, cols: 2 })
for (const type of ['MA', 'BOLL', 'MACD', 'RSI', 'KDJ']) {
  workspace().addIndicator(createIndicatorInstance(type))
  workspace().saveChartTemplate(type)
}
const byItem = <Value,>(value: Value) => Object.fromEntries(watchlist.map((item) => [toQualifiedCode(item), value]))
useAppStore.setState({ watchlist, watchlistAddedAt: byItem(Date.now()), watchlistGroupAssign: byItem(['grp-1']) })
// `setState` goes past the `save` of the slices, so each stored key is written by hand before the
// load is timed.
for (const key of APP_STORE_PERSISTED_KEYS) await persistenceManager.persist(key, workspace()[key])

/**
 * The texts are read once beforehand, so that the baseline times the parsing alone.
 */
const texts = Object.values<string>(localStorage)
await compareSpeed({
  name: 'loading a full workspace with 500 watchlist items, against parsing its texts',
  goal: 6,
  subject: () => (resetAppStore(), loadAppStoreFromPersistence()),
  baseline: () => texts.map((text) => JSON.parse(text)),
})

// Five fillers of 400,000 letters are 2,000,000 letters, or 4 MB at two bytes each.
for (let part = 0; part < 5; part++) await persistenceManager.persist(`filler-${part}`, 'x'.repeat(400_000))
const notes = Array.from({ length: 100 }, (_, index) => ({ id: index, text: 'n'.repeat(80) }))
/**
 * The rising number makes every saved value and every bar differ from the one before, so no run
 * repeats an unchanged write.
 */
let revision = 0
await compareSpeed({
  name: 'saving 10 kB while 4 MB are stored, against one stringify and one setItem',
  goal: 3,
  subject: () => persistenceManager.persist('chart-notes', { notes, revision: revision++ }),
  baseline: () => localStorage.setItem('baseline', JSON.stringify({ notes, revision: revision++ })),
})

const barAt = (time: number, close: number): Candle => ({ time, open: 10, high: 20, low: 5, close, volume: revision++ })
/**
 * Fills the chart once and returns only the tick to be timed. With 1,000 bars the times run from 0
 * to 999, and the tick carries 999, the time of the last bar.
 */
const tickOf = (chartId: string, count: number) => {
  workspace().replaceChartSessionCandles(
    chartId,
    Array.from({ length: count }, (_, time) => barAt(time, 10)),
  )
  return () => workspace().patchChartSessionTail(chartId, [barAt(count - 1, 11)])
}
await compareSpeed({
  name: 'a new price with 100,000 loaded bars, against 1,000',
  goal: 1.2,
  subject: tickOf('chart-0', 100_000),
  baseline: tickOf('chart-1', 1000),
})
