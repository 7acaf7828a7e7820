/*
 * Shows the form for one ledger entry and writes the result to the review store. The texts in
 * `fields` are the only input: each render reads them into an entry, puts that entry into the
 * holding's trades, and previews the resulting position. Saving checks the same changed ledger,
 * then either updates the holding or inserts a new one. The unsaved-content service can call that
 * same save from outside, so a refusal is returned as well as shown.
 */
import { useRef, useState, type SyntheticEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { MAX_NOTE_LENGTH, noteTextOf } from '#packages/core/review/ledger/bookSnapshots.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import {
  holdingCurrency,
  ledgerTradesOf,
  marketDateOf,
  type LedgerTrade,
  type TradeKind,
  type TradeSide,
} from '#packages/core/review/ledger/Holding.ts'
import { validateLedger, type LedgerError } from '#packages/core/review/ledger/validateLedger.ts'
import { useUnsavedContent } from '#services/updates/useUnsavedContent.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { LabelledSelect } from '#features/holdings/LabelledSelect.tsx'
import { formatHoldingNumber, sharedDecimals, toFieldText } from '#features/holdings/holdingNumbers.ts'
import { ledgerPatchOf } from './saveTrades.ts'
import {
  AMOUNT_FIELDS,
  quantityHeldOn,
  readTrade,
  refusalOf,
  startFields,
  withTrade,
  type AmountField,
  type FormHolding,
  type TradeFields,
} from './tradeFields.ts'
import './TradeForm.css'

const MAX_ACCOUNT_LENGTH = 80
const COST_DECIMALS = 4
const UNKNOWN = '—'

interface TradeFormProps {
  /**
   * Whether it has an id decides if saving updates a holding or makes one. That is separate from
   * `trade`, which decides if an entry is edited or added.
   */
  holding: FormHolding
  /** The entry to edit. Without one, a new entry is made. */
  trade?: LedgerTrade
  /**
   * The two initial values only set the start of the form. Later changes to them have no effect on
   * an open form.
   */
  initialKind?: TradeKind
  initialSide?: TradeSide
  /** Another account holds the instrument already, so the new holding has to name its own. */
  needsAccount?: boolean
  /** The current price, as a text. */
  currentQuote?: string
  onDone: () => void
  onCancel: () => void
  onSaved?: (symbol: string) => void
}

