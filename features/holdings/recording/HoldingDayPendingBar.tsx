/*
 * Shows one prompt for something that a recorded day still lacks, and turns the answer into a
 * callback. The kind of `pending` picks the view: a price and the absent positions have components
 * of their own, while a missing code, a cut list and an unfilled figure share one frame. Typed
 * text and whether the list is open are local state. What is pending, what is held and whether
 * work is under way belong to the parent, so the bar moves on only when it is given another
 * prompt.
 */
import { useState, type KeyboardEvent } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { listTexts } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import {
  formatHoldingNumber,
  MONEY_DECIMALS,
  parseHoldingNumber,
  sharedDecimals,
} from '#features/holdings/holdingNumbers.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { HoldingDayAbsentItem, HoldingDayRow } from '#packages/core/review/records/HoldingDay.ts'
import type { HoldingDayPrompt } from './holdingDayPending.ts'
import { joinNames, positionName } from './recordedRows.ts'
import './HoldingDayPendingBar.css'

/** Digits or capitals, and the exchange. */
export const CODE = /^[0-9A-Z]{4,10}\.[A-Z]{2}$/
/** Room for a name, since many type that first. */
export const MAX_CODE_LENGTH = 40
/**
 * For the last recorded cost of an absent position. A cost that was just read gets its decimals
 * from `sharedDecimals` instead.
 */
const COST_DECIMALS = 3

interface HoldingDayPendingBarProps {
  pending: HoldingDayPrompt
  busy: boolean
  /** Absent positions that the user still holds. */
  held: ReadonlySet<string>
  /**
   * Flips one position between held and gone. Nothing is recorded until `onConfirmAbsent`.
   */
  onToggleHeld: (symbol: string) => void
  /**
   * The symbol is either that of a candidate or typed text that has passed `CODE`.
   */
  onPickCode: (index: number, symbol: string) => void
  /** The row is no position, or none that can be recorded. */
  onLeaveOut: (index: number) => void
  onUploadMore: () => void
  onDismissCut: () => void
  onConfirmAbsent: () => void
  /**
   * Called only with a price above 0.
   */
  onSubmitPrice: (symbol: string, price: number) => void
  /** Missing where the fields stand below. */
  onOpenFull?: (() => void) | undefined
}

/** Asks for one thing that a recorded day still needs. */
export function HoldingDayPendingBar(props: HoldingDayPendingBarProps) {
  const { t } = useI18n()
  const { pending, busy, onLeaveOut, onUploadMore, onDismissCut, onOpenFull } = props
  // Not each kind of prompt carries a row, so the name stays empty for those without one.
  const name = 'row' in pending ? positionName(pending.row) : ''
  // Needs at least one item, and asks about the first alone. The key is its symbol, so the next
  // share gets a fresh field and a price typed for one can't be submitted for another.
  if (pending.kind === 'price')
    return <PricePrompt key={pending.items[0]!.symbol} {...props} item={pending.items[0]!} />
  if (pending.kind === 'absent') return <AbsentPrompt {...props} items={pending.items} />
  // The code prompt is keyed by index and name for the same reason as the price prompt. Leaving
  // out is offered just for 'fill' and 'code', the kinds whose `index` names a row.
  return (
    <div className="holding-pending">
      <p role="status">
        {pending.kind === 'code' && askForCode(t, pending.row)}
        {pending.kind === 'cut' && pending.text}
        {pending.kind === 'fill' &&
          t(pending.field === 'cost' ? 'holdingDay.pending.fillCost' : 'holdingDay.pending.fillQuantity', {
            n: pending.count,
            name,
          })}
      </p>
      {pending.kind === 'code' && (
        <CodePrompt key={`${pending.index} ${name}`} {...props} pending={pending} name={name} />
      )}
      {pending.kind === 'cut' && (
        <>
          <Button size="xs" disabled={busy} onClick={onUploadMore}>
            {t('holdingDay.pending.uploadMore')}
          </Button>
          <Button size="xs" variant="primary" disabled={busy} onClick={onDismissCut}>
            {t('holdingDay.pending.justThese')}
          </Button>
        </>
      )}
      {pending.kind === 'fill' && onOpenFull && (
        <Button size="xs" variant="primary" onClick={onOpenFull}>
          {t('holdingDay.pending.openFull')}
        </Button>
      )}
      {(pending.kind === 'fill' || pending.kind === 'code') && (
        <Button size="xs" variant="ghost" disabled={busy} onClick={() => onLeaveOut(pending.index)}>
          {t('holdingDay.pending.leaveOut')}
        </Button>
      )}
    </div>
  )
}

interface CodePromptProps extends HoldingDayPendingBarProps {
  pending: Extract<HoldingDayPrompt, { kind: 'code' }>
  name: string
}

/** With what was read beside the name, since a misread name alone tells nobody which one is meant. */
function askForCode(t: Translate, row: HoldingDayRow): string {
  const { quantity, cost } = row
  const name = positionName(row)
  // A figure that was not read becomes `false` and is filtered out. The test is against undefined,
  // so a quantity of 0 is still told. With a quantity of 100 and no cost, the list holds the
  // quantity alone.
  const read = [
    quantity !== undefined &&
      t('holdingDay.pending.readQuantity', { quantity: formatHoldingNumber(quantity, sharedDecimals([quantity])) }),
    cost !== undefined &&
      t('holdingDay.pending.readCost', { cost: formatHoldingNumber(cost, sharedDecimals([cost], MONEY_DECIMALS)) }),
  ].filter((fact) => fact !== false)
  if (read.length === 0) return t('holdingDay.pending.code', { name })
  return t('holdingDay.pending.codeOf', { name, read: listTexts(read) })
}

