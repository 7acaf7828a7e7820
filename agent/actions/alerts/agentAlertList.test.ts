import { expect, test } from 'vitest'
import { toCatalogInstrument } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { alertSymbolOf } from './agentAlertList.ts'

test("the agent's alerts name every instrument as the alert editor does", () => {
  const nowMs = Date.now()
  const today = Math.floor(nowMs / DAY_MS)
  const { instruments } = market.catalogueAt(nowMs)
  const others = instruments.filter((instrument) => {
    const stock = catalogInstrumentToStockInfo(toCatalogInstrument(instrument, today))
    return stock && alertSymbolOf(stock) !== instrument.displaySymbol
  })
  expect(others.map(({ displaySymbol }) => displaySymbol)).toEqual([])
})