/** Adds or edits one entry of a holding's ledger. A holding without an id is made when the entry is saved. */
export function TradeForm(props: TradeFormProps) {
  const { holding, trade, initialKind = 'trade', initialSide = 'buy', needsAccount = false, currentQuote } = props
  const { onDone, onCancel, onSaved } = props
  const { t } = useI18n()
  // The date in the holding's market, not that of the device. It is worked out again each minute,
  // so a form left open past midnight there accepts the new day.
  const today = marketDateOf(useNowTicker(MINUTE_MS), holding.market)
  // Made once and kept over all renders, so that the preview, the check and the saved entry speak
  // of the same trade. An edited entry keeps its own id.
  const [id] = useState(() => trade?.id ?? `t-${Date.now()}-${crypto.randomUUID()}`)
  // The fields as they were on opening. They stay fixed, since the check for unsaved content
  // compares against them.
  const [opened] = useState(() => startFields(holding, trade, { kind: initialKind, side: initialSide, date: today }))
  const [fields, setFields] = useState(opened)
  const [error, setError] = useState<LedgerError | null>(null)
  // A ref, because it has to hold at once: a second submit before the next render would otherwise
  // write the entry again.
  const isSaved = useRef(false)
  const { kind, side, date } = fields
  const isNew = !holding.id
  const currency = holdingCurrency(holding)
  const trades = ledgerTradesOf(holding)
  // Without a readable entry, for instance while an amount is incomplete, `changed` is just the
  // present trades. Code that uses `changed` therefore has to look at `entry` too, as the preview
  // does.
  const entry = readTrade(fields, id, trade)
  const changed = entry ? withTrade(trades, entry) : trades

  // Any edit removes the error, which spoke of the earlier fields.
  const change = (patch: Partial<TradeFields>) => {
    setFields({ ...fields, ...patch })
    setError(null)
  }
  // Kind and side are left out because they are chosen from lists. The currency goes to every
  // label, and a label without a place for it isn't affected.
  const textField = (field: Exclude<keyof TradeFields, 'kind' | 'side'>, labelKey: string) => ({
    fullWidth: true,
    autoComplete: 'off',
    label: t(`reviewFlow.tradeForm.${labelKey}`, { currency }),
    value: fields[field],
    onChange: ({ target }: { target: { value: string } }) => change({ [field]: target.value }),
  })
  // The focus goes to the first amount of the kind with which the form opened. It doesn't depend
  // on the kind selected later.
  const amountField = (field: AmountField, labelKey: string) => ({
    ...textField(field, labelKey),
    inputMode: 'decimal' as const,
    autoFocus: field === AMOUNT_FIELDS[trade?.kind ?? initialKind][0],
  })

  // Going back to the opening values by hand makes the content count as saved again, since the
  // comparison is by value.
  useUnsavedContent(!isSameJson(fields, opened), {
    reason: 'holding-trade',
    description: t('reviewFlow.tradeForm.unsaved'),
    discard: onCancel,
    // The service learns of a refusal only through an exception, while the form itself shows the
    // returned error.
    save() {
      const refusal = save()
      if (refusal) throw new Error(t(refusal.key, refusal.values))
    },
  })

  /** Returns why the entry can't be saved. */
  function save(): LedgerError | null {
    // Null means that nothing stands in the way, so a repeated call reports success without
    // writing.
    if (isSaved.current) return null
    // Read from the store at this moment, so that the check sees the holdings as they are now and
    // not as they were at some render.
    const review = useReviewWorkspaceStore.getState()
    const refusal = refusalOf({ holding, fields, entry, trades: changed, holdings: review.holdings, today })
    // Also clears an earlier error when there is no refusal.
    setError(refusal)
    if (refusal) return refusal
    // Set before the store is written and the callbacks run, so that a call of `save` from within
    // them does nothing.
    isSaved.current = true
    // The whole changed ledger goes into the patch, not the single entry.
    const patch = { ...ledgerPatchOf(holding, changed), currency }
    // Only a new holding takes these two. Text of nothing but spaces becomes empty.
    const [accountName, thesis] = [fields.accountName.trim(), fields.thesis.trim()]
    // Another device may have changed the account or the thesis of a holding since, and the form shows neither.
    if (holding.id) review.updateHolding(holding.id, patch)
    else review.upsertHolding({ ...holding, ...patch, accountName, thesis })
    // Runs after the store has been written, so the receiver can already find the holding there.
    // `onDone` comes last, as it may close the form.
    onSaved?.(holding.symbol)
    onDone()
    return null
  }

  function submit(event: SyntheticEvent): void {
    // Keeps the browser from sending the form and loading the page anew.
    event.preventDefault()
    save()
  }

  return (
    <section aria-label={t('reviewFlow.tradeForm.aria')}>
      <form className="trade-form" onSubmit={submit}>
        <div className="trade-form__fields">
          <LabelledSelect
            label={t('reviewFlow.tradeForm.kindLabel')}
            disabled={trade !== undefined}
            options={kindsFor({ isNew, trade }).map((value) => ({ value, label: t(KIND_LABEL_KEYS[value]) }))}
            value={kind}
            onChange={(value) => change({ kind: value })}
          />
          <Input {...textField('date', kind === 'opening' ? 'basisDate' : 'tradeDate')} type="date" max={today} />
          {(kind === 'trade' || kind === 'adjustment') && (
            <LabelledSelect
              label={t('reviewFlow.tradeForm.sideLabel')}
              options={SIDES[kind].map(([value, labelKey]) => ({ value, label: t(labelKey) }))}
              value={side}
              onChange={(value) => change({ side: value })}
            />
          )}
          {AMOUNT_FIELDS[kind].includes('price') && (
            <Input
              {...amountField('price', kind === 'opening' ? 'unitCost' : 'price')}
              placeholder={
                currentQuote
                  ? t('reviewFlow.tradeForm.priceWithQuote', { quote: currentQuote })
                  : t('reviewFlow.tradeForm.pricePlaceholder')
              }
            />
          )}
          {AMOUNT_FIELDS[kind].includes('quantity') && (
            <Input
              {...amountField('quantity', kind === 'opening' ? 'quantityCurrent' : 'quantityTrade')}
              suffix={
                kind === 'trade' &&
                side === 'sell' && (
                  <Button
                    size="xs"
                    variant="ghost"
                    onClick={() => change({ quantity: toFieldText(quantityHeldOn(trades, date, id)) })}
                  >
                    {t('reviewFlow.tradeForm.quantityAll')}
                  </Button>
                )
              }
            />
          )}
          {kind === 'dividend' && <Input {...amountField('cashAmount', 'dividendAmount')} />}
        </div>
        {isNew && (
          <p className="trade-form__hint">
            {t('reviewFlow.tradeForm.currencyLabel')} {currency} · {t('reviewFlow.tradeForm.moreOptionsHint')}
          </p>
        )}
        <details open={needsAccount || hasOptions(trade)}>
          <summary>{t('reviewFlow.tradeForm.moreOptions')}</summary>
          <div className="trade-form__fields">
            {AMOUNT_FIELDS[kind].includes('fees') && <Input {...textField('fees', 'fees')} inputMode="decimal" />}
            {kind === 'trade' && <Input {...textField('time', 'time')} type="time" step={1} />}
            {isNew && (
              <Input
                {...textField('accountName', 'account')}
                maxLength={MAX_ACCOUNT_LENGTH}
                placeholder={t('reviewFlow.tradeForm.accountPlaceholder')}
              />
            )}
            <Input {...textField('note', 'note')} maxLength={MAX_NOTE_LENGTH} />
            {isNew && (
              <Input {...textField('thesis', 'thesis')} placeholder={t('reviewFlow.tradeForm.thesisPlaceholder')} />
            )}
          </div>
        </details>
        {(kind === 'opening' || kind === 'adjustment') && (
          <p className="trade-form__hint">{t(`reviewFlow.tradeForm.${kind}Help`)}</p>
        )}
        <p className="trade-form__hint" role="status">
          <Preview
            held={trades}
            changed={entry && !validateLedger(changed, today) ? changed : null}
            currency={currency}
          />
        </p>
        {error && <ErrorLine>{t(error.key, error.values)}</ErrorLine>}
        <div className="trade-form__actions">
          <Button onClick={onCancel}>{t('reviewFlow.common.cancel')}</Button>
          <Button variant="primary" type="submit">
            {t(
              trade
                ? 'reviewFlow.tradeForm.saveEdit'
                : kind === 'opening'
                  ? 'reviewFlow.tradeForm.savePosition'
                  : 'reviewFlow.tradeForm.saveTrade',
            )}
          </Button>
        </div>
      </form>
    </section>
  )
}

