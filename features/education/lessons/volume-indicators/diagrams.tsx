// The drawings of the lessons on indicators that read the volume. All heights are in units of the drawing.
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  growUp,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { VolumeLessonBar } from '#features/education/lessons/kit/candles.tsx'
import { Legend } from '#features/education/lessons/kit/indicatorLines.tsx'
import { ArrowLabel, DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Dot, GuideLine } from '#features/education/lessons/kit/marks.tsx'
import { DrawPath, pathThroughPoints } from '#features/education/lessons/kit/strokes.tsx'

/**
 * The indicator's own line has one colour, and what the drawing wants to point out on it has the
 * other.
 */
const INDICATOR = COLORS.line
const SIGNAL = COLORS.accent

/**
 * Undefined is spelled out so that an optional prop can be passed on as it is, even under
 * exactOptionalPropertyTypes.
 */
interface Animated {
  animate?: boolean | undefined
}

const useText = diagramTexts('volumeIndicator')

/**
 * The four prices are heights in the drawing, not amounts: a high is a smaller number than its
 * low.
 */
interface VolumeLessonCandleProps extends Animated {
  cx: number
  open: number
  close: number
  high: number
  low: number
  index: number
  /**
   * Defaults to 8; Candles asks for 10.
   */
  bodyWidth?: number
}

function VolumeLessonCandle(props: VolumeLessonCandleProps) {
  const { cx, open, close, high, low, index, animate, bodyWidth = 8 } = props
  // The test looks reversed because heights grow downward: a close at 50 after an open at 54 is a
  // rise. An unchanged close gets the falling colour, and its body is still drawn 1 unit high.
  const color = close < open ? COLORS.up : COLORS.down
  return (
    <g fill={color} stroke={color} {...growUp(animate, `${index * 0.08}s`, { x: cx, y: low })}>
      <line x1={cx} x2={cx} y1={high} y2={low} strokeWidth={0.8} />
      <rect
        x={cx - bodyWidth / 2}
        y={Math.min(open, close)}
        width={bodyWidth}
        height={Math.max(1, Math.abs(close - open))}
        rx={0.5}
        stroke="none"
      />
    </g>
  )
}

/** A price's way through the drawing: each candle opens where the one before it closed. */
function Candles({
  opensAt,
  closes,
  xOf,
  animate,
}: Animated & { opensAt: number; closes: readonly number[]; xOf: (index: number) => number }) {
  // The centres double as React keys, so xOf has to give a different place for each index.
  return closes.map((close, index) => {
    // The first candle has none before it, so the lookup yields undefined and opensAt steps in.
    const open = closes[index - 1] ?? opensAt
    // Shadows reach 3 units past the body on both sides: from 54 to 50 they run from 47 to 57.
    const [high, low] = [Math.min(open, close) - 3, Math.max(open, close) + 3]
    return (
      <VolumeLessonCandle
        key={xOf(index)}
        cx={xOf(index)}
        bodyWidth={10}
        {...{ open, close, high, low, index, animate }}
      />
    )
  })
}

interface IndicatorProps extends Animated {
  /**
   * Already heights in the drawing; a caller with other values converts them first, as
   * VolumeRatioDiagram does.
   */
  heights: readonly number[]
  xOf: (index: number) => number
  delay: string
}

function Indicator({ heights, xOf, delay, animate }: IndicatorProps) {
  const d = pathThroughPoints(heights.map((y, index) => ({ x: xOf(index), y })))
  return <DrawPath d={d} color={INDICATOR} delay={delay} animate={animate} />
}

/**
 * Price climbs to new tops while the line under it makes lower ones. Two slanted guide lines show
 * it, one rising above the candles and one falling above the later peaks of the indicator.
 */
export function ObvDivergenceDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const xOf = (index: number) => 20 + 22 * index
  // The line rises with each higher close and falls with each lower one. Its late falls are long: they had the volume.
  const closes = [54, 50, 46, 48, 42, 38, 34, 36, 28, 30, 21, 23]
  // Has one entry for each close and has to move the same way at each step. When the price slips
  // from 34 to 36 the line drops from 95 to 102, yet the rise from 30 to 21 lifts it only from 108
  // to 106.
  const obv = [118, 114, 108, 111, 104, 99, 95, 102, 100, 108, 106, 115]
  return (
    <Diagram {...rest}>
      <Candles opensAt={58} closes={closes} xOf={xOf} animate={animate} />
      <GuideLine from={[14, 47]} to={[266, 12]} color={COLORS.up} opacity={0.4} animate={animate} delay={0} />
      <GuideLine from={[0, 66]} to={[280, 66]} color="var(--ks-ds-s-border-subtle)" animate={false} delay={0} />
      <Indicator heights={obv} xOf={xOf} delay="0.5s" animate={animate} />
      <GuideLine from={[152, 91]} to={[266, 109]} color={SIGNAL} animate={animate} delay={0.9} />
      <Legend x={8} y={104} color={INDICATOR}>
        OBV
      </Legend>
      <Legend x={8} y={14}>
        {text(1)}
      </Legend>
      <ArrowLabel x={64} y={105} arrowDy={-20} text={text(3)} color={INDICATOR} animate={animate} />
      <ArrowLabel
        x={212}
        y={98}
        arrowDy={-13}
        text={text(2)}
        anchor="middle"
        color={SIGNAL}
        delay="1s"
        animate={animate}
      />
    </Diagram>
  )
}

