// The drawings of the lessons on patterns that end a trend.
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { DiagramLabel, diagramTexts, BoxedLabel } from '#features/education/lessons/kit/labels.tsx'
import { Arrow, Dot, GuideLine } from '#features/education/lessons/kit/marks.tsx'
import { DrawPath, DrawPolyline, pathThroughPoints } from '#features/education/lessons/kit/strokes.tsx'

/**
 * Drawing units, in which y grows downwards: a higher price has a smaller y.
 */
type XY = readonly [x: number, y: number]

/**
 * join() without an argument puts a comma between x and y, so two points become "14,112 56,48".
 */
const polylineOf = (points: readonly XY[]) => points.map((point) => point.join()).join(' ')

/**
 * The drawings here use the numbers 1 to 34, five for most of them, and the labels of the
 * detectors go on from 35. A number that is used again would show the same text in both places.
 */
const useText = diagramTexts('reversalPattern')

interface Top {
  point: XY
  /** The number of its label. */
  text: number
  /**
   * Seconds until the dot appears. The label above it has its own delay in labelDelays.
   */
  delay: number
}

/**
 * What differs between the drawings that share Tops. Delays are plain numbers of seconds, while
 * duration is a CSS time with its unit.
 */
interface TopsProps extends DiagramProps {
  /**
   * The price line from left to right. The tops and troughs are given separately and aren't
   * derived from it, so a moved corner has to be changed in both places.
   */
  course: readonly XY[]
  dashLen: number
  duration: string
  tops: readonly Top[]
  /** The dots in the troughs. */
  troughs: readonly { point: XY; delay: number }[]
  /**
   * y is the height of the level, which also places its label, the arrow and the arrow's label.
   * The line appears after delay, its text after textDelay.
   */
  level: { y: number; text: number; delay: number; textDelay: number }
  /**
   * The text follows the arrow by a tenth of a second.
   */
  arrow: { text: number; delay: number }
  /** Delays of the labels above the tops. */
  labelDelays: readonly number[]
  /**
   * The delay of a dotted line from the first top to the last. Leaving it out leaves out the line,
   * while 0 still draws it, because the check is against undefined.
   */
  joinsTops?: number
}

/** A line with two or three tops, the level under them, and the fall through it. */
function Tops(props: TopsProps) {
  // children is taken out of the props so that it is drawn last, over the rest and within the same
  // Diagram.
  const { animate, course, dashLen, duration, tops, troughs, level, arrow, labelDelays, joinsTops, children, ...rest } =
    props
  const text = useText()
  // Ten units to the right of where the three courses end, at 216, so the arrow stands beside the
  // falling line and not on it.
  const arrowX = 226
  return (
    <Diagram {...rest}>
      <DrawPolyline
        points={polylineOf(course)}
        color={COLORS.caption}
        dashLen={dashLen}
        duration={duration}
        delay="0s"
        animate={animate}
      />
      {joinsTops !== undefined && (
        <GuideLine
          from={tops[0]!.point}
          to={tops.at(-1)!.point}
          dash="2 3"
          opacity={0.6}
          animate={animate}
          delay={joinsTops}
        />
      )}
      <GuideLine from={[40, level.y]} to={[244, level.y]} animate={animate} delay={level.delay} />
      {troughs.map(({ point: [x, y], delay }) => (
        <Dot key={x} x={x} y={y} r={2.5} color={COLORS.annotation} animate={animate} delay={delay} />
      ))}
      {tops.map(({ point: [x, y], text: number, delay }, index) => (
        <g key={number}>
          <Dot x={x} y={y} animate={animate} delay={delay} />
          <DiagramLabel x={x} y={y - 7} text={text(number)} delay={labelDelays[index]!} animate={animate} />
        </g>
      ))}
      <DiagramLabel
        x={272}
        y={level.y - 4}
        text={text(level.text)}
        anchor="end"
        delay={level.textDelay}
        animate={animate}
      />
      <Arrow d={`M${arrowX},${level.y + 4} v20`} color={COLORS.down} animate={animate} delay={arrow.delay} />
      <DiagramLabel
        x={arrowX + 9}
        y={level.y + 20}
        text={text(arrow.text)}
        anchor="start"
        color={COLORS.down}
        delay={arrow.delay + 0.1}
        animate={animate}
      />
      {children}
    </Diagram>
  )
}

