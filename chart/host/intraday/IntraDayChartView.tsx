/*
 * Shows an instrument's minutes in place of a candle chart, or a sign-in notice to a user who is
 * not signed in. A feed reports its state to the live part, which derives from it the header
 * prices, the auction strip and what fills the plot: a skeleton, an error, an empty notice or the
 * chart. The height of the plot decides how many indicator panels fit, and the workspace's
 * indicators are computed on the same minutes and passed into the chart option. The number of days
 * is shared by all views through a small store.
 */
import { ChartLine } from 'lucide-react'
import { useEffect, useMemo, useRef, useState, type ReactNode } from 'react'
import { create } from 'zustand'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatChangeText, formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { currentChartTheme } from '#chart/host/controller/followWorkspace.ts'
import { computeIndicators } from '#chart/host/indicators/computeIndicators.ts'
import { ChartSkeleton } from '#chart/host/notices/ChartSkeleton.tsx'
import { SignInState } from '#chart/host/notices/SignInState.tsx'
import { QuickSymbolSearch } from '#chart/host/quick-search/QuickSymbolSearch.tsx'
import { useBoxFact } from '#chart/host/useBoxFact.ts'
import { useChartStop } from '#chart/host/useChartStop.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { SUB_INDICATOR_TYPE_SET } from '#packages/core/indicators/indicatorMeta.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { buildIntradayChartOption } from './buildIntradayChartOption.ts'
import { CallAuctionStrip, Figure } from './CallAuctionStrip.tsx'
import type { HeaderOhlc } from './headerOhlc.ts'
import { IntradayFeed, type IntradayPicture, type IntradayState } from './IntradayFeed.ts'
import type { IntradayIndicator } from './intradayIndicators.ts'
import { minutesIn, shownMinutes } from './shownMinutes.ts'
import './IntraDayChartView.css'

const DAY_COUNTS = [1, 2, 3, 4, 5]
/** A panel must be high enough to read, so the view takes one for each step of its height beyond the first, in CSS px. */
const INDICATOR_PANELS = { stepPx: 150, most: 4 }
/**
 * The order of these keys is the order in which the header prints the prices.
 */
const PRICE_LABELS = {
  open: 'renderUi.chart.ohlcOpen',
  high: 'renderUi.chart.ohlcHigh',
  low: 'renderUi.chart.ohlcLow',
  close: 'renderUi.chart.ohlcClose',
} as const

interface IntraDayChartViewProps {
  symbol: StockInfo
  chartIndex?: number
  isActive?: boolean
  /** The children lie over the plot, as the watermarks do. */
  children?: ReactNode
}

interface PlotProps {
  symbol: StockInfo
  picture: IntradayPicture
  hasAuction: boolean
  panelCount: number
}

/** All cells show the same number of days. */
const useDayCount = create(() => 1)
storeStartsFresh(useDayCount)

/** An instrument's price minute by minute, over its last one to five trading days. It takes a chart's place. */
export function IntraDayChartView({ symbol, chartIndex = 0, isActive = false, children }: IntraDayChartViewProps) {
  const { t } = useI18n()
  const rootRef = useRef<HTMLDivElement>(null)
  const stop = useChartStop(chartIndex, isActive)
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  // Quick search belongs to the active cell and gives way while the stock picker is open.
  const isPickerOpen = useAppStore((state) => state.stockPickerOpen)
  // The class name stands after the spread, so that the one from `stop` is joined with the view's
  // own and not overwritten. The key on the live part makes React mount it anew for another
  // instrument, so no picture of the previous one remains. Without a sign-in it is not mounted,
  // and no feed starts.
  return (
    <div ref={rootRef} {...stop} className={classNames('intraday', stop.className)}>
      {isSignedIn ? (
        <LiveDays key={canonicalSymbolKey(symbol)} symbol={symbol} chartIndex={chartIndex}>
          {children}
        </LiveDays>
      ) : (
        <SignInState
          className="intraday__state"
          title={t('chartUi.intraday.needsSignIn')}
          description={t('chartUi.intraday.needsSignInHint')}
        />
      )}
      {isActive && !isPickerOpen && <QuickSymbolSearch chartIndex={chartIndex} rootRef={rootRef} />}
    </div>
  )
}

