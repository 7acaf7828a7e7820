// The drawings of the lessons on price and volume: candles above, the volume of each below it.
import { PriceCandle, priceToY, VolumeLessonBar } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  growUp,
  type Delay,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { candleX, Legend } from '#features/education/lessons/kit/indicatorLines.tsx'
import { DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Dot, GuideLine } from '#features/education/lessons/kit/marks.tsx'
import { DrawPath, pathThroughPoints } from '#features/education/lessons/kit/strokes.tsx'

/**
 * Heights grow downward, so a top is the smaller number. Candles get 8 to 68, while the volume
 * bars stand on 125 and rise at most 28, to 97. The strip between 68 and 97 stays clear for
 * labels.
 */
const PRICE_TOP = 8
const PRICE_BOTTOM = 68
const VOLUME_BASE = 125
/**
 * The largest volume of a drawing gets this height, and the other volumes get their share of it.
 */
const TALLEST_BAR = 28
/** The line between the candles and their volume is free for words. */
const BETWEEN_Y = 84
/** Words end here at the right. */
const RIGHT_X = 272

/**
 * A drawing calls this hook at its top and then asks for its labels by number, so a number written
 * in a drawing has to exist among these texts.
 */
const useText = diagramTexts('volumeAnalysis')

/** How many candles share the width, and how fast they and their bars follow one another. */
interface Places {
  /**
   * The centre of the first candle, not its left edge; Frame takes off half the width to place the
   * body.
   */
  first: number
  /**
   * From centre to centre. It has to stay larger than the width, or neighbouring candles touch.
   */
  step: number
  width: number
  candleStepS: number
  barStepS: number
  /**
   * The delay of the first volume bar. Bars start while candles are still arriving: with EIGHT the
   * first bar comes at 0.3, together with the fourth candle.
   */
  barsFromS: number
}

/**
 * The last centre is 30 + 6 * 36 = 246 and the last bar starts at 0.3 + 6 * 0.1 = 0.9. Marks and
 * labels in the drawings begin at 1 or later so that they follow the candles; a slower step here
 * would make them overlap.
 */
const SEVEN: Places = { first: 30, step: 36, width: 18, candleStepS: 0.12, barStepS: 0.1, barsFromS: 0.3 }
/**
 * Eight candles also end on 22 + 7 * 32 = 246, and their last bar starts at 0.86.
 */
const EIGHT: Places = { first: 22, step: 32, width: 14, candleStepS: 0.1, barStepS: 0.08, barsFromS: 0.3 }
/**
 * The last centre is 18 + 9 * 26 = 252, so its right edge, 258, is still left of RIGHT_X.
 */
const TEN: Places = { first: 18, step: 26, width: 12, candleStepS: 0.08, barStepS: 0.06, barsFromS: 0.2 }

/**
 * Prices and volumes carry no unit: plotOf fits prices into the range it is given and volumes to
 * the largest one in the list. A close equal to the open is coloured as a rise.
 */
interface Bar {
  open: number
  close: number
  /** Without them, a shadow is half a price long. */
  high?: number
  low?: number
  volume: number
}

/** Where a position, a price and a volume stand in the drawing. */
interface Plot {
  /**
   * In drawing order from left to right; a bar's index is its position for xOf.
   */
  bars: readonly Bar[]
  places: Places
  xOf: (index: number) => number
  yOf: (price: number) => number
  barTop: (volume: number) => number
  /**
   * Kept beside yOf because PriceCandle does its own scaling from the raw limits. Both have to use
   * the same range and priceBottom, or lines drawn with yOf would miss the candles.
   */
  range: readonly [minP: number, maxP: number]
  priceBottom: number
}

/**
 * Turns the data of one drawing into functions that place things, so that candles, bars, lines and
 * labels share one scale. The list needs at least one volume above zero, since barTop divides by
 * the largest. The range should leave room for the shadows, which by default reach half a price
 * past the body.
 */
