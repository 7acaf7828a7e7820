// The drawings of the lessons on oscillators: prices above, the oscillator in its own pane below them.
import { priceToY } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import {
  AreaBetween,
  candleX,
  IndicatorLine,
  Legend,
  PaneDivider,
  SampleCandleStrip,
  type YOf,
} from '#features/education/lessons/kit/indicatorLines.tsx'
import { DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'

/**
 * The vertical reach of the lower pane in drawing units. The prices above end at 57, which leaves
 * 8 units for the divider.
 */
const PANE = { top: 65, bottom: 125 }

/**
 * The candles below reach from 87 to 106, so a bound of 86 and 107 keeps one unit free at either
 * end. Widen it when a candle is changed to go further.
 */
const priceY: YOf = (price) => priceToY(price, 86, 107, 4, 57)

/** They fall by about an eighth and then win it back, as the rate of change below them says. */
const CANDLES = [
  { o: 103, h: 104, l: 100, c: 101 },
  { o: 101, h: 102, l: 98, c: 99 },
  { o: 99, h: 101, l: 96, c: 97 },
  { o: 97, h: 98, l: 93, c: 94 },
  { o: 94, h: 95, l: 89, c: 90 },
  { o: 90, h: 93, l: 89, c: 91 },
  { o: 91, h: 92, l: 87, c: 88 },
  { o: 88, h: 91, l: 87, c: 90 },
  { o: 90, h: 94, l: 89, c: 93 },
  { o: 93, h: 98, l: 92, c: 97 },
  { o: 97, h: 102, l: 96, c: 101 },
  { o: 101, h: 104, l: 100, c: 103 },
  { o: 103, h: 106, l: 102, c: 105 },
  { o: 105, h: 106, l: 102, c: 104 },
]

/**
 * The drawings share one series of numbered texts: 1 and 2 belong to the banded oscillator, 3 and
 * 4 to the KDJ, 5 and 6 to Williams. A new drawing has to go on from 7.
 */
const useText = diagramTexts('oscillatorIndicator')

/** Returns the scale of a pane that reaches from the lowest to the highest value of the oscillator. */
const paneScale =
  (lowest: number, highest: number): YOf =>
  (value) =>
    priceToY(value, lowest, highest, PANE.top, PANE.bottom)

/**
 * Puts the same candles above whatever oscillator it is given. Each list of values below therefore
 * has 14 entries, one per candle, so that a turn in the line stands under the prices it belongs
 * to. The children come last and are painted over the divider.
 */
function Frame({ animate, children, ...rest }: DiagramProps) {
  return (
    <Diagram {...rest}>
      <SampleCandleStrip candles={CANDLES} yOf={priceY} animate={animate} />
      <PaneDivider />
      {children}
    </Diagram>
  )
}

interface ExtremesProps {
  /** The levels beyond which the ground is tinted. */
  upper: number
  /**
   * Both levels have to lie within the scale of yOf, or a tint would get a negative height.
   */
  lower: number
  yOf: YOf
  opacity?: number
  /** With a delay in seconds, the tints fade in. */
  delay?: number
  animate?: boolean | undefined
}

/**
 * Tints the ground from the top of the pane down to the upper level, and from the lower level down
 * to the bottom. On a linear scale of 0 to 100, the levels 70 and 30 fall at 83 and 107, which
 * makes each tint 18 units high.
 */
function Extremes({ upper, lower, yOf, opacity, delay = 0, animate }: ExtremesProps) {
  // fadeIn is spread last, so its attributes win over those set here. Both tints share one delay
  // and appear together.
  const band = { x: 0, width: 280, opacity, ...fadeIn(animate, delay) }
  return (
    <>
      <rect {...band} y={PANE.top} height={yOf(upper) - PANE.top} fill={COLORS.upTint} />
      <rect {...band} y={yOf(lower)} height={PANE.bottom - yOf(lower)} fill={COLORS.downTint} />
    </>
  )
}

/** The levels of an oscillator, from the highest to the lowest. */
function Levels({ at, yOf }: { at: readonly [number, number, number]; yOf: YOf }) {
  // Matched to the levels by position: the highest gets the colour for up, the middle one a
  // fainter neutral line, the lowest the colour for down. Levels passed in rising order would swap
  // the colours.
  const looks = [
    { stroke: COLORS.up, opacity: 0.5 },
    { stroke: COLORS.annotation, opacity: 0.3 },
    { stroke: COLORS.down, opacity: 0.5 },
  ]
  // The level is the key, so the three have to differ.
  return at.map((level, index) => (
    <line
      key={level}
      x1={0}
      x2={280}
      y1={yOf(level)}
      y2={yOf(level)}
      strokeWidth={0.5}
      strokeDasharray="4 3"
      {...looks[index]}
    />
  ))
}

export function BandedOscillatorDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Dips below 30 at the fifth and seventh candles, where prices are near their low, and stands
  // above 70 for the last three.
  const values = [50, 45, 40, 35, 28, 32, 25, 30, 42, 55, 68, 72, 78, 75]
  const yOf = paneScale(0, 100)
  return (
    <Frame animate={animate} {...rest}>
      <Extremes upper={70} lower={30} yOf={yOf} delay={0.6} animate={animate} />
      <Levels at={[70, 50, 30]} yOf={yOf} />
      <IndicatorLine values={values} yOf={yOf} color={COLORS.line} delay={0.7} animate={animate} />
      <Legend x={8} y={79} color={COLORS.up}>
        {text(1)}
      </Legend>
      <Legend x={8} y={93}>
        50
      </Legend>
      <Legend x={8} y={119} color={COLORS.down}>
        {text(2)}
      </Legend>
    </Frame>
  )
}

