/*
 * Shows what became of the user's own money and lets them set the initial capital, pay in or out,
 * and delete a payment. The cash balance is worked out once per render and handed to both the
 * figures and the timeline, so the two can't disagree. Changes go through store actions, and the
 * new state renders the dialog again. The initial capital is stored when its field is left, on
 * Enter, on closing or by an outside flush, whereas a payment needs one of its two buttons.
 */
import { Trash2 } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import {
  formatHoldingNumber,
  formatSignedAmount,
  parseHoldingNumber,
  toFieldText,
  valueTone,
} from '#features/holdings/holdingNumbers.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { decimalSum } from '#packages/core/math/Decimal.ts'
import {
  buildCapitalTimeline,
  estimateCashBalance,
  lowestInitialCapital,
  totalCapitalOf,
  type CapitalEntry,
  type CapitalTimelineRow,
} from '#packages/core/review/ledger/capital.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import {
  CAPITAL_CURRENCY,
  holdingCurrency,
  ledgerTradesOf,
  type Holding,
} from '#packages/core/review/ledger/Holding.ts'
import { useUnsavedContent } from '#services/updates/useUnsavedContent.ts'
import { registerNoteEditFlush } from '#state/review/pendingNoteEdits.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import './CapitalDialog.css'

const NOTHING = '—'
/** The timeline has a row for each trade, and the newest matter most. */
const ROWS_AT_ONCE = 100

const CAPITAL_KIND_LABEL_KEYS: Record<CapitalTimelineRow['kind'], string> = {
  init: 'reviewFlow.capital.kind.init',
  deposit: 'reviewFlow.capital.kind.deposit',
  withdraw: 'reviewFlow.capital.kind.withdraw',
  buy: 'reviewFlow.common.buy',
  sell: 'reviewFlow.common.sell',
  clear: 'reviewFlow.capital.kind.clear',
  dividend: 'reviewFlow.common.cashDividend',
}

