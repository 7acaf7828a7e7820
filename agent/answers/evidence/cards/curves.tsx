/*
 * Turns lists of values into SVG polylines, scaled so that the lowest value lies on the bottom
 * inset of a box and the highest on the top one. Both components take their points from
 * curvePoints and draw nothing when it gives none. Curve puts its base line through the same scale
 * as its values.
 */
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import './evidence.css'

interface CurveBox {
  width: number
  height: number
  inset: number
}

const SPARKLINE: CurveBox = { width: 60, height: 16, inset: 1 }

/** The course of an indicator in the height of a line. It joins across gaps. */
export function Sparkline({ values }: { values: readonly (number | null)[] }) {
  const points = curvePoints(values, SPARKLINE)
  if (!points) return null
  return (
    <svg className="evidence-sparkline" viewBox={`0 0 ${SPARKLINE.width} ${SPARKLINE.height}`} aria-hidden>
      <polyline points={points} fill="none" stroke="currentColor" strokeWidth={1.2} strokeLinejoin="round" />
    </svg>
  )
}

interface CurveProps {
  values: readonly number[]
  label: string
  heightPx: number
  box: CurveBox
  /** A value that a dashed line marks. */
  base?: number
}

/** A curve as wide as its card. */
export function Curve({ values, label, heightPx, box, base }: CurveProps) {
  const points = curvePoints(values, box)
  if (!points) return null
  const baseY = base === undefined ? undefined : curveY(base, rangeOf(values), box)
  return (
    <svg
      className="evidence-curve"
      role="img"
      aria-label={label}
      viewBox={`0 0 ${box.width} ${box.height}`}
      preserveAspectRatio="none"
      style={{ height: heightPx }}
    >
      {baseY !== undefined && <line x1={0} x2={box.width} y1={baseY} y2={baseY} />}
      <polyline points={points} />
    </svg>
  )
}

/** Nothing for fewer than two values. */
function curvePoints(values: readonly (number | null)[], box: CurveBox): string | undefined {
  const finite = values.filter(isFiniteNumber)
  if (finite.length < 2) return undefined
  const range = rangeOf(finite)
  // The index counts gaps too, so 1, null, 3 in a width of 60 gives points at x 0.0 and 60.0,
  // joined straight across the middle.
  return values
    .flatMap((value, index) => {
      if (!isFiniteNumber(value)) return []
      const x = (index * box.width) / Math.max(1, values.length - 1)
      return `${x.toFixed(1)},${curveY(value, range, box).toFixed(1)}`
    })
    .join(' ')
}

function rangeOf(values: readonly number[]) {
  const low = Math.min(...values)
  // Equal values have a spread of 0, which would divide by zero in curveY; with 1 instead they lie
  // flat on the bottom inset.
  return { low, size: Math.max(...values) - low || 1 }
}

/**
 * SVG counts y downwards, hence the subtraction: in the sparkline's box the lowest value gets 16 -
 * 1 = 15 and the highest 15 - 14 = 1.
 */
function curveY(value: number, { low, size }: ReturnType<typeof rangeOf>, { height, inset }: CurveBox): number {
  return height - inset - ((value - low) / size) * (height - 2 * inset)
}
