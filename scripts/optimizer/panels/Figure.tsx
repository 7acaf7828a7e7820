import type { ReactNode } from 'react'
import { formatFixed, withRealMinus } from '#app/i18n/numbers/decimals.ts'

interface FigureProps {
  label: string
  /** The sign of this number gives the value its price colour. */
  sign?: number
  isBad?: boolean
  children: ReactNode
}

/** A value under its label. */
export function Figure({ label, sign, isBad, children }: FigureProps) {
  return (
    <dl className="optimizer-figure">
      <dt>{label}</dt>
      <dd data-sign={sign && Math.sign(sign)} data-bad={isBad || undefined}>
        {children}
      </dd>
    </dl>
  )
}

export function formatRatio(ratio: number): string {
  return withRealMinus(formatFixed(ratio, 2))
}

export function formatShare(percent: number, decimals: number): string {
  return `${withRealMinus(formatFixed(percent, decimals))}%`
}