/**
 * Both shoulders are at 48 and the head at 22, which is 26 units higher. The two troughs share the
 * height 84, so the level runs flat through them. It passes no joinsTops, since a line between the
 * shoulders would cut through the head.
 */
export function HeadShouldersTopDiagram(props: DiagramProps) {
  return (
    <Tops
      {...props}
      course={[
        [14, 112],
        [56, 48],
        [88, 84],
        [122, 22],
        [156, 84],
        [188, 48],
        [216, 116],
      ]}
      dashLen={700}
      duration="1.5s"
      tops={[
        { point: [56, 48], text: 1, delay: 0.6 },
        { point: [122, 22], text: 2, delay: 0.8 },
        { point: [188, 48], text: 3, delay: 1 },
      ]}
      troughs={[
        { point: [88, 84], delay: 1.1 },
        { point: [156, 84], delay: 1.1 },
      ]}
      level={{ y: 84, text: 4, delay: 1.2, textDelay: 1.6 }}
      arrow={{ text: 5, delay: 1.7 }}
      labelDelays={[1.3, 1.4, 1.5]}
    />
  )
}

/**
 * The second top is 2 units lower than the first, so the line joining them is nearly flat. Between
 * them the course has a level floor from 112 to 130, and the single trough dot sits in its middle
 * at 121.
 */
export function DoubleTopDiagram(props: DiagramProps) {
  // Needed for the label of the trough alone, which Tops doesn't draw and which is therefore
  // passed as a child.
  const text = useText()
  return (
    <Tops
      {...props}
      course={[
        [14, 112],
        [70, 30],
        [112, 78],
        [130, 78],
        [172, 32],
        [216, 116],
      ]}
      dashLen={700}
      duration="1.5s"
      tops={[
        { point: [70, 30], text: 6, delay: 0.5 },
        { point: [172, 32], text: 7, delay: 0.9 },
      ]}
      troughs={[{ point: [121, 78], delay: 0.7 }]}
      level={{ y: 78, text: 9, delay: 1.2, textDelay: 1.6 }}
      arrow={{ text: 10, delay: 1.7 }}
      labelDelays={[1.3, 1.4]}
      joinsTops={1.5}
    >
      <DiagramLabel x={121} y={92} text={text(8)} delay={1.5} animate={props.animate} />
    </Tops>
  )
}

/**
 * Shows tops and troughs that are close but not equal: the tops lie at 32, 30 and 33, the troughs
 * at 80 and 78. The level follows the lower trough at 80, so the course crosses it only in the
 * final fall to 116.
 */
export function TripleTopDiagram(props: DiagramProps) {
  return (
    <Tops
      {...props}
      course={[
        [10, 112],
        [48, 32],
        [78, 80],
        [114, 30],
        [148, 78],
        [182, 33],
        [216, 116],
      ]}
      dashLen={750}
      duration="1.6s"
      tops={[
        { point: [48, 32], text: 11, delay: 0.4 },
        { point: [114, 30], text: 12, delay: 0.7 },
        { point: [182, 33], text: 13, delay: 1 },
      ]}
      troughs={[
        { point: [78, 80], delay: 0.55 },
        { point: [148, 78], delay: 0.85 },
      ]}
      level={{ y: 80, text: 14, delay: 1.3, textDelay: 1.7 }}
      arrow={{ text: 15, delay: 1.8 }}
      labelDelays={[1.4, 1.5, 1.6]}
      joinsTops={1.4}
    />
  )
}