function LiveDays({
  symbol,
  chartIndex,
  children,
}: Pick<IntraDayChartViewProps, 'symbol' | 'children'> & { chartIndex: number }) {
  const { t } = useI18n()
  const dayCount = useDayCount()
  // Undefined until the feed reports for the first time, and again after a reload.
  const [state, setState] = useState<IntradayState>()
  // The element is held in state and not in a ref, because its arrival must cause a render for the
  // height to be measured.
  const [plotBox, setPlotBox] = useState<HTMLElement | null>(null)
  // The first 150 px belong to the price pane. A plot 450 px high gives 3 - 1 = 2 panels, one
  // below 300 px gives none, and from 750 px on the count stays at 4.
  const panelCount = useBoxFact(plotBox, ({ height }) =>
    clamp(Math.floor(height / INDICATOR_PANELS.stepPx) - 1, 0, INDICATOR_PANELS.most),
  )
  const [attempt, setAttempt] = useState(0)
  // Each change of instrument, day count or attempt disposes the old feed before a new one starts.
  // The symbol is compared by identity, so a new object with the same code restarts the feed as
  // well. The state is not cleared here: after a change of day count the earlier picture stays
  // until the new feed reports.
  useEffect(() => {
    const feed = new IntradayFeed(symbol, dayCount, setState)
    return () => feed.dispose()
  }, [symbol, dayCount, attempt])

  // Publishes the minutes under the chart's id for readers outside this view. It also runs for a
  // missing or failed state, so `minutesIn` has to accept both. `void` keeps the effect from
  // returning a value, which React would take for a cleanup.
  useEffect(() => void shownMinutes.set(chartIdOf(chartIndex), minutesIn(state)), [chartIndex, state])

  // Clearing the state brings the skeleton back, and the new attempt number is what makes the
  // effect build another feed.
  const reload = () => {
    setState(undefined)
    setAttempt(attempt + 1)
  }
  const picture = state?.ok ? state.picture : undefined
  // Other instruments of the same markets, such as indices, get no strip and no auction in the
  // chart option.
  const hasAuction = isAShareMarket(symbol.market) && symbol.type === 'stock'
  const pastDate = pastDateOf(symbol, picture?.date)
  // The plot's box stays mounted through all four states, so its height is known before the chart
  // comes. A picture without a date has no minutes to draw, hence the empty notice.
  return (
    <>
      <div className="intraday__header">
        {pastDate && <span className="intraday__figures intraday__date">{pastDate}</span>}
        {picture?.header && <DayPrices symbol={symbol} prices={picture.header} />}
        <Segmented
          size="xs"
          className="intraday__days"
          aria-label={t('chartUi.intraday.dayCount')}
          options={DAY_COUNTS.map((count) => ({ value: String(count), label: t('chartUi.intraday.days', { count }) }))}
          value={String(dayCount)}
          onChange={(count) => useDayCount.setState(Number(count))}
        />
      </div>
      {hasAuction && picture?.date && (
        <CallAuctionStrip
          symbol={symbol}
          chartIndex={chartIndex}
          date={picture.date}
          pastDate={pastDate}
          sessionOpen={picture.sessionOpens.get(picture.date)}
          prevClose={picture.header?.preClose}
        />
      )}
      <div ref={setPlotBox} className="intraday__plot">
        {!state ? (
          <ChartSkeleton />
        ) : !state.ok ? (
          <ErrorState
            className="intraday__state"
            message={t('chartUi.chartShell.loadFailed')}
            detail={state.message}
            onRetry={reload}
          />
        ) : !state.picture.date ? (
          <EmptyState
            className="intraday__state"
            icon={<Icon icon={ChartLine} size="lg" />}
            title={t('chartUi.intraday.noMinutes')}
            action={{ label: t('chartUi.chartShell.reload'), onClick: reload }}
          />
        ) : (
          <>
            <Plot symbol={symbol} picture={state.picture} hasAuction={hasAuction} panelCount={panelCount} />
            {children}
          </>
        )}
      </div>
    </>
  )
}

/** The day that is shown, if the market has opened since: the last one of a suspended share must not pass for today. */
function pastDateOf(symbol: StockInfo, date: string | undefined): string | undefined {
  // The dates are compared as text, so both must be written in the same form with the year first.
  // With 2026-03-03 as the last opened day, 2026-03-02 is returned and 2026-03-03 is not.
  const lastOpened = dateKeyOfDay(tradingScheduleOf(symbol).lastOpenedDay(Date.now()))
  return date && date < lastOpened ? date : undefined
}

