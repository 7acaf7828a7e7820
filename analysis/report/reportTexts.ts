// The texts of a report. One service answers in five languages at once, so the engine never asks for the page's language.
import { loadCatalogFiles, type CatalogFiles } from '#app/i18n/catalog/catalogLoaders.ts'
import { formatMessage, type MessageParams } from '#app/i18n/catalog/lookupMessage.ts'
import type { Locale } from '#app/i18n/locale.ts'

/** What a report is written with. */
export interface ReportWording {
  translate: (key: string, params?: MessageParams) => string
  /** Writes a price with the decimals of its instrument. */
  priceText: (price: number) => string
}

/** A text that is put into words once it is known that it will be shown. */
export interface Phrase {
  key: string
  /** Written with the instrument's decimals. */
  prices?: Record<string, number>
  values?: Record<string, string | number | Phrase>
}

export function tell({ translate, priceText }: ReportWording, { key, prices = {}, values = {} }: Phrase): string {
  const params: MessageParams = {}
  for (const name in prices) params[name] = priceText(prices[name]!)
  for (const name in values) {
    const value = values[name]!
    params[name] = typeof value === 'object' ? tell({ translate, priceText }, value) : value
  }
  return translate(key, params)
}

const FILES = import.meta.glob(['/locales/logicUi/engine/*.ts', '/locales/analysisData/*/*.ts'], {
  import: 'default',
}) as CatalogFiles

/** For a process that has no catalogue of its own. */
export async function loadReportTexts(locale: Locale): Promise<ReportWording['translate']> {
  const catalog = await loadCatalogFiles(locale, FILES)
  return (key, params) => formatMessage(catalog, key, params)
}
