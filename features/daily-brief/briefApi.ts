/*
 * Requests pages of daily briefs and builds the addresses of their pictures, both by way of the
 * operations service.
 */
import { getLocale } from '#app/i18n/i18n.ts'
import { LOCALE_LANGUAGE_TAGS } from '#app/i18n/locale.ts'
import type { BriefSession, DailyBrief, DailyBriefPage } from '#packages/core/wire/dailyBriefs.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

interface BriefQuery {
  session?: BriefSession
  date?: string
  startDate?: string
  endDate?: string
  page?: number
  limit?: number
  signal?: AbortSignal
}

/** Reads a page of briefs, the newest first. Everybody may. */
export function fetchDailyBriefs({
  session,
  date,
  startDate,
  endDate,
  page = 1,
  limit = 60,
  signal,
}: BriefQuery = {}): Promise<DailyBriefPage> {
  // Filters that are unset or empty are left out and not sent as blanks. Without arguments the
  // query is page=1&limit=60.
  const query = new URLSearchParams({
    ...(session && { session }),
    ...(date && { date }),
    ...(startDate && { startDate }),
    ...(endDate && { endDate }),
    page: String(page),
    limit: String(limit),
  })
  return apiRequest(`${OPERATIONS_ROUTES.dailyBriefs}?${query}`, { requireAuth: false, signal })
}

/** Where the picture lies, with its texts in the language of the page. */
export function pictureAddress({ imageUrl }: DailyBrief): string {
  // A relative address is completed with that of the page, since the URL constructor throws on one
  // without a base.
  const address = new URL(resolveOperationsUrl(imageUrl), location.href)
  // Setting replaces a language that the address already has, and keeps its other parameters.
  address.searchParams.set('lang', LOCALE_LANGUAGE_TAGS[getLocale()])
  return address.href
}
