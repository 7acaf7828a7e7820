// The drawings of the lessons on trend indicators.
import type { ReactNode } from 'react'
import { priceToY } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  growUp,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import {
  AreaBetween,
  candleX,
  IndicatorLine,
  Legend,
  PaneDivider,
  SampleCandleStrip,
  type SampleCandle,
  type YOf,
} from '#features/education/lessons/kit/indicatorLines.tsx'
import { DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Dot, GuideLine } from '#features/education/lessons/kit/marks.tsx'

/** Where prices stand when they have the whole drawing, and when an indicator has the lower half. */
const inWhole: YOf = (price) => priceToY(price, 10, 52, 20, 100)
/**
 * The same prices, 10 to 52, get 59 units of height here instead of 80. That range just holds
 * CANDLES, whose lowest low is 14 and whose highest high is 52; a price beyond it would leave its
 * pane.
 */
const inUpperHalf: YOf = (price) => priceToY(price, 10, 52, 4, 63)

/**
 * The order is open, high, low, close. All four are plain numbers, so the compiler does not notice
 * two that are swapped.
 */
const candle = ([o, h, l, c]: readonly [number, number, number, number]): SampleCandle => ({ o, h, l, c })

/** Their five-bar average is the fast line of the cross, and their ranges are those of the ATR. */
const CANDLES = (
  [
    [37, 40, 28, 30],
    [34, 37, 24, 26],
    [31, 33, 21, 23],
    [27, 31, 18, 21],
    [25, 30, 17, 20],
    [24, 28, 15, 19],
    [17, 27, 14, 21],
    [19, 29, 16, 26],
    [25, 38, 23, 35],
    [33, 45, 31, 42],
    [38, 48, 34, 45],
    [46, 50, 37, 41],
    [41, 50, 37, 45],
    [43, 52, 41, 48],
  ] as const
).map(candle)

/** Bars that calm down and then run off, as the bands around them do. */
const SQUEEZE_CANDLES = (
  [
    [41, 43, 35, 37],
    [37, 39, 32, 34],
    [34, 37, 31, 35],
    [35, 36, 29, 31],
    [31, 33, 28, 29],
    [29, 31, 26, 28],
    [28, 29, 25, 26],
    [26, 28, 24, 27],
    [27, 32, 26, 31],
    [31, 38, 30, 37],
    [37, 44, 36, 43],
    [43, 47, 41, 45],
    [45, 48, 41, 43],
    [43, 50, 42, 49],
  ] as const
).map(candle)

/**
 * Serves both as the slow line of the cross and as the middle of the Bollinger bands. It is
 * exactly halfway between them on every candle, at first (46 + 30) / 2 = 38, so a change here
 * means moving the bands as well.
 */
const SLOW_AVERAGE = [38, 36, 34, 32, 30, 28, 27, 26, 26, 28, 31, 34, 37, 39]

/**
 * The text numbers, 1 to 17, are shared out among all drawings of this file, so a new text should
 * take a new number instead of shifting the others.
 */
const useText = diagramTexts('trendIndicator')

interface FrameProps extends DiagramProps {
  /** Shading under the candles. */
  ground?: ReactNode
  /**
   * Needs 14 candles, as the line values in this file are lists of 14 that are matched to the
   * candles by index.
   */
  candles?: readonly SampleCandle[]
}

/** The prices have the whole drawing. */
function Frame({ animate, ground, candles = CANDLES, children, ...rest }: FrameProps) {
  // SVG paints in document order, so the shading has to come first to lie under the candles, and
  // the children last so that lines and labels stay on top.
  return (
    <Diagram {...rest}>
      {ground}
      <SampleCandleStrip candles={candles} yOf={inWhole} animate={animate} />
      {children}
    </Diagram>
  )
}

/** The indicator has a pane of its own below the prices. */
function TwoPanes({ animate, dividerY = 60, children, ...rest }: DiagramProps & { dividerY?: number }) {
  // Only the candles get a scale from here. The children bring their own and must choose it so
  // that their values stay below the divider.
  return (
    <Diagram {...rest}>
      <SampleCandleStrip candles={CANDLES} yOf={inUpperHalf} animate={animate} />
      <PaneDivider y={dividerY} />
      {children}
    </Diagram>
  )
}