/** The user's own money: what it began with, what came and went, and what the trades have made of it. */
export function CapitalDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  const initialCapital = useReviewWorkspaceStore((review) => review.initialCapital)
  const entries = useReviewWorkspaceStore((review) => review.capitalLedger)
  // Amounts are added without conversion, so holdings in another currency have to stay out, as do
  // deleted ones. Hidden holdings still count. The memo keeps the array the same between renders,
  // on which the memos in Timeline depend.
  const counted = useMemo(
    () => holdings.filter((holding) => !holding.deletedAt && holdingCurrency(holding) === CAPITAL_CURRENCY),
    [holdings],
  )
  // Null means that nothing has been typed, and the field then follows the stored amount. An empty
  // text is different: the user has cleared the field, which is read as zero.
  const [initialText, setInitialText] = useState<string | null>(null)
  const [amount, setAmount] = useState('')
  const [note, setNote] = useState('')
  const [error, setError] = useState('')
  const cash = estimateCashBalance(initialCapital, entries, counted)
  const isHomeCurrency = CAPITAL_CURRENCY === 'CNY'
  const currency = CAPITAL_CURRENCY

  // Only the amount counts as unsaved. A note alone doesn't register here, and neither does a
  // half-typed initial capital, which the flush below can store.
  useUnsavedContent(amount !== '', {
    reason: 'capital-entry',
    description: t('reviewFlow.tradeForm.unsaved'),
    // Whether it was paid in or out, only the user knows, so nothing can save it.
    discard: () => setAmount(''),
  })

  /** Returns why the typed amount can't be stored, or the empty text. */
  function storeInitialCapital(): string {
    if (initialText === null) return ''
    // The parser gives null for an empty text, as it does for nonsense, so a cleared field has to
    // be caught first to count as 0.
    const typed = initialText.trim() ? parseHoldingNumber(initialText) : 0
    if (typed === null) return t('reviewFlow.capital.invalidAmount')
    // The lowest amount depends on the payments and trades already entered. A negative amount is
    // raised to 0 before it is compared: with a minimum of 500, both −3 and 499 are refused, and
    // with a minimum of 0, −3 is stored as 0.
    const minimum = lowestInitialCapital(entries, counted)
    const next = Math.max(0, typed)
    if (next < minimum) return t('reviewFlow.capital.initialTooLow', { minimum: formatHoldingNumber(minimum) })
    if (next !== initialCapital) useReviewWorkspaceStore.getState().setInitialCapital(next)
    return ''
  }

  // A refused text is dropped as well: the field returns to the stored amount and the error line
  // tells why. Success sets the empty text and so clears an earlier error.
  function takeInitialCapital(): void {
    setError(storeInitialCapital())
    setInitialText(null)
  }
  // The text goes with it. Otherwise a dialog that stays open while the user changes would store it for the next one too.
  const takeLatestCapital = useEffectEvent(takeInitialCapital)
  // Registered once for as long as the dialog is mounted. The effect event reads the state of the
  // latest render, so the flush stores what is typed now and not what the first render held. What
  // the registration returns serves as the effect's cleanup.
  useEffect(() => registerNoteEditFlush(() => takeLatestCapital()), [])

  /** Escape comes before the field loses the focus. An amount that can't be stored keeps the dialog open once. */
  function close(): void {
    // After a refusal the text is null, so the next attempt gets the empty text at once and
    // closes. The stored amount is then unchanged.
    const problem = storeInitialCapital()
    if (!problem) return onClose()
    setError(problem)
    setInitialText(null)
  }

  function move(direction: 1 | -1): void {
    const typed = parseHoldingNumber(amount)
    // Cash may be negative. At −50 the limit is 0, so no withdrawal passes, and the message names
    // 0.00 instead of a negative limit. Exactly what is left may be withdrawn: with cash of 399,
    // 399 passes and 400 is refused.
    const available = Math.max(0, cash)
    if (typed === null || typed <= 0) return setError(t('reviewFlow.capital.invalidAmount'))
    if (direction < 0 && typed > available) {
      return setError(t('reviewFlow.capital.reduceTooMuch', { cash: formatHoldingNumber(available) }))
    }
    setError('')
    const usualNote = t(direction > 0 ? 'reviewFlow.capital.depositNote' : 'reviewFlow.capital.withdrawNote')
    // The ledger holds signed amounts, so a withdrawal of 600 goes in as −600. A blank note is
    // replaced by the usual one in the current language, and that text is what gets stored.
    useReviewWorkspaceStore.getState().addCapital(direction * typed, note.trim() || usualNote)
    setAmount('')
    setNote('')
  }

  return (
    <TitledDialog
      open
      onOpenChange={close}
      size="lg"
      fillsNarrowWindow
      title={t(isHomeCurrency ? 'reviewFlow.capital.heading' : 'reviewFlow.capital.headingCurrency', { currency })}
      description={t(isHomeCurrency ? 'reviewFlow.capital.help' : 'reviewFlow.capital.helpCurrency', { currency })}
      closeLabel={t('reviewFlow.common.close')}
    >
      <DialogBody className="capital">
        <Figures initialCapital={initialCapital} entries={entries} holdings={counted} cash={cash} />
        <div className="capital__form">
          <Input
            fullWidth
            inputMode="decimal"
            autoComplete="off"
            label={t('reviewFlow.capital.initialCapital')}
            value={initialText ?? toFieldText(initialCapital)}
            onChange={({ target }) => setInitialText(target.value)}
            onBlur={takeInitialCapital}
            onKeyDown={({ key }) => key === 'Enter' && takeInitialCapital()}
          />
          <Input
            fullWidth
            inputMode="decimal"
            autoComplete="off"
            label={t('reviewFlow.capital.amount')}
            placeholder={t('reviewFlow.capital.amountPlaceholder')}
            value={amount}
            onChange={({ target }) => setAmount(target.value)}
          />
          <Input
            fullWidth
            autoComplete="off"
            label={t('reviewFlow.tradeForm.note')}
            placeholder={t('reviewFlow.capital.notePlaceholder')}
            value={note}
            onChange={({ target }) => setNote(target.value)}
          />
          <Button onClick={() => move(1)}>{t('reviewFlow.capital.addCapital')}</Button>
          <Button onClick={() => move(-1)}>{t('reviewFlow.capital.reduceCapital')}</Button>
        </div>
        {error && <ErrorLine>{error}</ErrorLine>}
        <Timeline initialCapital={initialCapital} entries={entries} holdings={counted} cash={cash} />
      </DialogBody>
    </TitledDialog>
  )
}

interface Money {
  initialCapital: number
  entries: readonly CapitalEntry[]
  holdings: readonly Holding[]
  cash: number
}

function Figures({ initialCapital, entries, holdings, cash }: Money) {
  const { t } = useI18n()
  const total = totalCapitalOf(initialCapital, entries)
  // What was paid in less what was paid out: with an initial 1,000, a deposit of 500 and a
  // withdrawal of 1,200 the total is 300, and 300 − 1,000 gives −700.
  const adjusted = decimalSum(total, -initialCapital)
  // Each holding's position is worked out from its trades and not read from stored figures. The
  // sums go through decimalSum, since plain additions of fractions drift, as 0.1 + 0.2 does.
  const sumOf = (field: 'realizedPnl' | 'dividends') =>
    holdings.reduce((sum, holding) => decimalSum(sum, computePositionFromTrades(ledgerTradesOf(holding))[field]), 0)
  const [realizedPnl, dividends] = [sumOf('realizedPnl'), sumOf('dividends')]
  const figures: [labelKey: string, text: string, tone?: 'up' | 'down' | 'flat'][] = [
    ['reviewFlow.capital.estimatedBalance', formatHoldingNumber(cash), cash < 0 ? 'down' : 'flat'],
    ['reviewFlow.capital.totalCapital', formatHoldingNumber(total)],
    ['reviewFlow.capital.totalAdjust', formatSignedAmount(adjusted)],
    ['reviewFlow.capital.realizedPnl', formatSignedAmount(realizedPnl), valueTone(realizedPnl)],
    ['reviewFlow.capital.dividends', formatHoldingNumber(dividends)],
  ]
  return (
    <dl className="capital__figures">
      {figures.map(([labelKey, text, tone = 'flat']) => (
        <div key={labelKey}>
          <dt>{t(labelKey)}</dt>
          <dd data-tone={tone}>{text}</dd>
        </div>
      ))}
    </dl>
  )
}

