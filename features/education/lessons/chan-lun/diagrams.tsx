// The drawings of the lessons on ChanLun: how candles become strokes, and strokes a structure.
import type { ReactNode } from 'react'
import { PriceCandle, priceToY } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type Delay,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Dot } from '#features/education/lessons/kit/marks.tsx'
import { DrawPath, pathThroughPoints } from '#features/education/lessons/kit/strokes.tsx'

/**
 * Fits the drawings of 160 units set below, leaving room under the strokes.
 */
const CAPTION_Y = 145
/** Strokes and what is made of them. */
const STRUCTURE = COLORS.secondLine

/**
 * Places in the drawing, not prices: a smaller y is higher up, so a rising line has falling
 * numbers.
 */
type XY = readonly [x: number, y: number]

/**
 * Gives a component its function for fetching this family's texts by number. It is used as a hook,
 * so each component calls it at the top, before any other work.
 */
const useText = diagramTexts('chanLun')

/**
 * `delay` is text with its unit, such as "0.2s", unlike the plain numbers that the labels and dots
 * are given.
 */
interface ZigzagProps {
  points: readonly XY[]
  color?: string
  strokeWidth?: number
  delay: string
  animate: boolean | undefined
}

/** Strokes that follow one another. */
function Zigzag({ points, color = COLORS.annotation, strokeWidth = 1.5, delay, animate }: ZigzagProps) {
  // The points are kept as short pairs, while pathThroughPoints takes objects with x and y.
  const d = pathThroughPoints(points.map(([x, y]) => ({ x, y })))
  return <DrawPath d={d} {...{ color, strokeWidth, delay, animate }} />
}

/**
 * `animate` is taken out for the caption and so does not reach Diagram through `rest`. The height
 * comes before `rest`, which lets a caller override it.
 */
function Frame({
  caption,
  captionS = 1,
  animate,
  children,
  ...rest
}: DiagramProps & { caption: ReactNode; captionS?: Delay }) {
  return (
    <Diagram unitsHigh={160} {...rest}>
      {children}
      <DiagramLabel x={140} y={CAPTION_Y} text={caption} color={COLORS.caption} delay={captionS} animate={animate} />
    </Diagram>
  )
}

/**
 * Shows two groups of three candles, one with its middle candle highest and one with it lowest. It
 * uses Diagram directly because each group has a caption of its own, where Frame offers a single
 * one.
 */
export function ChanLunFractalDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The bounds are the lowest low, 96, and the highest high, 112, of both groups. A candle beyond
  // them would leave the space between top and bottom.
  const scale = { minP: 96, maxP: 112, top: 18, bottom: 118 }
  const yOf = (price: number) => priceToY(price, scale.minP, scale.maxP, scale.top, scale.bottom)
  // What matters is the middle candle: in the first group its high of 112 and low of 106 are both
  // above those of its neighbours, and in the second 102 and 96 are both below. `x` is the centre
  // of a group's first candle.
  const groups = [
    {
      x: 48,
      candles: [
        { open: 103, close: 105, high: 108, low: 102 },
        { open: 107, close: 109, high: 112, low: 106 },
        { open: 105, close: 100, high: 106, low: 98 },
      ],
      label: 1,
      frameS: 0.5,
    },
    {
      x: 176,
      candles: [
        { open: 105, close: 102, high: 108, low: 100 },
        { open: 100, close: 98, high: 102, low: 96 },
        { open: 101, close: 104, high: 106, low: 100 },
      ],
      label: 2,
      frameS: 0.7,
    },
  ]
  return (
    <Diagram unitsHigh={160} {...rest}>
      {groups.map(({ x, candles, label, frameS }, group) => {
        // The dashed frame follows this candle's high and low with 2 units to spare. Its centre, x
        // + 17 + 11, is the candle's centre at x + 28.
        const middle = candles[1]!
        return (
          <g key={x}>
            {candles.map((prices, index) => (
              <PriceCandle
                key={index}
                x={x + index * 28 - 7}
                w={14}
                {...prices}
                {...scale}
                delay={(group * 3 + index) * 0.15}
                animate={animate}
              />
            ))}
            <rect
              x={x + 17}
              y={yOf(middle.high) - 2}
              width={22}
              height={yOf(middle.low) - yOf(middle.high) + 4}
              rx={2}
              fill="none"
              stroke={STRUCTURE}
              strokeWidth={1.2}
              strokeDasharray="4 2"
              {...fadeIn(animate, frameS)}
            />
            <DiagramLabel
              x={x + 28}
              y={CAPTION_Y}
              text={text(label)}
              color={COLORS.caption}
              delay={frameS + 0.2}
              animate={animate}
            />
          </g>
        )
      })}
    </Diagram>
  )
}

export function ChanLunStrokeSequenceDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Lows and highs take turns. The two dots repeat the first and last point by hand, and the
  // second label sits 10 units above the peak at 150, 35, so they must move along with these.
  const points: XY[] = [
    [30, 100],
    [70, 50],
    [110, 80],
    [150, 35],
    [190, 70],
    [230, 45],
    [260, 65],
  ]
  return (
    <Frame caption={text(5)} animate={animate} {...rest}>
      <Dot x={30} y={100} r={4} color={STRUCTURE} delay={0.1} animate={animate} />
      <Zigzag points={points} color={STRUCTURE} strokeWidth={2} delay="0.2s" animate={animate} />
      <DiagramLabel x={8} y={118} text={text(3)} anchor="start" delay={0.3} animate={animate} />
      <DiagramLabel x={150} y={25} text={text(4)} delay={0.6} animate={animate} />
      <Dot x={260} y={65} r={4} color={STRUCTURE} delay={0.8} animate={animate} />
    </Frame>
  )
}

export function ChanLunRisingStrokesDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Each low is higher than the one before, at y 120, 100, 80 and 55, and so is each high, at 60,
  // 40 and 25.
  const points: XY[] = [
    [20, 120],
    [60, 60],
    [100, 100],
    [140, 40],
    [180, 80],
    [220, 25],
    [260, 55],
  ]
  // Takes every second point from the first on, which are the lows because the line begins at one.
  // A point added in front would put the dots on the highs instead.
  const lows = points.filter((_, index) => index % 2 === 0)
  return (
    <Frame caption={text(6)} animate={animate} {...rest}>
      <Zigzag points={points} color={COLORS.up} strokeWidth={2} delay="0.2s" animate={animate} />
      {lows.map(([x, y], index) => (
        <Dot key={x} x={x} y={y} color={COLORS.up} delay={0.3 + index * 0.2} animate={animate} />
      ))}
    </Frame>
  )
}

export function ChanLunPivotZoneDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The highs lie at y 50, 45 and 40, the lowest of them being 50. The lows lie at 100, 85 and 75,
  // the highest of them being 75. The zone's top and bottom are these two values, copied by hand.
  const points: XY[] = [
    [25, 100],
    [70, 50],
    [115, 85],
    [160, 45],
    [205, 75],
    [250, 40],
  ]
  // Strokes overlap between the lowest of their highs and the highest of their lows.
  const zone = { left: 70, right: 210, top: 50, bottom: 75 }
  // The names are drawn as they stand, in every language, with a translated text 19 units to their
  // right. One pair sits above the zone and the other below it.
  const edges = [
    { name: 'ZG', label: 7, x: 78, y: zone.top - 5, delay: 0.7 },
    { name: 'ZD', label: 8, x: 136, y: zone.bottom + 13, delay: 0.8 },
  ]
  // The zone is drawn first so that the strokes lie over it, although it fades in after they have
  // begun.
  return (
    <Frame caption={text(9)} captionS={0.9} animate={animate} {...rest}>
      <rect
        x={zone.left}
        y={zone.top}
        width={zone.right - zone.left}
        height={zone.bottom - zone.top}
        rx={2}
        fill="var(--ks-ds-s-accent-subtle)"
        stroke={STRUCTURE}
        strokeWidth={1.2}
        strokeDasharray="4 3"
        {...fadeIn(animate, 0.5)}
      />
      <Zigzag points={points} delay="0.1s" animate={animate} />
      {edges.map(({ name, label, x, y, delay }) => (
        <g key={name}>
          <DiagramLabel x={x} y={y} text={name} anchor="start" color={STRUCTURE} delay={delay} animate={animate} />
          <DiagramLabel x={x + 19} y={y} text={text(label)} anchor="start" delay={delay} animate={animate} />
        </g>
      ))}
    </Frame>
  )
}

export function ChanLunTurnPointsDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const points: XY[] = [
    [25, 110],
    [65, 55],
    [105, 85],
    [145, 40],
    [185, 70],
    [225, 35],
    [265, 60],
  ]
  // Both circles repeat points of the line, a low and its highest peak. `textY` puts the label
  // below the low and above the peak, clear of the circle's radius of 8.
  const turns = [
    { x: 105, y: 85, textY: 107, label: 10, color: COLORS.up, delay: 0.5 },
    { x: 225, y: 35, textY: 21, label: 11, color: COLORS.down, delay: 0.8 },
  ]
  return (
    <Frame caption={text(12)} animate={animate} {...rest}>
      <Zigzag points={points} delay="0.1s" animate={animate} />
      {turns.map(({ x, y, textY, label, color, delay }) => (
        <g key={x}>
          <circle cx={x} cy={y} r={8} fill="none" stroke={color} strokeWidth={2} {...fadeIn(animate, delay)} />
          <DiagramLabel x={x} y={textY} text={text(label)} color={color} delay={delay + 0.1} animate={animate} />
        </g>
      ))}
    </Frame>
  )
}

export function ChanLunLevelNestingDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The first two points, 30, 100 and 100, 50, are also points of the small line; moving them here
  // alone would pull the two levels apart.
  const large: XY[] = [
    [30, 100],
    [100, 50],
    [170, 80],
    [240, 35],
  ]
  // Small strokes turn where the large one does.
  const small: XY[] = [
    [30, 100],
    [55, 66],
    [73, 84],
    [100, 50],
    [124, 72],
  ]
  // The small line is a plain path because Zigzag takes no dashes. It fades in after the large one
  // has begun and lies over it.
  return (
    <Frame caption={text(15)} animate={animate} {...rest}>
      <Zigzag points={large} color={STRUCTURE} strokeWidth={2.5} delay="0.1s" animate={animate} />
      <path
        d={pathThroughPoints(small.map(([x, y]) => ({ x, y })))}
        fill="none"
        stroke={COLORS.up}
        strokeWidth={1.5}
        strokeDasharray="3 2"
        {...fadeIn(animate, 0.4)}
      />
      <DiagramLabel x={200} y={84} text={text(13)} anchor="start" color={STRUCTURE} delay={0.6} animate={animate} />
      <DiagramLabel x={72} y={40} text={text(14)} color={COLORS.up} delay={0.8} animate={animate} />
    </Frame>
  )
}
