// The drawings of the lessons on the shape of one candle.
import { GrowCandle } from '#features/education/lessons/kit/candles.tsx'
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  growUp,
  typeColorOf,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { ArrowLabel, DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Arrow } from '#features/education/lessons/kit/marks.tsx'

/**
 * Default centres of the rising and the falling candle. The extra labels of several drawings are
 * placed from the left one only.
 */
const LEFT_X = 90
const RIGHT_X = 190
const CAPTION_Y = 124

type Text = (number: number) => string

/**
 * Gives each drawing a lookup from a label's number to its text.
 */
const useText = diagramTexts('candlestickSingle')

/**
 * Sizes are in drawing units, not prices, and y grows downwards: `highY` is the smaller number,
 * and the body ends at `bodyTop + bodyH`.
 */
interface ShapeProps {
  animate: boolean | undefined
  text: Text
  /** The captions under the rising and the falling candle. */
  captions: readonly [number, number]
  bodyTop: number
  bodyH: number
  highY: number
  lowY: number
  bodyWidth: number
  x?: readonly [number, number]
  captionS?: readonly [number, number]
}

/** One shape twice: as a rising and as a falling candle. */
function BothWays({ animate, text, captions, x = [LEFT_X, RIGHT_X], captionS = [0.6, 0.7], ...shape }: ShapeProps) {
  // The first position is the rising candle and the second the falling one, for colour, caption
  // and delay alike. The centre is the React key, so the two must differ.
  return x.map((cx, index) => (
    <g key={cx}>
      <GrowCandle {...shape} cx={cx} index={index} color={index === 0 ? COLORS.up : COLORS.down} animate={animate} />
      <DiagramLabel
        x={cx}
        y={CAPTION_Y}
        text={text(captions[index]!)}
        fontSize={11}
        color={COLORS.caption}
        delay={captionS[index]!}
        animate={animate}
      />
    </g>
  ))
}

export function CandleAnatomyDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const [upX, downX] = [80, 190]
  // Short ticks at the corners of the bodies, with labels for open and close. The numbers repeat
  // the shape given below: 25 is the body's top, 95 is 25 + 70, and 14 is half the width of 28, so
  // they must change with it. The sign of `dx` points away from the candle and also decides the
  // anchor, so that text runs outwards; at 1.4 times `dx` it starts just past the tick.
  const edges = [
    { x: upX - 14, dx: -8, y: 25, label: 4, delay: 0.5 },
    { x: upX - 14, dx: -8, y: 95, label: 5, delay: 0.55 },
    { x: downX + 14, dx: 8, y: 25, label: 6, delay: 0.6 },
    { x: downX + 14, dx: 8, y: 95, label: 7, delay: 0.65 },
  ]
  return (
    <Diagram {...rest}>
      <BothWays
        {...{ animate, text }}
        captions={[1, 2]}
        x={[upX, downX]}
        bodyTop={25}
        bodyH={70}
        highY={20}
        lowY={100}
        bodyWidth={28}
      />
      {edges.map(({ x, dx, y, label, delay }) => (
        <g key={label}>
          <line x1={x} x2={x + dx} y1={y} y2={y} stroke={COLORS.annotation} {...fadeIn(animate, delay)} />
          <DiagramLabel
            x={x + dx * 1.4}
            y={y + 4}
            text={text(label)}
            fontSize={11}
            anchor={dx > 0 ? 'start' : 'end'}
            delay={delay}
            animate={animate}
          />
        </g>
      ))}
      <ArrowLabel x={upX + 14} y={60} text={text(3)} arrowDx={18} arrowDy={0} delay="0.9s" animate={animate} />
    </Diagram>
  )
}

/**
 * The body reaches from 28 to 44, leaving a wick of 61 below and only 4 above, so the lower one is
 * nearly four times the body. The pale strip from 98 to 106 surrounds the low at 105.
 */
export function HammerDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  return (
    <Diagram {...rest}>
      <BothWays {...{ animate, text }} captions={[8, 9]} bodyTop={28} bodyH={16} highY={24} lowY={105} bodyWidth={18} />
      <ArrowLabel x={LEFT_X + 2} y={75} text={text(10)} arrowDx={20} arrowDy={0} delay="0.85s" animate={animate} />
      <ArrowLabel x={LEFT_X + 9} y={36} text={text(11)} arrowDx={20} arrowDy={0} delay="1s" animate={animate} />
      <rect
        x={LEFT_X - 30}
        y={98}
        width={60}
        height={8}
        rx={2}
        fill={COLORS.up}
        opacity={0.1}
        {...fadeIn(animate, 1.1)}
      />
      <text
        x={LEFT_X - 8}
        y={94}
        textAnchor="end"
        fill={typeColorOf(COLORS.up)}
        opacity={0.7}
        {...fadeIn(animate, 1.15)}
      >
        {text(12)}
      </text>
    </Diagram>
  )
}

