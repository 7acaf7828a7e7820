// The drawings of the lessons on statistics. Their averages and deviations are computed from the series that they show.
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { Legend } from '#features/education/lessons/kit/indicatorLines.tsx'
import { BoxedLabel, DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Arrow, Dot, GuideLine } from '#features/education/lessons/kit/marks.tsx'
import { DrawPath, pathThroughPoints } from '#features/education/lessons/kit/strokes.tsx'
import type { Point } from '#packages/core/math/Point.ts'

/**
 * Colours go by role, so a series or a mean looks the same in each diagram that shows one.
 */
const SERIES = COLORS.caption
const MEAN = COLORS.line
const UPPER = COLORS.up
const LOWER = COLORS.down

/**
 * Gives 61 points, both ends included. The number is even, so a stretch from -1 to 1 has a point
 * exactly at 0, and the peak of a bell isn't cut off.
 */
const CURVE_STEPS = 60
const CAPTION_Y = 126

const useText = diagramTexts('statistics')

/**
 * The font size stands before the rest, so a size passed in by the caller would win. The diagrams
 * take animate out beforehand and give it to each mark themselves.
 */
function Frame({ children, ...rest }: DiagramProps) {
  return (
    <Diagram fontSize={11} {...rest}>
      {children}
    </Diagram>
  )
}

interface Curve {
  /** The middle of the curve, its ground, and how far it reaches to both sides together. */
  center: number
  /**
   * The y of the ground line. Heights are subtracted from it, because y grows downwards.
   */
  base: number
  width: number
  /** The height at a place between -1 and 1. */
  heightAt: (place: number) => number
}

/**
 * Takes the shape first and the place later, so that its result fits heightAt. The spread is
 * measured in places, not in drawing units: bell(80, 0.32) is 80 high at 0 and about 48.5 at 0.32.
 */
const bell =
  (height: number, spread: number) =>
  (place: number): number =>
    height * Math.exp(-(place ** 2) / (2 * spread ** 2))

/**
 * from and to cut out a stretch of the curve without moving or scaling it, so a filled area
 * follows the full curve drawn over it. A short stretch gets as many points as a long one.
 */
function curvePoints({ center, base, width, heightAt }: Curve, from = -1, to = 1): Point[] {
  return Array.from({ length: CURVE_STEPS + 1 }, (_, step) => {
    // Walks evenly from one end to the other. Between -0.33 and 0.33, step 15 of 60 is at -0.165;
    // with a centre of 140 and a width of 220 that is x 121.85.
    const place = from + ((to - from) * step) / CURVE_STEPS
    return { x: center + (place * width) / 2, y: base - heightAt(place) }
  })
}

/** The path through the points, and down to the ground where one is given. */
function pathOf(points: readonly Point[], ground?: number): string {
  // Needs at least one point: the exclamation marks only quiet the compiler, and with a ground the
  // feet read x from both ends.
  const [first, last] = [points[0]!, points.at(-1)!]
  // The right foot comes first, because the path has just arrived at the right end. It then runs
  // back along the ground to the left foot, and Z closes it upwards; the other order would make
  // the outline cross itself. The test is for undefined, so a ground at 0 still counts.
  const feet =
    ground === undefined
      ? []
      : [
          { x: last.x, y: ground },
          { x: first.x, y: ground },
        ]
  const rounded = [...points, ...feet].map(({ x, y }) => ({ x: round(x), y: round(y) }))
  return pathThroughPoints(rounded) + (ground === undefined ? '' : ' Z')
}

/**
 * One decimal keeps the path text short: 24.2857 becomes 24.3. pathOf stands above this constant
 * but runs only when a diagram renders, by which time it is set.
 */
const round = (units: number) => Math.round(units * 10) / 10

/**
 * Divides by the number of values, not by one less, so this is the deviation of a whole
 * population. For 62 and 58 the mean is 60 and the deviation 2. A single value has a deviation of
 * 0, while an empty list gives NaN.
 */
function meanAndDeviation(values: readonly number[]): { mean: number; deviation: number } {
  const average = (numbers: readonly number[]) => numbers.reduce((sum, value) => sum + value, 0) / numbers.length
  const mean = average(values)
  return { mean, deviation: Math.sqrt(average(values.map((value) => (value - mean) ** 2))) }
}

