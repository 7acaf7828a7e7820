/*
 * Checks which name an instrument gets in each language as its own record, catalogue rows and
 * stored names become available. Rows go in through `registerCatalogInstrument`, which passes
 * their names to the module-level maps that the naming functions read.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import { MemoryKeyValueStore } from '#state/persistence/adapters/PageEntries.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import {
  instrumentDisplayName,
  isInstrumentName,
  isWordOfInstrumentName,
  provideCatalogNames,
} from './instrumentNames.ts'
import { registerCatalogInstrument } from './instrumentRegistry.ts'

const BANK: StockInfo = { code: '600526', name: '澄岳银行', market: 'SH', type: 'stock' }
/**
 * A timer task runs after the queued microtasks, so the batched request has gone out by then.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve))

test('a name is asked for once, and follows the language from then on', async () => {
  const asked: string[][] = []
  onTestFinished(provideCatalogNames((lookups) => asked.push(lookups)))
  const names = () => (['zh-CN', 'zh-TW', 'en', 'ja'] as const).map((locale) => instrumentDisplayName(BANK, locale))
  expect(names()).toEqual(['澄岳银行', '澄岳银行', '600526.SH', '600526.SH'])
  await nextTask()
  // Three of the four locales look past the record's own name, but the set of missing symbols
  // holds each one once.
  expect(asked).toEqual([['600526.SH']])

  registerCatalogInstrument(row({ 'zh-TW': '澄嶽銀行', en: 'Chengyue Bank' }))
  expect(names()).toEqual(['澄岳银行', '澄嶽銀行', 'Chengyue Bank', 'Chengyue Bank'])
  await nextTask()
  expect(asked).toHaveLength(1)
})

test('a name in any language is one of the instrument, whatever language the page is in', () => {
  registerCatalogInstrument(row({ en: 'Chengyue Bank' }))
  const names = ['澄岳银行', 'Chengyue Bank', 'My bank']
  expect(names.filter((name) => isInstrumentName(name, BANK))).toEqual(['澄岳银行', 'Chengyue Bank'])
  // A pasted line is split at its blanks.
  const words = ['澄岳银行', 'bank', 'CHENGYUE', '银行', 'Ban']
  // 银行 fails because names are split only at blanks, and "Ban" because a word must match whole.
  expect(words.filter((word) => isWordOfInstrumentName(word, BANK))).toEqual(['澄岳银行', 'bank', 'CHENGYUE'])
})

test('a record without a name takes that of the catalogue in every language', () => {
  registerCatalogInstrument(row({ 'zh-CN': '澄岳银行', en: 'Chengyue Bank' }))
  const names = (['zh-CN', 'en'] as const).map((locale) => instrumentDisplayName({ ...BANK, name: '' }, locale))
  expect(names).toEqual(['澄岳银行', 'Chengyue Bank'])
})

test('the next visit begins with the names that were shown, and still asks for newer ones', async () => {
  vi.stubGlobal('localStorage', new MemoryKeyValueStore())
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals())
  const name = () => instrumentDisplayName(BANK, 'en')
  registerCatalogInstrument(row({ en: 'Chengyue Bank' }))
  // Reading the name is what marks it as shown and starts the delayed write.
  name()
  // Must come before `startFresh`, which cancels a pending write and then rereads the store.
  vi.runAllTimers()
  startFresh()
  const asked = vi.fn()
  onTestFinished(provideCatalogNames(asked))
  expect(name()).toBe('Chengyue Bank')
  // `nextTask` would hang here, as its timer is faked.
  await Promise.resolve()
  expect(asked).toHaveBeenCalledWith(['600526.SH'])
})

function row(localizedNames: Record<string, string>): CatalogInstrument {
  const identity = { instrumentId: 'cn.stock.sse.600526', displaySymbol: '600526.SH' }
  // `aliases` must be present, since registration spreads it.
  return { ...identity, localizedNames, aliases: [] } as unknown as CatalogInstrument
}