export function MaCrossDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Follows the closes of CANDLES: the fifth value is (30 + 26 + 23 + 21 + 20) / 5 = 24. It meets
  // SLOW_AVERAGE at 36 on candle 1 and drops below it. Between candles 8 and 9 it goes from 24
  // against 26 to 30 against 28, so the lines cross halfway, at 27. The two dots are placed by
  // hand on these points and have to move along when either list changes.
  const fast = [39, 36, 29, 26, 24, 22, 21, 21, 24, 30, 36, 39, 41, 43]
  const line = { yOf: inWhole, animate }
  return (
    <Frame animate={animate} {...rest}>
      <IndicatorLine values={SLOW_AVERAGE} color={COLORS.secondLine} delay={0.5} {...line} />
      <IndicatorLine values={fast} color={COLORS.line} delay={0.6} {...line} />
      <Dot x={candleX(8.5)} y={inWhole(27)} r={4} color={COLORS.up} delay={0.9} animate={animate} />
      <DiagramLabel x={184} y={86} text={text(1)} anchor="start" color={COLORS.up} delay={1} animate={animate} />
      <Dot x={candleX(1)} y={inWhole(36)} r={4} color={COLORS.down} delay={1.1} animate={animate} />
      <DiagramLabel x={48} y={40} text={text(2)} anchor="start" color={COLORS.down} delay={1.2} animate={animate} />
      <Legend x={14} y={124} color={COLORS.line}>
        MA5
      </Legend>
      <Legend x={44} y={124} color={COLORS.secondLine}>
        MA20
      </Legend>
    </Frame>
  )
}

export function MacdCrossDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const dif = [-3, -6, -5, -8, -10, -7, -4, -1, 3, 7, 10, 9, 12, 8]
  const dea = [-1, -3, -4, -5, -7, -6, -5, -3, 0, 3, 6, 7, 9, 8]
  const zeroY = 95
  // One unit of value is 2 units of the drawing, up from the zero line. The values from -10 to 12
  // thus reach from y = 115 to y = 71 and keep clear of the divider at 60.
  const yOf: YOf = (value) => zeroY - 2 * value
  return (
    <TwoPanes animate={animate} {...rest}>
      <GuideLine from={[0, zeroY]} to={[260, zeroY]} color={COLORS.divider} animate={false} delay={0} />
      {dif.map((value, index) => {
        // The histogram shows twice the distance between the two lines. On the first candle that
        // is 2 * (-3 + 1) = -4, a bar from the zero line at 95 down to 103. Both lists must be
        // equally long, or the missing value turns the bar into NaN.
        const bar = 2 * (value - dea[index]!)
        const x = candleX(index)
        // An SVG rect cannot have a negative height, so y is the upper end of the bar, whichever
        // side of zero it is on, and the height comes from the absolute value. Its factor 2 has to
        // match the one in yOf. The last bar is zero and gets no height. Bars grow out of the zero
        // line, one after another.
        return (
          <rect
            key={x}
            x={x - 3}
            y={Math.min(zeroY, yOf(bar))}
            width={6}
            height={2 * Math.abs(bar)}
            fill={bar >= 0 ? COLORS.up : COLORS.down}
            opacity={0.7}
            {...growUp(animate, 0.5 + 0.05 * index, { x, y: zeroY })}
          />
        )
      })}
      <IndicatorLine values={dif} yOf={yOf} color={COLORS.line} delay={1} animate={animate} />
      <IndicatorLine values={dea} yOf={yOf} color={COLORS.secondLine} delay={1.05} animate={animate} />
      <Dot x={candleX(7)} y={yOf(-1)} r={4} color={COLORS.up} delay={1} animate={animate} />
      <DiagramLabel x={156} y={116} text={text(3)} anchor="start" color={COLORS.up} delay={1.1} animate={animate} />
      <Legend x={14} y={75} color={COLORS.line}>
        DIF
      </Legend>
      <Legend x={38} y={75} color={COLORS.secondLine}>
        DEA
      </Legend>
      <Legend x={272} y={99} anchor="end">
        0
      </Legend>
    </TwoPanes>
  )
}

export function BollingerSqueezeDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The gap to the lower band shrinks from 16 to 6 on candle 6 and widens to 28 on candle 11,
  // which is where the two labels stand.
  const upper = [46, 44, 40, 37, 34, 32, 30, 30, 32, 38, 44, 48, 50, 52]
  const lower = [30, 28, 28, 27, 26, 24, 24, 22, 20, 18, 18, 20, 24, 26]
  const line = { yOf: inWhole, color: COLORS.secondLine, animate }
  // The outer bands share scale and color with the middle line but are thin and dashed, which
  // tells them apart from it.
  const band = { ...line, strokeWidth: 1, dash: '4 3' }
  return (
    <Frame
      animate={animate}
      candles={SQUEEZE_CANDLES}
      ground={<AreaBetween {...{ upper, lower }} {...line} opacity={0.06} delay={0.4} />}
      {...rest}
    >
      <IndicatorLine values={upper} delay={0.5} {...band} />
      <IndicatorLine values={SLOW_AVERAGE} delay={0.55} {...line} />
      <IndicatorLine values={lower} delay={0.6} {...band} />
      <DiagramLabel x={candleX(6)} y={14} text={text(4)} delay={0.9} animate={animate} />
      <DiagramLabel x={candleX(11)} y={14} text={text(5)} color={COLORS.up} delay={1} animate={animate} />
      <Legend x={14} y={124} color={COLORS.secondLine}>
        BOLL(20,2)
      </Legend>
    </Frame>
  )
}