export function NormalDistributionDiagram({ animate, ...rest }: DiagramProps) {
  // Spans x 30 to 250 and peaks at y 30. The places of the areas and the x of the marks below are
  // written for this centre and width.
  const curve = { center: 140, base: 110, width: 220, heightAt: bell(80, 0.32) }
  // The areas overlap, widest first, so the middle is covered three times and looks darkest.
  // Bounds are places on the curve: 0.33 reaches 0.33 × 110 = 36.3 units to each side of 140,
  // close to the marks at 103 and 177.
  const areas = [
    { bound: 1, opacity: 0.06, delay: 0.2 },
    { bound: 0.67, opacity: 0.1, delay: 0.4 },
    { bound: 0.33, opacity: 0.18, delay: 0.6 },
  ]
  // Marks appear from the middle outwards, and both marks of a pair share a delay. The text is
  // also the key, so no two may be alike.
  const marks = [
    { text: 'μ', x: 140, delay: 0.9 },
    { text: '-1σ', x: 103, delay: 1 },
    { text: '+1σ', x: 177, delay: 1 },
    { text: '-2σ', x: 66, delay: 1.1 },
    { text: '+2σ', x: 214, delay: 1.1 },
  ]
  return (
    <Frame {...rest}>
      {areas.map(({ bound, opacity, delay }) => (
        <path
          key={bound}
          d={pathOf(curvePoints(curve, -bound, bound), curve.base)}
          fill={SERIES}
          opacity={opacity}
          {...fadeIn(animate, delay)}
        />
      ))}
      <DrawPath d={pathOf(curvePoints(curve))} color={SERIES} delay="0s" animate={animate} />
      {/* It ends above the shares, which stand in the middle too. */}
      <GuideLine from={[140, 78]} to={[140, 25]} color={MEAN} delay={0.8} animate={animate} />
      {marks.map(({ text, x, delay }) => (
        <DiagramLabel key={text} x={x} y={123} text={text} delay={delay} animate={animate} />
      ))}
      <g fontWeight={600}>
        <DiagramLabel x={140} y={92} text="68.2%" color={COLORS.caption} delay={1.2} animate={animate} />
      </g>
      <DiagramLabel x={140} y={105} text="95.4% | 99.7%" delay={1.3} animate={animate} />
    </Frame>
  )
}

/**
 * Twenty prices. The 19 in pointOf is the index of the last one, so a longer or shorter list needs
 * a new divisor to end at x 248.
 */
const BAND_PRICES = [62, 58, 55, 52, 48, 50, 54, 58, 63, 67, 70, 65, 60, 55, 52, 56, 60, 64, 68, 72]
const BAND_WINDOW = 5
/**
 * An index into BAND_PRICES, not a price. It picks the 70 between 67 and 65, and the dot is drawn
 * at that price.
 */
const PRICE_AT_UPPER_BAND = 10

