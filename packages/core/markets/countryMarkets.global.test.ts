/*
 * Checks for each country market that one made-up share gets the right time zone, a calendar with
 * closed days, a watchlist group of its own, and names for zone and group in every supported
 * language. The results are gathered and compared in one assertion, so a failure shows all gaps of
 * that market together.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { timeZoneLabel } from '#app/i18n/time/zoneTexts.ts'
import { marketGroupOf } from '#market-data/quotes/watchlist/watchlistMarketGroup.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import { COUNTRY_MARKETS } from './marketCode.ts'
import { tradingScheduleOf } from './sessions/TradingSchedule.ts'
import { MARKET_TIME_ZONES } from './zones/marketTimeZone.ts'

test.each(COUNTRY_MARKETS)(
  "a share of %s trades by its market's clock and holidays, and every language names that clock and its group",
  async (market) => {
    const share = normalizeStockInfo({ code: `1234.${market}` })!
    const { profile, calendar } = tradingScheduleOf(share)
    const group = marketGroupOf(share)
    const groupKey = `rightPanel.markets.${group}`
    const unnamed: string[] = []
    for (const locale of SUPPORTED_LOCALES) {
      // Must finish before the lookups below, which are not told the locale.
      await speak(locale)
      // A text that comes back as its own key counts as missing; the zone label is judged the same
      // way.
      if (t(groupKey) === groupKey) unnamed.push(`${groupKey} in ${locale}`)
      if (timeZoneLabel(profile.timezone) === profile.timezone) unnamed.push(`${profile.timezone} in ${locale}`)
    }
    // A missing calendar becomes an empty list, so it fails the comparison instead of throwing
    // here.
    const hasHolidays = [...(calendar?.values() ?? [])].includes('closed')
    expect({ clock: profile.timezone, hasHolidays, group, unnamed }).toEqual({
      clock: MARKET_TIME_ZONES[market],
      hasHolidays: true,
      group: market,
      unnamed: [],
    })
  },
)
