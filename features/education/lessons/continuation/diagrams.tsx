// The drawings of the lessons on patterns in which a trend rests and goes on.
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type Delay,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { DiagramLabel, diagramTexts } from '#features/education/lessons/kit/labels.tsx'
import { Arrow, GuideLine } from '#features/education/lessons/kit/marks.tsx'
import { DrawPath, DrawPolyline } from '#features/education/lessons/kit/strokes.tsx'

/**
 * The height shared by Caption and, in ChannelsDiagram, by a plain label beside it. Both read it
 * from here, so a change moves the two texts together and they stay on one line.
 */
const CAPTION_Y = 124

/**
 * The key is required although its value may be undefined. A part drawn without handing animate on
 * therefore fails to compile, while a diagram that received no value can still pass undefined
 * along.
 */
interface Animated {
  animate: boolean | undefined
}

/**
 * Named and used as a hook, so a diagram calls it at its top, before any condition or loop. The
 * numbers run on through the whole set, 1 to 4 in the first diagram and 25 to 28 in the last, so
 * renumbering one diagram affects those after it.
 */
const useText = diagramTexts('continuationPattern')

/**
 * The delay is a number of seconds here, and the blink adds the unit itself. PriceProps and
 * TrendLineProps take a CSS time such as "0.4s" instead, so the two forms cannot be swapped.
 */
interface PulseProps extends Animated {
  x: number
  y: number
  delay?: number
}

/** Marks where the price leaves the pattern. */
function BreakoutPulse({ x, y, delay = 1.2, animate }: PulseProps) {
  // Two animations share one delay. The blink repeats without end but has no effect before it
  // starts, so the 1ms fade with "backwards" supplies its first keyframe during the wait. The
  // fill-box makes "center" mean the middle of the circle; otherwise the origin would be taken
  // from the whole drawing. The "as const" keeps the literal type that the style property demands.
  const blink = {
    animation: `edu-svg-blink 1s ease ${delay}s infinite, edu-svg-fadein 1ms ${delay}s backwards`,
    transformBox: 'fill-box' as const,
    transformOrigin: 'center',
  }
  // Without animation the ring gets no style at all and stays at its opacity of 0.9, so a still
  // drawing shows the breakout too. The smaller dot comes second because SVG paints later shapes
  // on top.
  return (
    <>
      <circle cx={x} cy={y} r={4} fill={COLORS.accent} opacity={0.9} style={animate ? blink : undefined} />
      <circle cx={x} cy={y} r={2} fill="var(--ks-ds-s-fg-on-accent)" {...fadeIn(animate, delay)} />
    </>
  )
}

interface PriceProps extends Animated {
  points: string
  delay?: string
  color?: string
}

/**
 * Left out, the delay is 0s, so the course starts before the borders, the earliest of which waits
 * 0.3s. FlagsDiagram passes later values, since its poles come first.
 */
function Price({ points, delay = '0s', color = COLORS.caption, animate }: PriceProps) {
  return <DrawPolyline points={points} color={color} delay={delay} animate={animate} />
}

interface TrendLineProps extends Animated {
  d: string
  delay: string
  color?: string
}

/** A border of the pattern. */
function TrendLine({ d, delay, color = COLORS.annotation, animate }: TrendLineProps) {
  // The dash length of 260 exceeds the longest border drawn here, the one from 14,104 to 206,48:
  // 192 across and 56 up make 200 units. Compare a longer border with this figure before adding
  // it.
  return <DrawPath d={d} color={color} delay={delay} strokeWidth={1} dashLen={260} animate={animate} />
}

/**
 * Without x the caption sits at 140. Drawings with two figures side by side pass their own, such
 * as 70 and 208 for the flags, to put a text under its figure.
 */
interface CaptionProps extends Animated {
  text: string
  delay: number
  x?: number
}

/** The conclusion, below the drawing. */
function Caption({ text, delay, x = 140, animate }: CaptionProps) {
  return <DiagramLabel x={x} y={CAPTION_Y} text={text} color={COLORS.caption} delay={delay} animate={animate} />
}

