import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { toCatalogInstrument } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { AlertChange, AlertChangeItem } from '#packages/core/agent/actions/memberActions.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { alertChangeItemStatus, doneAlertChangeText } from './alertTexts.ts'

test("the agent's alerts name every instrument as the alert editor does", () => {
  const nowMs = Date.now()
  const today = Math.floor(nowMs / DAY_MS)
  const { instruments } = market.catalogueAt(nowMs)
  const others = instruments.filter((instrument) => {
    const stock = catalogInstrumentToStockInfo(toCatalogInstrument(instrument, today))
    return stock && toQualifiedCode(stock) !== instrument.displaySymbol
  })
  expect(others.map(({ displaySymbol }) => displaySymbol)).toEqual([])
})

test.each<[AlertChange['op'], Partial<AlertChangeItem>, string]>([
  ['set_threshold', { fromValue: 150, toValue: 120 }, '150 → 120'],
  ['set_frequency', { fromFrequency: 'once', toFrequency: 'every_time' }, 'Once → Every time'],
  ['rename', { toName: 'Dip' }, 'becomes "Dip"'],
])('the card of %s says what becomes of the alert', async (op, change, text) => {
  await speak('en')
  const condition = { type: 'price_above', params: { threshold: 150 } }
  const item = { alertId: 'a', version: 1, name: 'Breakout', symbol: 'AAPL', condition, ...change }
  const alertChange = { op, items: [item] }
  expect(alertChangeItemStatus(alertChange, item, t)).toBe(text)
  const action = { alertChange } as AgentAction
  expect(doneAlertChangeText({ action })).toMatch(new RegExp(`Breakout AAPL.* · ${text}$`))
})
