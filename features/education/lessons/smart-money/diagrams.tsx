// The drawings of the lessons on smart money. All candles stand on one price scale.
import type { ReactNode } from 'react'
import { PriceCandle, priceToY } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Arrow, GuideLine } from '#features/education/lessons/kit/marks.tsx'

/**
 * Candles, zones and levels all use these bounds, so the same price lands at the same height in
 * each of them. The keys are spread straight into PriceCandle, so they must keep the names of its
 * props. The 16 units of price from 8 to 24 take up the 100 units of height from 15 to 115, which
 * leaves a strip below for words.
 */
const SCALE = { minP: 8, maxP: 24, top: 15, bottom: 115 }

/**
 * The close comes second, before the high and the low, unlike the common order of open, high, low,
 * close. All four are plain numbers, so the compiler accepts a swapped pair.
 */
type Prices = readonly [open: number, close: number, high: number, low: number]

/** Where candles stand: the centre of the first, the step to the next, and the width of a body. */
interface Places {
  first: number
  step: number
  width: number
}

/**
 * The seven centres are 30, 64, 98 and so on up to 234. Diagrams on these places write such
 * centres as plain numbers for their labels, circles and level starts, so those have to move when
 * this changes.
 */
const SEVEN: Places = { first: 30, step: 34, width: 18 }

/**
 * Gives the height for whatever isn't a candle; the candles get their raw prices together with
 * SCALE.
 */
const yOf = (price: number) => priceToY(price, SCALE.minP, SCALE.maxP, SCALE.top, SCALE.bottom)

/**
 * The text numbers run on through the whole file, from 1 in the first diagram to 21 in the last.
 * They don't start again in each diagram.
 */
const useText = diagramTexts('smartMoney')

interface FrameProps extends DiagramProps {
  bars: readonly Prices[]
  places?: Places
  /** Seconds from one candle to the next. */
  stepS?: number
  /** Zones, which lie under the candles. */
  ground?: ReactNode
  /**
   * Diagrams that place all their words themselves leave it out. An empty string draws no label
   * either.
   */
  caption?: string
  /** When the caption appears, in seconds. */
  captionS?: number
}

/**
 * SVG paints later elements over earlier ones, so the order here is the layering: zones, candles,
 * the diagram's own marks, then the caption. animate is taken out of the rest because the candles
 * and the caption each need it. With the default step the seventh candle starts at 6 × 0.12 = 0.72
 * seconds, ahead of the caption at 1.3.
 */
function Frame({
  bars,
  places = SEVEN,
  stepS = 0.12,
  ground,
  caption,
  captionS = 1.3,
  animate,
  children,
  ...rest
}: FrameProps) {
  const { first, step, width } = places
  return (
    <Diagram {...rest}>
      {ground}
      {bars.map(([open, close, high, low], index) => {
        // Goes from the centre to the left edge: the third of seven candles starts at 30 + 2 × 34
        // - 9 = 89. The result is also the React key, which stays unique as long as the step isn't
        // zero.
        const x = first + index * step - width / 2
        const prices = { open, close, high, low }
        return <PriceCandle key={x} x={x} w={width} {...prices} {...SCALE} delay={index * stepS} animate={animate} />
      })}
      {children}
      {caption && (
        <DiagramLabel x={140} y={122} text={caption} color={COLORS.caption} delay={captionS} animate={animate} />
      )}
    </Diagram>
  )
}

interface SmcZoneProps {
  x: number
  /** To the right edge, unless given. */
  w?: number
  /** Its upper and its lower price. */
  prices: readonly [from: number, to: number]
  fill?: string
  border?: string
  delay: number
  /**
   * Required, though it may be undefined: a caller who forgets to pass it on gets a type error.
   * LevelProps does the same.
   */
  animate: boolean | undefined
}

/**
 * The upper price has to come first. y grows downwards, so the height is the y of the lower price
 * minus the y of the upper one, and swapped prices would make it negative.
 */
