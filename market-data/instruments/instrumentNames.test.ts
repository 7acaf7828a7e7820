import { expect, onTestFinished, test } from 'vitest'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { instrumentDisplayName, provideCatalogNames } from './instrumentNames.ts'
import { registerCatalogInstrument } from './instrumentRegistry.ts'

const BANK: StockInfo = { code: '600526', name: '澄岳银行', market: 'SH', type: 'stock' }
const nextTask = () => new Promise((resolve) => setTimeout(resolve))

test('a name is asked for once, and follows the language from then on', async () => {
  const asked: string[][] = []
  onTestFinished(provideCatalogNames((lookups) => asked.push(lookups)))
  const names = () => (['zh-CN', 'zh-TW', 'en', 'ja'] as const).map((locale) => instrumentDisplayName(BANK, locale))
  expect(names()).toEqual(Array(4).fill(BANK.name))
  await nextTask()
  expect(asked).toEqual([['600526.SH']])

  registerCatalogInstrument({
    instrumentId: 'cn.stock.sse.600526',
    displaySymbol: '600526.SH',
    localizedNames: { en: 'Chengyue Bank' },
    aliases: [],
  } as unknown as CatalogInstrument)
  expect(names()).toEqual(['澄岳银行', '澄岳银行', 'Chengyue Bank', 'Chengyue Bank'])
  await nextTask()
  expect(asked).toHaveLength(1)
})
