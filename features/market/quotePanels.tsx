import { memo } from 'react'
import { formatTurnoverText, formatWanAmount } from '#app/i18n/numbers/amounts.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import { formatPercent2 } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { barOfQuotedDay, basisLabelKey } from '#features/market-view/dayFigures.ts'
import { closedSinceText } from './closedSinceText.ts'
import { LiveFigure } from './LiveFigure.tsx'
import { useMarketInstrument } from './MarketInstrument.ts'
import { useMarketQuote, type MarketQuote } from './MarketQuoteContext.ts'
import {
  FactList,
  formatCompactDate,
  FundamentalEmpty,
  FundamentalLoading,
  marketValueText,
  SectionNote,
} from './panelParts.tsx'
import type { FreshnessTag } from '#market-data/freshness/describeDataFreshness.ts'
import { activityOf, isBehindQuote, type DailyBasic } from '#market-data/reference/trading/dailyBasic.ts'
import { hasNoCentralizedVolume } from '#packages/core/instruments/classifyInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { SECOND_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatFixed, MISSING_NUMBER, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { changeBasisPrice } from '#packages/core/quotes/quoteChange.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe } from '#state/workspace/symbols/chartSlots.ts'

const ratioText = (value: MaybeNumber) => (isFiniteNumber(value) ? formatFixed(value, 2) : MISSING_NUMBER)

const live = (text: string) => <LiveFigure text={text} />

/** The day of the instrument: its range, and what was traded. The head has the price. */
export function QuoteOverviewPanel() {
  const { t } = useI18n()
  const stock = useMarketInstrument()
  const { lastCandle, quoteSnapshot: quote, quoteError, dailyBasic, freshnessTag } = useMarketQuote()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const isDaily = useAppStore((state) => selectActiveTimeframe(state) === '1d')
  // Either is enough: an instrument can have a quote and no bars. The bar of a minute says nothing of its day.
  const dayBar = barOfQuotedDay(stock, quote, isDaily ? lastCandle : undefined)
  const open = quote?.open ?? dayBar?.open
  const high = quote?.high ?? dayBar?.high
  const low = quote?.low ?? dayBar?.low
  const price = quote?.price ?? dayBar?.close
  const volume = quote?.volume ?? dayBar?.volume
  if (price === undefined) {
    if (!isSignedIn) return <LoginToViewState />
    return quoteError ? (
      <FundamentalEmpty title={t('marketIntel.common.loadFailed')} />
    ) : (
      <FundamentalLoading label={t('common.loading')} />
    )
  }
  const [turnover, preClose] = [quote?.turnover, quote?.preClose]
  const basis = changeBasisPrice(quote ?? {}, preClose, quote?.previousSettlement)
  const priceText = (value: MaybeNumber) => formatInstrumentPrice(value, stock.market, stock.code)
  const hasRange = isFiniteNumber(open) && isFiniteNumber(high) && isFiniteNumber(low)
  const range = hasRange && preClose ? (100 * (high - low)) / preClose : null
  // The volume of some instruments is in other units than their price.
  const average = turnover && volume ? turnover / volume : 0
  const isAverage = hasRange && average >= low && average <= high
  const activity = dailyBasic && activityOf(dailyBasic, quote)
  const quotedDay = quote?.timestamp ? zonedDay(quote.timestamp, marketTimeZone(stock)) : undefined
  // Currencies have no exchange that could count what was traded.
  const isCounted = !hasNoCentralizedVolume({ symbolCode: stock.code })
  const facts = [
    { label: t('marketIntel.quote.open'), value: priceText(open) },
    isCounted && {
      label: t('marketIntel.quote.volume'),
      value: live(formatVolumeByAsset(volume, stock.market, stock.code)),
    },
    { label: t(basisLabelKey(stock)), value: priceText(basis) },
    isCounted && { label: t('marketIntel.quote.turnover'), value: live(formatTurnoverText(turnover)) },
    ...(isAverage && isCounted ? [{ label: t('marketIntel.quote.average'), value: live(priceText(average)) }] : []),
    ...(activity
      ? [
          { label: t('marketIntel.quote.turnoverRate'), value: live(formatPercent2(activity.turnoverRate)) },
          { label: t('marketIntel.quote.range'), value: formatPercent2(range) },
          { label: t('marketIntel.quote.volumeRatio'), value: ratioText(activity.volumeRatio) },
        ]
      : [{ label: t('marketIntel.quote.range'), value: formatPercent2(range) }]),
  ]
  return (
    <>
      {freshnessTag && !TRADING_LEVELS.includes(freshnessTag.level) ? (
        <SectionNote>{freshnessTag.text}</SectionNote>
      ) : (
        <TradingNote stock={stock} quotedDay={quotedDay} whileOpen={freshnessTag?.text} />
      )}
      {hasRange && <DayRange low={low} high={high} open={open} price={price} textOf={priceText} />}
      <FactList facts={facts.filter((fact) => fact !== false)} />
    </>
  )
}