export function ParabolicSarDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Together with the points below, one for each candle: six above the highs while prices fall,
  // then eight below the lows. The length of this list sets the candle on which the side and the
  // color change, here candle 6, so moving the turn means taking a point from one list and adding
  // one to the other.
  const above = [46, 42, 38, 36, 34, 30]
  const below = [10, 12, 16, 22, 30, 32, 34, 38]
  return (
    <Frame animate={animate} {...rest}>
      {[...above, ...below].map((price, index) => (
        <Dot
          key={candleX(index)}
          x={candleX(index)}
          y={inWhole(price)}
          r={2.5}
          color={index < above.length ? COLORS.down : COLORS.up}
          delay={0.4 + 0.08 * index}
          animate={animate}
        />
      ))}
      <DiagramLabel
        x={candleX(6)}
        y={113}
        text={text(6)}
        fontSize={9}
        color={COLORS.up}
        delay={1.2}
        animate={animate}
      />
      <DiagramLabel x={272} y={126} text={text(7)} fontSize={8} anchor="end" delay={1.3} animate={animate} />
      <Legend x={14} y={126}>
        SAR
      </Legend>
    </Frame>
  )
}

export function AdxStrengthDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const adx = [15, 18, 22, 28, 20, 16, 14, 18, 25, 35, 42, 48, 45, 40]
  const plus = [30, 25, 22, 18, 20, 22, 18, 24, 32, 40, 45, 42, 48, 44]
  const minus = [20, 28, 32, 38, 35, 30, 35, 28, 22, 15, 12, 18, 14, 16]
  // One unit of value is one unit of height, so the threshold of 25 lies at y = 100. The shading
  // reaches from the divider at 60 down to there, 40 units high, and covers all values above 25.
  // The largest value, 48, ends at y = 77.
  const yOf: YOf = (value) => 125 - value
  const line = { yOf, animate }
  return (
    <TwoPanes animate={animate} {...rest}>
      <rect x={0} y={60} width={280} height={yOf(25) - 60} fill={COLORS.annotation} opacity={0.06} />
      <GuideLine from={[0, yOf(25)]} to={[256, yOf(25)]} strokeWidth={0.6} animate={false} delay={0} />
      <IndicatorLine values={adx} color={COLORS.line} strokeWidth={2} delay={0.7} {...line} />
      <IndicatorLine values={plus} color={COLORS.up} strokeWidth={1} delay={0.75} {...line} />
      <IndicatorLine values={minus} color={COLORS.down} strokeWidth={1} delay={0.8} {...line} />
      <DiagramLabel x={candleX(10)} y={73} text={text(8)} color={COLORS.line} delay={1} animate={animate} />
      <Legend x={14} y={75} color={COLORS.line}>
        ADX
      </Legend>
      <Legend x={42} y={75} color={COLORS.up}>
        +DI
      </Legend>
      <Legend x={64} y={75} color={COLORS.down}>
        -DI
      </Legend>
      <Legend x={272} y={104} anchor="end">
        25
      </Legend>
    </TwoPanes>
  )
}

export function IchimokuCloudDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const fast = [36, 32, 30, 28, 24, 22, 20, 21, 25, 32, 38, 40, 42, 44]
  const slow = [38, 36, 34, 32, 30, 28, 27, 26, 26, 28, 32, 35, 38, 40]
  // This edge of the cloud is the rounded mean of the two lines on the same candle, such as (36 +
  // 38) / 2 = 37 on the first; a half is rounded up, so 23.5 becomes 24. It stays above the
  // written-out lower edge on all 14 candles, so the cloud never turns over. A change to fast or
  // slow moves this edge too and should keep that order.
  const upper = fast.map((value, index) => Math.round((value + slow[index]!) / 2))
  const lower = [34, 32, 30, 28, 26, 24, 22, 20, 20, 22, 26, 30, 34, 36]
  const line = { yOf: inWhole, animate }
  // Both edges of the cloud get the same thin, dashed, muted look, so that they stay behind the
  // two main lines.
  const span = { ...line, color: COLORS.annotation, strokeWidth: 0.8, dash: '3 2' }
  return (
    <Frame
      animate={animate}
      ground={<AreaBetween {...{ upper, lower }} {...line} color={COLORS.annotation} opacity={0.1} delay={0.3} />}
      {...rest}
    >
      <IndicatorLine values={fast} color={COLORS.up} delay={0.5} {...line} />
      <IndicatorLine values={slow} color={COLORS.secondLine} delay={0.55} {...line} />
      <IndicatorLine values={upper} delay={0.6} {...span} />
      <IndicatorLine values={lower} delay={0.65} {...span} />
      <DiagramLabel
        x={candleX(9)}
        y={94}
        text={text(9)}
        anchor="start"
        color={COLORS.up}
        delay={0.9}
        animate={animate}
      />
      <DiagramLabel
        x={14}
        y={14}
        text={text(10)}
        fontSize={8}
        anchor="start"
        color={COLORS.up}
        delay={1}
        animate={animate}
      />
      <Legend x={14} y={124} color={COLORS.up}>
        {text(11)}
      </Legend>
      <Legend x={110} y={124} color={COLORS.secondLine}>
        {text(12)}
      </Legend>
    </Frame>
  )
}

