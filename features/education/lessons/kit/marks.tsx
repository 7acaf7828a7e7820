// What points something out on the price line of a drawing.
import type { ReactNode } from 'react'
import { DIAGRAM_COLORS, fadeIn, type Delay } from './Diagram.tsx'
import { DiagramLabel } from './labels.tsx'

interface MarkProps {
  animate: boolean | undefined
  delay: Delay
  color?: string
}

interface GuideLineProps extends MarkProps {
  from: readonly [x: number, y: number]
  to: readonly [x: number, y: number]
  strokeWidth?: number
  /** None for a solid line. */
  dash?: string | undefined
  opacity?: number
}

/** A level, a trend line, or a line that joins two points. */
export function GuideLine(props: GuideLineProps) {
  const { from, to, strokeWidth = 1, dash = '4 3', opacity, color = DIAGRAM_COLORS.annotation, animate, delay } = props
  return (
    <line
      x1={from[0]}
      y1={from[1]}
      x2={to[0]}
      y2={to[1]}
      stroke={color}
      strokeWidth={strokeWidth}
      strokeDasharray={dash}
      opacity={opacity}
      {...fadeIn(animate, delay)}
    />
  )
}

export function Dot({
  x,
  y,
  r = 3,
  color = DIAGRAM_COLORS.caption,
  animate,
  delay,
}: MarkProps & { x: number; y: number; r?: number }) {
  return <circle cx={x} cy={y} r={r} fill={color} {...fadeIn(animate, delay)} />
}

interface ArrowProps extends MarkProps {
  d: string
  /** The arrowhead, which the drawing defines. */
  marker: string
  strokeWidth?: number
  dash?: string
}

export function Arrow({
  d,
  marker,
  strokeWidth = 1.5,
  dash,
  color = DIAGRAM_COLORS.accent,
  animate,
  delay,
}: ArrowProps) {
  return (
    <path
      d={d}
      fill="none"
      stroke={color}
      strokeWidth={strokeWidth}
      strokeDasharray={dash}
      markerEnd={`url(#${marker})`}
      {...fadeIn(animate, delay)}
    />
  )
}

interface BoxedLabelProps extends MarkProps {
  x: number
  y: number
  text: ReactNode
  w?: number
}

/** A word on a line. Its box keeps the line from running through it. */
export function BoxedLabel({ x, y, text, w = 26, color, animate, delay }: BoxedLabelProps) {
  return (
    <>
      <rect
        x={x - w / 2}
        y={y - 9}
        width={w}
        height={12}
        rx={3}
        fill="var(--ks-ds-s-bg-default, rgb(0 0 0 / 50%))"
        {...fadeIn(animate, delay)}
      />
      <DiagramLabel {...{ x, y, text, color, animate, delay }} />
    </>
  )
}