/**
 * Tints and levels are at 80 and 20, but the lines run only from 26 to 79 and never enter the
 * tinted ground. What the drawing shows is K crossing D, marked by two rings. It draws its own
 * levels instead of using Levels, because there are two and each carries its number at the right.
 */
export function KdjCrossDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const yOf = paneScale(0, 100)
  // J is 3 × K − 2 × D at each candle: at the second one, 3 × 45 − 2 × 47 = 41. After changing K
  // or D, work out J again and check the rings.
  const lines = [
    { name: 'K', color: COLORS.line, values: [50, 45, 42, 38, 32, 35, 30, 38, 48, 58, 68, 72, 75, 70] },
    { name: 'D', color: COLORS.secondLine, values: [50, 47, 44, 40, 35, 33, 32, 36, 44, 54, 64, 70, 73, 72] },
    { name: 'J', color: COLORS.thirdLine, values: [50, 41, 38, 34, 26, 39, 26, 42, 56, 66, 76, 76, 79, 66] },
  ]
  // The rings sit halfway between two candles, where K and D meet exactly. From the seventh candle
  // to the eighth K goes from 30 to 38 and D from 32 to 36, so both pass 34. From the thirteenth
  // to the last they go from 75 to 70 and from 73 to 72, so both pass 72.5.
  const ring = { r: 3, fill: 'none', strokeWidth: 1.5 }
  return (
    <Frame animate={animate} {...rest}>
      <Extremes upper={80} lower={20} yOf={yOf} opacity={0.5} />
      {[80, 20].map((level) => (
        <g key={level}>
          <line
            x1={candleX(0)}
            x2={candleX(13) - 3}
            y1={yOf(level)}
            y2={yOf(level)}
            stroke={COLORS.annotation}
            strokeWidth={0.6}
            strokeDasharray="4 3"
            opacity={0.5}
          />
          <Legend x={272} y={yOf(level) + 4} anchor="end">
            {level}
          </Legend>
        </g>
      ))}
      {lines.map(({ name, color, values }, index) => (
        <g key={name}>
          <IndicatorLine {...{ values, yOf, color, animate }} delay={0.7 + 0.05 * index} />
          <Legend x={14 + 10 * index} y={89} color={color}>
            {name}
          </Legend>
        </g>
      ))}
      <circle cx={candleX(6.5)} cy={yOf(34)} stroke={COLORS.up} {...ring} {...fadeIn(animate, 1)} />
      <DiagramLabel x={146} y={123} text={text(3)} anchor="start" color={COLORS.up} delay={1.05} animate={animate} />
      <circle cx={candleX(12.5)} cy={yOf(72.5)} stroke={COLORS.down} {...ring} {...fadeIn(animate, 1.1)} />
      <DiagramLabel x={272} y={101} text={text(4)} anchor="end" color={COLORS.down} delay={1.15} animate={animate} />
    </Frame>
  )
}