export function SigmaBandDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Maps price 75 to y 24 and price 40 to y 124, while x runs from 8 to 248. The first price, 62,
  // lands at about y 61.1.
  const pointOf = (price: number, index: number) => ({ x: 8 + (index * 240) / 19, y: 24 + ((75 - price) / 35) * 100 })
  // Each window ends at its own price and looks back over up to five. The first four are shorter,
  // and the very first has no deviation, so all three lines start at 62. Without the lower limit
  // of 0, a negative start would count from the end of the list and leave the slice empty. At
  // index 10 the window 54, 58, 63, 67, 70 has a mean of 62.4 and a deviation of about 5.82, which
  // puts the upper line near 74.
  const windows = BAND_PRICES.map((_, index) =>
    meanAndDeviation(BAND_PRICES.slice(Math.max(0, index - BAND_WINDOW + 1), index + 1)),
  )
  // Zero deviations give the mean itself, so one function serves all three lines.
  const lineAt = (deviations: number) =>
    windows.map(({ mean, deviation }, index) => pointOf(mean + deviations * deviation, index))
  // The tint between the bands follows the upper line forwards and the lower one backwards;
  // without the reversal the outline would cross. toReversed makes a copy, so lower keeps its
  // order for its own dashed line.
  const [upper, mean, lower] = [lineAt(2), lineAt(0), lineAt(-2)]
  // The delay belongs to the name only; both dashed lines fade in together at 0.2 seconds.
  const bands = [
    { name: '+2σ', points: upper, color: UPPER, delay: 0.8 },
    { name: '-2σ', points: lower, color: LOWER, delay: 1 },
  ]
  const top = pointOf(BAND_PRICES[PRICE_AT_UPPER_BAND]!, PRICE_AT_UPPER_BAND)
  return (
    <Frame {...rest}>
      <path
        d={`${pathOf([...upper, ...lower.toReversed()])} Z`}
        fill={SERIES}
        opacity={0.08}
        {...fadeIn(animate, 0.3)}
      />
      {bands.map(({ name, points, color, delay }) => (
        <g key={name}>
          <path d={pathOf(points)} fill="none" stroke={color} strokeDasharray="4 2" {...fadeIn(animate, 0.2)} />
          <DiagramLabel x={252} y={points.at(-1)!.y + 4} text={name} anchor="start" {...{ color, delay, animate }} />
        </g>
      ))}
      <DrawPath d={pathOf(mean)} color={MEAN} strokeWidth={1.5} delay="0.1s" animate={animate} />
      <DiagramLabel
        x={252}
        y={mean.at(-1)!.y + 4}
        text="MA"
        anchor="start"
        color={MEAN}
        delay={0.9}
        animate={animate}
      />
      <DrawPath d={pathOf(BAND_PRICES.map(pointOf))} color={SERIES} strokeWidth={1.8} delay="0s" animate={animate} />
      <Dot {...top} color={UPPER} delay={1.1} animate={animate} />
      <DiagramLabel x={top.x} y={18} text={text(1)} delay={1.2} animate={animate} />
    </Frame>
  )
}

/**
 * Eighteen prices, so the last has index 17, the divisor in xOf.
 */
const SCORED_PRICES = [50, 52, 48, 55, 60, 58, 65, 72, 68, 75, 70, 62, 55, 48, 42, 45, 50, 53]
/** Scores beyond this have a dot. */
const MARKED_SCORE = 1.3

export function ZScoreDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Taken over the whole series, not over a moving window, so each score also depends on the
  // prices after it. The mean is about 57.1 and the deviation about 9.47.
  const { mean, deviation } = meanAndDeviation(SCORED_PRICES)
  // The price of 75 scores about 1.89 and 42 about -1.6. Dots go to 72, 75, 70 and 42; 45 just
  // misses with about -1.28. A series of equal prices would divide by zero here.
  const scores = SCORED_PRICES.map((price) => (price - mean) / deviation)
  const xOf = (index: number) => 8 + (index * 240) / 17
  // The upper panel: 78 is at y 8 and 38 at y 58, just above the divider at 62.
  const priceY = (price: number) => 8 + ((78 - price) / 40) * 50
  // The lower panel: ten units for each deviation around y 92, so the guides at +2 and -2 lie at
  // 72 and 112. It shares xOf with the panel above, which keeps each score under its price.
  const scoreY = (score: number) => 92 - 10 * score
  const guides = [
    { name: '+2', score: 2, color: UPPER },
    { name: '-2', score: -2, color: LOWER },
  ]
  return (
    <Frame {...rest}>
      <GuideLine from={[8, priceY(mean)]} to={[248, priceY(mean)]} color={MEAN} delay={0.3} animate={animate} />
      <DiagramLabel
        x={8}
        y={priceY(mean) - 4}
        text={text(2)}
        anchor="start"
        color={MEAN}
        delay={0.3}
        animate={animate}
      />
      <DrawPath
        d={pathOf(SCORED_PRICES.map((price, index) => ({ x: xOf(index), y: priceY(price) })))}
        color={SERIES}
        delay="0s"
        animate={animate}
      />
      <line x1={0} x2={280} y1={62} y2={62} stroke={COLORS.divider} strokeWidth={0.8} />
      <line
        x1={8}
        x2={248}
        y1={scoreY(0)}
        y2={scoreY(0)}
        stroke="var(--ks-ds-s-border-default)"
        strokeDasharray="4 3"
      />
      <Legend x={251} y={scoreY(0) + 4}>
        Z=0
      </Legend>
      {guides.map(({ name, score, color }) => (
        <g key={name}>
          <line
            x1={8}
            x2={248}
            y1={scoreY(score)}
            y2={scoreY(score)}
            stroke={color}
            strokeWidth={0.6}
            strokeDasharray="3 3"
            opacity={0.5}
          />
          <Legend x={251} y={scoreY(score) + 4} color={color}>
            {name}
          </Legend>
        </g>
      ))}
      <DrawPath
        d={pathOf(scores.map((score, index) => ({ x: xOf(index), y: scoreY(score) })))}
        color={MEAN}
        strokeWidth={1.5}
        delay="0.2s"
        animate={animate}
      />
      {scores.map(
        (score, index) =>
          Math.abs(score) > MARKED_SCORE && (
            <Dot
              key={xOf(index)}
              x={xOf(index)}
              y={scoreY(score)}
              color={score > 0 ? UPPER : LOWER}
              delay={0.8 + 0.05 * index}
              animate={animate}
            />
          ),
      )}
      <DiagramLabel x={140} y={CAPTION_Y} text={text(3)} color={COLORS.caption} delay={1.2} animate={animate} />
    </Frame>
  )
}

