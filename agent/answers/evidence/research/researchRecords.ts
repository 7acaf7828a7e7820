// What the research tools return beside the bars. The page checks each when it shows it, since an answer may be older or
// newer than the page.
import {
  isFilledText,
  isNullableFiniteNumber,
  isSafeInteger,
  isText,
  itemsOf,
  optionalOf,
  recordOf,
  type Guarded,
} from '#packages/core/records/guards.ts'

/**
 * Derived from the guard below, so a field added there joins the type as well and the two can't
 * drift apart.
 */
export type NewsEvidence = Guarded<typeof isNewsEvidence>
/**
 * Each field is checked on its own. `id` alone is held to isFilledText, and the counts and window
 * bounds to safe integers; how these relate to `items` or to one another isn't checked here.
 */
export const isNewsEvidence = recordOf({
  id: isFilledText,
  instrumentId: isText,
  stockName: optionalOf(isText),
  symbol: optionalOf(isText),
  query: isText,
  retentionDays: isSafeInteger,
  returnedCount: isSafeInteger,
  matchedCount: isSafeInteger,
  windowFromMs: isSafeInteger,
  windowToMs: isSafeInteger,
  items: itemsOf(
    recordOf({
      title: isText,
      url: optionalOf(isText),
      source: optionalOf(isText),
      publishedAtMs: isSafeInteger,
      /** "title", or the body. */
      matchedIn: optionalOf(isText),
    }),
  ),
})

/**
 * Shared by the two financial records below. `value` may be absent or null, so whoever shows a
 * metric must be ready for a figure that isn't there.
 */
const isMetricList = itemsOf(
  recordOf({ key: isText, label: isText, value: optionalOf(isNullableFiniteNumber), unit: isText }),
)

export type FundamentalEvidence = Guarded<typeof isFundamentalEvidence>
export const isFundamentalEvidence = recordOf({
  id: isFilledText,
  instrumentId: isText,
  reportPeriod: optionalOf(isText),
  announcementDate: optionalOf(isText),
  metrics: isMetricList,
  quality: isText,
  eligibleCount: isSafeInteger,
  returnedCount: isSafeInteger,
  source: isText,
  cutoffMs: isSafeInteger,
  missing: itemsOf(isText),
})

export type CompanyFinancialEvidence = Guarded<typeof isCompanyFinancialEvidence>
/**
 * Unlike the fundamental record it demands a currency and a scope note, and it has no quality,
 * counts, source or cutoff.
 */
export const isCompanyFinancialEvidence = recordOf({
  id: isFilledText,
  instrumentId: isText,
  reportPeriod: optionalOf(isText),
  announcementDate: optionalOf(isText),
  reportCurrency: isText,
  metrics: isMetricList,
  missing: itemsOf(isText),
  scopeNote: isText,
})

export type AnnouncementEvidence = Guarded<typeof isAnnouncementEvidence>
/**
 * `limitReached` has its guard inline: absent or a real boolean passes, while the text 'true' is
 * refused.
 */
export const isAnnouncementEvidence = recordOf({
  id: isFilledText,
  stockName: optionalOf(isText),
  symbol: optionalOf(isText),
  limitReached: optionalOf((value: unknown): value is boolean => typeof value === 'boolean'),
  items: itemsOf(recordOf({ title: isText, url: optionalOf(isText), announcementDate: isText })),
})
