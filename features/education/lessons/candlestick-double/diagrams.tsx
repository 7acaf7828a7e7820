// The drawings of the lessons on two neighbouring candles. Labels stand right of the second candle.
import type { ReactNode } from 'react'
import { BullBearCandle, priceToY } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type Delay,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Arrow } from '#features/education/lessons/kit/marks.tsx'

/**
 * Centres of the two candles. Marks and labels are placed relative to these, so moving a candle
 * takes most of its annotations along, but not the captions with a fixed x of 140.
 */
const FIRST_X = 100
const SECOND_X = 170
/** Where the labels beside the second candle begin. */
const ASIDE_X = 200
/**
 * 135, halfway between the centres.
 */
const MIDDLE_X = (FIRST_X + SECOND_X) / 2

/**
 * Example prices in the drawings' own scale. They become heights only through a `YOf`.
 */
interface Prices {
  open: number
  close: number
  high: number
  low: number
}

/**
 * The callers count on a higher price giving a smaller y, as SVG's y axis points down.
 */
type YOf = (price: number) => number

/**
 * Fixes the scale of one drawing, which then uses the result for its candles and its marks alike,
 * so that both stay in line. Only the maximum differs between drawings, and each passes one above
 * its highest price: 22 for a high of 21, 24 for a high of 22.
 */
const scaleTo =
  (maxP: number): YOf =>
  (price) =>
    priceToY(price, 8, maxP, 20, 110)

/**
 * Called at the top of each drawing, as the rules of hooks ask, and gives a function from a
 * label's number to its text.
 */
const useText = diagramTexts('candlestickDouble')

/**
 * The widths are in drawing units, unlike the prices beside them, and don't pass through `yOf`.
 */
interface TwoCandlesProps {
  yOf: YOf
  animate: boolean | undefined
  first: Prices & { width: number }
  second: Prices & { width: number }
}

/**
 * Each body's edges come from the greater and the lesser of open and close, so the same code
 * serves rising and falling candles. The position in the list picks the centre and the delay: the
 * second candle starts 0.35s after the first, and the marks of the drawings wait until both have
 * started.
 */
function TwoCandles({ yOf, animate, first, second }: TwoCandlesProps) {
  return [first, second].map(({ open, close, high, low, width }, index) => (
    <BullBearCandle
      key={index}
      cx={[FIRST_X, SECOND_X][index]!}
      bodyTop={yOf(Math.max(open, close))}
      bodyBot={yOf(Math.min(open, close))}
      highY={yOf(high)}
      lowY={yOf(low)}
      width={width}
      isBull={close > open}
      animClass={animate ? 'edu-svg-grow' : undefined}
      delay={['0s', '0.35s'][index]!}
    />
  ))
}

interface MarkProps {
  animate: boolean | undefined
  delay: Delay
}

/** A dashed frame around a candle's body, or a part of it. */
function BodyOutline(props: MarkProps & { cx: number; width: number; top: number; bottom: number }) {
  // `top` must be the smaller y, that is, the higher price, since the height is `bottom - top`.
  // Swapped values would give a negative height, which SVG doesn't draw.
  const { cx, width, top, bottom, animate, delay } = props
  return (
    <rect
      x={cx - width / 2}
      y={top}
      width={width}
      height={bottom - top}
      rx={3}
      fill="none"
      stroke={COLORS.highlight}
      strokeDasharray="4 2"
      {...fadeIn(animate, delay)}
    />
  )
}

function Triangle({
  x,
  y,
  pointsDown = false,
  animate,
  delay,
}: MarkProps & { x: number; y: number; pointsDown?: boolean }) {
  // The base is 8 wide, centred on `x` and lying at `y`; the tip is 5 above or below it. For x 135
  // and y 28 the base runs from 131 to 139 and the tip is at 135,23.
  const tip = pointsDown ? 5 : -5
  return <path d={`M${x - 4},${y} h8 l-4,${tip} z`} fill={COLORS.accent} {...fadeIn(animate, delay)} />
}

interface LevelProps extends MarkProps {
  y: number
  dash: string
  strokeWidth?: number
  from?: number
  to?: number
}

/**
 * By default the line runs from 78, left of the first candle, to 194, so it crosses both candles
 * and stops 6 short of the labels.
 */
function Level({ y, dash, strokeWidth = 1, from = FIRST_X - 22, to = ASIDE_X - 6, animate, delay }: LevelProps) {
  return (
    <line
      x1={from}
      x2={to}
      y1={y}
      y2={y}
      stroke={COLORS.annotation}
      strokeWidth={strokeWidth}
      strokeDasharray={dash}
      {...fadeIn(animate, delay)}
    />
  )
}

interface TwoLinesProps extends MarkProps {
  x: number
  y: number
  lines: readonly [ReactNode, ReactNode]
  anchor?: 'start' | 'end'
}

/**
 * The second line sits 13 below the first and shares its delay, so both appear together as one
 * label.
 */
