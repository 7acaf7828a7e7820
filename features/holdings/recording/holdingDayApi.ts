/*
 * Wraps the HTTP calls for holding days in typed functions that share one root path and one
 * request function. Reading a screenshot, saving, confirming and overruling are separate calls,
 * and the last three send the `revision` they are based on along with the change.
 */
import type { HoldingDay, HoldingDayRow } from '#packages/core/review/records/HoldingDay.ts'
import type {
  AbsentDecision,
  CurrentHoldingDay,
  HoldingDayAnswer,
  HoldingDayPage,
  ShotAnswer,
  ShotRead,
} from '#packages/core/wire/holdingDays.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

/** The first screenshot starts the text recognition, and others may stand in line before it. */
const READ_TIMEOUT_MS = 90_000

export type HoldingDayApi = ReturnType<typeof createHoldingDayApi>

/** The service's records of what was held, day by day. Each call rejects with an `HttpError`. */
function createHoldingDayApi(request: typeof apiRequest) {
  const root = `${OPERATIONS_ROUTES.review}/holding-days`
  // The day is encoded so that it stays a single path segment whatever it contains.
  const pathOf = (day: string) => `${root}/${encodeURIComponent(day)}`
  return {
    getHoldingDayCurrent: () => request<CurrentHoldingDay>(`${root}/current`),
    getHoldingDay: (day: string) => request<HoldingDayAnswer>(pathOf(day)),
    readHoldingDayShot: (read: ShotRead) =>
      request<ShotAnswer>(`${root}/shots`, { method: 'POST', body: read, timeoutMs: READ_TIMEOUT_MS }),
    putHoldingDay: (day: string, body: { revision: number; rows: readonly HoldingDayRow[] }) =>
      request<HoldingDay>(pathOf(day), { method: 'PUT', body }),
    // `Required` because the answer to a confirmation has all its fields, while those of a day
    // that is merely fetched may be absent.
    confirmHoldingDay: (day: string, body: { revision: number; absent: readonly AbsentDecision[] }) =>
      request<Required<HoldingDayAnswer>>(`${pathOf(day)}/confirm`, { method: 'POST', body }),
    overruleHoldingDay: (day: string, body: { revision: number; symbols: readonly string[] }) =>
      request<HoldingDay>(`${pathOf(day)}/overrule`, { method: 'POST', body }),
    // Without `before` the parameter is left out: null and 20 give `?limit=20`.
    listHoldingDays: (before: string | null, limit: number) =>
      request<HoldingDayPage>(`${root}?limit=${limit}${before ? `&before=${encodeURIComponent(before)}` : ''}`),
  }
}

export const holdingDayApi = createHoldingDayApi(apiRequest)
