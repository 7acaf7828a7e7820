// What an instrument is called in the reader's language. A stored record has one name, in the edition's language, and
// it stays as it is whatever language the page is in. The others come with the rows of the catalogue.
//
// A name that a screen asks for and that no row has brought yet is asked of the catalogue. Until then the one that was
// last shown on this device stands in, or else the symbol.
import { useMemo } from 'react'
import { create } from 'zustand'
import { getLocale, localeStore } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import { isUsEquityInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import { instrumentTitle } from '#packages/core/instruments/instrumentTitle.ts'
import { lettersAndDigits } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { byEdition, EDITION } from '#packages/core/markets/edition.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { instrumentLookupOf } from './instrumentLookup.ts'

interface CatalogNames {
  /** The names, by locale. */
  localizedNames: Record<string, string>
  /** Only of US equities in the mainland edition, whose Chinese name is often just one of their aliases. */
  aliases?: string[]
}

/** Both functions change with the language and with every name that becomes known. */
export type InstrumentNames = ReturnType<typeof useInstrumentNames>

type NamedStock = StockInfo & Partial<CatalogNames>

const RECORD_LANGUAGE = byEdition<Locale>({ cn: 'zh-CN', global: 'en' })

/** For each language, those whose names its readers know, the best first. */
const NAME_LANGUAGES: Record<Locale, readonly Locale[]> = {
  'zh-CN': ['zh-CN'],
  'zh-TW': ['zh-TW', 'zh-CN'],
  en: ['en'],
  ja: ['ja', 'en'],
  ko: ['ko', 'en'],
}

/** A visitor cannot ask the catalogue, so the instruments that every workspace begins with are named here. */
const FIRST_NAMES: [symbol: string, englishName: string][] = [
  ['600519.SH', 'Lanchuan Spirits'],
  ['000001.SH', 'SSE Composite'],
  ['000001.SZ', 'Jingzhou Bank'],
  ['00700.HK', 'Tinggu Software'],
  ['AAPL', 'Qiaomo Software'],
  ['XAU/USD', 'Gold Spot'],
  ['BTC/USDT', 'Bitcoin'],
]

const SHOWN_NAMES_KEY = 'ks_instrument_names'
const MAX_SHOWN_NAMES = 300
const STORE_DELAY_MS = 1000

const CHINESE = /\p{Script=Han}/u

/** Rises when names have become known. */
const useNamesVersion = create(() => 0)

let namesByKey = firstNames()
let isVersionDue = false
/** The symbols that a screen has named without knowing their names, until they are asked for. */
let missingLookups = new Set<string>()
let requestNames: ((lookups: string[]) => void) | undefined
/** What screens have shown, by symbol, the latest last. The next visit's first paint takes its names from here. */
let shownNames = readShownNames()
const storing = new Timer()

onStartFresh(() => {
  storing.clear()
  shownNames = readShownNames()
  namesByKey = firstNames()
  missingLookups = new Set()
  requestNames = undefined
})

export function registerCatalogNames(row: CatalogInstrument): void {
  const names: CatalogNames = { localizedNames: row.localizedNames ?? {} }
  if (EDITION === 'cn' && isUsEquityInstrument(row)) names.aliases = [...new Set([...(row.aliases ?? []), row.name])]

  const text = JSON.stringify(names)
  const keys = [row.instrumentId, row.displaySymbol].map(normalizeInstrumentId)
  const changedKeys = keys.filter((key) => JSON.stringify(namesByKey.get(key)) !== text)
  for (const key of changedKeys) namesByKey.set(key, names)
  if (changedKeys.length > 0) announceNames()
}

/** Takes an identifier or a display symbol. The same object is returned until the names change. */
export function catalogNamesOf(idOrSymbol: string | undefined): CatalogNames | undefined {
  return namesByKey.get(normalizeInstrumentId(idOrSymbol))
}

/** From now on `request` is handed the symbols whose names are missing on a screen. It registers what it finds. */
export function provideCatalogNames(request: (lookups: string[]) => void): Release {
  requestNames = request
  return () => (requestNames = undefined)
}

/** For a text that is written once. A component takes the same function from `useInstrumentNames`. */
export function instrumentDisplayName(stock: NamedStock, locale = getLocale()): string {
  const languages = NAME_LANGUAGES[locale]
  // The record of an instrument that an address has named may lack even its own name.
  const names = stock.name && languages[0] === RECORD_LANGUAGE ? undefined : localizedNamesOf(stock)
  for (const language of languages) {
    const name = (language === RECORD_LANGUAGE && stock.name) || names?.[language]
    if (name) return name
  }
  // Characters that this reader can't read would soon give way to another name.
  return names || !CHINESE.test(stock.name) ? stock.name : writtenCodeText(stock)
}

/** Whether any language knows the instrument by this name. What was named in one language may be read in another. */
export function isInstrumentName(name: string, stock: NamedStock): boolean {
  return name === stock.name || namesInAllLanguages(stock).includes(name)
}

/** The same for a whole word of a name, such as "Spirits". Signs, capitals and width make no difference. */
export function isWordOfInstrumentName(word: string, stock: NamedStock): boolean {
  const text = lettersAndDigits(word)
  return namesInAllLanguages(stock).some((name) => [name, ...name.split(' ')].map(lettersAndDigits).includes(text))
}

/** The same as `instrumentTitle`, in the reader's language. */
export function instrumentDisplayTitle(stock: NamedStock, locale = getLocale()) {
  return instrumentTitle({ ...stock, name: instrumentDisplayName(stock, locale) })
}

/** The component renders again when the language changes, or a name becomes known. */
export function useInstrumentNames() {
  const { locale } = useI18n()
  const version = useNamesVersion()
  return useMemo(
    () => ({
      version,
      nameOf: (stock: NamedStock) => instrumentDisplayName(stock, locale),
      titleOf: (stock: NamedStock) => instrumentDisplayTitle(stock, locale),
    }),
    [locale, version],
  )
}

/** For what draws names without React. */
export function onInstrumentNamesChange(listener: () => void): Release {
  return releaseAll(useNamesVersion.subscribe(listener), localeStore.subscribe(listener))
}

function namesInAllLanguages(stock: NamedStock): string[] {
  return [stock.name, ...Object.values(localizedNamesOf(stock) ?? {})]
}

function localizedNamesOf(stock: NamedStock): Record<string, string> | undefined {
  if (stock.localizedNames) return stock.localizedNames
  const lookup = instrumentLookupOf(stock)
  const known = catalogNamesOf(stock.instrumentId) ?? catalogNamesOf(lookup)
  if (known && lookup) keepShownNames(lookup, known.localizedNames)
  else if (lookup) requestName(lookup)
  return known?.localizedNames ?? shownNames.get(lookup)
}

function keepShownNames(lookup: string, names: Record<string, string>): void {
  if (shownNames.get(lookup) === names) return
  shownNames.delete(lookup)
  shownNames.set(lookup, names)
  if (!storing.isPending) storing.start(STORE_DELAY_MS, storeShownNames)
}

function storeShownNames(): void {
  deviceStore.set(SHOWN_NAMES_KEY, JSON.stringify(Object.fromEntries([...shownNames].slice(-MAX_SHOWN_NAMES))))
}

function readShownNames(): Map<string, Record<string, string>> {
  const entries = Object.entries(deviceStore.getRecord(SHOWN_NAMES_KEY) ?? {})
  return new Map(entries.flatMap(([lookup, names]) => (isTexts(names) ? [[lookup, names]] : [])))
}

function isTexts(value: unknown): value is Record<string, string> {
  return isPlainRecord(value) && Object.values(value).every((text) => typeof text === 'string')
}

/** A list asks for all its rows while it renders, and they are requested together. */
function requestName(lookup: string): void {
  if (!requestNames || missingLookups.has(lookup)) return
  if (missingLookups.size === 0) {
    queueMicrotask(() => {
      requestNames?.([...missingLookups])
      missingLookups.clear()
    })
  }
  missingLookups.add(lookup)
}

/** Rows come by the hundred, and the screens follow once. */
function announceNames(): void {
  if (isVersionDue) return
  isVersionDue = true
  queueMicrotask(() => {
    isVersionDue = false
    useNamesVersion.setState((version) => version + 1, true)
  })
}

function firstNames(): Map<string, CatalogNames> {
  return new Map(FIRST_NAMES.map(([symbol, en]) => [normalizeInstrumentId(symbol), { localizedNames: { en } }]))
}