/**
 * Known candidates are offered as buttons, and the text field appears only if there are none.
 */
function CodePrompt({ pending: { index, row }, name, busy, onPickCode }: CodePromptProps) {
  const { t } = useI18n()
  const [code, setCode] = useState('')
  const [isRefused, setRefused] = useState(false)
  const { candidates = [] } = row
  return (
    <>
      {candidates.map((candidate) => (
        <Button key={candidate.symbol} size="xs" disabled={busy} onClick={() => onPickCode(index, candidate.symbol)}>
          {candidate.symbol.replace(/\..*/, '')} {positionName(candidate)}
        </Button>
      ))}
      {candidates.length === 0 && (
        <Input
          size="sm"
          aria-label={t('holdingDay.pending.codeInput', { name })}
          placeholder={t('holdingDay.rows.codeHint')}
          maxLength={MAX_CODE_LENGTH}
          value={code}
          error={isRefused && t('holdingDay.pending.codeNeeded')}
          onChange={({ target }) => {
            setCode(target.value)
            setRefused(false)
          }}
          onKeyDown={onEnter(() => {
            // Spaces and small letters are put right before the check, since `CODE` accepts
            // capitals only. "600519.SH" fits it: six digits, a dot and two capitals.
            const symbol = toQualifiedCode({ code: code.trim().toUpperCase() })
            // An empty field is passed over without an error. Other text that does not fit, such
            // as a name, shows the error until the next change of the text.
            if (!CODE.test(symbol)) return setRefused(code.trim() !== '')
            onPickCode(index, symbol)
            setCode('')
          })}
        />
      )}
    </>
  )
}

function PricePrompt({ item, busy, onSubmitPrice }: HoldingDayPendingBarProps & { item: HoldingDayAbsentItem }) {
  const { t } = useI18n()
  const [text, setText] = useState('')
  const { symbol } = item
  const name = positionName(item)
  // Shared by the button and the Enter key. The button is disabled while `busy`, but the key is
  // not, so `busy` is checked here too.
  function submit(): void {
    const price = parseHoldingNumber(text) ?? 0
    // Text that can't be parsed has become 0 and is refused like a typed 0. Written as `!(price >
    // 0)`, the test also stops NaN, which `price <= 0` would let through.
    if (!(price > 0) || busy) return
    onSubmitPrice(symbol, price)
    setText('')
  }
  return (
    <div className="holding-pending">
      <p role="status">{t('holdingDay.pending.price', { name })}</p>
      <Input
        size="sm"
        inputMode="decimal"
        aria-label={t('holdingDay.pending.priceInput', { name })}
        placeholder={t('holdingDay.pending.pricePlaceholder')}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={onEnter(submit)}
      />
      <Button size="xs" variant="primary" disabled={busy} onClick={submit}>
        {t('holdingDay.pending.priceOk')}
      </Button>
    </div>
  )
}

/**
 * A checked box means that the position is gone, so the boxes show `held` inverted: with an empty
 * set all are checked, and the main button offers to clear them all. Once one is held, the
 * button's text changes to a plain confirmation. Whether the list is open follows `held` at mount
 * only, so a later toggle does not fold it.
 */
function AbsentPrompt({
  items,
  busy,
  held,
  onToggleHeld,
  onConfirmAbsent,
  onUploadMore,
}: HoldingDayPendingBarProps & { items: readonly HoldingDayAbsentItem[] }) {
  const { t } = useI18n()
  const isAnyHeld = items.some(({ symbol }) => held.has(symbol))
  // Where something is taken as held at first, the list shows it.
  const [isOpen, setOpen] = useState(isAnyHeld)
  return (
    <div className="holding-pending">
      <p role="status">
        {t('holdingDay.pending.absent', { n: items.length, names: joinNames(t, items) })}
        {items.some(({ from }) => from === 'shot') && <small> · {t('holdingDay.pending.shotAbsentHint')}</small>}
      </p>
      <Button size="xs" variant="primary" loading={busy} onClick={onConfirmAbsent}>
        {t(isAnyHeld ? 'holdingDay.pending.confirm' : 'holdingDay.pending.clearAll')}
      </Button>
      <Button size="xs" disabled={busy} onClick={onUploadMore}>
        {t('holdingDay.pending.uploadMore')}
      </Button>
      <Button size="xs" variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        {t('holdingDay.pending.anyHeld')}
      </Button>
      {isOpen && (
        <ul>
          {items
            .map((item) => ({ ...item, name: positionName(item) }))
            .map(({ symbol, name, quantity, cost, from }) => (
              <li key={symbol}>
                <Checkbox
                  size="sm"
                  density="compact"
                  label={`${name} ${symbol}`}
                  checked={!held.has(symbol)}
                  onChange={() => onToggleHeld(symbol)}
                />
                <small>
                  {from === 'shot' && `${t('holdingDay.absent.fromShot')} · `}
                  {t('holdingDay.absent.last', {
                    quantity: formatHoldingNumber(quantity, sharedDecimals([quantity])),
                    cost: formatHoldingNumber(cost, COST_DECIMALS),
                  })}
                </small>
              </li>
            ))}
          <li>
            <small>{t('holdingDay.pending.heldHint')}</small>
          </li>
        </ul>
      )}
    </div>
  )
}

function onEnter(act: () => void) {
  return (event: KeyboardEvent) => {
    // While an input method is composing, Enter accepts the proposed characters. Acting on it
    // would submit half-typed text.
    if (event.key !== 'Enter' || isComposingKeyEvent(event)) return
    event.preventDefault()
    act()
  }
}