export function DmiCrossDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // On candle 7 this line is 4 below the other, on candle 8 it is 10 above. The crossing is
  // therefore 4 / 14 of the way along, at 7.3, with a value of 22 + 0.29 * 8 = 24.3, and those are
  // the numbers of the dot. The earlier crossing, between candles 0 and 1, has no mark.
  const plus = [28, 24, 20, 16, 18, 20, 16, 22, 30, 38, 42, 40, 45, 42]
  const minus = [18, 26, 30, 36, 34, 28, 34, 26, 20, 14, 10, 16, 12, 14]
  const yOf: YOf = (value) => 125 - 1.2 * value
  const small = { fontSize: 8, animate }
  return (
    <TwoPanes animate={animate} {...rest}>
      <IndicatorLine values={plus} yOf={yOf} color={COLORS.up} delay={0.7} animate={animate} />
      <IndicatorLine values={minus} yOf={yOf} color={COLORS.down} delay={0.75} animate={animate} />
      <DiagramLabel x={candleX(3)} y={76} text={text(14)} color={COLORS.down} delay={0.9} {...small} />
      <Dot x={candleX(7.3)} y={yOf(24.3)} r={4} color={COLORS.up} delay={1} animate={animate} />
      <DiagramLabel x={188} y={99} text={text(13)} anchor="start" color={COLORS.up} delay={1.1} animate={animate} />
      <DiagramLabel x={candleX(10.6)} y={67} text={text(15)} color={COLORS.up} delay={1.2} {...small} />
      <Legend x={14} y={125} color={COLORS.up}>
        +DI
      </Legend>
      <Legend x={36} y={125} color={COLORS.down}>
        -DI
      </Legend>
    </TwoPanes>
  )
}

export function AtrStopDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const atr = [8, 10, 9, 12, 14, 11, 13, 10, 12, 15, 18, 16, 14, 12]
  // Zero is at y = 120, which is also the floor of the shaded area, as its lower edge is a list of
  // zeros. The peak of 18 ends at y = 75, below the divider at 62.
  const yOf: YOf = (value) => 120 - 2.5 * value
  // The entry is the close of candle 12, 45, and the stop is two ATRs below it: the ATR there is
  // 14, so 45 - 2 * 14 = 17. Both are prices and use the scale of the candles, not that of the ATR
  // pane. They are fixed numbers, so a new close or ATR on that candle calls for new ones.
  const [entryY, stopY] = [inUpperHalf(45), inUpperHalf(17)]
  // Shifted 9 units to the left, the bracket stands beside candle 12 instead of running through
  // it.
  const bracketX = candleX(12) - 9
  return (
    <TwoPanes animate={animate} dividerY={62} {...rest}>
      <IndicatorLine values={atr} yOf={yOf} color={COLORS.line} strokeWidth={2} delay={0.7} animate={animate} />
      <AreaBetween
        upper={atr}
        lower={atr.map(() => 0)}
        yOf={yOf}
        color={COLORS.line}
        opacity={0.08}
        delay={0.9}
        animate={animate}
      />
      <GuideLine from={[172, stopY]} to={[232, stopY]} color={COLORS.up} delay={1} animate={animate} />
      <GuideLine from={[150, entryY]} to={[bracketX, entryY]} strokeWidth={0.6} delay={1} animate={animate} />
      <DiagramLabel x={146} y={entryY + 4} text={text(17)} anchor="end" delay={1} animate={animate} />
      <DiagramLabel
        x={238}
        y={stopY + 4}
        text={text(16)}
        anchor="start"
        color={COLORS.up}
        delay={1.1}
        animate={animate}
      />
      <GuideLine from={[bracketX, entryY]} to={[bracketX, stopY]} dash={null} delay={1.2} animate={animate} />
      <DiagramLabel x={bracketX - 4} y={46} text="2×ATR" fontSize={7} anchor="end" delay={1.3} animate={animate} />
      <Legend x={14} y={80} color={COLORS.line}>
        ATR
      </Legend>
    </TwoPanes>
  )
}
