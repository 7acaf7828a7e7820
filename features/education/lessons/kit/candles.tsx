import { DIAGRAM_COLORS, growUp, type Delay } from './Diagram.tsx'

const GROW_STEP_S = 0.18

/** Returns the height at which a price stands: `minP` at `bottom`, `maxP` at `top`. */
export function priceToY(value: number, minP: number, maxP: number, top: number, bottom: number): number {
  return bottom - ((value - minP) / (maxP - minP)) * (bottom - top)
}

interface GrowCandleProps {
  cx: number
  bodyTop: number
  bodyH: number
  highY: number
  lowY: number
  color: string
  /** Its position in the drawing. Each candle follows the one before it. */
  index: number
  animate?: boolean | undefined
  bodyWidth?: number
}

/** A candle given in units of the drawing, which rises from its low. */
export function GrowCandle(props: GrowCandleProps) {
  const { cx, bodyTop, bodyH, highY, lowY, color, index, animate, bodyWidth = 20 } = props
  return (
    <g fill={color} stroke={color} {...growUp(animate, index * GROW_STEP_S, { x: cx, y: lowY })}>
      <line x1={cx} x2={cx} y1={highY} y2={lowY} strokeWidth={1.5} />
      <rect x={cx - bodyWidth / 2} y={bodyTop} width={bodyWidth} height={Math.max(1, bodyH)} rx={1} stroke="none" />
    </g>
  )
}

interface BullBearCandleProps {
  cx: number
  bodyTop: number
  bodyBot: number
  highY: number
  lowY: number
  width: number
  isBull: boolean
  animClass?: string | undefined
  delay?: string
}

/** A candle given in units of the drawing, in the colour of its direction. */
export function BullBearCandle(props: BullBearCandleProps) {
  const { cx, bodyTop, bodyBot, highY, lowY, width, isBull, animClass, delay } = props
  const color = isBull ? DIAGRAM_COLORS.up : DIAGRAM_COLORS.down
  const height = Math.max(1, bodyBot - bodyTop)
  return (
    <g className={animClass} style={animClass ? { animationDelay: delay } : undefined} fill={color} stroke={color}>
      <line x1={cx} x2={cx} y1={highY} y2={lowY} strokeWidth={1.5} />
      <rect x={cx - width / 2} y={bodyTop} width={width} height={height} rx={1} strokeWidth={0.5} />
    </g>
  )
}

export interface PriceScale {
  minP: number
  maxP: number
  top: number
  bottom: number
}

interface PriceCandleProps extends PriceScale {
  x: number
  w: number
  open: number
  close: number
  high: number
  low: number
  /** In seconds. */
  delay: Delay
  animate?: boolean | undefined
}

/** A candle given in prices, which rises from the foot of the plot. */
export function PriceCandle(props: PriceCandleProps) {
  const { x, w, open, close, high, low, minP, maxP, top, bottom, delay, animate } = props
  const yOf = (price: number) => priceToY(price, minP, maxP, top, bottom)
  const color = close >= open ? DIAGRAM_COLORS.up : DIAGRAM_COLORS.down
  const bodyTop = yOf(Math.max(open, close))
  const height = Math.max(1, yOf(Math.min(open, close)) - bodyTop)
  const { className = '', style } = growUp(animate, delay, { x: x + w / 2, y: bottom })
  return (
    <g className={`edu-svg-candle ${className}`.trim()} style={style} fill={color}>
      <line x1={x + w / 2} x2={x + w / 2} y1={yOf(high)} y2={yOf(low)} stroke={color} strokeWidth={1.2} />
      <rect x={x} y={bodyTop} width={w} height={height} rx={1} />
    </g>
  )
}

interface VolumeLessonBarProps {
  cx: number
  width: number
  /** In units of the drawing. */
  height: number
  baseY: number
  color: string
  delay: Delay
  animate?: boolean | undefined
}

/** The volume of a candle, on the base line below it. */
export function VolumeLessonBar({ cx, width, height, baseY, color, delay, animate }: VolumeLessonBarProps) {
  return (
    <rect
      x={cx - width / 2}
      y={baseY - height}
      width={width}
      height={height}
      fill={color}
      opacity={0.5}
      {...growUp(animate, delay)}
    />
  )
}
