/*
 * Adds a holding in two steps: an instrument is searched for and chosen, then a form takes either
 * its present position or a trade. When the instrument is already held, a select offers the
 * accounts that hold it, and one more entry for another account. The position form turns quantity,
 * cost and date into a book snapshot, validates the resulting trades, asks before it replaces
 * recorded ones, and then writes to the workspace store. Purchases and other accounts go through
 * the trade form instead. Both forms report back through the same callback, which also brings a
 * hidden holding into view again.
 */
import { useState, type SyntheticEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { accountNameOf } from '#features/holdings/holdingInstrument.ts'
import { parseHoldingNumber } from '#features/holdings/holdingNumbers.ts'
import { LabelledSelect } from '#features/holdings/LabelledSelect.tsx'
import { isLotBoundInstrument } from '#features/holdings/trades/tradeFields.ts'
import { TradeForm } from '#features/holdings/trades/TradeForm.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { defaultCurrencyOf, marketDateOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { countReplacedTrades, openHoldingOf, openHoldingsOf } from '#packages/core/review/ledger/openHoldingOf.ts'
import { validateLedger, type LedgerError } from '#packages/core/review/ledger/validateLedger.ts'
import type { ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { useUnsavedContent } from '#services/updates/useUnsavedContent.ts'
import { applyBookSnapshot } from '#state/review/ledger/applyBookSnapshot.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { AddHoldingSearch } from './AddHoldingSearch.tsx'
import { holdingIdentityOf } from './position.ts'
import './AddHolding.css'

interface SavingProps {
  onClose: () => void
  onSaved?: (symbol: string) => void
}

interface AddHoldingDialogProps extends SavingProps {
  /** The review whose instruments are offered. */
  market: ReviewMarket
}

/** Stands among the ids of holdings for one that is still to be made. */
const OTHER_ACCOUNT = ''

/** Records what is held of an instrument, or the purchase with which a holding begins. */
export function AddHoldingDialog({ market, onClose, onSaved }: AddHoldingDialogProps) {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  const [stock, setStock] = useState<StockInfo | null>(null)
  const [isPurchase, setPurchase] = useState(false)
  // Undefined means that nothing was picked, an empty string means another account, and anything
  // else is the id of an open holding.
  const [accountId, setAccountId] = useState<string>()
  const accounts = stock ? openHoldingsOf(holdings, stock) : []
  // Without an open holding there is no select, so a first holding is not treated as another
  // account and gets the plain position form.
  const isOtherAccount = accounts.length > 0 && accountId === OTHER_ACCOUNT
  // Falls back to the first account when none was picked, or when the picked one is no longer
  // open. With accounts A and B, undefined gives A, the id of B gives B, and the empty string
  // gives null.
  const existing = isOtherAccount ? null : (accounts.find(({ id }) => id === accountId) ?? accounts[0] ?? null)
  /** What is added must be seen, also when the user had hidden it before. */
  const showSaved = (symbol: string) => {
    if (existing?.status === 'hidden') {
      useReviewWorkspaceStore.getState().updateHolding(existing.id, { status: 'active' })
    }
    onSaved?.(symbol)
  }
  const form = { onClose, onSaved: showSaved }

  // Another account goes to the trade form even without a purchase, with "opening" as its kind and
  // an account required. The form is keyed by the holding's id, so a change of account starts it
  // afresh.
  const showsTrade = isPurchase || isOtherAccount
  const choose = (next: StockInfo | null) => {
    setStock(next)
    // The id belongs to a holding of the previous instrument.
    setAccountId(undefined)
  }
  // Both must be reset, since either one alone keeps the trade form on screen.
  const leaveTrade = () => {
    setPurchase(false)
    setAccountId(undefined)
  }

  return (
    <TitledDialog open onOpenChange={onClose} size={showsTrade ? 'md' : 'sm'} title={t('reviewFlow.addHolding.title')}>
      <DialogBody className="add-holding">
        {!stock && (
          <AddHoldingSearch
            market={market}
            isHeld={(found) => openHoldingOf(holdings, found) !== null}
            onSelect={choose}
          />
        )}
        {stock && (
          <>
            <p className="add-holding__chosen">
              <span>
                {titleOf(stock).title} <small>{titleOf(stock).subtitle}</small>
              </span>
              <Button size="xs" variant="ghost" onClick={() => choose(null)}>
                {t('reviewFlow.addHolding.change')}
              </Button>
            </p>
            {accounts.length > 0 && (
              <LabelledSelect
                label={t('reviewFlow.tradeForm.account')}
                options={[
                  ...accounts.map((held) => ({ value: held.id, label: accountNameOf(held, t) })),
                  { value: OTHER_ACCOUNT, label: t('reviewFlow.addHolding.otherAccount') },
                ]}
                value={existing?.id ?? OTHER_ACCOUNT}
                onChange={setAccountId}
              />
            )}
            {showsTrade ? (
              <TradeForm
                key={existing?.id}
                holding={existing ?? holdingIdentityOf(stock)}
                initialKind={isPurchase ? 'trade' : 'opening'}
                needsAccount={isOtherAccount}
                onDone={onClose}
                onCancel={leaveTrade}
                onSaved={showSaved}
              />
            ) : (
              <PositionForm
                key={existing?.id}
                stock={stock}
                existing={existing}
                {...form}
                onPurchase={() => setPurchase(true)}
              />
            )}
          </>
        )}
      </DialogBody>
    </TitledDialog>
  )
}

interface PositionFormProps extends SavingProps {
  stock: StockInfo
  existing: Holding | null
  onPurchase: () => void
}

function PositionForm({ stock, existing, onPurchase, onClose, onSaved }: PositionFormProps) {
  const { t } = useI18n()
  // The day in the instrument's market, which may differ from the user's own. The ticker moves it
  // on if the form stays open past midnight there.
  const today = marketDateOf(useNowTicker(MINUTE_MS), stock.market)
  // The fields keep the text as typed, and save parses it.
  const [fields, setFields] = useState({ quantity: '', cost: '', date: today })
  // The date alone does not count as unsaved, as it is filled in from the start.
  useUnsavedContent(fields.quantity !== '' || fields.cost !== '', {
    reason: 'holding-position',
    description: t('reviewFlow.tradeForm.unsaved'),
    discard: onClose,
    async save() {
      // A refused or declined save has to reject here, or the caller would take the content as
      // stored.
      if (!(await save())) throw new Error(t('reviewFlow.tradeForm.unsaved'))
    },
  })
  const [error, setError] = useState<LedgerError | null>(null)
  // Builds the props that the three inputs share. Typing in one of them clears the error, which
  // may no longer hold.
  const field = (name: keyof typeof fields) => ({
    fullWidth: true,
    autoComplete: 'off',
    label: t(`reviewFlow.addHolding.${name}`, { currency: existing?.currency ?? defaultCurrencyOf(stock.market) }),
    value: fields[name],
    onChange({ target }: { target: { value: string } }) {
      setFields({ ...fields, [name]: target.value })
      setError(null)
    },
  })

  /** As it is now. Another device may have traded since the form was opened. */
  function latestHolding(): Holding | null {
    // Reads the store directly, because save goes on after an await, when the values of its render
    // may be out of date.
    const open = openHoldingsOf(useReviewWorkspaceStore.getState().holdings, stock)
    // A form opened for a holding stays with that holding, and gets null if it has been closed
    // since. A form opened for none takes up a holding that has appeared in the meantime, so that
    // no second one is made.
    return (existing ? open.find(({ id }) => id === existing.id) : open[0]) ?? null
  }

  function refuse(fault: LedgerError): false {
    setError(fault)
    return false
  }

  /** Resolves to whether the holding was saved. When it was not, the form says why, or the user has decided so. */
  async function save(): Promise<boolean> {
    // Text that gives no number becomes 0, which the next check refuses.
    const quantity = parseHoldingNumber(fields.quantity) ?? 0
    const avgCost = parseHoldingNumber(fields.cost) ?? 0
    // Written as a negation so that NaN, which fails every comparison, is refused as well.
    if (!(quantity > 0 && avgCost > 0)) return refuse({ key: 'reviewFlow.addHolding.invalidNumbers' })
    if (isLotBoundInstrument(stock) && !Number.isInteger(quantity)) {
      return refuse({ key: 'reviewFlow.tradeForm.quantityInteger' })
    }
    // An existing holding keeps its currency, and the market's default serves a new one.
    const identity = { ...holdingIdentityOf(stock), currency: existing?.currency ?? defaultCurrencyOf(stock.market) }
    const latest = latestHolding()
    const applied = applyBookSnapshot({
      existing: latest,
      identity,
      quantity,
      avgCost,
      date: fields.date,
      source: 'manual',
    })
    // Checked before the question below, so nobody is asked to confirm a change that would be
    // refused anyway.
    const fault = validateLedger(applied.holding.trades, today)
    if (fault) return refuse(fault)
    setError(null)
    // This is the number the user agrees to. If they accept losing 2 trades and a third has
    // arrived by then, 3 > 2 starts the save again from the latest holding, with a new question.
    const replaced = countReplacedTrades(latest, applied.holding)
    if (replaced > 0 && !(await confirmReplacing(replaced))) return false
    // Another device's trades may have arrived while the question stood open. Nobody has agreed to lose those.
    if (countReplacedTrades(latestHolding(), applied.holding) > replaced) return save()
    store(applied)
    onSaved?.(identity.symbol)
    onClose()
    return true
  }

  function submit(event: SyntheticEvent): void {
    event.preventDefault()
    // The result matters to the unsaved content handler. Here the form shows the reason itself.
    void save()
  }

  function confirmReplacing(count: number): Promise<boolean> {
    return confirmDialog({
      variant: 'warning',
      title: t('reviewFlow.addHolding.replaceTitle'),
      message: t('reviewFlow.addHolding.replaceMessage', { count }),
      detail: t('reviewFlow.addHolding.replaceDetail'),
      confirmText: t('reviewFlow.addHolding.replaceConfirm'),
    })
  }

  return (
    <form className="add-holding__position" onSubmit={submit}>
      <div className="add-holding__fields">
        <Input {...field('quantity')} inputMode="decimal" autoFocus />
        <Input {...field('cost')} inputMode="decimal" />
      </div>
      <Input {...field('date')} type="date" max={today} hint={t('reviewFlow.addHolding.dateHint')} />
      {error && <ErrorLine>{t(error.key, error.values)}</ErrorLine>}
      <div className="add-holding__actions">
        <Button variant="ghost" onClick={onPurchase}>
          {t('reviewFlow.addHolding.asPurchase')}
        </Button>
        <Button variant="primary" type="submit">
          {t(existing ? 'reviewFlow.addHolding.update' : 'reviewFlow.addHolding.save')}
        </Button>
      </div>
    </form>
  )
}

/**
 * Writes the snapshot's result to the store. An action other than these two stores nothing.
 */
function store({ action, holding }: ReturnType<typeof applyBookSnapshot>): void {
  const review = useReviewWorkspaceStore.getState()
  // The id and both timestamps are taken out, so what is passed on holds only the content of the
  // holding.
  const { id, createdAt: _createdAt, updatedAt: _updatedAt, ...given } = holding
  if (action === 'created') review.upsertHolding(given)
  if (action === 'updated') review.updateHolding(id, given)
}
