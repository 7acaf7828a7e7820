import { ChevronDown, ChevronRight, Plus, Wallet } from 'lucide-react'
import { memo, useCallback, useEffect, useMemo, useState } from 'react'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { AddHoldingDialog } from '#features/holdings/adding/AddHoldingDialog.tsx'
import { CapitalDialog } from '#features/holdings/capital/CapitalDialog.tsx'
import {
  formatHoldingNumber,
  formatSignedAmount,
  sharedDecimals,
  valueTone,
} from '#features/holdings/holdingNumbers.ts'
import '#features/holdings/holdingNumbers.css'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import type { FormRequest } from '#features/holdings/trades/TradeHistory.tsx'
import { TradeHistoryDialog } from '#features/holdings/trades/TradeHistoryDialog.tsx'
import { useQuoteClock } from '#features/watchlist/quotes/useWatchlistQuotes.ts'
import { instrumentDisplayName, useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import { useQuote, useQuotes } from '#market-data/quotes/useQuote.ts'
import { useMobileWatchlistQuotes } from '#market-data/quotes/watchlist/useMobileWatchlistQuotes.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { UNDO_TOAST_MS } from '#state/review/model/model.ts'
import { LEDGER_OUTBOX_KINDS } from '#state/review/outbox/ReviewOutboxEntry.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { heldInstrumentsOf, pricedRowOf, type HeldInstrument } from './heldInstruments.ts'
import { HoldingRowMenu, type HoldingAction } from './HoldingRowMenu.tsx'
import { sumPaneTotals } from './liveHoldingQuote.ts'
import { useRawCloses, type RawCloses } from './useRawCloses.ts'
import './WatchlistHoldingsPane.css'

type OpenDialog = { kind: 'add' | 'capital' } | { kind: 'trades'; id: string; request?: FormRequest | undefined }

const REQUESTS: Partial<Record<HoldingAction, FormRequest>> = {
  buy: { kind: 'trade', side: 'buy' },
  sell: { kind: 'trade', side: 'sell' },
  dividend: { kind: 'dividend', side: 'buy' },
}

/** What the user holds, at live prices. It stands beside the watchlist's groups. Each user has a pane of their own. */
export function WatchlistHoldingsPane() {
  return <HoldingsPane key={useAuthStore((auth) => (auth.isLoggedIn ? auth.user?.id : undefined))} />
}

function HoldingsPane() {
  const { t } = useI18n()
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  const isLoaded = useReviewWorkspaceStore((review) => Object.keys(review.hydratedDates).length > 0)
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  const held = useMemo(() => heldInstrumentsOf(holdings), [holdings])
  const sold = useMemo(() => holdings.filter(({ deletedAt, status }) => !deletedAt && status === 'closed'), [holdings])
  const closes = useRawCloses(held)
  const nowMs = useQuoteClock(MINUTE_MS)
  useMobileWatchlistQuotes(held.map(({ stock }) => stock))
  useEffect(() => void useReviewWorkspaceStore.getState().hydrateFromCloud(), [])

  const act = useCallback(
    (id: string, action: HoldingAction) => {
      if (action === 'delete') deleteWithUndo(id, t)
      else setDialog({ kind: 'trades', id, request: REQUESTS[action] })
    },
    [t],
  )
  const opened = dialog?.kind === 'trades' && holdings.find(({ id, deletedAt }) => id === dialog.id && !deletedAt)
  const isEmpty = held.length === 0 && sold.length === 0

  return (
    <div className="holdings-pane">
      <LedgerStatus />
      {isEmpty && !isLoaded && <SkeletonRows />}
      {isEmpty && isLoaded && (
        <EmptyState
          icon={<Icon icon={Wallet} size="lg" />}
          title={t('holdingDay.pane.empty')}
          description={t('holdingDay.pane.emptyHint')}
          action={{ label: t('reviewFlow.addHolding.title'), onClick: () => setDialog({ kind: 'add' }) }}
        />
      )}
      {!isEmpty && (
        <>
          <div className="holdings-pane__head">
            <div className="holdings-pane__totals">
              {[...new Set(held.map(({ currency }) => currency))].map((currency, _index, currencies) => (
                <Totals
                  key={currency}
                  held={held.filter((own) => own.currency === currency)}
                  currency={currencies.length > 1 ? currency : undefined}
                  nowMs={nowMs}
                  closes={closes}
                />
              ))}
            </div>
            <IconButton
              size="sm"
              icon={<Icon icon={Plus} />}
              title={t('reviewFlow.addHolding.title')}
              aria-label={t('reviewFlow.addHolding.title')}
              onClick={() => setDialog({ kind: 'add' })}
            />
            <IconButton
              size="sm"
              icon={<Icon icon={Wallet} />}
              title={t('reviewFlow.capital.aria')}
              aria-label={t('reviewFlow.capital.aria')}
              onClick={() => setDialog({ kind: 'capital' })}
            />
          </div>
          <div className="holdings-pane__list">
            <ul className="holdings-pane__rows">
              {held.length > 0 && (
                <li className="holding-row holding-row--head" aria-hidden>
                  <span>{t('holdingDay.pane.quantity')}</span>
                  <span>{t('holdingDay.pane.value')}</span>
                  <span>{t('holdingDay.pane.profit')}</span>
                </li>
              )}
              {held.map((own) => (
                <HoldingRow
                  key={own.holding.id}
                  held={own}
                  nowMs={nowMs}
                  closes={closes.get(own.holding.id)}
                  onAction={act}
                />
              ))}
            </ul>
            {sold.length > 0 && <SoldHoldings sold={sold} onAction={act} />}
          </div>
        </>
      )}
      {dialog?.kind === 'add' && <AddHoldingDialog onClose={() => setDialog(null)} />}
      {dialog?.kind === 'capital' && <CapitalDialog onClose={() => setDialog(null)} />}
      {dialog?.kind === 'trades' && opened && (
        <TradeHistoryDialog
          holding={opened}
          initialRequest={dialog.request}
          currentQuote={priceTextOf(held.find(({ holding }) => holding === opened))}
          onClose={() => setDialog(null)}
        />
      )}
    </div>
  )
}

/** Says what is stored only on this device, and who gets no prices. */
function LedgerStatus() {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const error = useReviewWorkspaceStore((review) => review.cloudError)
  const isOwed = useReviewWorkspaceStore(({ outbox }) => outbox.some(({ kind }) => LEDGER_OUTBOX_KINDS.has(kind)))
  if (!isSignedIn) {
    return (
      <div className="watchlist__line">
        <span>{t('holdingDay.pane.signIn')}</span>
        <Button size="xs" variant="ghost" onClick={() => requestLogin()}>
          {t('rightPanel.watchlist.signIn')}
        </Button>
      </div>
    )
  }
  if (!error) return null
  const textKey = isOwed
    ? 'reviewFlow.holdingsStep.cloudError.pending'
    : 'reviewFlow.holdingsStep.cloudError.unavailable'
  return (
    <div className="watchlist__line watchlist__line--failure" role="alert">
      <span>{t(textKey, { error })}</span>
      <Button size="xs" variant="ghost" onClick={() => void useReviewWorkspaceStore.getState().hydrateFromCloud()}>
        {t('common.retry')}
      </Button>
    </div>
  )
}

interface TotalsProps {
  held: readonly HeldInstrument[]
  /** Named only beside others. */
  currency: string | undefined
  nowMs: number
  closes: ReadonlyMap<string, RawCloses>
}

function Totals({ held, currency, nowMs, closes }: TotalsProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const quotes = useQuotes(held.map(({ stock }) => stock))
  const rows = held.map((own) => {
    const quote = isSignedIn ? (quotes[toQualifiedCode(own.stock)] ?? null) : null
    return pricedRowOf(own, quote, nowMs, closes.get(own.holding.id))
  })
  const { todayPnl, marketValue, pnl } = sumPaneTotals(rows)
  return (
    <section className="holdings-total">
      <span>{[t('holdingDay.pane.today'), currency].filter(Boolean).join(' · ')}</span>
      <strong className={`hv-${valueTone(todayPnl)}`}>{signedOr(todayPnl)}</strong>
      <span>
        {t('reviewFlow.holdingsStep.summary.marketValue')}{' '}
        <b>{marketValue === null ? MISSING_NUMBER : formatHoldingNumber(marketValue)}</b>
      </span>
      <span>
        {t('holdingDay.pane.total')} <b className={`hv-${valueTone(pnl)}`}>{signedOr(pnl)}</b>
      </span>
    </section>
  )
}

interface HoldingRowProps {
  held: HeldInstrument
  nowMs: number
  closes: RawCloses | undefined
  onAction: (id: string, action: HoldingAction) => void
}

/** A click shows the chart, as in the watchlist. A tick renders only the rows whose price moved. */
const HoldingRow = memo(function HoldingRow({ held, nowMs, closes, onAction }: HoldingRowProps) {
  const { nameOf } = useInstrumentNames()
  const { stock, holding } = held
  const stored = useQuote(stock)
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const isHidden = useAppStore((state) => isReplayed(state, stock))
  const isCurrent = useAppStore((state) => isSameInstrument(selectCurrentStock(state), stock))
  const row = pricedRowOf(held, isSignedIn && !isHidden ? stored : null, nowMs, closes)
  const name = nameOf(stock)
  return (
    <li className="holding-row" data-current={isCurrent || undefined}>
      <button type="button" aria-current={isCurrent} onClick={() => void selectChartSymbol(stock)}>
        <span title={`${name} · ${holding.symbol}`}>
          {name}
          <small>{formatHoldingNumber(row.quantity, sharedDecimals([row.quantity]))}</small>
        </span>
        <span>
          {row.marketValue === null ? MISSING_NUMBER : formatHoldingNumber(row.marketValue)}
          <small>{formatInstrumentPrice(row.price, stock.market, stock.code)}</small>
        </span>
        <span className={`hv-${valueTone(row.todayPnl)}`}>
          {signedOr(row.todayPnl)}
          <small className={`hv-${valueTone(row.pnl)}`}>{signedOr(row.pnl)}</small>
        </span>
      </button>
      <HoldingRowMenu name={name} onAction={(action) => onAction(holding.id, action)} />
    </li>
  )
})

/** Finished holdings keep their trades, which may have to be put right. */
function SoldHoldings({ sold, onAction }: { sold: readonly Holding[]; onAction: HoldingRowProps['onAction'] }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const [isOpen, setOpen] = useState(false)
  return (
    <section>
      <button type="button" className="holdings-pane__section" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
        {t('holdingDay.pane.sold')}
        <span>{sold.length}</span>
      </button>
      {isOpen && (
        <ul>
          {sold.map((holding) => {
            const name = nameOf(holdingInstrument(holding))
            const { realizedPnl } = computePositionFromTrades(ledgerTradesOf(holding))
            return (
              <li key={holding.id} className="holding-row holding-row--sold">
                <button type="button" onClick={() => onAction(holding.id, 'trades')}>
                  <span title={holding.symbol}>{name}</span>
                  <span className={`hv-${valueTone(realizedPnl)}`}>{signedOr(realizedPnl)}</span>
                </button>
                <HoldingRowMenu name={name} onAction={(action) => onAction(holding.id, action)} />
              </li>
            )
          })}
        </ul>
      )}
    </section>
  )
}

function signedOr(value: number | null): string {
  return value === null ? MISSING_NUMBER : formatSignedAmount(value)
}

function priceTextOf(held: HeldInstrument | undefined): string | undefined {
  const price = held && selectQuote(held.stock)?.price
  return price ? formatInstrumentPrice(price, held.stock.market, held.stock.code) : undefined
}

function deleteWithUndo(id: string, t: ReturnType<typeof useI18n>['t']): void {
  const review = useReviewWorkspaceStore.getState()
  const holding = review.holdings.find((own) => own.id === id)
  const name = holding ? instrumentDisplayName(holdingInstrument(holding)) : ''
  review.deleteHolding(id)
  notify.info(t('holdingDay.pane.deleted', { name }), {
    duration: UNDO_TOAST_MS,
    action: {
      label: t('reviewFlow.holdingsStep.action.restore'),
      onClick: () => useReviewWorkspaceStore.getState().updateHolding(id, { deletedAt: null }),
    },
  })
}