interface AsideProps extends Animated {
  x: number
  y: number
  text: string
  delay: Delay
  color?: string
}

/**
 * The text begins at x instead of being placed around it, which suits notes to the right of a
 * line. A colour that is not given is absent from the spread props, so the default of DiagramLabel
 * stays in force.
 */
function Aside(props: AsideProps) {
  return <DiagramLabel anchor="start" {...props} />
}

/**
 * SVG heights grow downwards, so the lows at 90, 74 and 56 are rising ones, while the highs stay
 * at 36. The course ends at 194,36, where the arrow starts and the pulse sits; move these three
 * together.
 */
export function AscendingTriangleDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  return (
    <Diagram {...rest}>
      <Price points="14,104 46,36 78,90 110,36 138,74 162,36 180,56 194,36" animate={animate} />
      <TrendLine d="M30,36 L206,36" delay="0.4s" animate={animate} />
      <TrendLine d="M14,104 L206,48" delay="0.6s" animate={animate} />
      <Aside x={212} y={40} text={text(1)} delay={0.8} animate={animate} />
      <Aside x={212} y={58} text={text(2)} delay={0.9} animate={animate} />
      <Arrow d="M194,36 L210,18" animate={animate} delay={1} />
      <BreakoutPulse x={194} y={36} delay={1.1} animate={animate} />
      <Caption text={text(3)} delay={1.2} animate={animate} />
      <DiagramLabel x={110} y={18} text={text(4)} delay={1.3} animate={animate} />
    </Diagram>
  )
}

/**
 * The highs at 18, 36 and 52 sink while the lows at 104, 86 and 72 climb, and both borders end in
 * the same point, 190,64. The price stops just short of it, at 184,64.
 */
export function SymmetricalTriangleDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // One exit up and one down, both starting beside the meeting point at height 64. The direction
  // is open, so they are dashed, carry a question mark and have no pulse. The path doubles as the
  // React key and must stay unique.
  const exits = [
    { d: 'M186,62 L208,34', y: 34 },
    { d: 'M186,66 L208,94', y: 102 },
  ]
  return (
    <Diagram {...rest}>
      <Price points="14,64 38,18 72,104 104,36 132,86 156,52 172,72 184,64" animate={animate} />
      <TrendLine d="M38,18 L190,64" delay="0.4s" animate={animate} />
      <TrendLine d="M72,104 L190,64" delay="0.6s" animate={animate} />
      <Aside x={198} y={68} text={text(5)} delay={0.8} animate={animate} />
      {exits.map(({ d, y }) => (
        <g key={d}>
          <Arrow d={d} dash="4 2" strokeWidth={1} animate={animate} delay={1} />
          <DiagramLabel x={220} y={y} text="?" fontSize={13} color={COLORS.accent} delay={1.1} animate={animate} />
        </g>
      ))}
      <Caption text={text(6)} delay={1.2} animate={animate} />
    </Diagram>
  )
}

/**
 * Two mirrored stories share the drawing. On the left the pole rises from 108 to 42 and the
 * borders drift down; on the right it falls from 22 to 84 and they drift up. Each price course
 * starts where its pole ends, at 30,42 and 166,84.
 */