function SmcZone(props: SmcZoneProps) {
  // The default width reads x, so x must stand before w in this pattern. A zone from 51 becomes
  // 272 - 51 = 221 wide. With no border given, the stroke is undefined and the zone has no
  // outline.
  const { x, w = 272 - x, prices, fill = 'var(--ks-ds-s-accent-subtle)', border, delay, animate } = props
  const y = yOf(prices[0])
  return (
    <rect
      x={x}
      y={y}
      width={w}
      height={yOf(prices[1]) - y}
      rx={2}
      fill={fill}
      stroke={border}
      strokeWidth={0.8}
      {...fadeIn(animate, delay)}
    />
  )
}

interface LevelProps {
  price: number
  /**
   * Both ends are x positions in the drawing; the price alone sets the height.
   */
  from: number
  to?: number
  color?: string
  delay: number
  animate: boolean | undefined
}

/**
 * Both ends get the same y, which keeps the line horizontal. A colour that isn't given is also
 * absent from look, so GuideLine falls back on its own.
 */
function Level({ price, from, to = 272, ...look }: LevelProps) {
  return <GuideLine from={[from, yOf(price)]} to={[to, yOf(price)]} {...look} />
}

export function OrderBlockDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [22.5, 20.5, 23.2, 20],
    [20, 18, 20.5, 17.6],
    [18, 19.4, 19.8, 17.6],
    [19, 12, 19.3, 11.6],
    [12, 11, 12.4, 10.4],
  ]
  // Frames the third candle, the small rise before the long fall from 19 to 12. The middle of the
  // zone is 117 + 17 = 134, the same as the candle's centre at 32 + 2 × 51. Its prices leave 0.4
  // beyond the wick at each end: 20.2 over the high of 19.8, and 17.2 under the low of 17.6.
  const block = <SmcZone x={117} w={34} prices={[20.2, 17.2]} border={COLORS.accent} delay={0.8} animate={animate} />
  return (
    <Frame
      bars={bars}
      places={{ first: 32, step: 51, width: 20 }}
      stepS={0.15}
      ground={block}
      caption={text(2)}
      captionS={1.2}
      animate={animate}
      {...rest}
    >
      <DiagramLabel x={156} y={36} text={text(1)} anchor="start" delay={0.9} animate={animate} />
      <Arrow d="M173,74 L154,60" delay={1.1} animate={animate} />
    </Frame>
  )
}

/**
 * The gap is what the outer candles leave open: the first reaches up to 13.5 and the third comes
 * down to 17.8, so only the middle one covers the prices between. Zone and levels repeat these two
 * numbers and must follow the bars.
 */
export function FairValueGapDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [10.5, 13, 13.5, 10],
    [13, 19.5, 20, 12.6],
    [19, 21.5, 22.2, 17.8],
  ]
  // Shared by the upper and the lower edge. The zone has no border of its own, so these two lines
  // outline it, and their ends must match its sides: 62 and 62 + 144 = 206.
  const gap = { from: 62, to: 206, color: COLORS.accent, delay: 0.8, animate }
  return (
    <Frame
      bars={bars}
      places={{ first: 62, step: 60, width: 22 }}
      stepS={0.2}
      ground={<SmcZone x={62} w={144} prices={[17.8, 13.5]} delay={0.7} animate={animate} />}
      caption={text(3)}
      captionS={1.1}
      animate={animate}
      {...rest}
    >
      <Level price={17.8} {...gap} />
      <Level price={13.5} {...gap} />
      <DiagramLabel x={212} y={71} text="FVG" anchor="start" color={COLORS.accent} delay={0.9} animate={animate} />
    </Frame>
  )
}

/**
 * The first four lows lie close together, between 12 and 12.2. The fifth dips into the zone at
 * 11.5. The sixth opens at 11.4 and closes at 9.6, below the zone's lower edge of 10.9.
 */