function plotOf(
  bars: readonly Bar[],
  range: readonly [minP: number, maxP: number],
  places = EIGHT,
  priceBottom = PRICE_BOTTOM,
): Plot {
  const most = Math.max(...bars.map(({ volume }) => volume))
  return {
    bars,
    places,
    // The index may be a fraction, which gives a place between candles: with SEVEN, 1.5 gives 30 +
    // 1.5 * 36 = 84, the middle of the first four.
    xOf: (index) => places.first + index * places.step,
    yOf: (price) => priceToY(price, ...range, PRICE_TOP, priceBottom),
    // With a largest volume of 160, a volume of 80 gives 125 - 0.5 * 28 = 111. A volume of 0 lands
    // on the base line.
    barTop: (volume) => VOLUME_BASE - (volume / most) * TALLEST_BAR,
    range,
    priceBottom,
  }
}

/** The ground of each drawing with candles. */
function Frame({ plot, animate, children, ...rest }: DiagramProps & { plot: Plot }) {
  // The children are rendered after the candles and bars, so in SVG they lie on top of them. The
  // centres also serve as React keys and therefore have to differ, which a step above zero
  // ensures.
  const { bars, places, xOf, barTop, range, priceBottom } = plot
  // The same four limits that yOf works with, under the names PriceCandle takes.
  const scale = { minP: range[0], maxP: range[1], top: PRICE_TOP, bottom: priceBottom }
  return (
    <Diagram {...rest}>
      {bars.map(({ open, close, high = Math.max(open, close) + 0.5, low = Math.min(open, close) - 0.5, volume }, i) => (
        <g key={xOf(i)}>
          <PriceCandle
            x={xOf(i) - places.width / 2}
            w={places.width}
            {...{ open, close, high, low, animate }}
            {...scale}
            delay={i * places.candleStepS}
          />
          <VolumeLessonBar
            cx={xOf(i)}
            width={places.width}
            height={VOLUME_BASE - barTop(volume)}
            baseY={VOLUME_BASE}
            color={close >= open ? COLORS.up : COLORS.down}
            delay={places.barsFromS + i * places.barStepS}
            animate={animate}
          />
        </g>
      ))}
      {children}
    </Diagram>
  )
}

interface MoveProps extends DiagramProps {
  /**
   * Seven are expected, in the order move, then return: the label of the move is centred on index
   * 1.5, among the first four, and that of the return on index 5, the middle of the last three.
   */
  bars: readonly Bar[]
  /** The numbers of the labels, and the colours of the move and of the way back. */
  texts: { usual: number; move: number; back: number }
  colors: readonly [string, string]
}

/** Four candles on much volume, and three back on little. */
function MoveAndReturn({ bars, texts, colors, animate, ...rest }: MoveProps) {
  const text = useText()
  // The range fits both users of this drawing: with their default shadows, their prices run from
  // 9.5 to 20.5.
  const plot = plotOf(bars, [8, 22], SEVEN)
  // The level the volumes are compared with. It is a fixed volume of 80 and not an average, so its
  // height depends on the largest bar: 111 when that is 160, about 111.8 when it is 170.
  const usualY = plot.barTop(80)
  return (
    <Frame plot={plot} animate={animate} {...rest}>
      <GuideLine from={[8, usualY]} to={[RIGHT_X, usualY]} animate={animate} delay={1} />
      <DiagramLabel x={RIGHT_X} y={usualY - 4} text={text(texts.usual)} anchor="end" delay={1.1} animate={animate} />
      <DiagramLabel
        x={plot.xOf(1.5)}
        y={BETWEEN_Y}
        text={text(texts.move)}
        color={colors[0]}
        delay={1.2}
        animate={animate}
      />
      <DiagramLabel
        x={plot.xOf(5)}
        y={BETWEEN_Y}
        text={text(texts.back)}
        color={colors[1]}
        delay={1.3}
        animate={animate}
      />
    </Frame>
  )
}

/**
 * The first volume, 80, just touches the guide line, the next three rise above it, and the
 * pullback with 50, 40 and 35 stays below. New numbers have to keep that contrast, because the
 * labels claim it.
 */
