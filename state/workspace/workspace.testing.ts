import { onTestFinished } from 'vitest'
import { registerCatalogInstrument } from '#market-data/instruments/instrumentRegistry.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { useAppStore } from './AppStore.ts'
import { loadAppStoreFromPersistence } from './load/loadAppStore.ts'

export const workspace = () => useAppStore.getState()

export function usStock(code: string, details: Partial<StockInfo> = {}): StockInfo {
  return { code, name: code, market: 'US', type: 'stock', ...details }
}

/** Makes the catalogue know a `usStock` without a request, and returns its identifier. */
export function listUsStock(code: string, status = 'active'): string {
  const instrumentId = `global.us-stock.${code.toLowerCase()}`
  registerCatalogInstrument({ instrumentId, displaySymbol: code, aliases: [code], status } as CatalogInstrument)
  return instrumentId
}

export function barAt(time: number, close = 10, details: Partial<Candle> = {}): Candle {
  return { time, open: 10, high: Math.max(10, close), low: Math.min(10, close), close, volume: 1, ...details }
}

/** Starts a new page on the device, as a reload does, and loads its workspace. */
export async function openWorkspace(device = new TestDevice()): Promise<TestDevice> {
  await persistenceManager.flushPendingWrites()
  startFresh()
  persistenceManager.open(device.openTab())
  await loadAppStoreFromPersistence()
  return device
}

/** Returns a device whose anonymous workspace holds these values, in the current schema. */
export function deviceWith(values: Record<string, unknown>): TestDevice {
  const device = new TestDevice()
  device.seed('__web__', { _schemaVersion: 12, ...values })
  return device
}

/** Turns every switch and raises every number. Each text needs another by hand. */
export function altered<Settings extends object>(defaults: Settings, texts: Partial<Settings> = {}): Settings {
  const alter = (value: unknown) =>
    typeof value === 'number' ? value + 1 : typeof value === 'boolean' ? !value : value
  const fields = Object.entries(defaults).map(([field, value]) => [field, alter(value)])
  return { ...Object.fromEntries(fields), ...texts }
}

export function collectToasts(): string[] {
  const messages: string[] = []
  onTestFinished(eventBus.on('store:toast', ({ message }) => messages.push(message)))
  return messages
}