/** The longer side is the right one. */
function skewedHeight(place: number): number {
  // Moves the peak to the left, to place -0.22, which is x 118 on a curve 200 wide around 140.
  const shifted = place + 0.22
  // Each side has its own spread, but both reach 48 at the peak, so the two halves meet without a
  // step.
  return bell(48, shifted <= 0 ? 0.34 : 0.52)(shifted)
}

/** Against the normal curve it has more in the middle, less beside it, and more at both ends. */
const fatTailedHeight = (place: number) => bell(49, 0.2)(place) + 21 / (1 + 4 * place ** 2)

/** Neither is a direction, so they don't have its colours. */
const SKEWED = COLORS.secondLine
/**
 * The same colour as MEAN; the diagram that uses it draws no mean line.
 */
const FAT_TAILED = COLORS.line

export function DistributionShapesDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const base = 98
  // Leaving out dash does more than make a line solid: a dashed curve is a plain path that fades
  // in, and the one without goes to DrawPath. In the middle the normal curve is 58 high and the
  // fat-tailed one 49 + 21 = 70; at place 0.35 they are about 35 and 25, and at the ends about 1
  // and 4.2.
  const curves = [
    { text: text(8), heightAt: bell(58, 0.35), color: SERIES, strokeWidth: 1.5, dash: '4 3', delay: 0 },
    { text: text(9), heightAt: skewedHeight, color: SKEWED, strokeWidth: 1.6, dash: '3 2', delay: 0.15 },
    { text: text(10), heightAt: fatTailedHeight, color: FAT_TAILED, strokeWidth: 2, delay: 0.3 },
  ]
  // The left edges of two boxes 35 wide. The curves run from 40 to 240, so the boxes from 20 to 55
  // and from 225 to 260 cover both of their ends.
  const tails = [
    { text: text(4), x: 20 },
    { text: text(5), x: 225 },
  ]
  return (
    <Frame {...rest}>
      <line x1={8} x2={272} y1={base} y2={base} stroke={COLORS.divider} />
      {curves.map(({ heightAt, color, strokeWidth, dash, delay, text: name }, index) => {
        const d = pathOf(curvePoints({ center: 140, base, width: 200, heightAt }))
        // The legend has one column for each curve, at 8, 100 and 192.
        const x = 8 + 92 * index
        return (
          <g key={name}>
            {dash ? (
              <path
                d={d}
                fill="none"
                stroke={color}
                strokeWidth={strokeWidth}
                strokeDasharray={dash}
                {...fadeIn(animate, delay)}
              />
            ) : (
              <DrawPath d={d} color={color} strokeWidth={strokeWidth} delay={`${delay}s`} animate={animate} />
            )}
            <line x1={x} x2={x + 14} y1={9} y2={9} stroke={color} strokeWidth={strokeWidth} strokeDasharray={dash} />
            <Legend x={x + 18} y={13}>
              {name}
            </Legend>
          </g>
        )
      })}
      {tails.map(({ text: name, x }) => (
        <g key={x}>
          <rect x={x} y={base - 20} width={35} height={20} fill={FAT_TAILED} opacity={0.1} {...fadeIn(animate, 0.7)} />
          <BoxedLabel x={x + 17.5} y={base - 24} text={name} color={FAT_TAILED} delay={0.9} animate={animate} />
        </g>
      ))}
      <GuideLine
        from={[143, 29]}
        to={[158, 31]}
        strokeWidth={0.7}
        dash={null}
        color={COLORS.caption}
        delay={1}
        animate={animate}
      />
      <DiagramLabel x={161} y={35} text={text(6)} anchor="start" color={COLORS.caption} delay={1} animate={animate} />
      <DiagramLabel x={272} y={110} text={text(7)} anchor="end" color={SKEWED} delay={1.05} animate={animate} />
      <DiagramLabel x={140} y={CAPTION_Y} text={text(11)} color={COLORS.caption} delay={1.2} animate={animate} />
    </Frame>
  )
}

