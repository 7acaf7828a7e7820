// What points something out on the price line of a drawing.
import { useId } from 'react'
import { DIAGRAM_COLORS, fadeIn, type Delay } from './Diagram.tsx'

export interface MarkProps {
  animate: boolean | undefined
  delay: Delay
  color?: string
}

interface GuideLineProps extends MarkProps {
  from: readonly [x: number, y: number]
  to: readonly [x: number, y: number]
  strokeWidth?: number
  /** Null for a solid line. */
  dash?: string | null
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
      strokeDasharray={dash ?? undefined}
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
  strokeWidth?: number
  dash?: string | undefined
}

export function Arrow({ d, strokeWidth = 1.5, dash, color = DIAGRAM_COLORS.accent, animate, delay }: ArrowProps) {
  const head = useId()
  return (
    <g {...fadeIn(animate, delay)}>
      <Arrowhead id={head} color={color} />
      <path
        d={d}
        fill="none"
        stroke={color}
        strokeWidth={strokeWidth}
        strokeDasharray={dash}
        markerEnd={`url(#${head})`}
      />
    </g>
  )
}

/**
 * The end of a line that refers to it: `markerEnd={`url(#${id})`}`. It is open, so what it points at stays in view, and
 * grows with the line's width. Every arrow has its own, because a marker can't take the colour of its line everywhere.
 */
function Arrowhead({ id, color }: { id: string; color: string }) {
  return (
    <marker id={id} markerWidth={6} markerHeight={6} refX={5} refY={3} orient="auto" overflow="visible">
      <path d="M0,0 L6,3 L0,6" fill="none" stroke={color} strokeLinejoin="round" />
    </marker>
  )
}
