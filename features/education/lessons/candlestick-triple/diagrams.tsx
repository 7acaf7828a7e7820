// The drawings of the lessons on three and more candles: the bullish case at the left, the bearish one at the right.
import { PriceCandle, priceToY, type PriceScale } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { DiagramLabel, HighlightBox, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Arrow } from '#features/education/lessons/kit/marks.tsx'

/**
 * Prices are drawn between these two heights. Titles at y 12 and captions at y 125 lie outside
 * them, so moving either bound may make candles run into text.
 */
const TOP = 20
const BOTTOM = 110
/** For three and for five candles: the left edge of the first at each side, the step and the width. */
const LAYOUTS = {
  3: { left: [25, 165], step: 32, width: 20, center: [67, 207], stepS: 0.2, startS: [0, 0.6], titleS: [1, 1.6] },
  5: { left: [10, 150], step: 24, width: 14, center: [65, 205], stepS: 0.15, startS: [0, 0.8], titleS: [1.2, 2] },
} as const

/**
 * The close comes second, before the high and the low. All four are plain numbers, so a row in
 * another order would compile and draw a wrong candle.
 */
type Prices = readonly [open: number, close: number, high: number, low: number]
/**
 * Serves as the index into the pairs of LAYOUTS, 0 for the left half and 1 for the right.
 */
type Side = 0 | 1

/**
 * Both halves of a drawing get the same range, which keeps their prices comparable by height.
 */
interface HalfProps {
  side: Side
  candles: readonly Prices[]
  range: readonly [minP: number, maxP: number]
  title: string
  animate: boolean | undefined
  /** Later than usual, by so many seconds. */
  lateS?: number
  /** Frames the candles that tell the story, from the first of these positions to the last. */
  box?: { from: number; to: number; delay: number; caption?: string }
}

/**
 * The numbers given to the returned function run on from drawing to drawing and skip those the
 * detectors use: the stars take 1 to 4 here, while detectStars uses 5 and 6.
 */
const useText = diagramTexts('candlestickTriple')

/**
 * The cast hides that other lengths have no layout: with four candles this would be undefined, and
 * Half would throw when it takes the fields out.
 */
const layoutOf = (candles: readonly Prices[]) => LAYOUTS[candles.length as 3 | 5]

/**
 * The dashed line at x 140 parts the halves. It comes before the children, so whatever they draw
 * lies over it.
 */
function Frame({ children, ...rest }: DiagramProps) {
  return (
    <Diagram {...rest}>
      <line x1={140} x2={140} y1={15} y2={120} stroke={COLORS.divider} strokeDasharray="3 3" />
      {children}
    </Diagram>
  )
}

/**
 * Draws one side: candles one after another, then the box if there is one, then the title. The
 * right side starts later, at 0.6 s for three candles, which is when three steps of 0.2 s have
 * passed on the left. `lateS` moves candles and title but not the box, whose delay is given in
 * full.
 */
function Half({ side, candles, range, title, animate, lateS = 0, box }: HalfProps) {
  const { left, step, width, center, stepS, startS, titleS } = layoutOf(candles)
  const scale: PriceScale = { minP: range[0], maxP: range[1], top: TOP, bottom: BOTTOM }
  // The third of three candles at the right begins at 165 + 2 * 32 = 229.
  const xOf = (index: number) => left[side] + index * step
  // Three units of room on either side of the framed candles. Both values stay undefined without a
  // box, and the `!` marks are reached only where a box exists.
  const boxX = box && xOf(box.from) - 3
  // Framing just the middle one of three at the left gives boxX = 57 - 3 = 54 and a width of 57 +
  // 20 + 3 - 54 = 26.
  const boxW = box && xOf(box.to) + width + 3 - boxX!
  return (
    <>
      {candles.map(([open, close, high, low], index) => (
        <PriceCandle
          key={index}
          x={xOf(index)}
          w={width}
          {...{ open, close, high, low, animate }}
          {...scale}
          delay={startS[side] + lateS + index * stepS}
        />
      ))}
      {box && (
        <>
          <HighlightBox x={boxX!} y={TOP - 2} w={boxW!} h={BOTTOM - TOP + 4} delay={box.delay} animate={animate} />
          {box.caption && (
            <DiagramLabel x={boxX! + boxW! / 2} y={125} text={box.caption} delay={box.delay + 0.1} animate={animate} />
          )}
        </>
      )}
      <DiagramLabel
        x={center[side]}
        y={12}
        text={title}
        fontSize={11}
        color={COLORS.caption}
        delay={titleS[side] + lateS}
        animate={animate}
      />
    </>
  )
}

/**
 * Fixes the range once, so that arrows and lines can be placed by price. It must be the range
 * given to Half, or the marks drift away from the candles.
 */
const yIn = (minP: number, maxP: number) => (price: number) => priceToY(price, minP, maxP, TOP, BOTTOM)