export function RoundingTopDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Ten points of a parabola, from x 30 to 210, with its peak at x 120. Both ends come out at 98,
  // the height of the guide line, and so the filled shape closes along that line.
  const arc = Array.from({ length: 10 }, (_, index) => {
    const x = 30 + index * 20
    // At x 110, (10 / 90)² is about 0.012, which gives 98 − 69.1 and rounds to 29. The peak at 28
    // falls between two points, and the dot marks it with its own figures.
    return { x, y: Math.round(98 - 70 * (1 - ((x - 120) / 90) ** 2)) }
  })
  // Dashed curves outside the arc, mirrored about x 120: 22 answers to 218 and 88 to 152.
  const flanks = [
    { d: 'M22,84 Q50,40 88,24', delay: 2 },
    { d: 'M152,24 Q190,40 218,84', delay: 2.1 },
  ]
  return (
    <Diagram {...rest}>
      <path d={`${pathThroughPoints(arc)} Z`} fill={COLORS.caption} opacity={0.06} {...fadeIn(animate, 1.5)} />
      <DrawPath
        d={pathThroughPoints(arc)}
        color={COLORS.caption}
        dashLen={500}
        duration="1.8s"
        delay="0s"
        animate={animate}
      />
      <Dot x={120} y={28} animate={animate} delay={1} />
      <DiagramLabel x={120} y={18} text={text(16)} delay={1.5} animate={animate} />
      <GuideLine from={[24, 98]} to={[238, 98]} animate={animate} delay={1.6} />
      <DiagramLabel x={272} y={94} text={text(17)} anchor="end" delay={1.7} animate={animate} />
      <DiagramLabel x={78} y={88} text={text(18)} delay={1.8} animate={animate} />
      <DiagramLabel x={162} y={88} text={text(19)} delay={1.9} animate={animate} />
      {flanks.map(({ d, delay }) => (
        <path
          key={d}
          d={d}
          fill="none"
          stroke={COLORS.annotation}
          strokeDasharray="2 3"
          opacity={0.5}
          {...fadeIn(animate, delay)}
        />
      ))}
      <Arrow d="M238,101 v18" strokeWidth={1.2} color={COLORS.down} animate={animate} delay={2} />
      <DiagramLabel x={232} y={118} text={text(20)} anchor="end" color={COLORS.down} delay={2.1} animate={animate} />
    </Diagram>
  )
}

/**
 * Everything but the texts is mirrored about x 140: the corners at 50 and 230, the guide lines,
 * the boxes at 52 and 228. Each guide line runs about 20 units outside its leg and nearly parallel
 * to it. When one side is moved, the other has to follow.
 */
export function VReversalDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  return (
    <Diagram {...rest}>
      <DrawPolyline
        points="50,22 140,104 230,22"
        color={COLORS.caption}
        dashLen={600}
        duration="1.4s"
        delay="0s"
        animate={animate}
      />
      <GuideLine from={[36, 28]} to={[118, 104]} dash="3 3" opacity={0.5} animate={animate} delay={1.3} />
      <GuideLine from={[244, 28]} to={[162, 104]} dash="3 3" opacity={0.5} animate={animate} delay={1.5} />
      <BoxedLabel x={52} y={54} w={44} text={text(22)} color={COLORS.down} animate={animate} delay={1.4} />
      <BoxedLabel x={228} y={54} w={44} text={text(23)} color={COLORS.up} animate={animate} delay={1.6} />
      <GuideLine from={[140, 24]} to={[140, 98]} animate={animate} delay={1.7} />
      <DiagramLabel x={140} y={18} text={text(24)} delay={1.8} animate={animate} />
      <Dot x={140} y={104} r={4} color={COLORS.accent} animate={animate} delay={0.8} />
      <DiagramLabel x={140} y={122} text={text(21)} delay={1.2} animate={animate} color={COLORS.caption} />
    </Diagram>
  )
}