export function HeavyRiseLightPullbackDiagram(props: DiagramProps) {
  const bars: Bar[] = [
    { open: 10, close: 12, volume: 80 },
    { open: 12, close: 14.5, volume: 120 },
    { open: 14, close: 17, volume: 150 },
    { open: 17, close: 19, volume: 160 },
    { open: 18.5, close: 17, volume: 50 },
    { open: 17, close: 16, volume: 40 },
    { open: 16.5, close: 15.5, volume: 35 },
  ]
  return (
    <MoveAndReturn bars={bars} texts={{ usual: 1, move: 2, back: 3 }} colors={[COLORS.up, COLORS.down]} {...props} />
  )
}

/**
 * The mirror of the rise: four falling candles with volumes from 100 to 170, over the line at 80,
 * then three rising ones with 45 down to 30, under it.
 */
export function HeavyFallLightReboundDiagram(props: DiagramProps) {
  const bars: Bar[] = [
    { open: 20, close: 18, volume: 100 },
    { open: 18, close: 15, volume: 140 },
    { open: 15, close: 12, volume: 170 },
    { open: 12, close: 10, volume: 160 },
    { open: 10.5, close: 12, volume: 45 },
    { open: 12, close: 13, volume: 40 },
    { open: 13, close: 13.5, volume: 30 },
  ]
  // The colours change places here, since the move goes down and the way back goes up.
  return (
    <MoveAndReturn bars={bars} texts={{ usual: 5, move: 6, back: 7 }} colors={[COLORS.down, COLORS.up]} {...props} />
  )
}

/**
 * Sets the two extremes of volume against the two of price: the largest volume, 200, belongs to
 * the candle with the highest price, 23, and the smallest, 15, to the one that closes lowest, at
 * 10.
 */
export function RecordVolumeExtremesDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The high of 23 is written out because the default shadow would end at 22.5; the vertical mark
  // further down stops 2 units above that same 23.
  const plot = plotOf(
    [
      { open: 12, close: 14, volume: 60 },
      { open: 14, close: 16, volume: 80 },
      { open: 16, close: 19, volume: 120 },
      { open: 19, close: 22, high: 23, volume: 200 },
      { open: 21, close: 19, volume: 90 },
      { open: 19, close: 17, volume: 50 },
      { open: 17, close: 15, volume: 30 },
      { open: 15, close: 10, volume: 15 },
    ],
    [8, 24],
  )
  // Positions 3 and 7 are those of the volumes 200 and 15, at 118 and 246. If the bars are
  // reordered, these indexes have to move with them.
  const [top, bottom] = [plot.xOf(3), plot.xOf(7)]
  // Shared by the two short vertical marks; a null dash asks for an unbroken line.
  const solid = { dash: null, animate }
  return (
    <Frame plot={plot} animate={animate} {...rest}>
      <GuideLine from={[top, 3]} to={[top, plot.yOf(23) - 2]} {...solid} delay={1.1} />
      <DiagramLabel x={top} y={BETWEEN_Y} text={text(9)} delay={1.2} animate={animate} />
      <circle
        cx={bottom}
        cy={plot.yOf(12.25)}
        r={14}
        fill="none"
        stroke={COLORS.accent}
        strokeDasharray="3 2"
        {...fadeIn(animate, 1.3)}
      />
      <GuideLine from={[bottom, 68]} to={[bottom, 73]} color={COLORS.accent} {...solid} delay={1.3} />
      <DiagramLabel
        x={RIGHT_X}
        y={BETWEEN_Y}
        text={text(10)}
        anchor="end"
        color={COLORS.accent}
        delay={1.4}
        animate={animate}
      />
    </Frame>
  )
}

/**
 * Prices make higher tops at positions 3, 5 and 7, with closes of 18, 19 and 20, while the volumes
 * there shrink from 130 to 100 to 75. One line joins the price tops and another the bar tops, so
 * they run in opposite directions.
 */