/**
 * Price starts inside a band, dips below it, returns and ends above it. The middle line runs
 * exactly between the edges: 49 between 36 and 62 at the left, 33 between 20 and 46 at the right.
 */
export function VwapBandDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const xOf = (index: number) => 20 + 20 * index
  // The third close, 61, lies under the lower edge, which is at about 58.6 there. The eleventh,
  // 17, is above the upper edge at about 23.4. The two arrow labels depend on these.
  const closes = [50, 47, 61, 52, 47, 42, 45, 37, 28, 31, 17, 15, 21]
  // Bar heights, one for each close. The bars take the colour of their candle by the same test, so
  // the 54 used for the first one has to equal opensAt.
  const volumes = [12, 18, 10, 22, 16, 8, 14, 20, 10, 16, 24, 12, 14]
  const edge = { color: INDICATOR, strokeWidth: 0.8, dash: '3 2', animate: false, delay: 0 }
  return (
    <Diagram {...rest}>
      <polygon points="0,36 280,20 280,46 0,62" fill={INDICATOR} opacity={0.06} />
      <GuideLine from={[0, 36]} to={[280, 20]} {...edge} />
      <GuideLine from={[0, 62]} to={[280, 46]} {...edge} />
      <Candles opensAt={54} closes={closes} xOf={xOf} animate={animate} />
      {volumes.map((height, index) => (
        <VolumeLessonBar
          key={xOf(index)}
          cx={xOf(index)}
          color={closes[index]! < (closes[index - 1] ?? 54) ? COLORS.up : COLORS.down}
          baseY={128}
          width={10}
          delay={0.05 * index}
          {...{ height, animate }}
        />
      ))}
      <DrawPath d="M0,49 L280,33" color={INDICATOR} delay="0.4s" animate={animate} />
      <DiagramLabel x={272} y={61} text="VWAP" anchor="end" color={INDICATOR} delay={0.8} animate={animate} />
      <ArrowLabel
        x={216}
        y={13}
        arrowDx={-14}
        arrowDy={0}
        text={text(4)}
        anchor="end"
        color={COLORS.up}
        delay="0.9s"
        animate={animate}
      />
      <ArrowLabel
        x={62}
        y={70}
        arrowDx={14}
        arrowDy={0}
        text={text(5)}
        color={COLORS.down}
        delay="1.1s"
        animate={animate}
      />
    </Diagram>
  )
}

/**
 * Volume bars below and, above them, the line of their ratio to the recent average, with a level
 * line at 1 and the peak marked.
 */
export function VolumeRatioDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const xOf = (index: number) => 20 + 20 * index
  // Drawn directly as heights, and the source of the ratios below. For the 40, the twenty before
  // it are thirteen of 10.5 and seven shown ones adding up to 90: 226.5 / 20 = 11.325, and 40 /
  // 11.325 = 3.53. Changing one volume changes the ratios after it as well.
  const volumes = [10, 12, 9, 11, 10, 14, 24, 40, 28, 18, 14, 14, 14]
  /** Each volume against the average of the 20 before it, when those before the drawing were 10.5. */
  const ratios = [0.95, 1.15, 0.85, 1.05, 0.95, 1.34, 2.25, 3.53, 2.19, 1.32, 1, 0.98, 0.97]
  // A ratio of 1 lands on 74 and 3.53 on 23, rounded to whole units.
  const yOf = (ratio: number) => Math.round(94 - 20 * ratio)
  // Index 7, at 160. The shaded column from 130 to 190 is fixed and spans this bar and its two
  // neighbours, whose ratios are all above 2.
  const peak = ratios.indexOf(Math.max(...ratios))
  return (
    <Diagram {...rest}>
      {volumes.map((height, index) => (
        <VolumeLessonBar
          key={xOf(index)}
          cx={xOf(index)}
          color={COLORS.annotation}
          baseY={126}
          width={12}
          delay={0.05 * index}
          {...{ height, animate }}
        />
      ))}
      <rect x={130} y={18} width={60} height={108} fill={SIGNAL} opacity={0.06} {...fadeIn(animate, 0.6)} />
      <GuideLine from={[0, yOf(1)]} to={[280, yOf(1)]} color="var(--ks-ds-s-border-strong)" animate={false} delay={0} />
      <Legend x={272} y={yOf(1) - 5} anchor="end">
        1.0
      </Legend>
      <Indicator heights={ratios.map(yOf)} xOf={xOf} delay="0.3s" animate={animate} />
      <DiagramLabel x={8} y={14} text={text(8)} anchor="start" color={INDICATOR} delay={0.5} animate={animate} />
      <Dot x={xOf(peak)} y={yOf(ratios[peak]!)} color={SIGNAL} delay={0.8} animate={animate} />
      <DiagramLabel
        x={xOf(peak) + 10}
        y={28}
        text={text(6)}
        anchor="start"
        color={SIGNAL}
        delay={0.9}
        animate={animate}
      />
      <ArrowLabel x={228} y={72} arrowDy={-16} text={text(7)} anchor="middle" delay="1.1s" animate={animate} />
    </Diagram>
  )
}
