// What the panels of the market tab share.
import type { ReactNode } from 'react'
import { formatCompactWithUnit } from '#app/i18n/numbers/amounts.ts'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'
import { MISSING_NUMBER, withRealMinus, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'

/** Writes 20240305 as 2024-03-05. */
export function formatCompactDate(date: string): string {
  return dashedTradeDate(date) || date || MISSING_NUMBER
}

/** An announcement can't precede the period that it is about. */
export function formatDateNotBefore(date: string, earliest = ''): string {
  return !date || date < earliest ? MISSING_NUMBER : formatCompactDate(date)
}

/** For a date in any writing, such as 2024/03/05. */
export function formatDigitsDate(value: string): string {
  return dashedTradeDate(value.replaceAll(/\D/g, '').slice(0, 8)) || value || MISSING_NUMBER
}

/** An amount of money or shares, short enough for a narrow column. */
export function formatQuantity(value: MaybeNumber): string {
  return isFiniteNumber(value) ? formatCompactAmount(value, 1) : MISSING_NUMBER
}

/** What a company is worth. The datasets count in units of 10,000 yuan, and the largest companies are worth 万亿. */
export function marketValueText(valueInWan: MaybeNumber): string {
  return formatCompactWithUnit(isFiniteNumber(valueInWan) ? valueInWan * WAN : null)
}

/** A change of an amount: +1.9M. */
export function signedQuantity(value: number): string {
  return withRealMinus(value > 0 ? `+${formatQuantity(value)}` : formatQuantity(value))
}

export function FundamentalEmpty({ title }: { title: string }) {
  return <EmptyState className="market-section__empty" title={title} />
}

export function FundamentalLoading({ label }: { label: string }) {
  return <Skeleton lines={4} label={label} />
}

/** What a section says beside its heading. */
export function SectionNote({ children }: { children: ReactNode }) {
  return <span className="market-section__note">{children}</span>
}

interface Fact {
  label: string
  value: ReactNode
  /** Says more where the label is short. */
  hint?: string
  /** A muted line below the value. */
  under?: string
}

/** Labels with their values, in two columns where there is room. */
export function FactList({ facts, isWide = false }: { facts: readonly Fact[]; isWide?: boolean }) {
  return (
    <dl className="market-facts" data-wide={isWide || undefined}>
      {facts.map(({ label, value, hint, under }) => (
        <div key={label} title={hint}>
          <dt>{label}</dt>
          <dd>
            {value}
            {under && <small>{under}</small>}
          </dd>
        </div>
      ))}
    </dl>
  )
}