export function VolumeTopDivergenceDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The lines below repeat some of these numbers by hand: 18.5 and 20.5 are the closes of 18 and
  // 20 plus the default shadow, and 130 and 75 are the volumes of the same candles. Change them
  // together.
  const plot = plotOf(
    [
      { open: 12, close: 14, volume: 60 },
      { open: 14, close: 17, volume: 150 },
      { open: 16, close: 15, high: 17, volume: 70 },
      { open: 15, close: 18, volume: 130 },
      { open: 17.5, close: 16, volume: 60 },
      { open: 16, close: 19, volume: 100 },
      { open: 18.5, close: 17, volume: 50 },
      { open: 17, close: 20, volume: 75 },
    ],
    [8, 24],
  )
  // The ends of both lines, at 118 and 246. Their labels are centred on position 5, halfway
  // between.
  const [first, last] = [plot.xOf(3), plot.xOf(7)]
  return (
    <Frame plot={plot} animate={animate} {...rest}>
      <GuideLine
        from={[first, plot.yOf(18.5)]}
        to={[last, plot.yOf(20.5)]}
        color={COLORS.up}
        animate={animate}
        delay={1}
      />
      <GuideLine
        from={[first, plot.barTop(130)]}
        to={[last, plot.barTop(75)]}
        color={COLORS.accent}
        animate={animate}
        delay={1.1}
      />
      <DiagramLabel x={plot.xOf(5)} y={15} text={text(13)} color={COLORS.up} delay={1.2} animate={animate} />
      <DiagramLabel x={plot.xOf(5)} y={BETWEEN_Y} text={text(14)} color={COLORS.accent} delay={1.3} animate={animate} />
    </Frame>
  )
}

/**
 * Volume grows with each bar, from 30 to 180, while the closes stay between 14.5 and 16.5. The
 * dashed box frames that narrow stretch of prices and the line over the bars shows the growth.
 */
export function VolumeBuildUpDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The box reaches from 13.5, the lowest shadow (the first open, 14, less 0.5), up to 16.5, the
  // last close. The last shadow, to 17, therefore sticks out above it.
  const plot = plotOf(
    [
      { open: 14, close: 14.5, volume: 30 },
      { open: 14.5, close: 15, volume: 45 },
      { open: 15, close: 14.8, volume: 60 },
      { open: 14.8, close: 15.2, volume: 80 },
      { open: 15.2, close: 15.5, low: 14.8, volume: 100 },
      { open: 15.5, close: 15.3, volume: 125 },
      { open: 15.3, close: 16, low: 15, volume: 150 },
      { open: 16, close: 16.5, volume: 180 },
    ],
    [10, 20],
  )
  // The middle of each bar's top edge. Because it is derived from the plot, the line follows when
  // a volume changes: the first point is at about 120.3 and the last at 97.
  const tops = plot.bars.map(({ volume }, index) => ({ x: plot.xOf(index), y: plot.barTop(volume) }))
  return (
    <Frame plot={plot} animate={animate} {...rest}>
      <rect
        x={1}
        y={plot.yOf(16.5)}
        width={278}
        height={plot.yOf(13.5) - plot.yOf(16.5)}
        rx={2}
        fill="var(--ks-ds-s-accent-subtle)"
        stroke={COLORS.accent}
        strokeDasharray="4 3"
        {...fadeIn(animate, 1)}
      />
      <DrawPath d={pathThroughPoints(tops)} color={COLORS.accent} strokeWidth={1.5} delay="1.1s" animate={animate} />
      <DiagramLabel x={140} y={BETWEEN_Y} text={text(16)} color={COLORS.accent} delay={1.3} animate={animate} />
    </Frame>
  )
}

/**
 * An old top at 20 came with a volume of 160; the seventh candle closes above it, at 20.5, on only
 * 85. The horizontal line marks the price of 20, and the two small legends stand over the volumes
 * to be compared.
 */
