import type { SVGProps } from 'react'
import type { Point } from '#packages/core/math/Point.ts'
import { drawStroke } from './Diagram.tsx'

interface StrokeProps {
  color: string
  delay: string
  animate?: boolean | undefined
  /** At least the length of the stroke as drawn. */
  dashLen?: number
  duration?: string
  strokeWidth?: number
  fill?: string
}

/** A line of straight pieces that draws itself. */
export function DrawPolyline({ points, ...stroke }: StrokeProps & { points: string }) {
  return <polyline points={points} {...strokeOf(stroke)} />
}

/** A curve that draws itself. */
export function DrawPath({ d, ...stroke }: StrokeProps & { d: string }) {
  return <path d={d} {...strokeOf(stroke)} />
}

function strokeOf(props: StrokeProps): SVGProps<SVGPathElement> & SVGProps<SVGPolylineElement> {
  const { color, delay, animate, dashLen, duration, strokeWidth = 2, fill = 'none' } = props
  const look = { stroke: color, strokeWidth, fill, strokeLinejoin: 'round', strokeLinecap: 'round' } as const
  return { ...look, ...drawStroke(animate, delay, duration, dashLen) }
}

/** The path text of one line through the points, in their order. */
export function pathThroughPoints(points: readonly Point[]): string {
  return points.map(({ x, y }, index) => `${index === 0 ? 'M' : 'L'}${x},${y}`).join(' ')
}
