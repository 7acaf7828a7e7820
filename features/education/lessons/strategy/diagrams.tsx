// The drawings of the lessons on strategy scripts: cards with a few lines of a script or a report, and what they tell.
import { priceToY } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import {
  candleX,
  IndicatorLine,
  Legend,
  SampleCandleStrip,
  type SampleCandle,
  type YOf,
} from '#features/education/lessons/kit/indicatorLines.tsx'
import { DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'

/**
 * These two also color the closing words of the cards, so a change here recolors more than the
 * lines of the cross.
 */
const FAST = COLORS.line
const SLOW = COLORS.secondLine
const LINE_HEIGHT = 12
const MIN_BOX_WIDTH = 120
/** Of a monospaced text. Chinese, Japanese and Korean letters are wider. */
const LETTER_WIDTHS = { narrow: 6.9, wide: 11.5 }

/**
 * The numbers passed to the text function run through the whole file, 1 to 21, and each belongs to
 * one drawing. Renumbering one card's texts would shift the words of the others.
 */
const useText = diagramTexts('strategy')

interface StrategyCodeBoxProps {
  lines: readonly string[]
  x?: number
  y?: number
  /**
   * The explicit undefined lets Card hand on an unset animate even under
   * exactOptionalPropertyTypes.
   */
  animate?: boolean | undefined
}

/** Lines of a script or a report, which appear one after another. */
function StrategyCodeBox({ lines, x = 8, y = 8, animate }: StrategyCodeBoxProps) {
  // The box fits its longest line plus 6 units on either side, but never gets narrower than
  // MIN_BOX_WIDTH, which is also the width for an empty list. Four lines give a height of 4 * 12 +
  // 8 = 56. The line itself is the React key, so two equal lines in one box would clash.
  return (
    <>
      <rect
        x={x}
        y={y}
        width={Math.max(MIN_BOX_WIDTH, ...lines.map((line) => lineWidth(line) + 12))}
        height={lines.length * LINE_HEIGHT + 8}
        rx={3}
        fill="var(--edu-bg-svg, var(--ks-ds-s-bg-hover))"
        stroke={COLORS.divider}
        strokeWidth={0.8}
        {...fadeIn(animate, 0.3)}
      />
      {lines.map((line, index) => (
        <text
          key={line}
          x={x + 6}
          y={y + 14 + index * LINE_HEIGHT}
          fontFamily="var(--ks-ds-p-font-family-mono)"
          fontSize={11}
          fill={COLORS.annotation}
          xmlSpace="preserve"
          {...fadeIn(animate, 0.3 + 0.12 * index)}
        >
          {line}
        </text>
      ))}
    </>
  )
}

/**
 * Estimates the width from the letters, without measuring the rendered text. The script line with
 * crossUp has 33 narrow letters: 33 * 6.9 = 227.7, so its box is 239.7 wide and ends at x = 247.7.
 */
function lineWidth(line: string): number {
  // Splitting by UTF-16 units counts a character outside the basic plane, such as an emoji, as two
  // wide letters.
  return line.split('').reduce((sum, letter) => sum + LETTER_WIDTHS[letter < '\u1100' ? 'narrow' : 'wide'], 0)
}

interface CardProps extends DiagramProps {
  lines: readonly string[]
  heading: string
  /**
   * The caller picks the height, which must lie between the heading at 95 and the closing at 145.
   */
  body?: { text: string; y: number }
  closing: { text: string; color: string }
}

/**
 * Takes animate out of the props for the code box alone; the words below it stand there from the
 * start.
 */
function Card({ lines, heading, body, closing, animate, ...rest }: CardProps) {
  // The y values double as React keys, so a body at 95 or 145 would collide with the heading or
  // the closing.
  const words = [
    { y: 95, text: heading, color: COLORS.caption },
    ...(body ? [{ ...body, color: COLORS.annotation }] : []),
    { y: 145, ...closing },
  ]
  return (
    <Diagram unitsHigh={160} {...rest}>
      <StrategyCodeBox lines={lines} animate={animate} />
      {words.map(({ y, text, color }) => (
        <text key={y} x={140} y={y} textAnchor="middle" fontSize={11} fill={color}>
          {text}
        </text>
      ))}
    </Diagram>
  )
}

export function StrategyScriptCardDiagram(props: DiagramProps) {
  const text = useText()
  // Code reads the same in every language, so only the line above it is looked up as a text.
  const script = ['ma5 = ta.sma(close, 5)', 'ma20 = ta.sma(close, 20)', 'crossUp = ta.crossover(ma5, ma20)']
  return (
    <Card
      lines={[text(1), ...script]}
      heading={text(2)}
      body={{ text: text(3), y: 112 }}
      closing={{ text: text(4), color: FAST }}
      {...props}
    />
  )
}

export function StrategyMetricsCardDiagram(props: DiagramProps) {
  const text = useText()
  const { t } = useI18n()
  return (
    <Card
      lines={[text(6), text(7), text(8)]}
      heading={text(9)}
      body={{ text: t('residualUi.education.sharpeHint'), y: 115 }}
      closing={{ text: text(10), color: SLOW }}
      {...props}
    />
  )
}

/** What a complete rule names. */
export function StrategyCardN11Diagram(props: DiagramProps) {
  const text = useText()
  const lines = [text(11), text(12), text(13)]
  return <Card lines={lines} heading={text(14)} closing={{ text: text(15), color: FAST }} {...props} />
}

/** Neighboring settings of one rule, of which a single one shines. */
export function StrategyCardN16Diagram(props: DiagramProps) {
  const text = useText()
  return (
    <Card
      lines={[text(16), text(17), text(18)]}
      heading={text(19)}
      body={{ text: text(20), y: 115 }}
      closing={{ text: text(21), color: SLOW }}
      {...props}
    />
  )
}

const CLOSES = [28, 29, 25, 25, 28, 30, 32, 34, 35, 36, 40, 41, 43, 45]
/**
 * Each candle opens at the close before it, the first at 29, and its wicks reach one beyond the
 * body. The third goes from 29 to 25, so its high is 30 and its low 24.
 */
const CANDLES = CLOSES.map((c, index): SampleCandle => {
  const o = CLOSES[index - 1] ?? 29
  return { o, c, h: Math.max(o, c) + 1, l: Math.min(o, c) - 1 }
})
/** The averages of these closes and of the 19 before them, which kept to 31. */
const FAST_AVERAGE = [29.6, 29.2, 28.2, 27.2, 27, 27.4, 28, 29.8, 31.8, 33.4, 35.4, 37.2, 39, 41]
/**
 * Both averages are written out, not computed, so a changed close means new values here too. The
 * fifth fast value is (28 + 29 + 25 + 25 + 28) / 5 = 27.
 */
const SLOW_AVERAGE = [30.6, 30.5, 30.2, 29.9, 29.8, 29.7, 29.8, 29.9, 30.1, 30.4, 30.8, 31.3, 31.9, 32.6]

export function StrategyMaCrossDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const yOf: YOf = (price) => priceToY(price, 23, 47, 12, 128)
  // The fast line is at 29.8 against 29.9 on candle 7 and at 31.8 against 30.1 on candle 8. They
  // meet just right of candle 7 at about 29.9, hence the ring at price 30.
  const crossX = candleX(7)
  const line = { yOf, animate }
  return (
    <Diagram unitsHigh={160} {...rest}>
      <SampleCandleStrip candles={CANDLES} {...line} />
      <IndicatorLine values={FAST_AVERAGE} color={FAST} delay={0.5} {...line} />
      <IndicatorLine values={SLOW_AVERAGE} color={SLOW} delay={0.7} {...line} />
      <circle
        cx={crossX}
        cy={yOf(30)}
        r={4}
        fill="none"
        stroke={COLORS.up}
        strokeWidth={1.2}
        {...fadeIn(animate, 0.9)}
      />
      <DiagramLabel
        x={crossX + 8}
        y={yOf(30) + 16}
        text={text(5)}
        anchor="start"
        color={COLORS.up}
        delay={0.95}
        animate={animate}
      />
      <Legend x={14} y={150} color={FAST}>
        MA5
      </Legend>
      <Legend x={44} y={150} color={SLOW}>
        MA20
      </Legend>
    </Diagram>
  )
}