function DayPrices({ symbol: { market, code }, prices }: { symbol: StockInfo; prices: HeaderOhlc }) {
  const { t } = useI18n()
  const { close, preClose } = prices
  // Each price is coloured against the previous close, not against the open: with a close of 10
  // before, a low of 9 gives -1 and a high of 14 gives 1. A missing price or previous close gives
  // 0.
  const directionOf = (price: number | undefined) => (price && preClose ? Math.sign(price - preClose) : 0)
  const names = Object.keys(PRICE_LABELS) as (keyof typeof PRICE_LABELS)[]
  // The change needs both closes. It is written with the decimals of the close, so 12.00 after
  // 10.00 reads +2.00 and +20.00%.
  return (
    <div className="intraday__figures intraday__prices">
      {names.map((name) => (
        <Figure
          key={name}
          label={t(PRICE_LABELS[name])}
          text={formatInstrumentPrice(prices[name], market, code)}
          direction={directionOf(prices[name])}
        />
      ))}
      {close && preClose && (
        <Figure
          text={`${withRealMinus(formatChangeText(close - preClose, instrumentPriceDecimals(close, market, code)))}  ${formatChartPercent(percentFromBase(close, preClose))}`}
          direction={directionOf(close)}
        />
      )}
    </div>
  )
}

function Plot({ symbol, picture, hasAuction, panelCount }: PlotProps) {
  // The option holds texts and colours, so these three render it anew.
  useI18n()
  useThemeStore()
  useAppStore((state) => state.themeOverrides)
  const configs = useAppStore((state) => state.indicators)
  // The memo spares the computation when only the theme or the language changes. A new picture or
  // another panel count does compute again.
  const indicators = useMemo(
    () => intradayIndicatorsOf(configs, picture, symbol, panelCount),
    [configs, picture, symbol, panelCount],
  )
  // The option is built in each render, because the theme is read by a plain call that no
  // dependency list would notice.
  const option = buildIntradayChartOption({ symbol, picture, theme: currentChartTheme(), indicators, hasAuction })
  // A merged option keeps an open tooltip, but it cannot take a series or a pane away. Then the chart is built anew.
  const structure = [option.grid.length, ...option.series.map(({ id }) => id)].join()
  return <BaseChart key={structure} option={option} height="100%" lazyUpdate={false} />
}

/**
 * Chooses the indicators that fit and returns them with their results, in the order of the
 * workspace's list.
 */
export function intradayIndicatorsOf(
  configs: readonly IndicatorConfig[],
  { earlierBars, bars }: Pick<IntradayPicture, 'earlierBars' | 'bars'>,
  symbol: StockInfo,
  panelCount: number,
): IntradayIndicator[] {
  // A missing or empty list of timeframes allows all of them; otherwise it must name `intraday`.
  const isShown = ({ type, visible, visibleTimeframes: only }: IndicatorConfig) =>
    SUB_INDICATOR_TYPE_SET.has(type) && visible !== false && (!only?.length || only.includes('intraday'))
  // When more are eligible than fit, the first ones in the list win. With a panel count of 0
  // nothing is shown.
  const shown = configs.filter(isShown).slice(0, panelCount)
  // The others are computed only where a shown one takes its values from them.
  const entries = configs.map((config) => (shown.includes(config) ? config : { ...config, visible: false }))
  // Nothing aborts this run; the signal is there because the computation takes one.
  const { signal } = new AbortController()
  // The earlier minutes go in front, so that an indicator that looks back has values from the
  // first shown minute on. The prefix keeps the symbol key apart from the bare code that the
  // candle chart passes.
  const { results } = computeIndicators({
    entries,
    bars: toBarColumns([...earlierBars, ...bars]),
    symbolKey: `intraday:${symbol.code}`,
    signal,
  })
  // Results are looked up by the config object itself, which is why shown configs were passed on
  // uncopied. Only results that are ready at once are used; a config without one gets no panel.
  return shown.flatMap((config) => (results.has(config) ? { config, result: results.get(config)! } : []))
}
