import type { KeyboardEvent, PointerEvent } from 'react'
import { usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import './Divider.css'

const KEY_STEP = 0.02
const KEY_SIGNS = {
  vertical: { ArrowLeft: -1, ArrowRight: 1 },
  horizontal: { ArrowDown: -1, ArrowUp: 1 },
} as Record<DividerProps['orientation'], Record<string, number>>

interface DividerProps {
  /** A vertical divider sizes what is left of it, a horizontal one what is below it. */
  orientation: 'vertical' | 'horizontal'
  label: string
  /** That side's share of the whole. */
  ratio: number
  limits: { min: number; max: number }
  /** The selector of the ancestor that the two sides share. */
  whole: string
  onChange: (ratio: number) => void
}

export function Divider({ orientation, label, ratio, limits, whole, onChange }: DividerProps) {
  const drag = usePointerDrag()
  const moveBy = (share: number) => onChange(Math.min(limits.max, Math.max(limits.min, ratio + share)))

  function startDrag(event: PointerEvent): void {
    const shared = event.currentTarget.closest(whole)
    if (event.button !== 0 || !shared) return
    // Otherwise the drag would select text.
    event.preventDefault()
    const { clientWidth, clientHeight } = shared
    drag.start(event, {
      onMove: ({ x, y }) => moveBy(orientation === 'vertical' ? x / clientWidth : -y / clientHeight),
    })
  }

  function step(event: KeyboardEvent): void {
    const sign = KEY_SIGNS[orientation][event.key]
    if (!sign) return
    event.preventDefault()
    moveBy(sign * KEY_STEP)
  }

  return (
    <div
      role="separator"
      className="studio-divider"
      tabIndex={0}
      aria-label={label}
      aria-orientation={orientation}
      aria-valuenow={Math.round(ratio * 100)}
      aria-valuemin={Math.round(limits.min * 100)}
      aria-valuemax={Math.round(limits.max * 100)}
      onPointerDown={startDrag}
      onKeyDown={step}
    />
  )
}
