import type { ReactNode } from 'react'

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
