/*
 * Follows the order flow of one instrument and shows it as an overview or as lists of trades.
 * LiveFlow holds the only subscription and hands the current view down, so the parts below it are
 * drawn from the same state. The overview derives its figures from that view once and shares them
 * between the bar, the facts and the question to the assistant. The retry of the feed goes down
 * the same way, to whatever part reports missing data.
 */
import { memo, useMemo, useSyncExternalStore } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { closedSinceText } from '#features/market/closedSinceText.ts'
import { FactList } from '#features/market/panelParts.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import type { FlowTotals } from '#packages/core/wire/stream.ts'
import { askAboutOrderFlow } from './askAboutOrderFlow.ts'
import { CvdChart } from './CvdChart.tsx'
import { buyShareOf, flowFiguresOf, type FlowFigures } from './flowFigures.ts'
import { FlowBody, FlowSection } from './FlowSection.tsx'
import {
  FLOW_PERCENT_DECIMALS,
  fmtPct,
  formatClockShortInZone,
  formatSignedFlowNumber,
  orderFlowEmptyTradesText,
  toQuotedVolume,
} from './flowTexts.ts'
import { OrderBook } from './OrderBook.tsx'
import { latestTrades, orderFlowFeedOf, type OrderFlowViewState } from './OrderFlowFeed.ts'
import { OrderFlowPlaceholder } from './OrderFlowPlaceholder.tsx'
import { largestVolumeOf, tradeKey, TradeLists, TradeRow } from './TradeLists.tsx'

const LAST_TRADES = 8

interface LiveFlowProps {
  stock: StockInfo
  /** Without one it only follows the market. */
  segment: 'book' | 'trades' | undefined
}

export function LiveFlow({ stock: given, segment }: LiveFlowProps) {
  // The feed below depends on the identity of this object. The symbol key decides what counts as
  // another instrument, so an equal object from a new render doesn't start a new feed.
  const stock = useStableValue(given, canonicalSymbolKey(given))
  const feed = useMemo(() => orderFlowFeedOf(stock, realtimeDataManager), [stock])
  // React calls both functions without their object, so neither may rely on `this`. getView has to
  // return the same object until something changes, or React would render without end.
  const view = useSyncExternalStore(feed.subscribe, feed.getView)
  if (segment === 'book') return <FlowOverview stock={stock} view={view} retry={feed.retry} />
  // Without a segment nothing is drawn, but the hook above has subscribed already, so the feed
  // keeps running.
  return segment && <TradeLists stock={stock} view={view} retry={feed.retry} />
}

interface FlowOverviewProps {
  stock: StockInfo
  view: OrderFlowViewState
  retry: () => void
}