export function StarDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // `as const` keeps this a pair, which is needed both to spread it into yIn and to pass it as
  // `range`.
  const range = [8, 22] as const
  const y = yIn(...range)
  // These figures also satisfy detectStars: the star's body of 0.5 is well below 0.3 * 8 = 2.4,
  // and the outer candles have strong bodies in opposite directions.
  const morning: Prices[] = [
    [20, 12, 21, 11],
    [10.5, 10, 11, 9.5],
    [11, 19, 20, 10.5],
  ]
  const evening: Prices[] = [
    [11, 19, 20, 10],
    [20, 20.5, 21.5, 19.5],
    [19.5, 12, 20, 11],
  ]
  const shared = { range, animate }
  // The arrows run in the spaces between candles: the first ends at x 45 and the second begins at
  // 57, so 47 to 53 is free. A change to the step or width in LAYOUTS has to be followed here by
  // hand.
  return (
    <Frame {...rest}>
      <Half
        {...shared}
        side={0}
        candles={morning}
        title={text(1)}
        box={{ from: 1, to: 1, delay: 0.7, caption: text(2) }}
      />
      <Half
        {...shared}
        side={1}
        candles={evening}
        title={text(3)}
        box={{ from: 1, to: 1, delay: 1.3, caption: text(4) }}
      />
      <Arrow d={`M47,${y(16)} L53,${y(12)}`} color={COLORS.down} delay={1.5} animate={animate} />
      <Arrow d={`M81,${y(12)} L87,${y(16)}`} color={COLORS.up} delay={1.55} animate={animate} />
      <Arrow d={`M187,${y(14)} L193,${y(18)}`} color={COLORS.up} delay={1.7} animate={animate} />
      <Arrow d={`M221,${y(18)} L227,${y(14)}`} color={COLORS.down} delay={1.75} animate={animate} />
    </Frame>
  )
}

export function SoldiersCrowsDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const range = [8, 24] as const
  const y = yIn(...range)
  // Adds half a unit of shadow at each end, whichever way the candle goes: 10 to 14 becomes a high
  // of 14.5 and a low of 9.5.
  const withShadows = (open: number, close: number): Prices => {
    return [open, close, Math.max(open, close) + 0.5, Math.min(open, close) - 0.5]
  }
  // Each candle opens inside the body before it and closes beyond it, as detectSoldiersCrows
  // allows: opens of 10, 13.5 and 16.5 with closes of 14, 17 and 20.
  const soldiers = [withShadows(10, 14), withShadows(13.5, 17), withShadows(16.5, 20)]
  const crows = [withShadows(21, 17), withShadows(17.5, 14), withShadows(14.5, 11)]
  return (
    <Frame {...rest}>
      <Half side={0} candles={soldiers} title={text(7)} range={range} animate={animate} />
      <Half side={1} candles={crows} title={text(8)} range={range} animate={animate} />
      <Arrow d={`M20,${y(15)} L82,${y(22)}`} color={COLORS.up} dash="3 2" delay={0.7} animate={animate} />
      <Arrow d={`M195,${y(21.5)} L256,${y(15)}`} color={COLORS.down} dash="3 2" delay={1.3} animate={animate} />
    </Frame>
  )
}

export function ThreeInsideDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const range = [8, 22] as const
  const y = yIn(...range)
  // The middle body, 13 to 17, lies within the first, 12 to 20, and the last close of 21 passes
  // the first open of 20.
  const up: Prices[] = [
    [20, 12, 20.5, 11.5],
    [13, 17, 17.5, 12.5],
    [17, 21, 21.5, 16.5],
  ]
  // The mirror case: 14 to 19 lies within 11 to 20, and the last close of 9 falls below the first
  // open of 11.
  const down: Prices[] = [
    [11, 20, 20.5, 10.5],
    [19, 14, 19.5, 13.5],
    [14, 9, 14.5, 8.5],
  ]
  const shared = { range, animate }
  return (
    <Frame {...rest}>
      <Half
        {...shared}
        side={0}
        candles={up}
        title={text(11)}
        box={{ from: 0, to: 1, delay: 0.7, caption: text(12) }}
      />
      <Half
        {...shared}
        side={1}
        candles={down}
        title={text(13)}
        box={{ from: 0, to: 1, delay: 1.3, caption: text(14) }}
      />
      <Arrow d={`M116,${y(15)} L116,${y(20)}`} color={COLORS.up} delay={0.9} animate={animate} />
      <Arrow d={`M256,${y(15)} L256,${y(10)}`} color={COLORS.down} delay={1.5} animate={animate} />
    </Frame>
  )
}

export function ThreeMethodsDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // No yIn is needed here, as this drawing has boxes but no marks placed by price.
  const range = [6, 26] as const
  // The three falling candles keep between 12.5 and 18.5, inside the first candle's 9.5 to 19.5,
  // and the last closes at 23.
  const rising: Prices[] = [
    [10, 19, 19.5, 9.5],
    [18, 16, 18.5, 15.5],
    [16.5, 14.5, 17, 14],
    [15, 13, 15.5, 12.5],
    [14, 23, 23.5, 13.5],
  ]
  // The three rising candles keep between 13.5 and 19.5, inside 12.5 to 22.5, before the last
  // falls to 9.
  const falling: Prices[] = [
    [22, 13, 22.5, 12.5],
    [14, 16, 16.5, 13.5],
    [15.5, 17.5, 18, 15],
    [17, 19, 19.5, 16.5],
    [18, 9, 18.5, 8.5],
  ]
  const shared = { range, animate }
  return (
    <Frame {...rest}>
      <Half
        {...shared}
        side={0}
        candles={rising}
        title={text(17)}
        box={{ from: 1, to: 3, delay: 0.9, caption: text(18) }}
      />
      <Half
        {...shared}
        side={1}
        candles={falling}
        title={text(19)}
        box={{ from: 1, to: 3, delay: 1.6, caption: text(20) }}
      />
    </Frame>
  )
}

