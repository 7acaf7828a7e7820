/*
 * Shows the ledger of one holding and lets the user add, edit, remove, take back and restore
 * entries. The list is read from the holding prop on each render and not copied into state, so a
 * change shows up once the workspace store hands down a new holding. Removal, undo and restoring a
 * version all go through save, which checks the whole new list before it is stored and keeps the
 * refusal for display. State here covers just the open form, the last refusal and the loaded
 * versions; removed entries live in their own store, so they outlast this component.
 */
import { Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { formatHoldingNumber, sharedDecimals } from '#features/holdings/holdingNumbers.ts'
import { ReviewTradeRecordAskButton } from '#features/review/asking/ReviewTradeRecordAskButton.tsx'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { bookSnapshotsOf, noteTextOf } from '#packages/core/review/ledger/bookSnapshots.ts'
import {
  holdingCurrency,
  ledgerTradesOf,
  marketDateOf,
  tradeKindOf,
  tradeLabelKey,
  type Holding,
  type LedgerTrade,
  type TradeKind,
  type TradeSide,
} from '#packages/core/review/ledger/Holding.ts'
import { tradesForDisplay } from '#packages/core/review/ledger/ledgerOrder.ts'
import { faultOfChange, validateLedger, type LedgerError } from '#packages/core/review/ledger/validateLedger.ts'
import type { HoldingVersion } from '#packages/core/wire/review.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { reviewApi } from '#state/review/outbox/reviewApi.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { noteRemovedTrade, useRemovedTrades } from './removedTrades.ts'
import { saveTrades } from './saveTrades.ts'
import { TradeForm } from './TradeForm.tsx'
import './TradeHistory.css'

const MONEY_DECIMALS = 2
/**
 * Stands in for an amount of zero and for an empty note.
 */
const NOTHING = '—'

/** An entry that is being written down. Each request opens a fresh form. */
export interface FormRequest {
  kind: TradeKind
  side: TradeSide
  /**
   * Set when an existing entry is edited, left out for a new one.
   */
  trade?: LedgerTrade
}

interface TradeHistoryProps {
  holding: Holding
  /** The user has asked the agent about an entry. */
  onAsked?: (() => void) | undefined
  /** The form that is open from the start. */
  initialRequest?: FormRequest | undefined
  currentQuote?: string | undefined
}

/** One holding's ledger: its entries, what the broker's books said, and its earlier versions. */
export function TradeHistory({ holding, initialRequest, currentQuote, onAsked }: TradeHistoryProps) {
  const { t } = useI18n()
  // The initializer runs on the first render alone, so a later change of initialRequest does not
  // open another form.
  const [request, setRequest] = useState<(FormRequest & { key: string }) | null>(() => keyed(initialRequest))
  // The refusal of the last attempted change. The next attempt that passes sets it back to null.
  const [error, setError] = useState<LedgerError | null>(null)
  const trades = ledgerTradesOf(holding)
  const removed = useRemovedTrades(holding.id, trades)
  // The date in the holding's market, not the user's. The ticker renders again as time passes, so
  // a page left open over midnight there checks against the new day.
  const today = marketDateOf(useNowTicker(MINUTE_MS), holding.market)
  // A refused change comes first. Without one, a fault in the stored ledger itself is shown, even
  // though the user has changed nothing yet.
  const shownError = error ?? validateLedger(trades, today)
  const open = (next: FormRequest) => setRequest(keyed(next))

  // Returns true when the list was stored. Callers rely on this to hold back their follow-up steps
  // after a refusal.
  function save(next: readonly LedgerTrade[]): boolean {
    const fault = saveTrades(holding, next)
    setError(fault)
    return !fault
  }

  async function remove(trade: LedgerTrade): Promise<void> {
    const rest = trades.filter(({ id }) => id !== trade.id)
    // Checked before the question, so that nobody confirms a removal that the ledger's rules
    // refuse, such as taking out a purchase that a later sale needs.
    const fault = faultOfChange(trades, rest, today)
    setError(fault)
    if (fault) return
    const isConfirmed = await confirmDialog({
      variant: 'danger',
      title: t('reviewFlow.tradeHistory.removeTitle'),
      message: t('reviewFlow.tradeHistory.removeMessage', { date: trade.date, label: t(tradeLabelKey(trade)) }),
      detail: t('reviewFlow.tradeHistory.removeDetail'),
      confirmText: t('reviewFlow.tradeHistory.removeConfirm'),
    })
    if (!isConfirmed) return
    // Another device's trades may have arrived while the question stood open.
    const latest = useReviewWorkspaceStore.getState().holdings.find(({ id }) => id === holding.id) ?? holding
    // The entry is filtered by id out of the fresh list, because saving the rest from above would
    // drop trades that arrived meanwhile. The save checks again, as the fresh list can have a
    // fault that the first check could not see. After a refusal the entry is not noted as removed
    // and the form stays as it is.
    if (!save(ledgerTradesOf(latest).filter(({ id }) => id !== trade.id))) return
    noteRemovedTrade(holding.id, trade)
    // A form still open on the removed entry would be editing something the ledger no longer has.
    // Forms for other entries stay open.
    if (request?.trade?.id === trade.id) setRequest(null)
  }

  // Selling needs a positive quantity. A dividend is requested with the side 'buy' because
  // readTrade gives dividends that side anyway. Undo appends the entry at the end of the list, and
  // its line then disappears by itself, since useRemovedTrades leaves out ids that the ledger
  // contains.
  return (
    <section className="trade-history" aria-label={t('reviewFlow.tradeHistory.aria')}>
      <div className="trade-history__bar">
        <h3>{t('reviewFlow.tradeHistory.title', { currency: holdingCurrency(holding) })}</h3>
        <Button size="sm" onClick={() => open({ kind: 'trade', side: 'buy' })}>
          {t('reviewFlow.tradeHistory.recordBuy')}
        </Button>
        <Button size="sm" disabled={holding.quantity <= 0} onClick={() => open({ kind: 'trade', side: 'sell' })}>
          {t('reviewFlow.tradeHistory.recordSell')}
        </Button>
        <Button size="sm" onClick={() => open({ kind: 'dividend', side: 'buy' })}>
          {t('reviewFlow.tradeHistory.recordDividend')}
        </Button>
      </div>
      {request && (
        <TradeForm
          key={request.key}
          holding={holding}
          trade={request.trade}
          initialKind={request.kind}
          initialSide={request.side}
          currentQuote={currentQuote}
          onDone={() => setRequest(null)}
          onCancel={() => setRequest(null)}
        />
      )}
      {shownError && <ErrorLine>{t(shownError.key, shownError.values)}</ErrorLine>}
      {removed.map((trade) => (
        <p key={trade.id} className="trade-history__line" role="status">
          {t('reviewFlow.tradeHistory.removed', { date: trade.date })}
          <Button size="xs" variant="ghost" onClick={() => save([...trades, trade])}>
            {t('reviewFlow.tradeHistory.undoRemove')}
          </Button>
        </p>
      ))}
      {trades.length > 0 ? (
        <TradeTable
          holding={holding}
          trades={trades}
          onAsked={onAsked}
          onEdit={(trade) => open({ kind: tradeKindOf(trade), side: trade.side, trade })}
          onRemove={(trade) => void remove(trade)}
        />
      ) : (
        <p className="trade-history__line">{t('reviewFlow.tradeHistory.empty')}</p>
      )}
      <BookSnapshots holding={holding} />
      <Versions holding={holding} onRestore={save} />
    </section>
  )
}

/**
 * The random key makes React mount a new TradeForm for each request. Without it, pressing sell
 * while a purchase is being typed would keep the old form's state, as initial values are read at
 * mount. No request gives null, which means no form.
 */
function keyed(request: FormRequest | undefined) {
  return request ? { ...request, key: crypto.randomUUID() } : null
}

interface TradeTableProps extends Pick<TradeHistoryProps, 'holding' | 'onAsked'> {
  /**
   * In stored order; the table sorts them for display alone.
   */
  trades: readonly LedgerTrade[]
  onEdit: (trade: LedgerTrade) => void
  onRemove: (trade: LedgerTrade) => void
}

function TradeTable({ holding, onAsked, trades, onEdit, onRemove }: TradeTableProps) {
  const { t } = useI18n()
  // Prices and dividends share one column. A dividend of 50 is stored with price 0 and cashAmount
  // 50, so reading the price would show nothing for it.
  const amountOf = (trade: LedgerTrade) => (trade.kind === 'dividend' ? (trade.cashAmount ?? 0) : trade.price)
  // Worked out once per column over all the entries, so that the rows of a column are written with
  // the same number of decimals.
  const decimals = {
    amount: sharedDecimals(trades.map(amountOf), MONEY_DECIMALS),
    quantity: sharedDecimals(trades.map(({ quantity }) => quantity)),
    fees: sharedDecimals(
      trades.map(({ fees = 0 }) => fees),
      MONEY_DECIMALS,
    ),
  }
  // Zero means that the kind of entry has no such amount: an adjustment of 10 shares has price 0
  // and gets a dash there. Fees do not pass through here, so a fee of 0 is written as a number.
  const orNothing = (value: number, places: number) => (value ? formatHoldingNumber(value, places) : NOTHING)
  return (
    <table className="trade-history__table">
      <thead>
        <tr>
          <th>{t('reviewFlow.common.col.dateKind')}</th>
          <th data-number>{t('reviewFlow.common.col.priceDividend')}</th>
          <th data-number>{t('reviewFlow.common.col.quantity')}</th>
          <th data-number data-minor>
            {t('reviewFlow.common.col.fees')}
          </th>
          <th data-minor>{t('reviewFlow.common.col.note')}</th>
          <th>
            <span className="sr-only">{t('reviewFlow.common.col.actions')}</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {tradesForDisplay(trades).map((trade) => {
          const { id, date, time, quantity, fees = 0 } = trade
          const label = t(tradeLabelKey(trade))
          // The stored note can also carry book snapshots behind the user's words. Only the words
          // belong in this column; the snapshots have their own list below.
          const note = noteTextOf(trade.note) || NOTHING
          return (
            <tr key={id}>
              <td>
                {[date, time].filter(Boolean).join(' ')}
                <small>{label}</small>
              </td>
              <td data-number>{orNothing(amountOf(trade), decimals.amount)}</td>
              <td data-number>{orNothing(quantity, decimals.quantity)}</td>
              <td data-number data-minor>
                {formatHoldingNumber(fees, decimals.fees)}
              </td>
              <td data-minor>
                <span className="trade-history__note" title={note}>
                  {note}
                </span>
              </td>
              <td className="trade-history__actions">
                <ReviewTradeRecordAskButton holding={holding} trade={trade} trades={trades} onAsked={onAsked} />
                <IconButton
                  size="sm"
                  icon={<Icon icon={Pencil} size="sm" />}
                  title={t('reviewFlow.tradeHistory.edit')}
                  aria-label={t('reviewFlow.tradeHistory.editAria', { date, label })}
                  onClick={() => onEdit(trade)}
                />
                <IconButton
                  size="sm"
                  icon={<Icon icon={Trash2} size="sm" />}
                  title={t('reviewFlow.tradeHistory.remove')}
                  aria-label={t('reviewFlow.tradeHistory.removeAria', { date, label })}
                  onClick={() => onRemove(trade)}
                />
              </td>
            </tr>
          )
        })}
      </tbody>
    </table>
  )
}

function BookSnapshots({ holding }: { holding: Holding }) {
  const { t } = useI18n()
  const snapshots = bookSnapshotsOf(holding)
  if (snapshots.length === 0) return null
  // Old and new quantities go in together, so both sides of a change and all lines of the list use
  // the same decimals. Average costs are written with a fixed 3 instead.
  const units = sharedDecimals(snapshots.flatMap(({ quantity, previousQuantity }) => [quantity, previousQuantity]))
  // The key joins the date with recordedAt, because two snapshots can bear the same date.
  return (
    <div>
      <h3>{t('reviewFlow.tradeHistory.snapshotsTitle')}</h3>
      <ol className="trade-history__list">
        {snapshots.map(({ date, source, recordedAt, ...book }) => (
          <li key={`${date}|${recordedAt}`}>
            {t('reviewFlow.tradeHistory.snapshotLine', {
              date,
              source: t(
                source === 'screenshot'
                  ? 'reviewFlow.tradeHistory.snapshotSourceScreenshot'
                  : 'reviewFlow.tradeHistory.snapshotSourceManual',
              ),
              fromQty: formatHoldingNumber(book.previousQuantity, units),
              toQty: formatHoldingNumber(book.quantity, units),
              fromCost: formatHoldingNumber(book.previousAvgCost, 3),
              toCost: formatHoldingNumber(book.avgCost, 3),
            })}
          </li>
        ))}
      </ol>
    </div>
  )
}

interface VersionsProps {
  holding: Holding
  /**
   * Returns false when the ledger's rules refuse the list.
   */
  onRestore: (trades: readonly LedgerTrade[]) => boolean
}

/** The service keeps every save, so there are none for whoever is signed out. */
function Versions({ holding, onRestore }: VersionsProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  // Null means that the list is closed, an empty array that it was loaded and there are no
  // versions.
  const [versions, setVersions] = useState<HoldingVersion[] | null>(null)
  const [isLoading, setLoading] = useState(false)
  const [error, setError] = useState('')
  // This must stay below the hooks: React needs the same hooks on each render, and signing in or
  // out would otherwise change their number.
  if (!isSignedIn) return null

  // Runs at each opening, since closing the list discards it. After a failure versions is still
  // null, so the same button tries again.
  async function load(): Promise<void> {
    setLoading(true)
    setError('')
    try {
      setVersions(await reviewApi.listHoldingVersions(holding.id))
    } catch (failure) {
      // The general text steps in when the failure yields an empty message, as an empty error
      // would show nothing.
      setError(messageOf(failure) || t('reviewFlow.tradeHistory.versionsError'))
    } finally {
      // Runs after success and failure alike; otherwise a failed request would leave the button
      // disabled.
      setLoading(false)
    }
  }

  async function restore({ revision, holding: saved }: HoldingVersion): Promise<void> {
    // Only the entries are taken from the saved version. Quantity, average cost, buy date and
    // status are worked out anew by saveTrades, and the holding's other fields stay as they are
    // now.
    const trades = ledgerTradesOf(saved)
    const isConfirmed = await confirmDialog({
      variant: 'warning',
      title: t('reviewFlow.tradeHistory.restoreTitle'),
      message: t('reviewFlow.tradeHistory.restoreMessage', { revision, count: trades.length }),
      detail: t('reviewFlow.tradeHistory.restoreDetail'),
      confirmText: t('reviewFlow.tradeHistory.restoreConfirm'),
    })
    // The list closes after a restore because it was loaded before that save and is now out of
    // date. After a refusal it stays open, and the parent shows the reason.
    if (isConfirmed && onRestore(trades)) setVersions(null)
  }

  // An empty array is truthy, so the button also collapses a list without versions.
  return (
    <div>
      <Button
        size="sm"
        variant="ghost"
        disabled={isLoading}
        aria-expanded={versions !== null}
        onClick={() => (versions ? setVersions(null) : void load())}
      >
        {t(
          isLoading
            ? 'reviewFlow.common.loading'
            : versions
              ? 'reviewFlow.tradeHistory.collapseVersions'
              : 'reviewFlow.tradeHistory.viewVersions',
        )}
      </Button>
      {error && <ErrorLine>{error}</ErrorLine>}
      {versions?.length === 0 && <p className="trade-history__line">{t('reviewFlow.tradeHistory.noVersions')}</p>}
      {versions && versions.length > 0 && (
        <ul className="trade-history__list">
          {versions.map((version) => (
            <li key={version.revision}>
              {t('reviewFlow.tradeHistory.versionLine', {
                revision: version.revision,
                time: formatDate(version.createdAt, 'dateTime'),
                count: ledgerTradesOf(version.holding).length,
              })}
              <Button size="xs" variant="ghost" onClick={() => void restore(version)}>
                {t('reviewFlow.tradeHistory.restoreConfirm')}
              </Button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
