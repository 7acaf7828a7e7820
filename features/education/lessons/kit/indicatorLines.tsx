// Sample candles with the lines of an indicator over or under them. Every series has one value for each candle.
import type { ReactNode } from 'react'
import { DIAGRAM_COLORS as COLORS, fadeIn, growUp, typeColorOf, type Delay } from './Diagram.tsx'
import { DrawPath, pathThroughPoints } from './strokes.tsx'

const CANDLE_DELAY_S = 0.05
const BODY_WIDTH = 4

export interface SampleCandle {
  o: number
  h: number
  l: number
  c: number
}

/** Returns the height at which a value stands in the drawing. */
export type YOf = (value: number) => number

/** Where the candle at this position stands, when `count` of them share the drawing's width. */
export const candleX = (index: number, count = 14) => (280 / (count + 1)) * (index + 1)

interface SampleCandleStripProps {
  candles: readonly SampleCandle[]
  yOf: YOf
  animate?: boolean | undefined
}

export function SampleCandleStrip({ candles, yOf, animate }: SampleCandleStripProps) {
  return candles.map(({ o, h, l, c }, index) => {
    const x = candleX(index, candles.length)
    const color = c > o ? COLORS.up : COLORS.down
    return (
      <g key={x} fill={color} stroke={color} {...growUp(animate, index * CANDLE_DELAY_S, { x, y: yOf(l) })}>
        <line x1={x} x2={x} y1={yOf(h)} y2={yOf(l)} strokeWidth={0.8} />
        <rect
          x={x - BODY_WIDTH / 2}
          y={yOf(Math.max(o, c))}
          width={BODY_WIDTH}
          height={Math.max(0.5, Math.abs(yOf(o) - yOf(c)))}
          rx={0.5}
          stroke="none"
        />
      </g>
    )
  })
}

interface IndicatorLineProps {
  values: readonly number[]
  yOf: YOf
  color: string
  /** In seconds. */
  delay: number
  strokeWidth?: number
  /** A dashed line fades in, because a stroke that draws itself is solid. */
  dash?: string
  animate: boolean | undefined
}

export function IndicatorLine(props: IndicatorLineProps) {
  const { values, yOf, color, delay, strokeWidth = 1.5, dash, animate } = props
  const d = pathThroughPoints(pointsOf(values, yOf))
  if (!dash) return <DrawPath d={d} delay={`${delay}s`} {...{ color, strokeWidth, animate }} />
  return (
    <path
      d={d}
      fill="none"
      stroke={color}
      strokeWidth={strokeWidth}
      strokeDasharray={dash}
      {...fadeIn(animate, delay)}
    />
  )
}

interface AreaBetweenProps {
  upper: readonly number[]
  lower: readonly number[]
  yOf: YOf
  color: string
  opacity: number
  delay: Delay
  animate: boolean | undefined
}

export function AreaBetween({ upper, lower, yOf, color, opacity, delay, animate }: AreaBetweenProps) {
  const outline = [...pointsOf(upper, yOf), ...pointsOf(lower, yOf).reverse()]
  return <path d={`${pathThroughPoints(outline)} Z`} fill={color} opacity={opacity} {...fadeIn(animate, delay)} />
}

interface LegendProps {
  x: number
  y: number
  children: ReactNode
  color?: string
  anchor?: 'start' | 'middle' | 'end'
}

/** The name of a line or a level, which is there from the start. */
export function Legend({ x, y, children, color = COLORS.annotation, anchor = 'start' }: LegendProps) {
  return (
    <text x={x} y={y} textAnchor={anchor} fill={typeColorOf(color)}>
      {children}
    </text>
  )
}

/** Divides the prices from the pane of the indicator below them. */
export function PaneDivider({ y = 60 }: { y?: number }) {
  return <line x1={0} x2={280} y1={y} y2={y} stroke={COLORS.divider} />
}

function pointsOf(values: readonly number[], yOf: YOf) {
  return values.map((value, index) => ({ x: round(candleX(index, values.length)), y: round(yOf(value)) }))
}

const round = (units: number) => Math.round(units * 100) / 100
