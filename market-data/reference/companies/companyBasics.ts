import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { queryReferenceDataset } from '#market-data/reference/referenceClient.ts'

/** A company's basics change so rarely that they are read once. */
const companies = new Map<string, Promise<ReferenceRow | null>>()
onStartFresh(() => companies.clear())

/** Callers of one code share its request. A failed one is forgotten. */
export function fetchCompanyBasics(tsCode: string): Promise<ReferenceRow | null> {
  const known = companies.get(tsCode)
  if (known) return known
  const reading = queryReferenceDataset('stock_basic', { ts_code: tsCode }).then(
    (rows) => rows.find((row) => upperText(row['ts_code']) === tsCode) ?? rows[0] ?? null,
  )
  companies.set(tsCode, reading)
  reading.catch(() => companies.delete(tsCode))
  return reading
}
