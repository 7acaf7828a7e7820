/*
 * Lays out the panel's titled sections and the box that holds them. A note that is false or empty
 * adds no element.
 */
import type { ReactNode } from 'react'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { SectionNote } from '#features/market/panelParts.tsx'

interface FlowSectionProps {
  title: string
  /** Stands beside the heading. */
  note?: ReactNode
  children: ReactNode
}

export function FlowSection({ title, note, children }: FlowSectionProps) {
  return (
    <section className="market-section" aria-label={title}>
      <h3>{title}</h3>
      {note && <SectionNote>{note}</SectionNote>}
      {children}
    </section>
  )
}

/** The part of the scene that scrolls. */
export function FlowBody({ children }: { children: ReactNode }) {
  // The ref is the same imported value at each render, so React doesn't detach and attach it again
  // when the children change.
  return (
    <div ref={letKeysScroll} className="order-flow__body">
      {children}
    </div>
  )
}
