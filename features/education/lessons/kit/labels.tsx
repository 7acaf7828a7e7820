import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { DIAGRAM_COLORS, fadeIn, typeColorOf, type Delay } from './Diagram.tsx'
import { Arrow, type MarkProps } from './marks.tsx'

/** Returns the hook that reads the labels of a family's drawings: `text(3)` is that of its key "n3". */
export function diagramTexts(family: string): () => (number: number) => string {
  return function useText() {
    const { t } = useI18n()
    return (number) => t(`eduPanel.svg.${family}.n${number}`)
  }
}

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
    <text x={x} y={y} textAnchor={anchor} fontSize={fontSize} fill={typeColorOf(color)} {...fadeIn(animate, delay)}>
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
  color?: string
}

/** A label with an arrow to the point that it names. */
export function ArrowLabel(props: ArrowLabelProps) {
  const { x, y, text, anchor = 'start', delay = '0.8s', animate, arrowDx = 0, arrowDy = -12, color } = props
  const [endX, endY] = [x + arrowDx, y + arrowDy]
  // A label beside its arrow stands on the same line, and one above it on the arrow's end.
  const place = arrowDy === 0 ? { x: endX + Math.sign(arrowDx) * 4, y: endY + 4 } : { x: endX, y: endY - 3 }
  const look = { color: color ?? DIAGRAM_COLORS.annotation, delay, animate }
  return (
    <>
      <Arrow d={`M${endX},${endY} L${x},${y}`} strokeWidth={1} {...look} />
      <DiagramLabel {...place} text={text} anchor={anchor} {...look} />
    </>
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