export function LowVolumeBreakoutDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const plot = plotOf(
    [
      { open: 12, close: 14, volume: 80 },
      { open: 14, close: 17, volume: 140 },
      { open: 17, close: 19, high: 20, volume: 160 },
      { open: 18.5, close: 16, volume: 90 },
      { open: 16, close: 15, volume: 60 },
      { open: 15, close: 17, volume: 70 },
      { open: 17, close: 20.5, volume: 85 },
      { open: 20.5, close: 22, volume: 110 },
    ],
    [8, 24],
  )
  // Positions 2 and 6, at 86 and 214. The legend over the breakout takes its height from 110, the
  // volume of the taller bar to its right, so it sits above both bars and not just above its own.
  const [top, breakout] = [plot.xOf(2), plot.xOf(6)]
  return (
    <Frame plot={plot} animate={animate} {...rest}>
      <GuideLine from={[8, plot.yOf(20)]} to={[RIGHT_X, plot.yOf(20)]} animate={animate} delay={1} />
      <DiagramLabel x={breakout - 12} y={plot.yOf(20) - 4} text={text(18)} anchor="end" delay={1.1} animate={animate} />
      <DiagramLabel x={breakout} y={57} text={text(19)} color={COLORS.accent} delay={1.3} animate={animate} />
      <g {...fadeIn(animate, 1.4)}>
        <Legend x={top} y={plot.barTop(160) - 4} anchor="middle" color={COLORS.caption}>
          {text(20)}
        </Legend>
        <Legend x={breakout} y={plot.barTop(110) - 4} anchor="middle" color={COLORS.accent}>
          {text(21)}
        </Legend>
      </g>
    </Frame>
  )
}

export function VolumeAverageDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The candles end at 60 here instead of 68, which leaves more room for the two labels at 78 and
  // 92. The largest volume, 140, appears again in the scale of the average line and has to be
  // changed there too.
  const plot = plotOf(
    [
      { open: 14, close: 15, volume: 60 },
      { open: 15, close: 14.5, volume: 55 },
      { open: 14.5, close: 16, volume: 80 },
      { open: 16, close: 15.5, volume: 70 },
      { open: 15.5, close: 17, volume: 100 },
      { open: 17, close: 16.5, volume: 90 },
      { open: 16.5, close: 18, volume: 120 },
      { open: 18, close: 17.5, volume: 110 },
      { open: 17.5, close: 19, volume: 140 },
      { open: 19, close: 18.5, volume: 130 },
    ],
    [12, 21],
    TEN,
    60,
  )
  // The average of up to five volumes, the bar's own included. The first four bars have fewer to
  // draw on and are divided by what they have: the first gives 60, the second (60 + 55) / 2 =
  // 57.5, and the fifth 365 / 5 = 73.
  const averages = plot.bars.map((_, index) => {
    // Without the lower limit of 0, the first bar would ask for slice(-4, 1). A negative start
    // counts from the end, so that slice is empty and the average would be 0 / 0.
    const newest = plot.bars.slice(Math.max(0, index - 4), index + 1)
    return newest.reduce((sum, { volume }) => sum + volume, 0) / newest.length
  })
  // Drawn a little taller than the bars, so the line runs clear of the first ones.
  const line = averages.map((average, index) => ({ x: plot.xOf(index), y: VOLUME_BASE - (average / 140) * 30 }))
  return (
    <Frame plot={plot} animate={animate} {...rest}>
      <DrawPath d={pathThroughPoints(line)} color={COLORS.annotation} strokeWidth={1.5} delay="1s" animate={animate} />
      <DiagramLabel x={RIGHT_X} y={92} text="MA5" anchor="end" delay={1.1} animate={animate} />
      <DiagramLabel x={140} y={78} text={text(28)} color={COLORS.accent} delay={1.3} animate={animate} />
    </Frame>
  )
}

/** The volume traded at each price, from 20 down to 12. */
const PROFILE = [30, 55, 90, 120, 100, 75, 45, 25, 15].map((volume, index) => ({ price: 20 - index, volume }))

/**
 * A profile lying on its side: prices run up the drawing and the volume at each is the length of a
 * bar. It uses neither plotOf nor Frame, as it has no candles.
 */
