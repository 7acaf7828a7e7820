/*
 * The chart's instrument is shown as a quote page: a price header, the day's figures, valuation
 * figures, and a toggle for the full market tab. The view reads the market status once and hands
 * it to the header and the tab, so they show the same quote. Pure functions turn the day, the
 * daily data or the key metrics into label and value pairs, which one grid draws. The sheet wraps
 * that view and supplies the title. Whether the full tab is open belongs to the parent.
 */
import { ChevronDown, Lock, Search } from 'lucide-react'
import { formatTurnoverText } from '#app/i18n/numbers/amounts.ts'
import { formatChangeText, formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatPercent2, formatPercentLabel } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { CompanyLogo } from '#features/market/intelligence/CompanyLogo.tsx'
import {
  buildKeyMetricRows,
  formatCompactMarketCap,
  useInfowayKeyMetrics,
  type KeyMetrics,
} from '#features/market/intelligence/keyMetrics.ts'
import { marketValueText } from '#features/market/panelParts.tsx'
import { ResearchLoadError } from '#features/market/research/InfowayResourceGate.tsx'
import { useActiveChartSession, useMarketDataStatus } from '#market-data/freshness/useMarketDataStatus.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { activityOf, type DailyBasic } from '#market-data/reference/trading/dailyBasic.ts'
import { hasNoCentralizedVolume } from '#packages/core/instruments/classifyInstrument.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import { currencyOfInstrument } from '#packages/core/instruments/currencyOfInstrument.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatFixed, MISSING_NUMBER, withRealMinus, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { hiddenReasonKey, isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { barOfQuotedDay, basisLabelKey, dayOf, type DayFigures } from './dayFigures.ts'
import './MobileMarketView.css'

/**
 * The tab is mounted only while `isFull` holds, so its code isn't loaded for those who just glance
 * at the quote.
 */
const MarketTab = lazyWithRetry(() => import('#features/market/MarketTab.tsx'), 'MarketTab', {
  displayKey: 'rightPanel.market.title',
})

/** Prices of these are in a currency. An index counts points. */
const PRICED_TYPES = ['stock', 'etf', 'bond', 'futures', 'crypto']

interface MobileMarketViewProps {
  /**
   * This is passed on to the data hooks, so a closed sheet doesn't ask for status or metrics.
   */
  visible: boolean
  /** Whether all that is known about the instrument follows the quote. */
  isFull: boolean
  onFullChange: (isFull: boolean) => void
}

interface MobileMarketSheetProps extends Omit<MobileMarketViewProps, 'visible'> {
  open: boolean
  onClose: () => void
}

/** The quote of the chart's instrument, in a sheet over the chart. */
export function MobileMarketSheet({ open, onClose, ...view }: MobileMarketSheetProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // Only the instrument is needed here, so the session is read without its candles.
  const { currentSymbol: stock } = useActiveChartSession({ includeCandles: false })
  // Without an instrument both are undefined: they are then equal, the small code is left out and
  // the label falls back to the general title. An instrument whose name is its code likewise shows
  // it once.
  const [name, code] = stock ? [nameOf(stock), writtenCodeText(stock)] : []
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      className="market-sheet"
      maxHeight={1}
      noPadding
      ariaLabel={name ?? t('rightPanel.market.title')}
      title={
        <>
          {name} {name !== code && <small>{code}</small>}
        </>
      }
    >
      <MobileMarketView visible={open} {...view} />
    </BottomSheet>
  )
}

/** What a quote page shows at a glance, and all that is known about the instrument on request. */
export function MobileMarketView({ visible, isFull, onFullChange }: MobileMarketViewProps) {
  const { t } = useI18n()
  const status = useMarketDataStatus({ enabled: visible })
  const { timeframe } = useActiveChartSession({ includeCandles: false })
  const { currentSymbol: stock, lastCandle, quoteSnapshot: quote, dailyBasic } = status
  const metrics = useInfowayKeyMetrics(stock, visible)
  // During a replay the present quote would give away what comes after the replayed moment, so the
  // view is replaced by a locked state. The check stands below the hooks, as React needs them
  // called in the same order on each render.
  const isHidden = useAppStore((state) => isReplayed(state, stock))
  const hiddenKey = useAppStore(hiddenReasonKey)
  if (!stock || isHidden) {
    return (
      <EmptyState
        icon={<Icon icon={isHidden ? Lock : Search} size="lg" />}
        title={t(isHidden ? hiddenKey : 'rightPanel.market.emptyTitle')}
      />
    )
  }
  // Only a daily candle may stand in for the day. On a shorter timeframe the last bar's high and
  // low cover just its own minutes or hours, so none is passed. If the quote has no range either,
  // `day` is undefined and the grid is left out.
  const day = dayOf(quote, barOfQuotedDay(stock, quote, timeframe === '1d' ? lastCandle : undefined))
  // The daily data comes first and the key metrics are the substitute, so the two are never mixed
  // in one grid. The fields of `activityOf` are spread last and so replace those of the same name
  // in `dailyBasic`. The metrics' error is shown below only when there is no daily data, since
  // otherwise nothing on the page misses them.
  const rows = dailyBasic
    ? dailyRows({ ...dailyBasic, ...activityOf(dailyBasic, quote) }, t)
    : metrics.data
      ? metricRows(metrics.data, t)
      : []
  // `undefined` makes React omit `data-full` altogether, whereas `false` would be written as the
  // text "false" and still match a selector for the attribute.
  return (
    <div className="market-view" data-full={isFull || undefined}>
      <Hero
        status={status}
        currency={metrics.data?.currency ?? currencyOfInstrument(stock)}
        logo={metrics.data?.logo}
      />
      {day && <FigureGrid figures={dayRows(stock, day, t)} />}
      {!dailyBasic && metrics.error !== undefined && (
        <ResearchLoadError error={metrics.error} retry={() => metrics.retry()} />
      )}
      {rows.length > 0 && <FigureGrid figures={rows} />}
      <button
        type="button"
        className="market-view__toggle"
        aria-expanded={isFull}
        onClick={() => onFullChange(!isFull)}
      >
        {t('shellUi.mobileMarket.fullData')}
        <Icon icon={ChevronDown} aria-hidden />
      </button>
      {isFull && (
        <LateBoundary screen={MarketTab} fallback={<LoadingFallback label={t('shellUi.mobileMarket.detailLoading')} />}>
          <MarketTab {...status} visible={visible} hasHead={false} />
        </LateBoundary>
      )}
    </div>
  )
}