/**
 * The hammer's proportions upside down: the body lies from 85 to 101, with a wick of 65 above and
 * 4 below. The curved arrow rises left of the upper wick, turns over and comes down at x 85, just
 * short of the wick at 90.
 */
export function InvertedHammerDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  return (
    <Diagram {...rest}>
      <BothWays
        {...{ animate, text }}
        captions={[13, 14]}
        bodyTop={85}
        bodyH={16}
        highY={20}
        lowY={105}
        bodyWidth={18}
      />
      <ArrowLabel x={LEFT_X + 2} y={52} text={text(15)} arrowDx={20} arrowDy={0} delay="0.85s" animate={animate} />
      <ArrowLabel x={LEFT_X + 9} y={93} text={text(16)} arrowDx={20} arrowDy={0} delay="1s" animate={animate} />
      <Arrow
        d={`M${LEFT_X - 16},34 C${LEFT_X - 16},16 ${LEFT_X - 6},16 ${LEFT_X - 5},40`}
        strokeWidth={1}
        color={COLORS.annotation}
        animate={animate}
        delay={1.1}
      />
      <DiagramLabel x={LEFT_X - 8} y={13} text={text(17)} delay={1.15} animate={animate} />
    </Diagram>
  )
}

export function DojiFamilyDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The four shapes share a crossbar at y 65 and differ in their wicks. The first has 35 on both
  // sides, the second 45; the third begins at 65 and has no upper wick, the fourth ends there and
  // has no lower one. Their order matters, since the captions are texts 18 to 21 by index. The
  // label stands outside the inner group, so neither its stroke nor its growth applies to the
  // text.
  const shapes = [
    { cx: 45, highY: 30, lowY: 100 },
    { cx: 115, highY: 20, lowY: 110 },
    { cx: 185, highY: 65, lowY: 110 },
    { cx: 245, highY: 20, lowY: 65 },
  ]
  return (
    <Diagram {...rest}>
      {shapes.map(({ cx, highY, lowY }, index) => (
        <g key={cx}>
          <g stroke={COLORS.up} {...growUp(animate, index * 0.15, { x: cx, y: lowY })}>
            <line x1={cx} x2={cx} y1={highY} y2={lowY} strokeWidth={1.5} />
            <line x1={cx - 8} x2={cx + 8} y1={65} y2={65} strokeWidth={2} />
          </g>
          <DiagramLabel
            x={cx}
            y={CAPTION_Y}
            text={text(18 + index)}
            color={COLORS.caption}
            delay={0.9 + 0.12 * index}
            animate={animate}
          />
        </g>
      ))}
    </Diagram>
  )
}

/**
 * The shape would pass `detectSpinningTop`: the body of 14 is about 19% of the range of 74, and
 * the wicks of 26 and 34 differ by 8, less than the body. The three arrows start at the body, the
 * upper wick and the lower wick in turn.
 */
export function SpinningTopDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  return (
    <Diagram {...rest}>
      <BothWays
        {...{ animate, text }}
        captions={[22, 23]}
        bodyTop={52}
        bodyH={14}
        highY={26}
        lowY={100}
        bodyWidth={16}
      />
      <ArrowLabel x={LEFT_X + 8} y={59} text={text(24)} arrowDx={18} arrowDy={0} delay="0.85s" animate={animate} />
      <ArrowLabel x={LEFT_X + 2} y={38} text={text(25)} arrowDx={18} arrowDy={0} delay="1s" animate={animate} />
      <ArrowLabel x={LEFT_X + 2} y={84} text={text(26)} arrowDx={18} arrowDy={0} delay="1.15s" animate={animate} />
    </Diagram>
  )
}

/**
 * High and low coincide with the edges of the body, 25 and 25 + 75, so no wick shows. A change to
 * the body's height must therefore move `lowY` too. The captions come a little earlier than the
 * default, and one label points left, which takes a negative `arrowDx` together with the end
 * anchor.
 */
export function MarubozuDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const [upX, downX] = [80, 190]
  return (
    <Diagram {...rest}>
      <BothWays
        {...{ animate, text }}
        captions={[27, 28]}
        captionS={[0.5, 0.6]}
        x={[upX, downX]}
        bodyTop={25}
        bodyH={75}
        highY={25}
        lowY={100}
        bodyWidth={32}
      />
      <ArrowLabel
        x={upX - 16}
        y={45}
        text={text(29)}
        arrowDx={-16}
        arrowDy={0}
        anchor="end"
        delay="0.8s"
        animate={animate}
      />
      <ArrowLabel x={upX + 16} y={80} text={text(30)} arrowDx={16} arrowDy={0} delay="0.95s" animate={animate} />
    </Diagram>
  )
}