export function LiquidityPoolDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [16.4, 13.2, 17, 12],
    [13.2, 16.6, 17.4, 12.2],
    [16.6, 13.4, 18.4, 12.1],
    [13.4, 15.6, 16.2, 12],
    [15.6, 12.8, 15.9, 11.5],
    [11.4, 9.6, 11.6, 9.2],
  ]
  // Ends at 18 + 172 = 190, short of the sixth body, which starts at 210 - 9 = 201. The falling
  // candle therefore stands clear of the zone.
  const stops = (
    <SmcZone
      x={18}
      w={172}
      prices={[12, 10.9]}
      fill={COLORS.warning}
      border={COLORS.highlight}
      delay={0.9}
      animate={animate}
    />
  )
  // Only the step differs from SEVEN. It puts the sixth candle at 30 + 5 × 36 = 210, where the
  // lower label is centred.
  return (
    <Frame bars={bars} places={{ ...SEVEN, step: 36 }} stepS={0.15} ground={stops} animate={animate} {...rest}>
      <Level price={12} from={18} to={240} color={COLORS.highlight} delay={0.8} animate={animate} />
      <DiagramLabel x={104} y={109} text={text(4)} color={COLORS.highlight} delay={1} animate={animate} />
      <DiagramLabel x={210} y={122} text={text(5)} color={COLORS.caption} delay={1.2} animate={animate} />
    </Frame>
  )
}

/**
 * The level starts at the third candle, x 98, on its high of 17. The next two highs, 16.3 and
 * 16.6, stay under it. The sixth candle closes above it at 18.4, and the BOS label shares that
 * candle's centre, x 200.
 */
export function BreakOfStructureDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [10, 12, 12.5, 9.5],
    [12, 14, 14.4, 11.6],
    [14, 16.5, 17, 13.7],
    [16, 14.5, 16.3, 14],
    [14.6, 16.2, 16.6, 14.2],
    [16.2, 18.4, 18.8, 15.9],
    [18.4, 20.2, 20.8, 18],
  ]
  return (
    <Frame bars={bars} caption={text(7)} animate={animate} {...rest}>
      <Level price={17} from={98} color={COLORS.accent} delay={0.9} animate={animate} />
      <DiagramLabel x={98} y={53} text={text(6)} anchor="start" delay={1} animate={animate} />
      <DiagramLabel x={200} y={40} text="BOS ↑" color={COLORS.accent} delay={1.1} animate={animate} />
    </Frame>
  )
}

/**
 * The level starts at the fourth candle, x 132, on its low of 15.4. The next two lows, 16 and
 * 16.2, hold above it, and the seventh candle at x 234 closes below it at 13.
 */
export function ChangeOfCharacterDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [10, 12.5, 13, 9.6],
    [12.5, 14.5, 15, 12],
    [14.5, 17.5, 18, 14.2],
    [17.2, 16.4, 17.6, 15.4],
    [16.4, 20, 20.6, 16],
    [19.8, 16.6, 20, 16.2],
    [16.6, 13, 16.8, 12.6],
  ]
  return (
    <Frame bars={bars} caption={text(9)} animate={animate} {...rest}>
      <Level price={15.4} from={132} color={COLORS.up} delay={0.9} animate={animate} />
      <DiagramLabel x={124} y={82} text={text(8)} anchor="start" delay={1} animate={animate} />
      <DiagramLabel x={234} y={99} text="CHoCH ↓" color={COLORS.accent} delay={1.1} animate={animate} />
    </Frame>
  )
}

/** The ratios of the rise. `dy` keeps the words of near levels apart. */
const RATIOS = [
  { ratio: 0, dy: 3 },
  { ratio: 0.5, dy: 1 },
  { ratio: 0.618, dy: 3 },
  { ratio: 0.786, dy: 4 },
  { ratio: 1, dy: 3 },
]

