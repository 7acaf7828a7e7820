import type { ReactNode } from 'react'
import { DIAGRAM_COLORS, fadeIn, type Delay } from './Diagram.tsx'

interface DiagramLabelProps {
  x: number
  y: number
  text: ReactNode
  delay: Delay
  animate?: boolean | undefined
  anchor?: 'start' | 'middle' | 'end'
  fontSize?: number
  color?: string
}

/** A word beside what it names, or with the caption's colour the sentence below the drawing. */
export function DiagramLabel(props: DiagramLabelProps) {
  const { x, y, text, delay, animate, anchor = 'middle', fontSize, color = DIAGRAM_COLORS.annotation } = props
  return (
    <text x={x} y={y} textAnchor={anchor} fontSize={fontSize} fill={color} {...fadeIn(animate, delay)}>
      {text}
    </text>
  )
}

interface ArrowLabelProps {
  x: number
  y: number
  text: ReactNode
  anchor?: 'start' | 'middle' | 'end'
  delay?: string
  animate?: boolean | undefined
  /** How far the line's end lies from the point. */
  arrowDx?: number
  arrowDy?: number
}

/** A line that leads from a point to its label. The frame must define the marker "cs1-arrow". */
export function ArrowLabel(props: ArrowLabelProps) {
  const { x, y, text, anchor = 'start', delay = '0.8s', animate, arrowDx = 0, arrowDy = -12 } = props
  const [endX, endY] = [x + arrowDx, y + arrowDy]
  return (
    <g {...fadeIn(animate, delay)}>
      <line
        x1={x}
        y1={y}
        x2={endX}
        y2={endY}
        stroke={DIAGRAM_COLORS.annotation}
        strokeWidth={0.7}
        markerEnd="url(#cs1-arrow)"
      />
      <text x={endX} y={endY - 3} textAnchor={anchor} fill={DIAGRAM_COLORS.annotation}>
        {text}
      </text>
    </g>
  )
}

interface HighlightBoxProps {
  x: number
  y: number
  w: number
  h: number
  delay: Delay
  animate?: boolean | undefined
}

/** A frame around a group of candles. */
export function HighlightBox({ x, y, w, h, delay, animate }: HighlightBoxProps) {
  return (
    <rect
      x={x}
      y={y}
      width={w}
      height={h}
      rx={3}
      fill="none"
      stroke={DIAGRAM_COLORS.highlight}
      strokeDasharray="4 2"
      {...fadeIn(animate, delay)}
    />
  )
}
