/*
 * Lays out the order flow panel: a switch of two or three segments, and below it the content of
 * the chosen one. Book and trades both come from a single LiveFlow, which stays mounted while the
 * segment changes and goes when the tab is hidden or the user signs out. The third segment depends
 * on the instrument and is rendered without regard to sign-in here, whereas the other two give way
 * to a login prompt.
 */
import { memo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { FutHoldingSummaryPanel } from '#features/market/futures/FutHoldingSummaryPanel.tsx'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { supportsChipData } from '#market-data/reference/companies/coverage.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isCnFuturesSymbol } from '#packages/core/markets/sessions/futures/mainlandFutures.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { FlowBody, FlowSection } from './FlowSection.tsx'
import { LiveFlow } from './LiveFlow.tsx'
import { MoneyFlowSurface } from './money-flow/MoneyFlowSurface.tsx'
import './OrderFlowTab.css'

type Segment = 'book' | 'trades' | 'money'

interface OrderFlowTabProps {
  currentSymbol: StockInfo
  /** A hidden tab follows nothing. */
  visible: boolean
}

/** Who trades the instrument of the chart now, and who has traded it over the last weeks, where that is published. */
export const OrderFlowTab = memo(function OrderFlowTab({ currentSymbol: stock, visible }: OrderFlowTabProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  // The wish is kept apart from what is shown, so an instrument without the third segment doesn't
  // overwrite it.
  const [wanted, setWanted] = useKeptChoice<Segment>('order flow', 'book')
  const money = describeMoney(stock)
  // With 'money' wanted, an index shows 'book'; on going back to an A-share, the money flows are
  // there again, since `wanted` still says 'money'.
  const segment = wanted === 'money' && !money ? 'book' : wanted
  const segments: { value: Segment; label: string }[] = [
    { value: 'book', label: t('panelExtras.orderFlow.segmentBook') },
    { value: 'trades', label: t('panelExtras.orderFlow.segmentTrades') },
    ...(money ? [{ value: 'money' as const, label: t(`panelExtras.orderFlow.${money}`) }] : []),
  ]
  return (
    <div className="order-flow">
      <Segmented
        fullWidth
        aria-label={t('panelExtras.orderFlow.segmentsAria')}
        options={segments}
        value={segment}
        onChange={setWanted}
      />
      {/* It goes on behind the money, so that its lists have no gap. */}
      {visible && isSignedIn && <LiveFlow stock={stock} segment={segment === 'money' ? undefined : segment} />}
      {!isSignedIn && segment !== 'money' && (
        <FlowBody>
          <LoginToViewState />
        </FlowBody>
      )}
      {visible && segment === 'money' && (
        <FlowBody>{money === 'segmentMoney' ? <MoneyFlowSurface symbol={stock} /> : <Positions />}</FlowBody>
      )}
    </div>
  )
})

/**
 * The panel is given no instrument here, so a change of `currentSymbol` doesn't reach it through
 * props.
 */
function Positions() {
  const { t } = useI18n()
  return (
    <FlowSection title={t('panelExtras.futures.summaryTitle')}>
      <FutHoldingSummaryPanel />
    </FlowSection>
  )
}

/** The last segment: the money flows of A-shares, or the positions in mainland futures. */
function describeMoney(stock: StockInfo): 'segmentMoney' | 'segmentPositions' | undefined {
  // The first match wins, and undefined removes the third segment altogether.
  if (supportsChipData(stock)) return 'segmentMoney'
  return isCnFuturesSymbol(stock.market, stock.code) ? 'segmentPositions' : undefined
}
