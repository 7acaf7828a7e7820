/*
 * Shows the ledger's holdings with their live worth, sums them by currency, and opens the dialogs,
 * the screenshot upload and the full view. Holdings come from the review store and are split into
 * three overlapping sets: those that count in the totals, the open ones listed as rows, and the
 * finished ones in a section that unfolds. The pane fetches closes and keeps the clock once for
 * everything below it, while the totals and each row price themselves through their own hooks. Row
 * clicks go to the chart, and menu choices go back up to the dialogs.
 */
import { ChevronDown, ChevronRight, Maximize2, Plus, ScanText, Wallet } from 'lucide-react'
import { memo, useEffect, useMemo, useState } from 'react'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import {
  formatHoldingNumber,
  formatSignedAmount,
  profitDayLabel,
  sharedDecimals,
  valueTone,
} from '#features/holdings/holdingNumbers.ts'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import { LedgerStatus } from '#features/holdings/LedgerStatus.tsx'
import { RecordingStatus } from '#features/holdings/recording/RecordingStatus.tsx'
import { shotPricesOf } from '#features/holdings/recording/recordedRows.ts'
import { recorder, useHoldingDayImport } from '#features/holdings/recording/useHoldingDayImport.ts'
import { useImageDrop } from '#features/holdings/recording/useImageDrop.ts'
import { useHoldingDialogs, type HoldingActionHandler } from '#features/holdings/useHoldingDialogs.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useMobileWatchlistQuotes } from '#market-data/quotes/watchlist/useMobileWatchlistQuotes.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { Listed } from '#features/holdings/view/HoldingsView.tsx'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useLedgerIsKnown, useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { AllHidden } from './AllHidden.tsx'
import { countsInTotals, heldInstrumentsOf, isFinished, isOpenHolding, type HeldInstrument } from './heldInstruments.ts'
import { HoldingRowMenu } from './HoldingRowMenu.tsx'
import { sumPaneTotals } from './holdingValues.ts'
import { useHeldRow, useHeldRows } from './useHeldRows.ts'
import { useRawCloses, type RawCloses } from './useRawCloses.ts'
import './WatchlistHoldingsPane.css'

/**
 * The import stands in a callback, so the full view's code isn't part of what the pane itself
 * loads. That is why it is rendered inside LateBoundary.
 */
const HoldingsPanel = lazyWithRetry(() => import('#features/holdings/view/HoldingsPanel.tsx'), 'HoldingsPanel', {
  displayKey: 'holdingDay.view.title',
})

/** What the user holds, at live prices. It stands beside the watchlist's groups. Each user has a pane of their own. */
export function WatchlistHoldingsPane() {
  // A changed key makes React mount a new pane, so an open full view or unfolded section doesn't
  // pass from one user to the next. Signing out changes the key too, to undefined.
  return <HoldingsPane key={useAuthStore((auth) => (auth.isLoggedIn ? auth.user?.id : undefined))} />
}