export function IslandReversalDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Used twice, for the tinted strips under the lines and for the labels over them. The delays are
  // numbers because the edges add a tenth of a second to them.
  const gaps = [
    { x: 92, delay: 0.7, text: 25, textDelay: 1.8 },
    { x: 178, delay: 1.4, text: 26, textDelay: 1.9 },
  ]
  // Three separate lines, since a single one would bridge the gaps. They end 2 units before a
  // strip and start 2 units after it: the first stops at 90 and the strip covers 92 to 104. Their
  // delays alternate with those of the strips, so the drawing unfolds from left to right as 0,
  // 0.7, 0.8, 1.4 and 1.5 seconds.
  const pieces = [
    { points: '14,104 40,88 56,94 90,70', delay: '0s' },
    { points: '106,40 122,30 138,38 154,28 176,38', delay: '0.8s' },
    { points: '192,70 214,90 230,84 264,106', delay: '1.5s' },
  ]
  return (
    <Diagram {...rest}>
      {gaps.map(({ x, delay }) => (
        <g key={x}>
          <rect x={x} y={20} width={12} height={84} fill={COLORS.accent} opacity={0.1} {...fadeIn(animate, delay)} />
          {[x, x + 12].map((edge) => (
            <GuideLine key={edge} from={[edge, 20]} to={[edge, 104]} dash="2 3" animate={animate} delay={delay + 0.1} />
          ))}
        </g>
      ))}
      <rect
        x={106}
        y={22}
        width={70}
        height={24}
        rx={3}
        fill={COLORS.caption}
        opacity={0.06}
        {...fadeIn(animate, 1.2)}
      />
      {pieces.map(({ points, delay }) => (
        <DrawPolyline
          key={points}
          points={points}
          color={COLORS.caption}
          dashLen={300}
          duration="0.8s"
          delay={delay}
          animate={animate}
        />
      ))}
      {gaps.map(({ x, text: number, textDelay }) => (
        <DiagramLabel key={x} x={x + 6} y={118} text={text(number)} delay={textDelay} animate={animate} />
      ))}
      <DiagramLabel x={141} y={14} text={text(27)} delay={2} animate={animate} color={COLORS.caption} />
      <DiagramLabel x={46} y={118} text={text(28)} delay={2.1} animate={animate} />
      <DiagramLabel x={232} y={118} text={text(29)} delay={2.2} animate={animate} />
    </Diagram>
  )
}

/**
 * Draws the outline first and then the price line within it. The swings of that line grow from 10
 * to 74 units up to the bottom corner and then shrink to 8, the same widening and narrowing that
 * detectDiamond measures.
 */
export function DiamondTopDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The same four points as in the outline below, so both have to be changed together. The dots at
  // the top and the bottom are slightly larger than those at the sides.
  const corners: { point: XY; r: number; delay: number }[] = [
    { point: [46, 64], r: 2.5, delay: 1 },
    { point: [130, 20], r: 3, delay: 1.2 },
    { point: [130, 108], r: 3, delay: 1.3 },
    { point: [214, 64], r: 2.5, delay: 1.4 },
  ]
  // Repeats its first point at the end, because a polyline, unlike the polygon, doesn't close by
  // itself.
  const outline = '46,64 130,20 214,64 130,108 46,64'
  return (
    <Diagram {...rest}>
      <polygon points={outline} fill={COLORS.caption} opacity={0.05} {...fadeIn(animate, 1)} />
      <DrawPolyline
        points={outline}
        color={COLORS.annotation}
        dashLen={600}
        strokeWidth={1.5}
        delay="0s"
        animate={animate}
      />
      <DrawPolyline
        points="46,64 66,54 82,82 108,32 130,106 152,34 178,80 194,56 214,64"
        color={COLORS.caption}
        dashLen={800}
        strokeWidth={1.5}
        duration="1.5s"
        delay="0.8s"
        animate={animate}
      />
      {corners.map(({ point: [x, y], r, delay }) => (
        <Dot key={`${x},${y}`} x={x} y={y} r={r} animate={animate} delay={delay} />
      ))}
      <DiagramLabel x={130} y={13} text={text(30)} delay={1.5} animate={animate} />
      <DiagramLabel x={130} y={123} text={text(31)} delay={1.6} animate={animate} />
      <BoxedLabel x={25} y={68} text={text(32)} animate={animate} delay={1.65} />
      <BoxedLabel x={238} y={58} text={text(33)} animate={animate} delay={1.75} />
      <Arrow d="M218,68 l22,24" color={COLORS.down} animate={animate} delay={2} />
      <DiagramLabel x={240} y={106} text={text(34)} color={COLORS.down} delay={2.1} animate={animate} />
    </Diagram>
  )
}
