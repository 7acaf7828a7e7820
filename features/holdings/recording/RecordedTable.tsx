/*
 * Renders the rows of one day as a table and turns a cell into an input where a draft row lists
 * that figure as missing. `SymbolCell` and `NumberCell` choose between text and input,
 * `MissingCell` decides when typed text is handed on, and the cells around it let only valid
 * values through to `recorder.patchRow`. The table keeps no copy of the rows, so an entered value
 * turns into text only once the row built from `day` no longer lists it as missing.
 */
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import {
  formatHoldingNumber,
  formatSignedAmount,
  parseHoldingNumber,
  sharedDecimals,
  valueTone,
} from '#features/holdings/holdingNumbers.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { HoldingDay } from '#packages/core/review/records/HoldingDay.ts'
import { CODE, MAX_CODE_LENGTH } from './HoldingDayPendingBar.tsx'
import { holdingChangeLabel, holdingDayRowToView, type HoldingChange, type RecordedRow } from './recordedRows.ts'
import { recorder } from './useHoldingDayImport.ts'

/**
 * Also passed for a quantity that is null, because `sharedDecimals` is only given real numbers.
 */
const COST_DECIMALS = 3
const MAX_NUMBER_LENGTH = 16

interface RecordedTableProps {
  day: HoldingDay
  changes: ReadonlyMap<string, HoldingChange>
  label: string
}

/** The positions of a recorded day. A draft has fields for what the screenshots don't tell. */
export function RecordedTable({ day, changes, label }: RecordedTableProps) {
  const { t } = useI18n()
  // Only a day that isn't a draft has the change column. Header and body both test this flag, or
  // the cells would shift against their headings.
  const isDraft = day.status === 'draft'
  // The index goes along because an edit names its row by position: the symbol may be the very
  // thing that is missing.
  const rows = day.rows.map((row, index) => holdingDayRowToView(row, index, changes, isDraft))
  return (
    <table className="holdings-table" aria-label={label}>
      <thead>
        <tr>
          <th>{t('holdingDay.view.col.nameCode')}</th>
          <th data-number>{t('reviewFlow.common.col.quantity')}</th>
          <th data-number>{t('holdingDay.view.col.cost')}</th>
          <th data-number>{t('reviewFlow.holdingsStep.summary.marketValue')}</th>
          <th data-number data-minor>
            {t('holdingDay.pane.total')}
          </th>
          {!isDraft && <th data-number>{t('holdingDay.view.changeAria')}</th>}
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => (
          <tr key={row.key}>
            <td>
              {row.name}
              <SymbolCell row={row} />
            </td>
            <NumberCell row={row} field="quantity" />
            <NumberCell row={row} field="cost" />
            <td data-number>{formatHoldingNumber(row.marketValue)}</td>
            <td data-number data-minor data-tone={valueTone(row.pnl)}>
              {formatSignedAmount(row.pnl)}
            </td>
            {!isDraft && <td data-number>{holdingChangeLabel(t, row.change)}</td>}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

function SymbolCell({ row: { symbol, name, draft } }: { row: RecordedRow }) {
  const { t } = useI18n()
  if (draft?.missing.includes('symbol')) {
    return (
      <MissingCodeCell
        label={t('holdingDay.pending.codeInput', { name })}
        onCommit={(code) => void recorder.patchRow(draft.index, { symbol: code })}
      />
    )
  }
  return (
    <small>
      {symbol}
      {draft?.aiUnverified && ` · ${t('holdingDay.rows.unverified')}`}
    </small>
  )
}

function NumberCell({ row, field }: { row: RecordedRow; field: 'quantity' | 'cost' }) {
  const { t } = useI18n()
  const { name, draft } = row
  const isQuantity = field === 'quantity'
  if (draft?.missing.includes(field)) {
    return (
      <td data-number>
        <MissingNumberCell
          label={t(isQuantity ? 'holdingDay.rows.quantityOf' : 'holdingDay.rows.costOf', { name })}
          integer={isQuantity}
          onCommit={(value) => void recorder.patchRow(draft.index, { [field]: value })}
        />
        {draft.conflictNote && <small>{t('holdingDay.rows.conflict', { values: draft.conflictNote })}</small>}
      </td>
    )
  }
  const value = row[field]
  return (
    <td data-number>
      {formatHoldingNumber(value, isQuantity && value !== null ? sharedDecimals([value]) : COST_DECIMALS)}
    </td>
  )
}

interface MissingNumberCellProps {
  label: string
  integer: boolean
  onCommit: (value: number) => void
}

function MissingNumberCell({ label, integer, onCommit }: MissingNumberCellProps) {
  return (
    <MissingCell
      label={label}
      maxLength={MAX_NUMBER_LENGTH}
      inputMode={integer ? 'numeric' : 'decimal'}
      onCommit={(text) => {
        // Text that gives no number counts as 0 and is dropped like any value that isn't positive,
        // without a message. A parsed 12.5 is dropped as a quantity but passes as a cost.
        const value = parseHoldingNumber(text) ?? 0
        if (value > 0 && (!integer || Number.isInteger(value))) onCommit(value)
      }}
    />
  )
}

function MissingCodeCell({ label, onCommit }: { label: string; onCommit: (code: string) => void }) {
  const { t } = useI18n()
  const [isRefused, setRefused] = useState(false)
  return (
    <MissingCell
      label={label}
      maxLength={MAX_CODE_LENGTH}
      error={isRefused && t('holdingDay.pending.codeNeeded')}
      onCommit={(text) => {
        // The check below runs on the qualified code, not on the typed text, so what is tested is
        // exactly what gets committed.
        const code = toQualifiedCode({ code: text.trim().toUpperCase() })
        // Blank text isn't marked as wrong, though nothing is committed for it either.
        setRefused(text.trim() !== '' && !CODE.test(code))
        if (CODE.test(code)) onCommit(code)
      }}
    />
  )
}

interface MissingCellProps {
  label: string
  maxLength: number
  inputMode?: 'numeric' | 'decimal'
  error?: string | false
  onCommit: (text: string) => void
}

/** Commits with Enter and when the field is left, the same text once. */
function MissingCell({ label, maxLength, inputMode, error, onCommit }: MissingCellProps) {
  const [text, setText] = useState('')
  // The text handed on last, kept in a ref because it never affects what is drawn. Typing 100 and
  // pressing Enter commits it, and leaving the field then finds the same text and does nothing.
  // Focus sets this back to an empty string, so the same text can be sent again after a return to
  // the field, while a field left empty sends nothing.
  const committed = useRef('')
  function commit(): void {
    if (text === committed.current) return
    committed.current = text
    onCommit(text)
  }
  return (
    <Input
      size="sm"
      aria-invalid
      aria-label={label}
      autoComplete="off"
      inputMode={inputMode}
      error={error}
      maxLength={maxLength}
      value={text}
      onChange={({ target }) => setText(target.value)}
      onFocus={() => (committed.current = '')}
      onBlur={commit}
      onKeyDown={(event) => event.key === 'Enter' && !isComposingKeyEvent(event) && commit()}
    />
  )
}
