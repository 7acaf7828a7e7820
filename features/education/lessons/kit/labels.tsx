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
  marker?: string
  color?: string
}

/** A label with an arrow to the point that it names. The frame must define the marker. */
export function ArrowLabel(props: ArrowLabelProps) {
  const {
    x,
    y,
    text,
    anchor = 'start',
    delay = '0.8s',
    animate,
    arrowDx = 0,
    arrowDy = -12,
    marker = 'cs1-arrow',
    color = DIAGRAM_COLORS.annotation,
  } = props
  const [endX, endY] = [x + arrowDx, y + arrowDy]
  // A label beside its arrow stands on the same line, and one above it on the arrow's end.
  const place = arrowDy === 0 ? { x: endX + Math.sign(arrowDx) * 4, y: endY + 4 } : { x: endX, y: endY - 3 }
  return (
    <g {...fadeIn(animate, delay)}>
      <line x1={x} y1={y} x2={endX} y2={endY} stroke={color} strokeWidth={0.7} markerStart={`url(#${marker})`} />
      <text {...place} textAnchor={anchor} fill={color}>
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