/** After the close, no figures are live or delayed. */
const TRADING_LEVELS: readonly FreshnessTag['level'][] = ['realtime', 'delayed']

interface TradingNoteProps {
  stock: StockInfo
  /** The day that the figures are of, on the clock of the market. */
  quotedDay: Day | undefined
  /** Of a day that goes on, or that has had its opening auction. */
  whileOpen: string | undefined
}

const TradingNote = memo(function TradingNote({ stock, quotedDay, whileOpen }: TradingNoteProps) {
  useI18n()
  const since = tradingScheduleOf(stock).restingSince(useNowTicker(SECOND_MS))
  const zone = marketTimeZone(stock)
  if (since === undefined || (quotedDay !== undefined && quotedDay > zonedDay(since, zone))) {
    return whileOpen ? <SectionNote>{whileOpen}</SectionNote> : null
  }
  return <SectionNote>{closedSinceText(since, zone)}</SectionNote>
})

interface DayRangeProps {
  low: number
  high: number
  open: number
  price: number
  textOf: (price: number) => string
}

/** The line from the low to the high, with a short tick at the open and a tall one at the last price. */
function DayRange({ low, high, open, price, textOf }: DayRangeProps) {
  // Whole percents, since the line is hardly longer in pixels. The ends of a line in a picture are no styles, so a mark
  // that moves changes the picture alone.
  const placeOf = (value: number) => {
    const place = `${high > low ? Math.round((100 * (value - low)) / (high - low)) : 50}%`
    return { x1: place, x2: place }
  }
  return (
    <div className="day-range">
      {textOf(low)}
      <span aria-hidden>
        <svg>
          <line x2="100%" y1="5" y2="5" />
          <line {...placeOf(open)} y1="2" y2="8" className="day-range__open" />
          <line {...placeOf(price)} y2="10" className="day-range__last" />
        </svg>
      </span>
      {textOf(high)}
    </div>
  )
}

const NO_FIGURES: Partial<DailyBasic> = {}

/** What the company was worth at the last close. */
export function DetailsPanel() {
  const { dailyBasic, quoteSnapshot } = useMarketQuote()
  return <Details dailyBasic={dailyBasic} isDated={!!dailyBasic && isBehindQuote(dailyBasic, quoteSnapshot)} />
}

interface DetailsProps extends Pick<MarketQuote, 'dailyBasic'> {
  /** The figures are of an earlier day than the price above them. */
  isDated: boolean
}

/** It changes once a day, and not with each price. */
const Details = memo(function Details({ dailyBasic, isDated }: DetailsProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  if (!isSignedIn) return <LoginToViewState />
  // The figures keep their places while they load, and for an instrument without any.
  const { peTtm, pb, psTtm, dvTtm, totalMv, circMv, totalShare, floatShare } = dailyBasic ?? NO_FIGURES
  return (
    <>
      {isDated && <SectionNote>{formatCompactDate(dailyBasic!.tradeDate)}</SectionNote>}
      <FactList
        facts={[
          { label: t('marketIntel.quote.peTtm'), value: ratioText(peTtm) },
          { label: t('marketIntel.quote.marketCap'), value: marketValueText(totalMv) },
          { label: t('marketIntel.quote.pb'), value: ratioText(pb) },
          { label: t('marketIntel.quote.floatCap'), value: marketValueText(circMv) },
          { label: t('marketIntel.quote.psTtm'), value: ratioText(psTtm) },
          { label: t('marketIntel.quote.totalShares'), value: formatWanAmount(totalShare) },
          { label: t('marketIntel.common.dividendYield'), value: formatPercent2(dvTtm) },
          { label: t('marketIntel.quote.floatShares'), value: formatWanAmount(floatShare) },
        ]}
      />
    </>
  )
})
