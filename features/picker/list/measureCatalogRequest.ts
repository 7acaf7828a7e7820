/*
 * Reports one catalogue request as a pair of steps that share the same place and keyword facts.
 * The first is recorded at once, and the caller keeps the returned object to record the ending.
 */
import { errorNameOf, recordPickerStep, type PickerPlace } from '#services/reporting/pickerMarketObservability.ts'

/** Records that a request to the catalogue begins. One of the returned functions records how it ended. */
export function measureCatalogRequest(place: PickerPlace, keyword = '') {
  const startedAt = Date.now()
  // The typed text itself stays out of the report: "btc" is recorded as present with length 3.
  const facts = { ...place, keywordPresent: keyword !== '', keywordLength: keyword.length }
  // A function, so that the duration runs up to the moment of the ending.
  const ending = () => ({ ...facts, event: 'picker.catalog.result', durationMs: Date.now() - startedAt }) as const
  recordPickerStep({ ...facts, event: 'picker.catalog.request', result: 'success' })
  return {
    answered: (rowCount: number) =>
      recordPickerStep({
        ...ending(),
        rowCount,
        ...(rowCount > 0 ? { result: 'success' } : { result: 'empty_data', failureClass: 'catalog_empty' }),
      }),
    failed: (failure: unknown) =>
      recordPickerStep({
        ...ending(),
        result: 'technical_failure',
        failureClass: 'catalog_request_failed',
        errorCode: errorNameOf(failure),
      }),
    cancelled: () => recordPickerStep({ ...ending(), result: 'client_cancelled' }),
  }
}