export function RetracementZoneDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [10.4, 13, 13.4, 10],
    [13, 16, 16.3, 12.7],
    [16, 19, 19.4, 15.6],
    [19, 21.6, 22, 18.7],
    [21.4, 14.6, 21.6, 14],
    [14.6, 17.6, 18, 14.3],
  ]
  // Measures back from the top of the rise in the bars: 0 is the high of 22, 0.5 is 16 and 1 is
  // the low of 10. A larger ratio means a lower price, so the zone names 0.618 (about 14.58)
  // before 0.786 (about 12.57). The lows of the last two candles, 14 and 14.3, fall between them.
  const priceAt = (ratio: number) => 22 - 12 * ratio
  const zone = (
    <SmcZone
      x={8}
      w={232}
      prices={[priceAt(0.618), priceAt(0.786)]}
      fill="var(--ks-ds-s-accent-strong)"
      border={COLORS.accent}
      delay={0.9}
      animate={animate}
    />
  )
  return (
    <Frame bars={bars} places={{ first: 22, step: 24, width: 14 }} ground={zone} animate={animate} {...rest}>
      {RATIOS.map(({ ratio, dy }) => {
        // Line and word share this price, but dy is added only after the conversion to y. It
        // shifts the word down by drawing units and leaves the line where it belongs.
        const price = priceAt(ratio)
        return (
          <g key={ratio}>
            <Level price={price} from={8} to={240} delay={0.8} animate={animate} />
            <DiagramLabel
              x={272}
              y={yOf(price) + dy}
              text={ratio}
              anchor="end"
              fontSize={9}
              delay={0.85}
              animate={animate}
            />
          </g>
        )
      })}
      <DiagramLabel x={194} y={83.5} text={text(10)} color={COLORS.caption} delay={1.1} animate={animate} />
    </Frame>
  )
}

export function PremiumDiscountDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [11, 13.5, 14, 10.4],
    [13.5, 16.5, 17, 13],
    [16.5, 20, 20.6, 16],
    [20, 17, 20.4, 16.6],
    [17, 13, 17.2, 12.6],
    [13, 14.6, 15, 12.7],
    [14.6, 16, 16.3, 14.2],
  ]
  // With no width given, both halves run from 8 to 272. Their prices are the bounds of SCALE and
  // its middle, 16, so together they fill the whole price range, and they have to change along
  // with SCALE.
  const half = { x: 8, delay: 0.6, animate }
  const halves = (
    <>
      <SmcZone prices={[24, 16]} fill={COLORS.upTint} border="var(--ks-ds-s-price-up-muted)" {...half} />
      <SmcZone prices={[16, 8]} fill={COLORS.downTint} border="var(--ks-ds-s-price-down-muted)" {...half} />
    </>
  )
  // The last body ends at 28 + 6 × 24 + 7 = 179, which keeps the right side free for the labels
  // that end at 264.
  return (
    <Frame bars={bars} places={{ first: 28, step: 24, width: 14 }} ground={halves} animate={animate} {...rest}>
      <Level price={16} from={8} delay={0.7} animate={animate} />
      <DiagramLabel x={264} y={61} text={text(13)} anchor="end" color={COLORS.caption} delay={0.9} animate={animate} />
      <DiagramLabel x={264} y={32} text={text(11)} anchor="end" color={COLORS.up} delay={1} animate={animate} />
      <DiagramLabel x={264} y={104} text={text(12)} anchor="end" color={COLORS.down} delay={1} animate={animate} />
    </Frame>
  )
}

/**
 * The third and fourth candles share the high of 17.5, so the level lies there and starts at the
 * left edge of the third body, 98 - 9 = 89. The fifth candle reaches 19.5 but closes at 17, back
 * under the level. The circle sits on the tip of its wick, at x 30 + 4 × 34 = 166.
 */
export function LiquiditySweepDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [11, 13, 13.4, 10.6],
    [13, 15, 15.4, 12.7],
    [15, 17, 17.5, 14.8],
    [17, 16.2, 17.5, 15.6],
    [16.2, 17, 19.5, 15.9],
    [17, 14.6, 17.2, 14.2],
    [14.6, 12, 14.8, 11.6],
  ]
  return (
    <Frame bars={bars} caption={text(16)} animate={animate} {...rest}>
      <Level price={17.5} from={89} color={COLORS.highlight} delay={0.8} animate={animate} />
      <DiagramLabel
        x={272}
        y={51}
        text={text(14)}
        anchor="end"
        color={COLORS.highlight}
        delay={0.9}
        animate={animate}
      />
      <circle
        cx={166}
        cy={yOf(19.5)}
        r={6}
        fill="none"
        stroke={COLORS.up}
        strokeDasharray="2 2"
        {...fadeIn(animate, 1)}
      />
      <DiagramLabel x={166} y={31} text={text(15)} color={COLORS.up} delay={1.1} animate={animate} />
    </Frame>
  )
}