export function FlagsDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  return (
    <Diagram {...rest}>
      <g stroke={COLORS.up} {...fadeIn(animate, 0)}>
        <line x1={30} x2={30} y1={108} y2={42} strokeWidth={2.5} />
      </g>
      <g stroke={COLORS.down} {...fadeIn(animate, 0.2)}>
        <line x1={166} x2={166} y1={22} y2={84} strokeWidth={2.5} />
      </g>
      <TrendLine d="M30,36 L86,52" delay="0.3s" animate={animate} />
      <TrendLine d="M34,54 L86,69" delay="0.4s" animate={animate} />
      <TrendLine d="M166,90 L222,74" delay="0.5s" animate={animate} />
      <TrendLine d="M170,72 L222,57" delay="0.6s" animate={animate} />
      <Price points="30,42 42,56 50,42 62,62 70,48 82,67" delay="0.5s" animate={animate} />
      <Price points="166,84 178,70 186,84 198,64 206,78 218,59" delay="0.7s" animate={animate} />
      <Aside x={36} y={92} text={text(7)} delay={0.6} animate={animate} />
      <Aside x={38} y={32} text={text(8)} delay={0.7} animate={animate} />
      <Arrow d="M84,58 L112,22" animate={animate} delay={0.9} />
      <Arrow d="M220,68 L248,104" animate={animate} delay={1} />
      <BreakoutPulse x={87} y={54} delay={1} animate={animate} />
      <BreakoutPulse x={223} y={72} delay={1.1} animate={animate} />
      <DiagramLabel x={112} y={14} text={text(9)} color={COLORS.accent} delay={1.1} animate={animate} />
      <Caption x={70} text={text(11)} delay={1.3} animate={animate} />
      <Caption x={208} text={text(10)} delay={1.3} animate={animate} />
    </Diagram>
  )
}

/**
 * Both borders of the large wedge rise, but the lower one is steeper, so the gap shrinks from
 * about 31 units at x 24 to 10 at x 154. The pulse at 146,42 lies on the lower border, where the
 * arrow leaves downwards.
 */
export function WedgesDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The frame holds a second, falling wedge, whose gap shrinks from 26 to 6 and whose arrow leaves
  // upwards. Its labels stand at 233, the middle of the frame: 194 plus half of 78.
  return (
    <Diagram {...rest}>
      <rect
        x={194}
        y={8}
        width={78}
        height={100}
        rx={4}
        fill="none"
        stroke={COLORS.divider}
        strokeWidth={0.5}
        {...fadeIn(animate, 0.3)}
      />
      <Price points="14,104 36,66 56,90 80,50 98,70 120,38 132,52 146,30" animate={animate} />
      <TrendLine d="M24,70 L154,28" delay="0.4s" animate={animate} />
      <TrendLine d="M14,106 L154,38" delay="0.6s" animate={animate} />
      <GuideLine from={[154, 26]} to={[154, 40]} dash="2 2" animate={animate} delay={0.8} />
      <DiagramLabel x={150} y={18} text={text(12)} delay={0.9} animate={animate} />
      <Arrow d="M146,42 L168,72" animate={animate} delay={1} />
      <BreakoutPulse x={146} y={42} delay={1.1} animate={animate} />
      <DiagramLabel x={160} y={86} text={text(13)} color={COLORS.accent} delay={1.2} animate={animate} />
      <Caption x={100} text={text(14)} delay={1.3} animate={animate} />
      <TrendLine d="M202,36 L250,78" delay="0.8s" animate={animate} />
      <TrendLine d="M202,62 L250,84" delay="0.9s" animate={animate} />
      <Arrow d="M250,78 L260,50" strokeWidth={1} animate={animate} delay={1.2} />
      <DiagramLabel x={233} y={22} text={text(15)} fontSize={9} color={COLORS.caption} delay={1.3} animate={animate} />
      <DiagramLabel x={233} y={102} text={text(16)} fontSize={9} delay={1.4} animate={animate} />
    </Diagram>
  )
}

/**
 * The tinted area and the two borders repeat the same edges: 38 plus a height of 52 gives 90, and
 * 24 plus a width of 182 gives 206. Change them together. The area comes first so that the price
 * is painted over it.
 */
export function RectangleDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  return (
    <Diagram {...rest}>
      <rect x={24} y={38} width={182} height={52} fill={COLORS.caption} opacity={0.05} {...fadeIn(animate, 0.3)} />
      <Price points="10,106 40,38 66,90 92,38 118,90 146,38 172,88 194,38" animate={animate} />
      <TrendLine d="M24,38 L206,38" delay="0.4s" animate={animate} />
      <TrendLine d="M24,90 L206,90" delay="0.5s" animate={animate} />
      <Aside x={212} y={42} text={text(17)} delay={0.7} animate={animate} />
      <Aside x={212} y={94} text={text(18)} delay={0.8} animate={animate} />
      <Arrow d="M194,38 L208,18" animate={animate} delay={0.9} />
      <BreakoutPulse x={194} y={38} delay={1} animate={animate} />
      <DiagramLabel x={196} y={18} text={text(19)} anchor="end" color={COLORS.accent} delay={1.1} animate={animate} />
      <Caption text={text(20)} delay={1.2} animate={animate} />
    </Diagram>
  )
}