export function VolumeProfileLessonDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // A volume is used directly as a width, so the longest bar ends at 28 + 120 = 148, short of the
  // box that starts at 162.
  const barsX = 28
  // The price of the largest volume in PROFILE: 120 is at index 3, and 20 - 3 = 17. It is written
  // by hand and decides which bar is opaque and where the POC line runs.
  const busiest = 17
  // Ten prices share 110 units, 11 for each, so bars 10 high keep a gap of one between them.
  const yOf = (price: number) => priceToY(price, 11, 21, 10, 120)
  // The half prices put the edges between two bars, so the box spans the prices 19 to 15 whole.
  // Those hold 440 of the 555 traded, about 79 percent. The right edge is 162 + 110 = 272, the
  // same as RIGHT_X.
  const area = { x: 162, top: yOf(19.5), bottom: yOf(14.5), width: 110 }
  const center = area.x + area.width / 2
  return (
    <Diagram {...rest}>
      {PROFILE.map(({ price, volume }, index) => (
        <g key={price}>
          {price % 2 === 0 && (
            <Legend x={8} y={yOf(price) + 4}>
              {price}
            </Legend>
          )}
          <rect
            x={barsX}
            y={yOf(price) - 5}
            width={volume}
            height={10}
            fill={COLORS.accent}
            opacity={price === busiest ? 1 : 0.3}
            {...fadeIn(animate, 0.1 + index * 0.08)}
          />
        </g>
      ))}
      <rect
        x={area.x}
        y={area.top}
        width={area.width}
        height={area.bottom - area.top}
        rx={2}
        fill="var(--ks-ds-s-warning-subtle)"
        stroke={COLORS.annotation}
        strokeDasharray="4 3"
        {...fadeIn(animate, 0.9)}
      />
      <GuideLine
        from={[barsX, yOf(busiest)]}
        to={[RIGHT_X, yOf(busiest)]}
        color={COLORS.accent}
        animate={animate}
        delay={1}
      />
      <DiagramLabel
        x={RIGHT_X - 6}
        y={yOf(busiest) - 4}
        text="POC"
        anchor="end"
        color={COLORS.accent}
        delay={1.1}
        animate={animate}
      />
      <DiagramLabel x={center} y={area.top - 6} text={text(23)} delay={1.2} animate={animate} />
      <DiagramLabel x={center} y={area.bottom + 14} text={text(24)} delay={1.3} animate={animate} />
    </Diagram>
  )
}

/**
 * One line of readings over two tinted zones. The zones, their edges and the colours of the dots
 * follow from the same two limits, so moving a limit moves them together.
 */
export function PercentBandsDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const readings = [2, 3, 2.5, 4, 8, 12, 15, 18, 10, 6, 3, 2.5, 3, 5, 7]
  // Both limits are exclusive for the dots: a reading of exactly 10 or 3 keeps the neutral colour,
  // while 12 counts as busy and 2.5 as quiet.
  const [busy, quiet] = [10, 3]
  // The scale ends at 20, which is also where the upper zone starts. A larger reading would leave
  // the tinted area.
  const yOf = (reading: number) => priceToY(reading, 0, 20, 8, 110)
  const points = readings.map((reading, index) => ({ x: candleX(index, readings.length), y: yOf(reading) }))
  // Used twice: as the stroke, and as the upper edge of the filled area, which goes on down to the
  // level of 0, back under the first point, and closes.
  const line = pathThroughPoints(points)
  // Each zone is listed from its higher value to its lower one. As heights grow downward, the
  // other order would give the rectangle a negative height.
  const bands = [
    { from: 20, to: busy, fill: COLORS.upTint, delay: 0.5 },
    { from: quiet, to: 0, fill: COLORS.downTint, delay: 0.6 },
  ]
  // The label of the upper edge sits above its line and that of the lower edge below, so both
  // stand inside their own zone.
  const edges = [
    { at: busy, color: COLORS.up, delay: 0.7, textY: yOf(busy) - 4, textS: 1 },
    { at: quiet, color: COLORS.down, delay: 0.8, textY: yOf(quiet) + 11, textS: 1.1 },
  ]
  return (
    <Diagram {...rest}>
      {bands.map(({ from, to, fill, delay }) => (
        <rect
          key={from}
          x={0}
          y={yOf(from)}
          width={280}
          height={yOf(to) - yOf(from)}
          fill={fill}
          {...fadeIn(animate, delay)}
        />
      ))}
      <path
        d={`${line} L${points.at(-1)!.x},${yOf(0)} L${points[0]!.x},${yOf(0)} Z`}
        fill="var(--ks-ds-s-accent-muted)"
        {...fadeIn(animate, 0.4)}
      />
      {edges.map(({ at, color, delay, textY, textS }) => (
        <g key={at}>
          <GuideLine from={[0, yOf(at)]} to={[280, yOf(at)]} color={color} animate={animate} delay={delay} />
          <DiagramLabel
            x={RIGHT_X}
            y={textY}
            text={`${at}%`}
            anchor="end"
            color={color}
            delay={textS}
            animate={animate}
          />
        </g>
      ))}
      <DrawPath d={line} color={COLORS.accent} strokeWidth={1.5} delay="0.3s" animate={animate} />
      {readings.map((reading, index) => (
        <Dot
          key={index}
          {...points[index]!}
          r={reading > busy ? 3 : 2}
          color={reading > busy ? COLORS.up : reading < quiet ? COLORS.down : COLORS.accent}
          delay={0.5 + index * 0.05}
          animate={animate}
        />
      ))}
      <DiagramLabel x={140} y={124} text={text(25)} color={COLORS.caption} delay={1.2} animate={animate} />
      <DiagramLabel x={8} y={21} text={text(26)} anchor="start" color={COLORS.up} delay={1.3} animate={animate} />
      <DiagramLabel x={140} y={106} text={text(27)} color={COLORS.down} delay={1.4} animate={animate} />
    </Diagram>
  )
}