function HoldingsPane() {
  const { t } = useI18n()
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  // Tells an empty ledger from one that hasn't arrived. Without it, the pane would say that
  // nothing is held while the holdings are still on their way.
  const isKnown = useLedgerIsKnown()
  const error = useReviewWorkspaceStore((review) => review.cloudError)
  // `open` starts a dialog that belongs to no holding, such as adding one, and `act` takes a
  // holding's id with an action. `act` goes straight to the memoized rows, so they can skip a
  // render only while it stays the same function.
  const { open, act, dialogs } = useHoldingDialogs()
  // Null is closed. An empty object opens the full view without naming a list, and `{ listed:
  // 'hidden' }` opens it on the hidden holdings.
  const [wide, setWide] = useState<{ listed?: Listed } | null>(null)
  const isWide = wide !== null
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const recording = useHoldingDayImport(isSignedIn)
  const { lastConfirmed } = recording
  // The widest set: hidden holdings are in it, and so are sold ones with a trade in the look-back.
  // On 2026-03-20 the limit is 2026-03-08, so a trade of 2026-03-09 still counts and one of the
  // 8th doesn't. Confirming a screenshot builds the set again, since its prices stand in where no
  // quote holds.
  const counted = useMemo(
    () => heldInstrumentsOf(holdings, countsInTotals, shotPricesOf(lastConfirmed)),
    [holdings, lastConfirmed],
  )
  // Filtering `counted` keeps its order by cost and the very same objects. The memoized rows
  // compare `held` by identity, so building new objects here on each render would render every
  // row.
  const held = useMemo(() => counted.filter(({ holding }) => isOpenHolding(holding)), [counted])
  // Taken from all holdings, not from `counted`, because a holding sold long ago is no longer in
  // that set but can still have trades to correct.
  const sold = useMemo(() => holdings.filter(isFinished), [holdings])
  // Matters only when the pane is empty: it chooses between offering to show hidden holdings and
  // offering to add a first one. A hidden holding with nothing left in it doesn't count.
  const areHidden = holdings.some(
    ({ deletedAt, status, quantity }) => !deletedAt && status === 'hidden' && quantity > 0,
  )
  // Keyed by the holding's id and fetched for all that counts, so the totals and the rows work
  // from the same closes.
  const closes = useRawCloses(counted)
  // Time alone can make a quote too old or turn its day into a past one, so the pane renders on
  // the clock as well as on new prices.
  const nowMs = useNowTicker(MINUTE_MS)
  // Asks for more than the listed rows, since hidden holdings need a price for the totals too.
  useMobileWatchlistQuotes(counted.map(({ stock }) => stock))
  // Runs once per mount, and so again for another user. `void` drops the promise, because an
  // effect may return nothing but a cleanup function.
  useEffect(() => void useReviewWorkspaceStore.getState().hydrateFromCloud(), [])

  const canRecord = isSignedIn && recording.canRead
  // The wide view has a zone of its own.
  const drop = useImageDrop<HTMLDivElement>({
    enabled: canRecord && !isWide,
    onFiles: (files) => void recorder.upload(files),
  })

  // Hidden holdings don't make the pane less empty, so the head with its totals can stand above
  // the empty message. While the ledger is unknown the skeleton shows instead, and if an error has
  // come up by then, neither does.
  const isEmpty = held.length === 0 && sold.length === 0

  // Each currency gets totals of its own, as amounts in different currencies can't be added. With
  // holdings in two currencies there are two sections, each with its currency named; with one, the
  // name is left out.
  return (
    <div
      {...drop.rootProps}
      className="holdings-pane holding-drop"
      data-dragging={drop.dragging ? t('holdingDay.drop.here') : undefined}
    >
      <LedgerStatus onOpenTrades={(id) => act(id, 'trades')} />
      {isSignedIn && !isWide && (
        <RecordingStatus
          recording={recording}
          notice={drop.notice}
          onUploadMore={drop.choose}
          onOpenFull={() => setWide({})}
        />
      )}
      {holdings.length > 0 && (
        <div className="holdings-pane__head">
          <div className="holdings-pane__totals">
            {[...new Set(counted.map(({ currency }) => currency))].map((currency, _index, currencies) => (
              <Totals
                key={currency}
                counted={counted.filter((own) => own.currency === currency)}
                currency={currencies.length > 1 ? currency : undefined}
                nowMs={nowMs}
                closes={closes}
              />
            ))}
          </div>
          <HeadButton icon={Plus} label={t('reviewFlow.addHolding.title')} onClick={() => open({ kind: 'add' })} />
          {canRecord && <HeadButton icon={ScanText} label={t('holdingDay.view.upload')} onClick={drop.choose} />}
          <HeadButton icon={Wallet} label={t('reviewFlow.capital.aria')} onClick={() => open({ kind: 'capital' })} />
          <HeadButton icon={Maximize2} label={t('holdingDay.view.open')} onClick={() => setWide({})} />
        </div>
      )}
      {isEmpty && !isKnown && !error && <SkeletonRows />}
      {isEmpty && isKnown && (
        <div className="holdings-pane__empty">
          {areHidden ? (
            <AllHidden onShow={() => setWide({ listed: 'hidden' })} />
          ) : (
            <EmptyState
              icon={<Icon icon={Wallet} size="lg" />}
              title={t('holdingDay.pane.empty')}
              description={t('holdingDay.pane.emptyHint')}
              action={{ label: t('reviewFlow.addHolding.title'), onClick: () => open({ kind: 'add' }) }}
              secondaryAction={canRecord && { label: t('holdingDay.view.upload'), onClick: drop.choose }}
            />
          )}
          <Button size="sm" variant="ghost" onClick={() => open({ kind: 'capital' })}>
            {t('reviewFlow.capital.aria')}
          </Button>
        </div>
      )}
      {!isEmpty && (
        <div className="holdings-pane__list">
          <ul ref={listAsOneStop} className="holdings-pane__rows">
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
      )}
      {dialogs}
      {isWide && (
        <LateBoundary screen={HoldingsPanel} onEscape={() => setWide(null)}>
          <HoldingsPanel host="page" initiallyListed={wide.listed} onClose={() => setWide(null)} />
        </LateBoundary>
      )}
    </div>
  )
}

/**
 * The button shows only an icon, so the label serves both as the tooltip and as the name that
 * screen readers speak.
 */
function HeadButton({ icon, label, onClick }: { icon: Glyph; label: string; onClick: () => void }) {
  return <IconButton size="sm" icon={<Icon icon={icon} />} title={label} aria-label={label} onClick={onClick} />
}

/**
 * `counted` must hold a single currency, because the sums don't look at it.
 */