function FlowOverview({ stock, view, retry }: FlowOverviewProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // Derived at each render from the same view as the rest, so the shares and the balance can't lag
  // behind the book and the trades.
  const figures = flowFiguresOf(view)
  const zone = marketTimeZone(stock)
  // The rows further down are measured against the largest of these few trades, not against the
  // largest of the session.
  const trades = latestTrades(view, LAST_TRADES)
  // largeOrderCount may be null, and then the length of the list stands in. Until there is trade
  // data, neither is shown, so that a 0 isn't taken for a known figure.
  const { restingSince, statisticsFrom, netBuyVolume, vwapDeviation, largeOrderCount, largeOrders, hasTradeData } = view
  // A null restingSince means the market is open, and the note then tells from when the statistics
  // count, if that is known. In a resting market it tells since when it is closed.
  const note =
    restingSince === null
      ? statisticsFrom !== null &&
        t('panelExtras.orderFlow.statisticsFrom', { time: formatClockShortInZone(statisticsFrom, zone) })
      : closedSinceText(restingSince, zone)
  // Without a share, a net volume of 0 would look like an even market, so the missing sign is
  // shown instead. The assistant can still be asked as long as there is a book.
  const hasFlow = figures.buyShare !== null
  return (
    <FlowBody>
      <FlowSection
        title={t('panelExtras.orderFlow.sidesTitle')}
        note={
          <>
            {note}
            <AskAiButton
              mark
              scene="orderflow"
              target={nameOf(stock)}
              disabled={!view.hasDepthData && !hasFlow}
              onAsk={() => askAboutOrderFlow(stock, view, figures, t)}
            />
          </>
        }
      >
        <SharesBar {...figures} lastMinute={view.windowMinute} lastHour={view.windowHour} />
        <FactList
          facts={[
            {
              label: t('panelExtras.orderFlow.netBuying'),
              value: (
                <span data-sign={Math.sign(netBuyVolume)}>
                  {hasFlow
                    ? withRealMinus(formatSignedFlowNumber(toQuotedVolume(netBuyVolume, stock)))
                    : MISSING_NUMBER}
                </span>
              ),
            },
            { label: t('panelExtras.orderFlow.balance'), value: <Signed value={figures.imbalance} /> },
            { label: t('panelExtras.orderFlow.vwapDeviation'), value: <Signed value={vwapDeviation} /> },
            {
              label: t('panelExtras.orderFlow.largeTrades'),
              value: hasTradeData ? (largeOrderCount ?? largeOrders.length) : MISSING_NUMBER,
            },
          ]}
        />
      </FlowSection>
      <OrderBook stock={stock} view={view} isOpen={restingSince === null} retry={retry} />
      <FlowSection title={t('panelExtras.orderFlow.cvdTitle')}>
        <CvdChart stock={stock} points={view.cvd} timeZone={zone} />
      </FlowSection>
      <FlowSection title={t('panelExtras.orderFlow.lastTrades')}>
        {trades.length > 0 ? (
          <ul className="trade-list">
            {trades.map((trade) => (
              <li key={tradeKey(trade)}>
                <TradeRow trade={trade} largestVolume={largestVolumeOf(trades)} stock={stock} timeZone={zone} />
              </li>
            ))}
          </ul>
        ) : (
          <OrderFlowPlaceholder
            stock={stock}
            message={orderFlowEmptyTradesText(restingSince === null, view.tradesTimedOut, t)}
            onRetry={view.tradesTimedOut ? retry : undefined}
          />
        )}
      </FlowSection>
    </FlowBody>
  )
}

function Signed({ value }: { value: number | null }) {
  // A figure that isn't known yet goes through both helpers as null, so they have to accept it.
  return <span data-sign={percentSign(value, FLOW_PERCENT_DECIMALS)}>{withRealMinus(fmtPct(value))}</span>
}

/**
 * The figures are spread into single props, so memo compares their values and not the object that
 * holds them. The two windows are compared by identity.
 */
interface SharesBarProps extends FlowFigures {
  lastMinute: FlowTotals | null
  lastHour: FlowTotals | null
}

/** Who began the trades of the session: buyers or sellers. */
const SharesBar = memo(function SharesBar({ buyShare, sellShare, lastMinute, lastHour }: SharesBarProps) {
  const { t } = useI18n()
  // These texts go into the tooltip, in whole percent: 62.4 becomes "62%".
  const shareText = (totals: FlowTotals | null) => {
    // A window that is null stays null here, and buyShareOf may give null too. Both end as the
    // missing sign, while a real share of 0 still reads "0%", which a plain truth test would lose.
    const share = totals && buyShareOf(totals)
    return share === null ? MISSING_NUMBER : `${share.toFixed(0)}%`
  }
  // The visible figures keep one decimal, so 62.44 reads "62.4%". The bar's widths use the
  // unrounded shares.
  const percentText = (share: number | null) => (share === null ? MISSING_NUMBER : `${share.toFixed(1)}%`)
  return (
    <div
      className="sides"
      title={t('panelExtras.orderFlow.recentShares', { minute: shareText(lastMinute), hour: shareText(lastHour) })}
    >
      <span data-sign={buyShare === null ? 0 : 1}>
        {t('panelExtras.orderFlow.bought', { percent: percentText(buyShare) })}
      </span>
      <span data-sign={sellShare === null ? 0 : -1}>
        {t('panelExtras.orderFlow.sold', { percent: percentText(sellShare) })}
      </span>
      <div className="sides__bar" aria-hidden>
        {buyShare !== null && <i data-sign="1" style={{ width: `${buyShare}%` }} />}
        {sellShare !== null && <i data-sign="-1" style={{ width: `${sellShare}%` }} />}
      </div>
    </div>
  )
})