/**
 * The series has to start at this value, because the diagram takes the height of the mean line
 * from the first point.
 */
const REVERTING_MEAN = 65
const REVERTING_VALUES = [65, 68, 72, 78, 82, 79, 74, 68, 65, 62, 56, 50, 48, 52, 58, 63, 65, 69, 74, 80, 76, 70, 65]

/** The stretches of the series on one side of the mean. Neighbours share the point between them, so no gap is left. */
function runsAboutMean(): { isAbove: boolean; from: number; to: number }[] {
  // A value equal to the mean counts as above.
  const isAbove = (index: number) => REVERTING_VALUES[index]! >= REVERTING_MEAN
  const last = REVERTING_VALUES.length - 1
  // A stretch ends at the last point before a change of side, and at the end of the series. Here
  // the ends are 8, 15 and 22; the empty arrays vanish in flatMap.
  const ends = REVERTING_VALUES.flatMap((_, index) =>
    index === last || (index < last && isAbove(index) !== isAbove(index + 1)) ? index : [],
  )
  // Each stretch starts where the one before ended, and the first at 0: 0 to 8 above, 8 to 15
  // below, 15 to 22 above. The last point may lie on the mean itself and would then count as above
  // whatever came before, so the point ahead of it decides the side.
  return ends.map((to, index) => ({ isAbove: isAbove(to === last ? last - 1 : to), from: ends[index - 1] ?? 0, to }))
}

export function MeanReversionDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Maps 90 to y 8 and 40 to y 113. The 22 is the index of the last value.
  const points = REVERTING_VALUES.map((value, index) => ({
    x: 8 + (index * 240) / 22,
    y: 8 + ((90 - value) / 50) * 105,
  }))
  // The first value is the mean, 65, so this is y 60.5. It also serves as the ground of the tinted
  // areas, which therefore fill the space between series and mean.
  const meanY = points[0]!.y
  // The highest value, 82, and the lowest, 48, picked by their positions in the series. The arrows
  // start 7 units from these points and stop 4 short of the mean line, so they touch neither.
  const [top, bottom] = [points[4]!, points[12]!]
  return (
    <Frame {...rest}>
      {runsAboutMean().map(({ isAbove, from, to }, index) => (
        <path
          key={from}
          d={pathOf(points.slice(from, to + 1), meanY)}
          fill={isAbove ? UPPER : LOWER}
          opacity={0.08}
          {...fadeIn(animate, 0.3 + 0.1 * index)}
        />
      ))}
      <GuideLine
        from={[8, meanY]}
        to={[248, meanY]}
        strokeWidth={1.2}
        dash="5 3"
        color={MEAN}
        delay={0.2}
        animate={animate}
      />
      <DiagramLabel x={258} y={meanY + 4} text="μ" color={MEAN} delay={0.2} animate={animate} />
      <DrawPath d={pathOf(points)} color={SERIES} delay="0s" animate={animate} />
      <Arrow d={`M${top.x},${top.y + 7} L${top.x + 6},${meanY - 4}`} color={UPPER} delay={0.9} animate={animate} />
      <DiagramLabel
        x={top.x + 10}
        y={top.y}
        text={text(12)}
        anchor="start"
        color={UPPER}
        delay={0.9}
        animate={animate}
      />
      <Arrow
        d={`M${bottom.x},${bottom.y - 7} L${bottom.x + 5},${meanY + 4}`}
        color={LOWER}
        delay={1.1}
        animate={animate}
      />
      <DiagramLabel
        x={bottom.x + 12}
        y={bottom.y + 5}
        text={text(13)}
        anchor="start"
        color={LOWER}
        delay={1.1}
        animate={animate}
      />
      <DiagramLabel x={140} y={CAPTION_Y} text={text(14)} color={COLORS.caption} delay={1.3} animate={animate} />
    </Frame>
  )
}
