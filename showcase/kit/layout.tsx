/*
 * Small layout wrappers that the sections share; they hold no state.
 */
import type { ReactNode } from 'react'

/**
 * The title is both the visible heading and the accessible name of the region.
 */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="kit-section" aria-label={title}>
      <h2 className="kit-section__title">{title}</h2>
      {children}
    </section>
  )
}

/**
 * Without a label, or with an empty one, the label element is left out.
 */
export function Row({ label, children }: { label?: string; children: ReactNode }) {
  return (
    <div className="kit-row">
      {label && <span className="kit-row__label">{label}</span>}
      <div className="kit-row__items">{children}</div>
    </div>
  )
}

export function Pair({ children }: { children: ReactNode }) {
  return <div className="kit-pair">{children}</div>
}