export function AbandonedBabyDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const range = [6, 24] as const
  const y = yIn(...range)
  // The middle candle opens and closes at 10, so it has no body. The gaps below repeat its high of
  // 11 and the neighbouring lows of 13.5 and 12.5, so a changed price must be changed there too.
  const bullish: Prices[] = [
    [21, 14, 21.5, 13.5],
    [10, 10, 11, 9.5],
    [13, 20, 20.5, 12.5],
  ]
  // Here the gaps lie below the middle candle: from its low of 20 down to the neighbouring highs
  // of 18.5 and 19.5.
  const bearish: Prices[] = [
    [10, 18, 18.5, 9.5],
    [21, 21, 22, 20],
    [19, 11, 19.5, 10.5],
  ]
  /** Each space between two candles, and the prices at which nobody traded. */
  const gaps = [
    { x: 47, from: 13.5, to: 11, delay: 0.5, caption: 24, captionX: 40, captionS: 0.7 },
    { x: 79, from: 12.5, to: 11, delay: 0.7, caption: 25, captionX: 96, captionS: 0.8 },
    { x: 187, from: 20, to: 18.5, delay: 1.15, caption: 27, captionX: 180, captionS: 1.3 },
    { x: 219, from: 20, to: 19.5, delay: 1.25, caption: 28, captionX: 236, captionS: 1.4 },
  ]
  // In each gap `from` is the higher price. Heights grow downwards, so y(to) - y(from) is
  // positive; swapped prices would give the rectangle a negative height.
  return (
    <Frame {...rest}>
      <Half
        side={0}
        candles={bullish}
        title={text(23)}
        range={range}
        animate={animate}
        box={{ from: 1, to: 1, delay: 0.9 }}
      />
      <Half
        side={1}
        candles={bearish}
        title={text(26)}
        range={range}
        animate={animate}
        lateS={0.1}
        box={{ from: 1, to: 1, delay: 1.5 }}
      />
      {gaps.map(({ x, from, to, delay, caption, captionX, captionS }) => (
        <g key={x}>
          <rect
            x={x}
            y={y(from)}
            width={8}
            height={y(to) - y(from)}
            fill={COLORS.warning}
            stroke={COLORS.warningLine}
            strokeWidth={0.6}
            strokeDasharray="2 1"
            {...fadeIn(animate, delay)}
          />
          <DiagramLabel
            x={captionX}
            y={125}
            text={text(caption)}
            color={COLORS.accent}
            delay={captionS}
            animate={animate}
          />
        </g>
      ))}
    </Frame>
  )
}

export function ShrinkingReversalDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const range = [6, 24] as const
  const y = yIn(...range)
  const bullish: Prices[] = [
    [20, 12, 20.5, 11.5],
    [13, 11, 13.5, 10.5],
    [11.5, 10.5, 12, 10],
    [10, 11, 11.5, 9.5],
    [10.5, 19, 19.5, 10],
  ]
  // Bodies of 9, 2, 1, 0.5 and 9: each of the middle ones is below 0.9 of the one before, so
  // detectShrinkingReversal accepts the run.
  const bearish: Prices[] = [
    [10, 19, 19.5, 9.5],
    [18, 20, 20.5, 17.5],
    [19.5, 20.5, 21, 19],
    [20, 19.5, 20.5, 19],
    [20, 11, 20.5, 10.5],
  ]
  /** Along the ends of the shrinking candles. */
  const lines = [
    { d: `M17,${y(11) + 5} L41,${y(10) + 5} L89,${y(9.3) + 5}`, delay: 0.9, caption: 32, x: 65 },
    { d: `M157,${y(20) - 5} L181,${y(21) - 5} L229,${y(21.3) - 5}`, delay: 1.6, caption: 34, x: 205 },
  ]
  // The dashed lines turn at the middles of candles, such as 10 + 7 = 17 and 34 + 7 = 41. Adding 5
  // to a height moves the left line below the candles, and taking 5 away lifts the right one above
  // them.
  return (
    <Frame {...rest}>
      <Half side={0} candles={bullish} title={text(31)} range={range} animate={animate} />
      <Half side={1} candles={bearish} title={text(33)} range={range} animate={animate} />
      {lines.map(({ d, delay, caption, x }) => (
        <g key={caption}>
          <path d={d} fill="none" stroke={COLORS.annotation} strokeDasharray="4 3" {...fadeIn(animate, delay)} />
          <DiagramLabel x={x} y={125} text={text(caption)} delay={delay + 0.1} animate={animate} />
        </g>
      ))}
    </Frame>
  )
}