/**
 * Shows eleven minutes, 9:15 to 9:25, as bars in two zones that meet at the change of rules. The
 * index in the list is the minute after 9:15 and sets the place, the clock label and the opacity.
 */
export function OpeningAuctionVolumeDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const volumes = [20, 35, 25, 40, 30, 80, 100, 120, 150, 180, 250]
  const baseY = 112
  // The last minute is centred on 20 + 24 * 10 = 260, and its bar, 16 wide, ends at 268, inside
  // the right zone.
  const xOf = (minute: number) => 20 + 24 * minute
  /** From 9:20 on. */
  const bindingFrom = 5
  // Halfway between 9:19 at 116 and 9:20 at 140, which is 128, so the border cuts through no bar.
  const divider = (xOf(bindingFrom - 1) + xOf(bindingFrom)) / 2
  const zones: { x: number; width: number; fill: string }[] = [
    { x: 8, width: divider - 8, fill: 'var(--ks-ds-s-success-subtle)' },
    { x: divider, width: RIGHT_X - divider, fill: 'var(--ks-ds-s-danger-subtle)' },
  ]
  const fade = (delay: Delay) => fadeIn(animate, delay)
  return (
    <Diagram {...rest}>
      {zones.map(({ x, width, fill }) => (
        <rect key={x} x={x} y={22} width={width} height={baseY - 22} fill={fill} {...fade(0.05)} />
      ))}
      {volumes.map((volume, minute) => {
        // 250 is the largest volume in the list and becomes 85 high; 20 becomes 6.8. The floor of
        // 1 would keep a bar visible even for a volume near zero.
        const height = Math.max(1, (volume / 250) * 85)
        return (
          <g key={minute}>
            <rect
              x={xOf(minute) - 8}
              y={baseY - height}
              width={16}
              height={height}
              fill={COLORS.accent}
              opacity={minute < bindingFrom ? 0.4 : 1}
              {...growUp(animate, 0.1 + minute * 0.08)}
            />
            {minute % 2 === 0 && (
              <DiagramLabel
                x={xOf(minute)}
                y={124}
                text={`9:${15 + minute}`}
                delay={0.8 + minute * 0.05}
                animate={animate}
              />
            )}
          </g>
        )
      })}
      <GuideLine from={[divider, 22]} to={[divider, baseY]} animate={animate} delay={1} />
      <DiagramLabel x={divider} y={15} text={text(29)} delay={1.1} animate={animate} />
      <DiagramLabel x={RIGHT_X} y={15} text={text(30)} anchor="end" color={COLORS.up} delay={1.3} animate={animate} />
    </Diagram>
  )
}