function Timeline({ initialCapital, entries, holdings, cash }: Money) {
  const { t } = useI18n()
  // The timeline is built from the initial capital forwards, and only then turned round to have
  // the newest first. The translation function is a dependency because the label of the initial
  // row is translated.
  const rows = useMemo(
    () => buildCapitalTimeline(initialCapital, entries, holdings, t('residualUi.review.initialCapital')).toReversed(),
    [initialCapital, entries, holdings, t],
  )
  const { nameOf } = useInstrumentNames()
  const names = useMemo(
    () => new Map(holdings.map((holding) => [holding.symbol, nameOf(holdingInstrument(holding))])),
    [holdings, nameOf],
  )
  const [shownCount, setShownCount] = useState(ROWS_AT_ONCE)
  // This return has to stay below the hooks, since React needs the same hooks in each render, with
  // rows or without.
  if (rows.length === 0) return <p className="capital__empty">{t('reviewFlow.capital.empty')}</p>

  async function remove(entry: CapitalEntry): Promise<void> {
    // Deleting takes the entry's signed amount out of the cash. Without a deposit of 500, cash of
    // 399 would be −101, which is refused; without a withdrawal of 1,200 it would be 1,599.
    const rest = decimalSum(cash, -entry.amount)
    if (rest < 0) {
      // This dialog only informs: whichever button closes it, the entry stays.
      await confirmDialog({
        variant: 'warning',
        title: t('reviewFlow.capital.cannotDeleteTitle'),
        message: t('reviewFlow.capital.cannotDeleteMessage', { cash: formatHoldingNumber(rest) }),
        detail: t('reviewFlow.capital.cannotDeleteDetail'),
        confirmText: t('reviewFlow.common.gotIt'),
        cancelText: t('reviewFlow.common.close'),
      })
      return
    }
    const isConfirmed = await confirmDialog({
      variant: 'danger',
      title: t('reviewFlow.capital.deleteTitle'),
      message: t('reviewFlow.capital.deleteMessage'),
      detail: t('reviewFlow.capital.deleteDetail'),
      confirmText: t('reviewFlow.common.delete'),
    })
    if (isConfirmed) useReviewWorkspaceStore.getState().deleteCapitalEntry(entry.id)
  }

  return (
    <div>
      <table className="capital__table">
        <thead>
          <tr>
            <th>{t('reviewFlow.common.col.date')}</th>
            <th>{t('reviewFlow.common.col.kind')}</th>
            <th>{t('reviewFlow.common.col.symbol')}</th>
            <th data-number>{t('reviewFlow.common.col.amount')}</th>
            <th data-number>{t('reviewFlow.common.col.balanceAfter')}</th>
            <th data-minor>{t('reviewFlow.common.col.note')}</th>
            <th aria-hidden />
          </tr>
        </thead>
        <tbody>
          {rows.slice(0, shownCount).map(({ id, date, kind, symbol, delta, balanceAfter, note }) => {
            // Only payments have an entry in the ledger, so the rows of trades and of the initial
            // capital find none and get no delete button.
            const entry = entries.find((own) => own.id === id)
            return (
              <tr key={`${symbol}|${id}`}>
                <td>{date || NOTHING}</td>
                <td>{t(CAPITAL_KIND_LABEL_KEYS[kind])}</td>
                <td>{names.get(symbol ?? '') ?? NOTHING}</td>
                <td data-number data-tone={valueTone(delta)}>
                  {formatSignedAmount(delta)}
                </td>
                <td data-number>{formatHoldingNumber(balanceAfter)}</td>
                <td data-minor title={note}>
                  {note}
                </td>
                <td>
                  {entry && (
                    <IconButton
                      size="sm"
                      icon={<Icon icon={Trash2} size="sm" />}
                      title={t('reviewFlow.capital.deleteEntry')}
                      aria-label={t('reviewFlow.capital.deleteEntry')}
                      onClick={() => void remove(entry)}
                    />
                  )}
                </td>
              </tr>
            )
          })}
        </tbody>
      </table>
      {rows.length > shownCount && (
        <Button size="sm" variant="ghost" onClick={() => setShownCount(shownCount + ROWS_AT_ONCE)}>
          {t('reviewFlow.capital.showEarlier')}
        </Button>
      )}
    </div>
  )
}