export function MitigationDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [20.5, 18.5, 21, 18],
    [18, 19.6, 20, 17.5],
    [19.4, 12.6, 19.6, 12],
    [12.4, 14, 14.4, 12],
    [14, 16, 16.4, 13.7],
    [16, 18, 18.3, 15.7],
    [18, 17, 18.4, 16.6],
  ]
  // Covers the full range of the second candle, from 20 down to 17.5, and runs on to the right
  // edge so that later candles can come back into it. The fifth candle's high of 16.4 stays below
  // it; the sixth, with 18.3, is the first to return.
  const origin = <SmcZone x={51} prices={[20, 17.5]} border={COLORS.accent} delay={0.9} animate={animate} />
  return (
    <Frame bars={bars} ground={origin} caption={text(18)} animate={animate} {...rest}>
      <DiagramLabel x={162} y={35} text={text(17)} delay={1} animate={animate} />
      <Arrow d="M134,73 L149,58" delay={1.2} animate={animate} />
    </Frame>
  )
}

/** The price of each labelled swing, by the position of its candle. */
const SWINGS = [
  { index: 0, name: 'HH', price: 14 },
  { index: 1, name: 'HL', price: 11.4 },
  { index: 2, name: 'HH', price: 17 },
  { index: 3, name: 'HL', price: 14.4 },
  { index: 4, name: 'HH', price: 20.5 },
  { index: 6, name: 'LH', price: 18.4 },
  { index: 7, name: 'LL', price: 11.6 },
]

/**
 * The prices in SWINGS repeat highs and lows of these bars, so both must change together. The
 * candle at index 5 has no label. The vertical line at 167.5 stands midway between the fifth and
 * sixth candles, at 152 and 183, where the rise turns.
 */
export function MarketStructureDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const bars: Prices[] = [
    [10, 13.5, 14, 9.6],
    [13.2, 12, 13.5, 11.4],
    [12, 16.6, 17, 11.8],
    [16.4, 15, 16.6, 14.4],
    [15, 20, 20.5, 14.8],
    [19.8, 14.4, 20, 14],
    [14.6, 18, 18.4, 14.2],
    [17.8, 12.2, 18, 11.6],
  ]
  // Kept in a constant because the swing labels work out their x from it too: index 4 gives 28 + 4
  // × 31 = 152.
  const places = { first: 28, step: 31, width: 16 }
  // The second letter of a name sets the side, H above the wick and L below it, and the first
  // letter sets the colour. HL therefore stands below in the rising colour, and LH above in the
  // falling one. The offset below is larger because text rises from its baseline.
  return (
    <Frame bars={bars} places={places} stepS={0.1} animate={animate} {...rest}>
      {SWINGS.map(({ index, name, price }) => (
        <DiagramLabel
          key={index}
          x={places.first + index * places.step}
          y={yOf(price) + (name.endsWith('H') ? -4 : 11)}
          text={name}
          color={name.startsWith('H') ? COLORS.up : COLORS.down}
          delay={0.9 + 0.05 * index}
          animate={animate}
        />
      ))}
      <GuideLine from={[167.5, 12]} to={[167.5, 95]} color={COLORS.highlight} delay={1.1} animate={animate} />
      <DiagramLabel x={167.5} y={109} text={text(19)} color={COLORS.highlight} delay={1.2} animate={animate} />
      <DiagramLabel x={90} y={123} text={text(20)} color={COLORS.up} delay={1.3} animate={animate} />
      <DiagramLabel x={218} y={123} text={text(21)} color={COLORS.down} delay={1.3} animate={animate} />
    </Frame>
  )
}