function TwoLines({ x, y, lines, anchor = 'start', animate, delay }: TwoLinesProps) {
  return lines.map((text, index) => (
    <DiagramLabel key={index} x={x} y={y + index * 13} text={text} anchor={anchor} delay={delay} animate={animate} />
  ))
}

/**
 * The prices satisfy `detectEngulfing`: a fall from 16 to 13, then a rise from 11 to 19 that
 * covers it. The outline stands on the second candle but spans the first one's body, 16 to 13, to
 * show how much is covered. Those prices are repeated by hand in the marks, so a change to `first`
 * must be made there too.
 */
export function EngulfingDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const yOf = scaleTo(22)
  const first = { open: 16, close: 13, high: 17, low: 12, width: 30 }
  const second = { open: 11, close: 19, high: 21, low: 10, width: 38 }
  return (
    <Diagram {...rest}>
      <TwoCandles {...{ yOf, animate, first, second }} />
      <BodyOutline cx={SECOND_X} width={46} top={yOf(16)} bottom={yOf(13)} animate={animate} delay={0.7} />
      <Arrow d={`M${ASIDE_X + 10},${yOf(15)} H${SECOND_X + 26}`} animate={animate} delay={0.9} />
      <DiagramLabel x={ASIDE_X + 14} y={yOf(15) + 4} text={text(1)} anchor="start" delay={0.9} animate={animate} />
      <Triangle x={SECOND_X + 12} y={yOf(19) - 4} animate={animate} delay={1.1} />
      <DiagramLabel x={SECOND_X + 20} y={yOf(19) - 3} text={text(2)} anchor="start" delay={1.1} animate={animate} />
      <DiagramLabel x={140} y={124} text={text(3)} delay={1.3} animate={animate} color={COLORS.caption} />
    </Diagram>
  )
}

/**
 * Fits the dark cloud test of `detectDarkCloudPiercing`: the second candle opens at 20, above the
 * high of 19, and closes at 14, below the middle but above the first open of 12.
 */
export function DarkCloudCoverDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const yOf = scaleTo(24)
  const first = { open: 12, close: 18, high: 19, low: 11, width: 30 }
  const second = { open: 20, close: 14, high: 22, low: 13, width: 30 }
  // 15 is the middle of the first body, 12 to 18, written out by hand. The outline runs from here
  // down to the second close at 14, marking how far the fall went past the middle.
  const middleY = yOf(15)
  return (
    <Diagram {...rest}>
      <TwoCandles {...{ yOf, animate, first, second }} />
      <line
        x1={SECOND_X}
        x2={SECOND_X}
        y1={yOf(22) - 13}
        y2={yOf(22) - 3}
        stroke={COLORS.annotation}
        {...fadeIn(animate, 0.55)}
      />
      <DiagramLabel
        x={SECOND_X + 5}
        y={yOf(22) - 6}
        text={text(4)}
        anchor="start"
        fontSize={8.5}
        delay={0.55}
        animate={animate}
      />
      <Level y={middleY} dash="3 2" animate={animate} delay={0.7} />
      <DiagramLabel x={ASIDE_X} y={middleY + 4} text={text(5)} anchor="start" delay={0.8} animate={animate} />
      <BodyOutline cx={SECOND_X} width={38} top={middleY} bottom={yOf(14)} animate={animate} delay={0.9} />
      <Triangle x={SECOND_X - 24} y={yOf(20) + 2} pointsDown animate={animate} delay={1.1} />
      <DiagramLabel x={SECOND_X - 18} y={yOf(20) - 4} text={text(6)} anchor="end" delay={1.1} animate={animate} />
    </Diagram>
  )
}

export function TweezerBottomDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const yOf = scaleTo(22)
  const first = { open: 17, close: 13, high: 18, low: 11, width: 28 }
  const second = { open: 13, close: 17, high: 19, low: 11, width: 28 }
  // Both candles share the low of 11, and line, circles and label all hang on this height. The
  // circles follow the line in the markup because SVG paints later elements on top; their
  // background fill then covers the dashes inside them.
  const lowY = yOf(11)
  return (
    <Diagram {...rest}>
      <TwoCandles {...{ yOf, animate, first, second }} />
      <Level y={lowY} dash="5 3" strokeWidth={1.2} animate={animate} delay={0.7} />
      {[FIRST_X, SECOND_X].map((cx, index) => (
        <circle
          key={cx}
          cx={cx}
          cy={lowY}
          r={3}
          fill="var(--ks-ds-s-bg-default)"
          stroke={COLORS.accent}
          {...fadeIn(animate, 0.8 + index * 0.05)}
        />
      ))}
      <DiagramLabel x={ASIDE_X} y={lowY + 4} text={text(7)} anchor="start" delay={1} animate={animate} />
      <DiagramLabel x={MIDDLE_X} y={16} text={text(8)} delay={1.2} animate={animate} color={COLORS.caption} />
      <Triangle x={MIDDLE_X} y={28} animate={animate} delay={1.2} />
    </Diagram>
  )
}

