/*
 * Lists the terms on which an instrument trades, from two sources: currency, lot size and tick
 * size come from the instrument's own record, while session, time zone, hours, breaks and holidays
 * come from a fetched schedule. Both end in one list of facts, where a fact without any text drops
 * out. The list is therefore drawn before the schedule arrives and after it fails, just shorter,
 * with the loading or error message below it.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { hasTradingRules } from '#features/market/MarketInstrument.ts'
import { FactList, FundamentalLoading } from '#features/market/panelParts.tsx'
import {
  InfowayResourceGate,
  ResearchLoadError,
  StaleDataBadge,
} from '#features/market/research/InfowayResourceGate.tsx'
import { ServiceNotOpened } from '#features/market/research/researchParts.tsx'
import { formatResearchNumber } from '#features/market/research/researchValues.ts'
import { useInfowayReference } from '#features/market/research/useResearchResource.ts'
import { useResearchSubject } from '#features/market/research/useResearchSubject.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/**
 * Keeps very small steps readable: a tick of 0.00000001 needs eight decimals.
 */
const MAX_DECIMALS = 12
const SHOWN_HOLIDAYS = 6

/** By which rules the instrument trades. Guests see what its own record says. */
export function InstrumentResearchPanel() {
  const { t } = useI18n()
  const { stock, symbol, lang } = useResearchSubject()
  // Switches both the request and the gate, so an instrument without trading rules asks for no
  // schedule.
  const enabled = hasTradingRules(stock)
  const schedule = useInfowayReference('infoway_trading_schedule', { symbol, lang }, enabled)
  // Later lines index this without a check, so a schedule that has not arrived simply yields no
  // texts.
  const row = fieldsOf(schedule.data?.[0])
  const linesOf = (part: string) => asStringList(fieldsOf(row[part])['summary'])
  const holidays = asStringList(fieldsOf(row['holidays'])['dates']).slice(0, SHOWN_HOLIDAYS)
  // The instrument's own currency wins. Without one, a code with a slash, such as BTC/USDT, gets
  // the text for trading pairs, and other codes give false, which is filtered out below.
  const currency = stock.currency || (stock.code.includes('/') && t('marketIntel.infoway.perTradingPair'))
  // Entries may hold false, undefined or empty text on purpose, as the last step removes them. The
  // round-the-clock line needs exactly true, so a 1 or a text in that field does not count.
  const facts = [
    // Nobody can buy an index.
    ...(stock.type === 'index'
      ? []
      : [
          { key: 'infoway.settlementCurrency', lines: [currency] },
          {
            key: 'fundamental.profile.lotSize',
            lines: [stock.lotSize && formatResearchNumber(stock.lotSize, MAX_DECIMALS)],
          },
          { key: 'common.tickSize', lines: [stock.tickSize && formatResearchNumber(stock.tickSize, MAX_DECIMALS)] },
        ]),
    { key: 'researchFields.session', lines: [row['is_24_7'] === true && '7×24'] },
    { key: 'researchFields.timezone', lines: [trimmedText(row['timezone'])] },
    { key: 'researchFields.dailyHours', lines: linesOf('trading_hours') },
    { key: 'researchFields.breaks', lines: linesOf('break_time') },
    { key: 'researchFields.holidays', lines: holidays },
  ].flatMap(({ key, lines }) => {
    const shown = lines.filter(Boolean)
    const value = shown.map((line) => <div key={String(line)}>{line}</div>)
    // Returning an empty array lets flatMap drop the fact together with its label. A lot size of 0
    // goes the same way, since 0 is filtered as well.
    return shown.length > 0 ? [{ label: t(`marketIntel.${key}`), value }] : []
  })
  return (
    <InfowayResourceGate
      enabled={enabled}
      notOpened={<ServiceNotOpened reasonKey="marketIntel.infoway.instrumentNoPermission" />}
    >
      <FactList isWide facts={facts} />
      {schedule.loading && !schedule.data && <FundamentalLoading label={t('marketIntel.common.loading')} />}
      <StaleDataBadge stale={schedule.stale} />
      {schedule.error !== undefined && (
        <ResearchLoadError kind="calendar" error={schedule.error} retry={schedule.retry} />
      )}
    </InfowayResourceGate>
  )
}
