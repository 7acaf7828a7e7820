/*
 * Renders one cell of a reference table by the kind of its column. A value that does not fit its
 * kind becomes the muted empty value, so one bad cell does not spoil the table. Numbers pass
 * through plainCellText, which also works for callers that have a unit, and instruments become a
 * button that opens the chart. That button keeps its own progress, so each cell waits or fails by
 * itself.
 */
import { useState } from 'react'
import { instrumentCodeOf, instrumentNameOf } from '#agent/answers/answerInstrument.ts'
import { EMPTY_VALUE } from '#agent/answers/blocks/answerNumbers.ts'
import { formatNumber, formatPct, formatPrice } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { readingTimeText } from '#agent/answers/evidence/cards/evidenceTimes.ts'
import { useInstrumentDisabledReason } from '#agent/answers/useInstrumentDisabledReason.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { sanitizeAnswerLink } from '#app/kit/markdown/sanitizeAnswerLink.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { openInstrumentById } from '#market-data/instruments/resolveAndOpenStock.ts'
import type { ReferenceCell as Cell, ReferenceColumn } from '#packages/core/agent/evidence/referenceEvidence.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatMagnitude, WAN } from '#packages/core/numbers/magnitudes.ts'
import { getLocale } from '#app/i18n/i18n.ts'
import '#agent/answers/blocks/openButton.css'

/**
 * A bare date is shown as written. JavaScript reads such text as midnight UTC, which is still the
 * day before in zones west of it. Only the form is tested, not whether the day exists.
 */
const DATE = /^\d{4}-\d{2}-\d{2}$/

interface ReferenceCellProps {
  column: ReferenceColumn
  cell: Cell
  /** Of the column, if it holds prices. */
  priceDecimals?: number | undefined
}

export function ReferenceCell({ column: { kind }, cell, priceDecimals }: ReferenceCellProps) {
  const { t } = useI18n()
  const missing = <span className="evidence__aside">{EMPTY_VALUE}</span>
  if (cell === null) return missing
  const text = typeof cell === 'string' ? cell : undefined
  switch (kind) {
    case 'number':
      if (!isFiniteNumber(cell)) return missing
      // The cell passes no unit, so large numbers are shortened unless the column holds prices.
      return plainCellText(cell, '', priceDecimals)
    case 'percent':
      return isFiniteNumber(cell) ? formatPct(cell, true) : missing
    case 'datetime':
      if (text === undefined) return missing
      return <span className="evidence-date">{DATE.test(text) ? text : readingTimeText(text)}</span>
    case 'instrument':
      return text ? <InstrumentCellButton id={text} /> : missing
    case 'url': {
      // The link is made from what the sanitizer returns, not from the cell's own text; an empty
      // result shows as missing.
      const address = text && sanitizeAnswerLink(text)
      if (!address) return missing
      return (
        <a href={address} target="_blank" rel="noopener noreferrer nofollow">
          {t('chartAgent.marketData.card.link')}
        </a>
      )
    }
    default:
      return (
        <Tooltip content={String(cell)}>
          <span className="evidence-cut">{String(cell)}</span>
        </Tooltip>
      )
  }
}

/** A figure as it is, with its unit. Large ones are shortened only where no unit says what they count, and no price is. */
export function plainCellText(value: Cell, unit = '', priceDecimals?: number): string {
  if (value === null || value === '') return EMPTY_VALUE
  // Text takes its unit without a space, whereas numbers below get one between.
  if (typeof value === 'string') return value + unit
  // Percentages leave here with their sign, before price decimals or shortening are considered.
  if (unit === '%') return formatPct(value, true)
  const isLong = !unit && Math.abs(value) >= WAN
  // Price decimals win over shortening, so a price of 25,000 is written as a price. Without them
  // and without a unit, 25,000 is shortened, as is -25,000, because the size is compared without
  // its sign. With a unit it goes through formatNumber.
  const text =
    priceDecimals !== undefined
      ? formatPrice(value, priceDecimals)
      : isLong
        ? withRealMinus(formatMagnitude(value, getLocale()))
        : formatNumber(value)
  return unit ? `${text} ${unit}` : text
}

/** Opens an instrument on the chart. What the catalogue no longer has leaves the chart as it is. */
export function InstrumentCellButton({ id }: { id: string }) {
  const { t } = useI18n()
  const [state, setState] = useState<'idle' | 'busy' | 'missing'>('idle')
  const reason = useInstrumentDisabledReason()
  const { nameOf } = useInstrumentNames()
  const [name, symbol] = [instrumentNameOf(id, nameOf), instrumentCodeOf(id)]
  // Without a separate name the symbol would be read out twice.
  const label = t('chartAgent.marketData.openInstrument', { symbol: name === symbol ? symbol : `${name} ${symbol}` })
  const open = () => {
    setState('busy')
    // Not found and a rejected promise both end as missing, so a failure does not leave the button
    // busy. That state does not disable it, and another click tries again.
    openInstrumentById(id).then(
      (isFound) => setState(isFound ? 'idle' : 'missing'),
      () => setState('missing'),
    )
  }
  // A reason turns the button off, takes its click handler away and replaces the label in the
  // tooltip.
  return (
    <Tooltip content={reason ?? label}>
      <Button
        variant="ghost"
        size="xs"
        className="answer-open"
        aria-label={label}
        data-state={state}
        loading={state === 'busy'}
        disabled={reason !== undefined}
        {...(reason === undefined && { onClick: open })}
      >
        {name}
      </Button>
    </Tooltip>
  )
}