export function CciBandsDiagram({ animate, ...rest }: DiagramProps) {
  const values = [0, -20, -50, -80, -120, -100, -80, -40, 20, 80, 120, 140, 100, 60]
  // The scale goes well past the levels at 100 and −100, since this oscillator has no fixed
  // bounds. The values reach from −120 to 140 and stay clear of the edges of the pane.
  const yOf = paneScale(-200, 200)
  return (
    <Frame animate={animate} {...rest}>
      <Extremes upper={100} lower={-100} yOf={yOf} opacity={0.4} />
      <Levels at={[100, 0, -100]} yOf={yOf} />
      <IndicatorLine values={values} yOf={yOf} color={COLORS.line} delay={0.7} animate={animate} />
      <Legend x={8} y={77} color={COLORS.up}>
        +100
      </Legend>
      <Legend x={8} y={93}>
        0
      </Legend>
      <Legend x={8} y={121} color={COLORS.down}>
        -100
      </Legend>
    </Frame>
  )
}

export function WilliamsRangeDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const values = [-50, -55, -65, -72, -80, -85, -78, -65, -50, -38, -25, -18, -15, -20]
  // This oscillator runs from −100 to 0, so the upper extreme begins at −20 and the lower one at
  // −80. The line is beyond −80 only at the sixth candle, with −85, and beyond −20 at the twelfth
  // and thirteenth.
  const yOf = paneScale(-100, 0)
  return (
    <Frame animate={animate} {...rest}>
      <Extremes upper={-20} lower={-80} yOf={yOf} opacity={0.5} />
      <Levels at={[-20, -50, -80]} yOf={yOf} />
      <IndicatorLine values={values} yOf={yOf} color={COLORS.line} delay={0.7} animate={animate} />
      <Legend x={8} y={75} color={COLORS.up}>
        {text(5)}
      </Legend>
      <Legend x={8} y={123} color={COLORS.down}>
        {text(6)}
      </Legend>
    </Frame>
  )
}

/**
 * Has one level, zero, and no tinted extremes. The area between the line and zero is shaded
 * instead.
 */
export function RocLineDiagram({ animate, ...rest }: DiagramProps) {
  const values = [0, -2, -5, -8, -12, -10, -8, -4, 2, 8, 12, 14, 10, 6]
  // The area and the line take the same scale and colour from here, so the shading can't drift
  // away from the line. The bounds are symmetrical, which puts zero in the middle of the pane, and
  // the values from −12 to 14 fit within them.
  const line = { yOf: paneScale(-15, 15), color: COLORS.line, animate }
  const zeroY = line.yOf(0)
  return (
    <Frame animate={animate} {...rest}>
      <line x1={0} x2={280} y1={zeroY} y2={zeroY} stroke={COLORS.annotation} strokeDasharray="4 3" opacity={0.5} />
      <AreaBetween upper={values} lower={values.map(() => 0)} opacity={0.15} delay={0.9} {...line} />
      <IndicatorLine values={values} delay={0.7} {...line} />
      <Legend x={8} y={92}>
        0
      </Legend>
      <Legend x={8} y={76} color={COLORS.line}>
        ROC
      </Legend>
    </Frame>
  )
}
