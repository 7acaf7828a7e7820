/*
 * Two reference reads, trading hours and a calendar of trading days, are joined into one resource
 * and shown as a list of facts. The market's time zone decides what today is, and that day sets
 * the range asked of the calendar. A clock that ticks each minute renews the local time and the
 * open state. Either read is enough to show the panel, with an error of the other one above the
 * facts.
 */
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { FactList, formatCompactDate, FundamentalEmpty } from './panelParts.tsx'
import {
  InfowayResourceView,
  ResearchLoadError,
  StaleDataBadge,
} from '#features/market/research/InfowayResourceGate.tsx'
import { ServiceNotOpened } from '#features/market/research/researchParts.tsx'
import { useInfowayReference } from '#features/market/research/useResearchResource.ts'
import { useResearchSubject } from '#features/market/research/useResearchSubject.ts'
import { referenceMetaOf } from '#market-data/reference/referenceClient.ts'
import { getErrorDetail } from '#market-data/facade/MarketDataError.ts'
import { INFOWAY_MARKETS } from '#packages/core/markets/calendars/infowayMarkets.ts'
import { OVERSEAS_MARKETS } from '#packages/core/markets/marketCode.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay, isWeekend, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { asStringList, fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const LOOK_AHEAD_DAYS = 30

/**
 * Gives a date as eight digits, such as 20260306 for 2026-03-06. In this form the order of the
 * texts is the order of the dates, which `closedDays` relies on.
 */
const compactDay = (day: number) => dateKeyOfDay(day).replaceAll('-', '')

/** Whether the instrument's market is open, and on which of the next days it is not. */
export function InfowayMarketProfilePanel() {
  const { t } = useI18n()
  const { stock, enabled, market, lang } = useResearchSubject()
  const now = useNowTicker(MINUTE_MS)
  // A market outside the overseas list has no code. Neither read is then made, and the view gets
  // its `unsupported` node.
  const code = isOneOf(market, OVERSEAS_MARKETS) ? INFOWAY_MARKETS[market] : undefined
  const { timezone } = tradingScheduleOf({ market }).profile
  // This is a day number in the market's zone, not the user's, so the range starts on the right
  // date when the two differ.
  const today = zonedDay(now, timezone)
  const isAsked = enabled && code !== undefined
  const hours = useInfowayReference('infoway_market_hours', { lang }, isAsked)
  const calendar = useInfowayReference(
    'infoway_trading_days',
    {
      market: code,
      beginDay: compactDay(today),
      endDay: compactDay(today + LOOK_AHEAD_DAYS),
      cache_only: 'true',
      lang,
    },
    isAsked,
  )
  // The hours come as a list of rows that is searched for this market, while the calendar was
  // asked for one market and its first row is taken.
  const hoursRow = hours.data?.find((row) => trimmedText(row['market']).toUpperCase() === code)
  const calendarRow = calendar.data?.[0]
  const retry = () => [hours, calendar].forEach((read) => read.retry())
  // `data` is set as soon as one row is found, so a failure of one read doesn't hide the other's
  // facts. It stays undefined only when both rows are missing.
  const resource = {
    data: hoursRow || calendarRow ? { hoursRow, calendarRow } : undefined,
    loading: hours.loading || calendar.loading,
    error: hours.error ?? calendar.error,
  }
  const separator = t('marketIntel.common.listSeparator')
  return (
    <InfowayResourceView
      resource={resource}
      enabled={enabled}
      notOpened={<ServiceNotOpened reasonKey="marketIntel.infoway.instrumentNoPermission" />}
      loggedIn={hours.isLoggedIn}
      unsupported={!code && <FundamentalEmpty title={t('marketIntel.fundamental.marketProfile.emptyMarket')} />}
      loadingLabel={t('marketIntel.fundamental.marketProfile.loading')}
      errorNode={
        <ResearchLoadError
          kind="calendar"
          error={resource.error}
          detail={getErrorDetail(resource.error).message}
          retry={retry}
        />
      }
      emptyNode={<FundamentalEmpty title={t('marketIntel.fundamental.marketProfile.empty')} />}
    >
      {() => {
        const isOpen = getMarketSessionStatus(stock, now).open
        const ranges = listOf(hoursRow?.['trade_schedules']).map((entry) => {
          const { begin_time: begin, end_time: end } = fieldsOf(entry)
          return `${trimmedText(begin)}–${trimmedText(end)}`
        })
        // The metadata is looked up by the data array itself, so it must be the one the read
        // returned and not a copy.
        const meta = calendar.data && referenceMetaOf(calendar.data)
        const open = asStringList(calendarRow?.['trade_days'])
        // The coverage in the metadata goes first. `||` and not `??` is used so that an empty text
        // also falls back to the range in the row.
        const closed = closedDays(
          today,
          open,
          meta?.coverageBegin || trimmedText(calendarRow?.['beginDay']),
          meta?.coverageEnd || trimmedText(calendarRow?.['endDay']),
        )
        // The note on partial coverage is kept even when no closed day was found, since days
        // outside the coverage may be closed too.
        const closedText = [
          closed.map(formatCompactDate).join(separator),
          meta?.partial && t('marketIntel.fundamental.marketProfile.partialCoverage'),
        ]
        // A fact with an empty value is dropped along with its label, so missing hours or half
        // days leave no blank row. `key` only picks the label's text and isn't passed on.
        const facts = [
          { key: 'status', value: t(`marketIntel.fundamental.marketProfile.${isOpen ? 'open' : 'closed'}`) },
          { key: 'localTime', value: formatDate(now, 'dateTime', { timeZone: timezone }), hint: timezone },
          { key: 'hours', value: ranges.join(' / ') },
          { key: 'closedDays', value: closedText.filter(Boolean).join(' · ') },
          {
            key: 'halfDay',
            value: asStringList(calendarRow?.['half_trade_days']).map(formatCompactDate).join(separator),
          },
        ].flatMap(({ key, ...fact }) =>
          fact.value ? [{ ...fact, label: t(`marketIntel.fundamental.marketProfile.${key}`) }] : [],
        )
        return (
          <>
            <StaleDataBadge stale={hours.stale || calendar.stale} />
            {resource.error !== undefined && <ResearchLoadError kind="calendar" error={resource.error} retry={retry} />}
            <FactList isWide facts={facts} />
          </>
        )
      }}
    </InfowayResourceView>
  )
}

/** The weekdays that the calendar covers and does not list as trading days. */
function closedDays(today: number, open: readonly string[], begin = '', end = ''): string[] {
  // An empty list means that nothing is known. Going on would report each weekday in the range as
  // closed.
  if (open.length === 0) return []
  // The range has 31 days, today and the 30 after it, to match the one requested. If a week's list
  // has Monday, Tuesday, Thursday and Friday, Wednesday is returned. Saturday and Sunday are taken
  // out first, as they are not worth reporting. An empty `begin` or `end` leaves that side
  // unbounded.
  const days = Array.from({ length: LOOK_AHEAD_DAYS + 1 }, (_, index) => today + index)
  return days
    .filter((day) => !isWeekend(day))
    .map(compactDay)
    .filter((date) => date >= begin.replaceAll('-', '') && (!end || date <= end.replaceAll('-', '')))
    .filter((date) => !open.includes(date))
}