interface TotalsProps {
  counted: readonly HeldInstrument[]
  /** Named only beside others. */
  currency: string | undefined
  nowMs: number
  closes: ReadonlyMap<string, RawCloses>
}

function Totals({ counted, currency, nowMs, closes }: TotalsProps) {
  const { t } = useI18n()
  // This hook has to stay above the early return below, since React needs the same hooks in the
  // same order on every render.
  const rows = useHeldRows(counted, nowMs, closes)
  // `todayPnl` is null when nothing is known and 0 when nothing was earned, and the check below
  // treats both alike. A currency whose holdings were all sold last week thus gets no section, but
  // one sale with an unknown profit keeps it.
  const { todayPnl, pastDay, marketValue, pnl, unknownCount, unpricedCount } = sumPaneTotals(rows)
  // What was sold some days ago has left nothing to tell.
  if (!todayPnl && unknownCount === 0 && counted.every(({ holding }) => holding.quantity <= 0)) return null
  return (
    <section className="holdings-total">
      <span>{[profitDayLabel(pastDay, t), currency].filter(Boolean).join(' · ')}</span>
      <strong data-tone={valueTone(todayPnl)}>{formatSignedAmount(todayPnl)}</strong>
      {unknownCount > 0 && <span>{t('holdingDay.view.withoutDayProfit', { n: unknownCount })}</span>}
      <span>
        {t('reviewFlow.holdingsStep.summary.marketValue')} <b>{formatHoldingNumber(marketValue)}</b>
      </span>
      <span>
        {t('holdingDay.pane.total')} <b data-tone={valueTone(pnl)}>{formatSignedAmount(pnl)}</b>
      </span>
      {unpricedCount > 0 && <span>{t('holdingDay.view.withoutPrice', { n: unpricedCount })}</span>}
    </section>
  )
}

interface HoldingRowProps {
  held: HeldInstrument
  nowMs: number
  /**
   * Undefined while there are none for this holding. A day's profit that depends on them is then
   * unknown, not 0.
   */
  closes: RawCloses | undefined
  onAction: HoldingActionHandler
}

/** A click shows the chart, as in the watchlist. A tick renders only the rows whose price moved. */
const HoldingRow = memo(function HoldingRow({ held, nowMs, closes, onAction }: HoldingRowProps) {
  const { nameOf } = useInstrumentNames()
  const { stock, holding } = held
  // The selector gives a boolean, so choosing another stock renders only the rows whose answer
  // changes: the one left and the one entered.
  const isCurrent = useAppStore((state) => isSameInstrument(selectCurrentStock(state), stock))
  // The row reads its own quote here. Reading it in the pane would render the whole list for each
  // price.
  const row = useHeldRow(held, nowMs, closes)
  const name = nameOf(stock)
  // The menu stands beside the chart button, not in it, since HTML allows no button inside
  // another. An `undefined` in `data-current` leaves the attribute out, where `false` would be
  // written as text.
  return (
    <li className="holding-row" data-current={isCurrent || undefined}>
      <button type="button" aria-current={isCurrent} onClick={() => void selectChartSymbol(stock)}>
        <span title={`${name} · ${holding.symbol}`}>
          {name}
          <small>
            {[formatHoldingNumber(row.quantity, sharedDecimals([row.quantity])), holding.accountName]
              .filter(Boolean)
              .join(' · ')}
          </small>
        </span>
        <span>
          {formatHoldingNumber(row.marketValue)}
          <small>{formatInstrumentPrice(row.price, stock.market, stock.code)}</small>
        </span>
        <span data-tone={valueTone(row.todayPnl)}>
          {formatSignedAmount(row.todayPnl)}
          <small data-tone={valueTone(row.pnl)}>{formatSignedAmount(row.pnl)}</small>
        </span>
      </button>
      <HoldingRowMenu name={name} holding={holding} onAction={(action) => onAction(holding.id, action)} />
    </li>
  )
})

/** Finished holdings keep their trades, which may have to be put right. */
function SoldHoldings({ sold, onAction }: { sold: readonly Holding[]; onAction: HoldingActionHandler }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // Folded at first. The positions below are worked out only while the section is open, so a long
  // history costs nothing until then.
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
            // The result is computed from the trades, so a corrected trade shows in it. No quote
            // is needed, as nothing is left to price.
            const { realizedPnl } = computePositionFromTrades(ledgerTradesOf(holding))
            return (
              <li key={holding.id} className="holding-row holding-row--sold">
                <button type="button" onClick={() => onAction(holding.id, 'trades')}>
                  <span title={holding.symbol}>{name}</span>
                  <span data-tone={valueTone(realizedPnl)}>{formatSignedAmount(realizedPnl)}</span>
                </button>
                <HoldingRowMenu name={name} holding={holding} onAction={(action) => onAction(holding.id, action)} />
              </li>
            )
          })}
        </ul>
      )}
    </section>
  )
}
