// The reads of the data service's reference datasets: plain rows, by the dataset's own column names.
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'
import { isJsonObject, fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { requestMarketData, WORKED_OUT_TIMEOUT_MS } from '#services/data/requestMarketData.ts'

/** A filter without a value is not sent. */
type ReferenceFilters = Record<string, string | number | null | undefined>

interface ReferenceMeta {
  quality: string
  partial: boolean
  /** The dates that the service looked at, YYYYMMDD. */
  coverageBegin?: string
  coverageEnd?: string
}

const metaByRows = new WeakMap<readonly unknown[], ReferenceMeta>()

/** Rejects with an `HttpError` when the service fails, and with 501 for a dataset that it does not serve. */
export async function queryReferenceDataset(
  dataset: string,
  filters: ReferenceFilters = {},
  { signal }: { signal?: AbortSignal | undefined } = {},
): Promise<ReferenceRow[]> {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(filters)) if (value || value === 0) query.set(name, String(value))
  const path = `${DATA_ROUTES.reference}/${encodeURIComponent(dataset)}?${query.toString()}`
  const options = { signal, errorLabel: dataset, timeoutMs: WORKED_OUT_TIMEOUT_MS }
  const reply = fieldsOf(await requestMarketData(path, { method: 'GET' }, options))
  const rows = listOf(reply['rows']).filter(isJsonObject)
  metaByRows.set(rows, {
    quality: trimmedText(reply['quality']),
    partial: reply['partial'] === true,
    coverageBegin: trimmedText(reply['coverageBegin']) || undefined,
    coverageEnd: trimmedText(reply['coverageEnd']) || undefined,
  })
  return rows
}

/** The rows of one trade date. There are none for a closed day, and none for today until its figures are settled. */
export function fetchReferenceDataset(dataset: string, tradeDate: string): Promise<ReferenceRow[]> {
  return queryReferenceDataset(dataset, { trade_date: toTradeDate(tradeDate) })
}

/** What the service said about the very list that `queryReferenceDataset` returned. A copy of the list has no meta. */
export function referenceMetaOf(rows: readonly unknown[]): ReferenceMeta | undefined {
  return metaByRows.get(rows)
}

/** Of trading hours, such as "周一–周五". In names the character stays. */
const WEEKDAY = /周(?=[一二三四五六日])/g

/** The service knows only simplified characters. Returns a copy for readers of the others, with the same meta. */
export function traditionalRows(rows: ReferenceRow[]): ReferenceRow[] {
  const text = traditionalName(JSON.stringify(rows)).replaceAll(WEEKDAY, '週')
  const copy = JSON.parse(text) as ReferenceRow[]
  const meta = metaByRows.get(rows)
  if (meta) metaByRows.set(copy, meta)
  return copy
}

/** To be called when a copy of the rows is shown because the service could not be asked again. */
export function markReferenceStale(rows: readonly unknown[]): void {
  metaByRows.set(rows, { partial: false, ...metaByRows.get(rows), quality: 'stale' })
}

/** Writes YYYY-MM-DD as YYYYMMDD, which is how the datasets name a day. */
export function toTradeDate(date: string): string {
  return date.trim().replaceAll('-', '')
}