/** What is held now, and what the entry makes of it. */
function Preview(props: { held: readonly LedgerTrade[]; changed: readonly LedgerTrade[] | null; currency: string }) {
  // `changed` is null while the entry can't be read or the ledger with it would be invalid. The
  // present quantity is shown even then.
  const { held, changed, currency } = props
  const { t } = useI18n()
  const before = computePositionFromTrades(held).quantity
  // Both positions are computed from complete lists of trades, so an edit of an old entry also
  // shows its effect on all that follow. With 100 held and a new sale of 40, the preview goes from
  // 100 to 60.
  const after = changed && computePositionFromTrades(changed)
  // Each quantity gets its own number of decimals, while the average cost is formatted with
  // `COST_DECIMALS`.
  const unitsOf = (quantity: number) => formatHoldingNumber(quantity, sharedDecimals([quantity]))
  return t('reviewFlow.tradeForm.preview', {
    quantity: unitsOf(before),
    projected: after ? unitsOf(after.quantity) : UNKNOWN,
    cost: after ? formatHoldingNumber(after.avgCost, COST_DECIMALS) : UNKNOWN,
    currency,
  })
}

/**
 * Typed by `TradeKind`, so a new kind doesn't compile until it has a label here.
 */
const KIND_LABEL_KEYS: Record<TradeKind, string> = {
  trade: 'reviewFlow.tradeForm.kind.trade',
  opening: 'reviewFlow.tradeForm.kind.opening',
  dividend: 'reviewFlow.common.cashDividend',
  adjustment: 'reviewFlow.tradeForm.kind.adjustment',
}

/**
 * An adjustment is stored with the same two sides as a trade, and only the labels differ: `buy`
 * reads as an increase and `sell` as a decrease.
 */
const SIDES: Record<'trade' | 'adjustment', [TradeSide, labelKey: string][]> = {
  trade: [
    ['buy', 'reviewFlow.tradeForm.side.buy'],
    ['sell', 'reviewFlow.tradeForm.side.sell'],
  ],
  adjustment: [
    ['buy', 'reviewFlow.tradeForm.side.increase'],
    ['sell', 'reviewFlow.tradeForm.side.decrease'],
  ],
}

/** A ledger begins with an opening entry or a trade. Dividends and splits come to what is held. */
function kindsFor({ isNew, trade }: { isNew: boolean; trade: LedgerTrade | undefined }): TradeKind[] {
  // This goes by the holding, not the entry. For a holding that exists, `opening` is listed only
  // when the edited entry is one, because the disabled list still has to show its kind.
  if (isNew) return ['trade', 'opening']
  return trade?.kind === 'opening'
    ? ['trade', 'opening', 'dividend', 'adjustment']
    : ['trade', 'dividend', 'adjustment']
}

/** What an entry has among the options shows at once. */
function hasOptions(trade: LedgerTrade | undefined): boolean {
  // Fees of zero, an empty time and an empty note count as nothing, so such an entry leaves the
  // options closed unless an account is needed.
  return trade !== undefined && Boolean(trade.fees || trade.time || noteTextOf(trade.note))
}