/**
 * The currency is worked out by the caller, which prefers the one the metrics report to the one
 * derived from the instrument.
 */
interface HeroProps {
  status: ReturnType<typeof useMarketDataStatus>
  currency: string | undefined
  logo: string | undefined
}

/** The sheet's title has the name. */
function Hero({ status, currency, logo }: HeroProps) {
  const { currentSymbol: stock, lastCandle, quoteSnapshot, change, changePercent, freshnessTag } = status
  if (!stock) return null
  // The last close fills in for a missing quote price, whatever the timeframe. The change comes
  // from the status and not from this price, and is left out unless both the amount and the
  // percentage are finite. Its amount is written with the decimals of the price, so that the two
  // line up in precision.
  const price = quoteSnapshot?.price ?? lastCandle?.close
  const decimals = instrumentPriceDecimals(price ?? 0, stock.market, stock.code)
  return (
    <header className="market-view__hero" data-sign={Math.sign(change ?? 0)}>
      <CompanyLogo url={logo} />
      {PRICED_TYPES.includes(stock.type) && currency && <small>{currency}</small>}
      <strong>{formatInstrumentPrice(price, stock.market, stock.code)}</strong>
      {isFiniteNumber(change) && isFiniteNumber(changePercent) && (
        <span>
          {withRealMinus(formatChangeText(change, decimals))} {withRealMinus(formatPercentLabel(changePercent))}
        </span>
      )}
      {freshnessTag && freshnessTag.level !== 'realtime' && <Badge>{freshnessTag.text}</Badge>}
    </header>
  )
}

/**
 * Labels serve as React keys in the grid, so they must differ within one list.
 */
interface Figure {
  label: string
  value: string
  /** 1 above the day's basis, -1 below it. */
  sign?: number
}

function FigureGrid({ figures }: { figures: readonly Figure[] }) {
  return (
    <dl className="market-view__figures">
      {figures.map(({ label, value, sign }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd data-sign={sign}>{value}</dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * The three prices are signed against the day's basis: with a basis of 10, an open of 10.5 gets 1,
 * a low of 9.8 gets -1 and a high of exactly 10 gets 0. A missing basis also gives 0, so nothing
 * is marked as up or down.
 */
function dayRows(stock: StockInfo, day: DayFigures, t: Translate): Figure[] {
  const price = (value: number | undefined) => formatInstrumentPrice(value, stock.market, stock.code)
  const against = (value: number) => (day.basis ? Math.sign(value - day.basis) : 0)
  return [
    { label: t('marketIntel.quote.open'), value: price(day.open), sign: against(day.open) },
    { label: t('marketIntel.quote.high'), value: price(day.high), sign: against(day.high) },
    { label: t('marketIntel.quote.low'), value: price(day.low), sign: against(day.low) },
    ...(day.turnover === undefined || hasNoCentralizedVolume({ symbolCode: stock.code })
      ? []
      : [{ label: t('marketIntel.quote.turnover'), value: formatTurnoverText(day.turnover) }]),
    { label: t('marketIntel.quote.range'), value: formatPercent2(day.amplitudePercent) },
    { label: t(basisLabelKey(stock)), value: price(day.basis) },
  ]
}

/**
 * The trailing twelve month ratios are preferred, and `??` moves on to the plain ones only for
 * null or undefined. A value that isn't finite shows the missing mark, so the grid keeps its eight
 * rows whatever the data lacks.
 */
function dailyRows(daily: DailyBasic, t: Translate): Figure[] {
  const ratio = (value: MaybeNumber) => (isFiniteNumber(value) ? formatFixed(value, 2) : MISSING_NUMBER)
  return [
    { label: t('marketIntel.quote.turnoverRate'), value: formatPercent2(daily.turnoverRate) },
    { label: t('marketIntel.quote.volumeRatio'), value: ratio(daily.volumeRatio) },
    { label: t('marketIntel.quote.pe'), value: ratio(daily.peTtm ?? daily.pe) },
    { label: t('marketIntel.quote.pb'), value: ratio(daily.pb) },
    { label: t('marketIntel.quote.marketCap'), value: marketValueText(daily.totalMv) },
    { label: t('marketIntel.quote.floatCap'), value: marketValueText(daily.circMv) },
    { label: t('marketIntel.common.dividendYield'), value: formatPercent2(daily.dvTtm) },
    { label: t('marketIntel.quote.ps'), value: ratio(daily.psTtm ?? daily.ps) },
  ]
}

/**
 * A market cap that can't be formatted drops its row. A known currency goes into the label and not
 * the value, as in "Market cap (USD)".
 */
function metricRows(metrics: KeyMetrics, t: Translate): Figure[] {
  const marketCap = formatCompactMarketCap(metrics)
  const label = t('marketIntel.quote.marketCap')
  return [
    ...(marketCap ? [{ label: metrics.currency ? `${label} (${metrics.currency})` : label, value: marketCap }] : []),
    ...buildKeyMetricRows(metrics, t),
  ]
}