export function HaramiDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const yOf = scaleTo(22)
  const first = { open: 19, close: 11, high: 21, low: 10, width: 34 }
  // The body from 13 to 16 lies within the first one's 11 to 19, as `detectHarami` requires, and
  // the narrower width makes it look contained as well.
  const second = { open: 13, close: 16, high: 17, low: 12, width: 18 }
  // Two lines tie the upper and lower edges of the first body to those of the second. They start
  // at the side of the outline, 21 from the first centre, and end at half the second candle's
  // width, so both offsets must follow those widths. The delay also serves as React key and must
  // differ between the entries.
  const connectors = [
    { from: yOf(19), to: yOf(16), delay: 0.8 },
    { from: yOf(11), to: yOf(13), delay: 0.85 },
  ]
  return (
    <Diagram {...rest}>
      <TwoCandles {...{ yOf, animate, first, second }} />
      <BodyOutline cx={FIRST_X} width={42} top={yOf(19) - 2} bottom={yOf(11) + 2} animate={animate} delay={0.6} />
      {connectors.map(({ from, to, delay }) => (
        <line
          key={delay}
          x1={FIRST_X + 21}
          x2={SECOND_X - 9}
          y1={from}
          y2={to}
          stroke={COLORS.annotation}
          strokeDasharray="3 2"
          {...fadeIn(animate, delay)}
        />
      ))}
      <TwoLines x={SECOND_X + 18} y={yOf(14.5) - 2} lines={[text(9), text(10)]} animate={animate} delay={1} />
      <DiagramLabel x={140} y={14} text={text(11)} delay={1.2} animate={animate} color={COLORS.caption} />
    </Diagram>
  )
}

export function GapUpDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const yOf = scaleTo(24)
  const first = { open: 12, close: 18, high: 19, low: 11, width: 28 }
  // A falling candle that still leaves a gap: its low of 19.5 lies above the first high of 19. Low
  // and close are equal, so no wick reaches down from the body into the gap.
  const second = { open: 21, close: 19.5, high: 22, low: 19.5, width: 24 }
  // Half a price unit can come out very thin, so the strip is at least 4 high. It is centred on
  // 19.25, the middle of the gap, and any extra height spreads evenly upwards and downwards.
  const gapHeight = Math.max(4, yOf(19) - yOf(19.5))
  return (
    <Diagram {...rest}>
      <TwoCandles {...{ yOf, animate, first, second }} />
      <rect
        x={MIDDLE_X - 10}
        y={yOf(19.25) - gapHeight / 2}
        width={20}
        height={gapHeight}
        rx={2}
        fill={COLORS.warning}
        stroke={COLORS.annotation}
        strokeDasharray="3 2"
        {...fadeIn(animate, 0.7)}
      />
      <DiagramLabel x={MIDDLE_X} y={yOf(19) + 16} text={text(12)} delay={0.85} animate={animate} />
      <TwoLines x={SECOND_X + 20} y={yOf(20) - 2} lines={[text(13), text(14)]} animate={animate} delay={1} />
      <DiagramLabel x={MIDDLE_X} y={14} text={text(15)} delay={1.2} animate={animate} color={COLORS.caption} />
      <Triangle x={MIDDLE_X} y={20} pointsDown animate={animate} delay={1.2} />
    </Diagram>
  )
}

export function CounterattackDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const yOf = scaleTo(22)
  const first = { open: 17, close: 12, high: 18, low: 11, width: 28 }
  const second = { open: 10, close: 12, high: 14, low: 9, width: 28 }
  // Both candles close at 12, one falling from 17 and the other rising from 10, which is what
  // `detectCounterattack` looks for. The level and the two dots mark this shared close. The notes
  // on the first candle end at its left side, those on the second begin at its right, so neither
  // pair covers a body.
  const closeY = yOf(12)
  return (
    <Diagram {...rest}>
      <TwoCandles {...{ yOf, animate, first, second }} />
      <Level y={closeY} dash="5 3" animate={animate} delay={0.7} />
      {[FIRST_X, SECOND_X].map((cx, index) => (
        <circle key={cx} cx={cx} cy={closeY} r={3} fill={COLORS.accent} {...fadeIn(animate, 0.8 + index * 0.05)} />
      ))}
      <DiagramLabel x={ASIDE_X} y={closeY + 4} text={text(16)} anchor="start" delay={1} animate={animate} />
      <TwoLines x={FIRST_X - 22} y={yOf(16)} lines={[text(17), text(18)]} anchor="end" animate={animate} delay={1.2} />
      <TwoLines x={SECOND_X + 20} y={yOf(16)} lines={[text(19), text(20)]} animate={animate} delay={1.3} />
      <DiagramLabel x={140} y={14} text={text(21)} delay={1.6} animate={animate} color={COLORS.caption} />
    </Diagram>
  )
}