/**
 * Cup and handle join at 142,40, and the handle returns to the rim at 184,40, where the arrow
 * starts. The curve of the cup sinks 54 units below the rim, that of the handle only about 17.
 */
export function CupHandleDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // A curve is never longer than the lines through its control points. Those add up to about 239
  // for the cup and 74 for the handle, within the dash lengths of 260 and 80. The handle starts at
  // 0.8s, while the cup still has 0.2s to draw.
  return (
    <Diagram {...rest}>
      <DrawPath
        d="M20,40 C34,112 126,112 142,40"
        color={COLORS.caption}
        dashLen={260}
        duration="1s"
        delay="0s"
        animate={animate}
      />
      <GuideLine from={[14, 40]} to={[204, 40]} dash="4 3" animate={animate} delay={0.3} />
      <DiagramLabel x={81} y={70} text={text(21)} delay={0.6} animate={animate} />
      <DrawPath
        d="M142,40 C150,62 174,64 184,40"
        color={COLORS.down}
        dashLen={80}
        duration="0.4s"
        delay="0.8s"
        animate={animate}
      />
      <DiagramLabel x={168} y={74} text={text(22)} delay={0.9} animate={animate} />
      <Arrow d="M184,40 L204,16" animate={animate} delay={1} />
      <BreakoutPulse x={184} y={40} delay={1.1} animate={animate} />
      <Aside x={212} y={20} text={text(23)} color={COLORS.accent} delay={1.2} animate={animate} />
      <Caption text={text(24)} delay={1.3} animate={animate} />
    </Diagram>
  )
}

/**
 * The tinted polygon has the ends of the two borders as its corners. These run parallel, 30 units
 * apart, and the dotted guide keeps 15 from each: 93 between 78 and 108, 31 between 16 and 46.
 */
export function ChannelsDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The frame on the right shows a falling channel, with its label at 239, the middle of the
  // frame. That label takes only the height of a caption and not its colour, hence DiagramLabel
  // instead of Caption.
  return (
    <Diagram {...rest}>
      <rect
        x={206}
        y={46}
        width={66}
        height={62}
        rx={4}
        fill="none"
        stroke={COLORS.divider}
        strokeWidth={0.5}
        {...fadeIn(animate, 0.2)}
      />
      <polygon points="14,78 164,16 164,46 14,108" fill={COLORS.caption} opacity={0.05} {...fadeIn(animate, 0.5)} />
      <Price points="14,106 40,68 62,87 90,48 114,66 140,27 160,46" animate={animate} />
      <TrendLine d="M14,78 L164,16" delay="0.3s" animate={animate} />
      <TrendLine d="M14,108 L164,46" delay="0.4s" animate={animate} />
      <GuideLine from={[14, 93]} to={[164, 31]} dash="1 3" animate={animate} delay={0.6} />
      <Aside x={170} y={18} text={text(25)} delay={0.7} animate={animate} />
      <DiagramLabel x={150} y={70} text={text(26)} delay={0.8} animate={animate} />
      <Caption x={100} text={text(27)} delay={1} animate={animate} />
      <Price points="212,60 222,76 230,68 242,88 250,80 264,98" delay="0.4s" color={COLORS.down} animate={animate} />
      <TrendLine d="M212,54 L266,90" delay="0.5s" animate={animate} />
      <TrendLine d="M212,68 L266,104" delay="0.6s" animate={animate} />
      <DiagramLabel x={239} y={CAPTION_Y} text={text(28)} delay={1.1} animate={animate} />
    </Diagram>
  )
}
