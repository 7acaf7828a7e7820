/*
 * Turns the sample of a filter into one status line: how many stocks enter, how many pass, and how
 * many figures are missing.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { EMPTY_VALUE } from '#agent/answers/blocks/answerNumbers.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import type { SampleState } from './useConditionSample.ts'
import './conditions.css'

interface ScopeFunnelLineProps {
  state: SampleState
  /** No condition is enabled. */
  empty: boolean
}

/** How many stocks the filter lets through. */
export function ScopeFunnelLine({ state: { sample, stale }, empty }: ScopeFunnelLineProps) {
  const { t } = useI18n()
  const text = (key: string, values?: Record<string, string>) => t(`aiCanvasEdit.cond.${key}`, values)
  // Covers both a missing sample and a null count. The empty paragraph stays as the live region,
  // so that a later count can be announced.
  if (sample?.in == null) return <p role="status" className="canvas-funnel" />
  const { in: entered, out, conds } = sample
  // Added up over the conditions: 3 missing in one and 4 in another give 7.
  const missing = conds.reduce((sum, cond) => sum + cond.missing, 0)
  const passing = empty
    ? text('passAll', { count: formatCount(entered) })
    : text('funnel', { a: formatCount(entered), b: out === null ? EMPTY_VALUE : formatCount(out) })
  return (
    <p
      role="status"
      className="canvas-funnel"
      data-stale={stale || undefined}
      data-warning={entered === 0 || undefined}
    >
      {entered === 0 ? text('scopeEmpty') : passing}
      {entered > 0 && !empty && missing > 0 && (
        <span className="canvas-muted"> · {text('missing', { n: formatCount(missing) })}</span>
      )}
    </p>
  )
}
