// The drawings of the lessons with which reading a chart begins.
import {
  Diagram,
  DIAGRAM_COLORS as COLORS,
  fadeIn,
  growUp,
  type DiagramProps,
} from '#features/education/lessons/kit/Diagram.tsx'
import { ArrowLabel, DiagramLabel, diagramTexts, BoxedLabel } from '#features/education/lessons/kit/labels.tsx'
import { Arrow, Dot, GuideLine } from '#features/education/lessons/kit/marks.tsx'
import { DrawPath, DrawPolyline } from '#features/education/lessons/kit/strokes.tsx'

/**
 * The baseline of the captions at the bottom. In SVG, y grows downward, so in the price drawings
 * here a smaller y is a higher price.
 */
const CAPTION_Y = 124
const WARNING = 'var(--ks-ds-s-warning)'
const ON_ACCENT = 'var(--ks-ds-s-fg-on-accent)'

/**
 * Texts are picked by number, and no two drawings share one: 1 to 8 belong to the candles, 9 to 11
 * to the trends, 19 to 26 to the grid. A message that changes its number has to change it here
 * too.
 */
const useText = diagramTexts('basics')

interface BasicsLabelProps {
  x: number
  y: number
  text: string
  /**
   * A time with its unit, such as '0.4s', which DrawPath and DrawPolyline get as well. GuideLine,
   * Dot, Arrow, BoxedLabel, growUp and fadeIn get plain numbers, so a delay used for both kinds
   * has to be converted, as the trends turn 0.1 into '0.1s'.
   */
  delay: string
  animate: boolean | undefined
  fill?: string
  size?: number
  anchor?: 'start' | 'middle' | 'end'
}

/**
 * Maps this file's shorter names to those of the shared label: fill becomes color, and size
 * becomes fontSize. When one is left out, undefined is passed on, and the look is up to
 * DiagramLabel.
 */
function BasicsLabel({ fill, size, ...label }: BasicsLabelProps) {
  return <DiagramLabel {...label} fontSize={size} color={fill} />
}

/**
 * Draws a rising and a falling candle with the same outline, a wick from y 10 to 108 and a body
 * from 34 to 84, so that only colour and texts tell them apart. As in the other drawings, animate
 * is taken out of the props because the parts need it, while the rest goes to Diagram.
 */
export function CandlePartsDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  const candles = [
    { x: 50, color: COLORS.up, delay: 0, caption: 5, captionS: '1.1s' },
    { x: 190, color: COLORS.down, delay: 0.2, caption: 6, captionS: '1.2s' },
  ]
  // The labels stand beside what they name: y 14 and 104 are near the ends of the wick, 36 and 82
  // near the edges of the body, and x 66 is the body's right side, 50 + 16. With dx added, the
  // left four all come to x 80 and the right two to x 220. The field text holds a message number,
  // and is renamed on reading so that it does not hide the function text.
  const labels = [
    { x: 52, y: 14, text: 1, delay: '0.4s', dx: 28 },
    { x: 66, y: 36, text: 2, delay: '0.55s', dx: 14 },
    { x: 66, y: 82, text: 3, delay: '0.7s', dx: 14 },
    { x: 52, y: 104, text: 4, delay: '0.85s', dx: 28 },
    { x: 206, y: 36, text: 7, delay: '1s', dx: 14 },
    { x: 206, y: 82, text: 8, delay: '1.15s', dx: 14 },
  ]
  return (
    <Diagram {...rest}>
      {candles.map(({ x, color, delay, caption, captionS }) => (
        <g key={x}>
          <g fill={color} stroke={color} {...growUp(animate, delay, { x, y: 108 })}>
            <line x1={x} x2={x} y1={10} y2={108} strokeWidth={1.5} />
            <rect x={x - 16} y={34} width={32} height={50} rx={1} stroke="none" />
          </g>
          <BasicsLabel
            x={x}
            y={CAPTION_Y}
            text={text(caption)}
            fill={COLORS.caption}
            delay={captionS}
            animate={animate}
          />
        </g>
      ))}
      {labels.map(({ x, y, text: number, delay, dx }) => (
        <ArrowLabel
          key={number}
          x={x}
          y={y}
          text={text(number)}
          arrowDx={dx}
          arrowDy={0}
          delay={delay}
          animate={animate}
        />
      ))}
    </Diagram>
  )
}

/**
 * Draws a rising, a falling and a level market side by side, each as a price line with a guide and
 * a name below. They appear from left to right, the guide 0.15 after its line and the name 0.2
 * after it: the middle line starts at 0.4, its guide at 0.55 and its name at 0.6.
 */
export function TrendTypesDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The const assertion keeps the points of a guide as pairs; without it they would be arrays of
  // no fixed length. The level guide at y 65 lies halfway between the turns at 56 and 74.
  const trends = [
    {
      points: '12,100 30,68 44,84 62,48 74,64 90,28',
      guide: [
        [12, 106],
        [90, 44],
      ],
      color: COLORS.up,
      start: 0.1,
    },
    {
      points: '104,28 120,62 132,46 150,82 162,66 180,102',
      guide: [
        [104, 22],
        [180, 86],
      ],
      color: COLORS.down,
      start: 0.4,
    },
    {
      points: '196,72 208,56 222,74 236,56 250,74 266,58',
      guide: [
        [196, 65],
        [268, 65],
      ],
      color: COLORS.accent,
      start: 0.7,
    },
  ] as const
  // These abbreviations are the same in every language, so they bypass the numbered texts. A label
  // stands 6 above its high or 12 below its low, because y is the text's baseline: HH is at 28 - 6
  // = 22, and LL at 102 + 12 = 114. The points are those of the lines above, and have to move with
  // them.
  const swings = [
    { x: 80, y: 22, text: 'HH', color: COLORS.up, delay: '0.35s' },
    { x: 50, y: 96, text: 'HL', color: COLORS.up, delay: '0.38s' },
    { x: 142, y: 40, text: 'LH', color: COLORS.down, delay: '0.65s' },
    { x: 170, y: 114, text: 'LL', color: COLORS.down, delay: '0.68s' },
  ]
  // Each name stands about the middle of its line, such as 232 between 196 and 268.
  const names = [
    { x: 52, text: 9, color: COLORS.up, delay: '0.3s' },
    { x: 140, text: 10, color: COLORS.down, delay: '0.6s' },
    { x: 232, text: 11, color: COLORS.accent, delay: '0.9s' },
  ]
  return (
    <Diagram {...rest}>
      {trends.map(({ points, guide, color, start }) => (
        <g key={points}>
          <DrawPolyline points={points} color={color} delay={`${start}s`} animate={animate} />
          <GuideLine from={guide[0]} to={guide[1]} color={color} opacity={0.6} animate={animate} delay={start + 0.15} />
        </g>
      ))}
      {swings.map(({ color, ...label }) => (
        <BasicsLabel key={label.text} {...label} fill={color} size={9} animate={animate} />
      ))}
      {names.map(({ text: number, color, ...label }) => (
        <BasicsLabel key={number} {...label} y={CAPTION_Y} text={text(number)} fill={color} animate={animate} />
      ))}
    </Diagram>
  )
}

export function SupportResistanceDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The price line further down repeats these two heights as literals, in points such as 50,32 and
  // 72,94. Changing a height here moves the guide, its label and its dots, but leaves the price
  // line where it was.
  const [upper, lower] = [32, 94]
  // The x positions at which the price line touches each level. Highs and lows take turns every
  // 22, so each dot falls on a corner of the line.
  const highs = [50, 94, 138, 182]
  const lows = [72, 116, 160]
  return (
    <Diagram {...rest}>
      <GuideLine
        from={[14, upper]}
        to={[212, upper]}
        color={COLORS.up}
        strokeWidth={1.2}
        animate={animate}
        delay={0.2}
      />
      <GuideLine
        from={[14, lower]}
        to={[212, lower]}
        color={COLORS.down}
        strokeWidth={1.2}
        animate={animate}
        delay={0.3}
      />
      <BasicsLabel
        x={218}
        y={upper + 4}
        text={text(12)}
        fill={COLORS.up}
        anchor="start"
        delay="0.4s"
        animate={animate}
      />
      <BasicsLabel
        x={218}
        y={lower + 4}
        text={text(13)}
        fill={COLORS.down}
        anchor="start"
        delay="0.5s"
        animate={animate}
      />
      <DrawPolyline
        points="24,78 50,32 72,94 94,32 116,94 138,32 160,94 182,32 204,64"
        color={COLORS.annotation}
        strokeWidth={1.5}
        delay="0.5s"
        animate={animate}
      />
      {lows.map((x, index) => (
        <Dot key={x} x={x} y={lower} color={COLORS.down} animate={animate} delay={0.8 + index * 0.1} />
      ))}
      {highs.map((x, index) => (
        <Dot key={x} x={x} y={upper} color={COLORS.up} animate={animate} delay={0.9 + index * 0.1} />
      ))}
      <BasicsLabel x={116} y={112} text={text(14)} fill={COLORS.down} delay="1s" animate={animate} />
      <BasicsLabel x={116} y={20} text={text(15)} fill={COLORS.up} delay="1.1s" animate={animate} />
    </Diagram>
  )
}

/**
 * Draws a scale that tips to the left, where three blocks outweigh two. The beam runs from 70,62
 * to 210,42, so its middle is at 140,52, just where the stand begins. Moving one end alone would
 * lift the beam off its stand.
 */
export function BalanceScaleDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The value hangsFrom is the height of the beam's end at that x, and y lies 20 below it, so both
  // strings are equally long.
  const pans = [
    { x: 70, y: 82, hangsFrom: 62, color: COLORS.up, text: 16, delay: '0.9s' },
    { x: 210, y: 62, hangsFrom: 42, color: COLORS.down, text: 17, delay: '1s' },
  ]
  // Blocks are given by their lower edge, 2 above the middle of their pan, and are drawn upward
  // from it. Each is 12 wide, so the left three span 48 to 92 and the right two 197 to 223,
  // centred on their pans at 70 and 210. As x is also the key, no two blocks may share it.
  const blocks = [
    ...[0, 1, 2].map((i) => ({ x: 48 + i * 16, y: 80, h: i === 1 ? 20 : 13, color: COLORS.up, delay: 0.6 + i * 0.12 })),
    ...[0, 1].map((i) => ({ x: 197 + i * 14, y: 60, h: 9, color: COLORS.down, delay: 0.7 + i * 0.12 })),
  ]
  return (
    <Diagram {...rest}>
      <path d="M134,52 h12 l-6,-8 z" fill={COLORS.accent} {...fadeIn(animate, 0.1)} />
      <path d="M140,52 V92 M126,92 H154" stroke={COLORS.accent} strokeWidth={2} />
      {pans.map(({ x, y, hangsFrom }) => (
        <line key={x} x1={x} x2={x} y1={hangsFrom} y2={y} stroke={COLORS.annotation} />
      ))}
      <GuideLine from={[70, 62]} to={[210, 42]} dash={null} strokeWidth={2} animate={animate} delay={0.3} />
      {pans.map(({ x, y, color, text: number, delay }) => (
        <g key={x}>
          <ellipse cx={x} cy={y} rx={30} ry={4} fill={color} opacity={0.3} {...growUp(animate, 0.5, { x, y })} />
          <BasicsLabel x={x} y={y + 18} text={text(number)} fill={color} delay={delay} animate={animate} />
        </g>
      ))}
      {blocks.map(({ x, y, h, color, delay }) => (
        <rect key={x} x={x} y={y - h} width={12} height={h} rx={1} fill={color} {...fadeIn(animate, delay)} />
      ))}
      <Arrow d="M140,98 v10" color={COLORS.annotation} strokeWidth={1} animate={animate} delay={1.1} />
      <BasicsLabel x={140} y={CAPTION_Y} text={text(18)} fill={COLORS.caption} delay="1.1s" animate={animate} />
    </Diagram>
  )
}

/**
 * Draws eight combinations of a price direction, shown by an arrow, and a volume, shown by the
 * height of a bar.
 */
export function PriceVolumeGridDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The order matters: the cell at index i gets text 19 + i, so moving a cell without its message
  // would pair an arrow with the wrong words.
  const cells = [
    { glyph: '↑', height: 28, color: COLORS.up },
    { glyph: '↓', height: 28, color: COLORS.down },
    { glyph: '↑', height: 10, color: COLORS.up },
    { glyph: '↓', height: 10, color: COLORS.down },
    { glyph: '→', height: 28, color: COLORS.accent },
    { glyph: '→', height: 10, color: COLORS.accent },
    { glyph: '↑', height: 35, color: COLORS.up },
    { glyph: '↓', height: 4, color: COLORS.down },
  ]
  return (
    <Diagram {...rest}>
      {cells.map(({ glyph, height, color }, index) => {
        // Four cells to a row, with gaps of 4 between cells of 63 by 60. Index 6 is in column 2 of
        // row 1, at x = 8 + 2 * 67 = 142 and y = 2 + 64 = 66.
        const [x, y] = [8 + (index % 4) * 67, 2 + Math.floor(index / 4) * 64]
        return (
          <g key={index} {...fadeIn(animate, index * 0.12)}>
            <rect x={x} y={y} width={63} height={60} rx={3} fill="none" stroke={COLORS.divider} strokeWidth={0.5} />
            <rect x={x + 18} y={y + 42 - height} width={12} height={height} fill={color} opacity={0.5} />
            <text x={x + 42} y={y + 32} fontSize={13} textAnchor="middle" fill={color}>
              {glyph}
            </text>
            <text x={x + 31.5} y={y + 55} textAnchor="middle" fill={COLORS.caption}>
              {text(19 + index)}
            </text>
          </g>
        )
      })}
    </Diagram>
  )
}

/**
 * One bar per price level, from the highest price down. The longest, 90 at index 7, is 81 wide and
 * ends at x 221, at a height of about 56. The arrow label at 222,57 points there by fixed numbers,
 * so it has to move if another level becomes the longest.
 */
const LEVEL_SHARES = [20, 35, 50, 40, 25, 15, 55, 90, 85, 60, 35, 20, 45, 70, 50, 30]
/**
 * How many levels lie above the current price. The price's height, the end of the price line and
 * the change of colour all follow from it.
 */
const LEVELS_ABOVE = 5

export function PriceLevelBarsDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The top of the first level that is not above the price: 12 + 5 * 6 = 42. The bar before it
  // ends at 40.5, so the guide passes between the two colours.
  const nowY = 12 + LEVELS_ABOVE * 6
  return (
    <Diagram {...rest}>
      <DrawPolyline
        points={`12,96 32,78 46,88 66,58 80,70 104,${nowY}`}
        color={COLORS.annotation}
        delay="0.1s"
        animate={animate}
      />
      <GuideLine from={[104, nowY]} to={[272, nowY]} color={COLORS.accent} animate={animate} delay={0.4} />
      <BasicsLabel
        x={100}
        y={nowY - 6}
        text={text(30)}
        fill={COLORS.accent}
        anchor="end"
        delay="0.5s"
        animate={animate}
      />
      {LEVEL_SHARES.map((share, index) => (
        <rect
          key={index}
          x={140}
          y={12 + index * 6}
          width={share * 0.9}
          height={4.5}
          fill={index < LEVELS_ABOVE ? COLORS.down : COLORS.up}
          opacity={0.5}
          {...fadeIn(animate, 0.5 + index * 0.04)}
        />
      ))}
      <BasicsLabel x={60} y={CAPTION_Y} text={text(28)} fill={COLORS.caption} delay="0.3s" animate={animate} />
      <BasicsLabel x={196} y={CAPTION_Y} text={text(29)} fill={COLORS.caption} delay="0.6s" animate={animate} />
      <ArrowLabel x={222} y={57} text={text(27)} arrowDx={8} arrowDy={0} delay="1s" animate={animate} />
    </Diagram>
  )
}

/**
 * Bar heights before scaling by 0.8. The 18 bars, 12.8 apart, end at x 237.6, within the 240 where
 * the price line ends; a longer list would run past it.
 */
const VOLUMES = [8, 12, 18, 10, 25, 15, 20, 8, 14, 22, 16, 10, 12, 30, 18, 14, 10, 8]

/**
 * Draws a day's price line with its average above volume bars. Every third bar has the rising
 * colour by its position alone, whatever the price line does there.
 */
export function IntradayChartDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // This path is used twice, as the line and as the top of the tinted area. The area is closed by
  // going to 240,58 and back to the start, so the path has to begin on the dashed line at y 58 and
  // end at x 240.
  const price = 'M10,58 C24,50 34,24 50,30 S78,44 94,26 S130,20 146,34 S186,22 204,38 S230,46 240,52'
  // 13:00 stands in the middle, at (10 + 240) / 2 = 125, as the midday break takes no width. The
  // const assertion keeps each anchor a literal, which BasicsLabel's type demands.
  const times = [
    { x: 10, text: '9:30', anchor: 'start', delay: '0.9s' },
    { x: 125, text: '13:00', anchor: 'middle', delay: '0.95s' },
    { x: 240, text: '15:00', anchor: 'end', delay: '1s' },
  ] as const
  return (
    <Diagram {...rest}>
      <path d={`${price} L240,58 Z`} fill={COLORS.accent} opacity={0.08} />
      <path d="M10,58 H240" stroke={COLORS.annotation} strokeDasharray="4 3" />
      <BasicsLabel x={272} y={70} text={text(35)} anchor="end" size={9} delay="0.2s" animate={animate} />
      <DrawPath d={price} color={COLORS.accent} strokeWidth={1.5} delay="0.2s" animate={animate} />
      <BasicsLabel x={112} y={14} text={text(36)} fill={COLORS.accent} delay="0.4s" animate={animate} />
      <path
        d="M10,62 C80,56 160,54 240,55"
        fill="none"
        stroke={WARNING}
        strokeDasharray="3 2"
        {...fadeIn(animate, 0.5)}
      />
      <BasicsLabel x={112} y={74} text={text(37)} fill={WARNING} delay="0.7s" animate={animate} />
      {VOLUMES.map((volume, index) => (
        <rect
          key={index}
          x={10 + index * 12.8}
          y={110 - volume * 0.8}
          width={10}
          height={volume * 0.8}
          fill={index % 3 === 0 ? COLORS.up : COLORS.down}
          opacity={0.4}
          {...fadeIn(animate, 0.7 + index * 0.03)}
        />
      ))}
      {times.map((time) => (
        <BasicsLabel key={time.text} {...time} y={122} size={9} animate={animate} />
      ))}
    </Diagram>
  )
}

/**
 * Draws one trade with three kinds of exit line under the price. The entry dot at 56,72 is a
 * corner of the price path. The first line stays at y 92; the second follows the price 18 or 19
 * below, up to y 40, and then stays level; the third rises and falls again with the price. The dot
 * at 166,42 lies on the falling price just after it has crossed the second line, near x 163. All
 * of these are literals, so changing the price path means moving the lines and dots as well.
 */
export function EntryExitLinesDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  return (
    <Diagram {...rest}>
      <DrawPath
        d="M10,100 L56,72 L84,58 L112,34 L140,22 L168,44 L196,96"
        color={COLORS.annotation}
        strokeWidth={1.5}
        delay="0.1s"
        animate={animate}
      />
      <GuideLine from={[56, 92]} to={[200, 92]} color={COLORS.up} animate={animate} delay={0.5} />
      <DrawPath
        d="M56,90 L84,77 L112,53 L140,40 L200,40"
        color={WARNING}
        strokeWidth={1}
        delay="0.7s"
        animate={animate}
      />
      <DrawPath
        d="M56,97 L84,80 L112,50 L140,34 L168,50 L190,84"
        color={COLORS.down}
        strokeWidth={1}
        delay="0.9s"
        animate={animate}
      />
      <circle
        cx={56}
        cy={72}
        r={4}
        fill={COLORS.accent}
        stroke={ON_ACCENT}
        strokeWidth={0.8}
        {...fadeIn(animate, 0.2)}
      />
      <BasicsLabel x={50} y={62} text={text(38)} fill={COLORS.accent} delay="0.25s" animate={animate} />
      <BasicsLabel x={206} y={100} text={text(39)} fill={COLORS.up} anchor="start" delay="0.6s" animate={animate} />
      <BasicsLabel x={206} y={44} text={text(40)} fill={WARNING} anchor="start" delay="0.8s" animate={animate} />
      <BasicsLabel x={206} y={80} text={text(41)} fill={COLORS.down} anchor="start" delay="1s" animate={animate} />
      <Dot x={166} y={42} color={COLORS.up} animate={animate} delay={1.1} />
      <BasicsLabel x={174} y={28} text={text(42)} anchor="start" delay="1.15s" animate={animate} />
    </Diagram>
  )
}

/**
 * Sets two ways of dividing a position side by side: a stack whose layers shrink upward, and three
 * equal blocks. The layers come one after another, while the equal blocks appear together at 0.8
 * and only their labels follow in steps.
 */
export function PositionSizingDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // Listed from the bottom up, in the order of appearance. Each layer is centred on x 70, so the
  // one of width 56 starts at 42. The layers are 23 high and 26 apart, which leaves a gap of 3.
  // The width is also the key, so it has to differ between layers.
  const stack = [
    { w: 80, y: 78, opacity: 0.6, delay: 0.1, label: text(43), labelS: '0.3s' },
    { w: 56, y: 52, opacity: 0.45, delay: 0.3, label: text(44), labelS: '0.5s' },
    { w: 36, y: 26, opacity: 0.3, delay: 0.5, label: '20%', labelS: '0.7s' },
  ]
  return (
    <Diagram {...rest}>
      {stack.map(({ w, y, opacity, delay, label, labelS }) => (
        <g key={w}>
          <rect
            x={70 - w / 2}
            y={y}
            width={w}
            height={23}
            rx={2}
            fill={COLORS.accent}
            opacity={opacity}
            {...growUp(animate, delay)}
          />
          <BasicsLabel x={70} y={y + 15} text={label} fill={COLORS.caption} delay={labelS} animate={animate} />
        </g>
      ))}
      <Arrow d="M132,96 V32" color={COLORS.annotation} strokeWidth={1} animate={animate} delay={0.6} />
      <BasicsLabel x={138} y={30} text={text(47)} anchor="start" delay="0.65s" animate={animate} />
      <BasicsLabel x={70} y={CAPTION_Y} text={text(45)} fill={COLORS.accent} delay="0.75s" animate={animate} />
      {[0, 1, 2].map((index) => (
        <g key={index}>
          <rect
            x={188}
            y={78 - index * 21}
            width={56}
            height={19}
            rx={2}
            fill={COLORS.down}
            opacity={0.4}
            {...fadeIn(animate, 0.8)}
          />
          <BasicsLabel
            x={216}
            y={91 - index * 21}
            text="33%"
            fill={COLORS.caption}
            delay={`${0.9 + index * 0.05}s`}
            animate={animate}
          />
        </g>
      ))}
      <BasicsLabel x={216} y={CAPTION_Y} text={text(46)} fill={COLORS.down} delay="1.05s" animate={animate} />
    </Diagram>
  )
}

export function RiskRewardDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The distances make the point: 52 from entry to target against 25 from entry to stop, a little
  // over 2 to 1. The two tinted areas repeat 52 and 25 as their heights, and have to change with
  // these.
  const [target, entry, stop] = [16, 68, 93]
  // The entry is the one level without a dash pattern, and it is drawn first, since the other two
  // are measured from it.
  const levels = [
    { y: entry, color: COLORS.accent, dash: null, width: 1.5, delay: 0.1, text: 48, textS: '0.15s' },
    { y: target, color: COLORS.up, dash: '4 3', width: 1, delay: 0.4, text: 49, textS: '0.45s' },
    { y: stop, color: COLORS.down, dash: '4 3', width: 1, delay: 0.6, text: 50, textS: '0.65s' },
  ]
  // The arrows stop 2 short of the levels, so that their tips do not touch the lines. The upper
  // one runs from 66 to 18, and its label has its baseline at 42 + 4 = 46, which sets the text
  // about level with the middle.
  const distances = [
    { from: entry - 2, to: target + 2, color: COLORS.up, text: 51, textS: '0.85s' },
    { from: entry + 2, to: stop - 2, color: COLORS.down, text: 52, textS: '0.9s' },
  ]
  return (
    <Diagram {...rest}>
      <rect x={20} y={target} width={180} height={52} fill={COLORS.up} opacity={0.08} {...fadeIn(animate, 0.3)} />
      <rect x={20} y={entry} width={180} height={25} fill={COLORS.down} opacity={0.08} {...fadeIn(animate, 0.5)} />
      {levels.map(({ y, color, dash, width, delay, text: number, textS }) => (
        <g key={y}>
          <GuideLine
            from={[20, y]}
            to={[200, y]}
            color={color}
            dash={dash}
            strokeWidth={width}
            animate={animate}
            delay={delay}
          />
          <BasicsLabel
            x={206}
            y={y + 4}
            text={text(number)}
            fill={color}
            anchor="start"
            delay={textS}
            animate={animate}
          />
        </g>
      ))}
      {distances.map(({ from, to, color, text: number, textS }) => (
        <g key={number}>
          <Arrow d={`M40,${from} V${to}`} color={color} animate={animate} delay={0.8} />
          <BasicsLabel
            x={48}
            y={(from + to) / 2 + 4}
            text={text(number)}
            fill={color}
            anchor="start"
            delay={textS}
            animate={animate}
          />
        </g>
      ))}
      <BasicsLabel x={140} y={CAPTION_Y} text={text(53)} fill={COLORS.caption} delay="1s" animate={animate} />
    </Diagram>
  )
}

/**
 * Draws one market cycle as a curve with eight named stages, which appear from left to right after
 * the curve has begun at 0.1.
 */
export function MarketCycleDiagram({ animate, ...rest }: DiagramProps) {
  const text = useText()
  // The points are set by hand along the curve, whose path is a literal below, so a new curve
  // needs new points; 122,28 is its peak. Neighbours are at least 30 apart and their boxes 28
  // wide, so the boxes cannot overlap even at similar heights. The delay is a number here because
  // both Dot and BoxedLabel get one.
  const points = [
    { x: 24, y: 88, text: 54, color: COLORS.annotation, delay: 0.5 },
    { x: 56, y: 62, text: 55, color: COLORS.down, delay: 0.7 },
    { x: 86, y: 39, text: 56, color: COLORS.down, delay: 0.9 },
    { x: 122, y: 28, text: 57, color: COLORS.up, delay: 1 },
    { x: 158, y: 42, text: 58, color: WARNING, delay: 1.1 },
    { x: 190, y: 72, text: 59, color: COLORS.up, delay: 1.2 },
    { x: 222, y: 88, text: 60, color: COLORS.up, delay: 1.3 },
    { x: 256, y: 82, text: 61, color: COLORS.down, delay: 1.4 },
  ]
  return (
    <Diagram {...rest}>
      <DrawPath
        d="M10,94 C46,86 72,28 122,28 S186,92 226,88 S256,80 268,66"
        color={COLORS.annotation}
        strokeWidth={1.8}
        delay="0.1s"
        animate={animate}
      />
      {points.map(({ x, y, text: number, color, delay }) => (
        <g key={number}>
          <Dot x={x} y={y} r={2.5} color={color} animate={animate} delay={delay} />
          <BoxedLabel x={x} y={y - 7} w={28} text={text(number)} color={color} animate={animate} delay={delay} />
        </g>
      ))}
      <BasicsLabel x={146} y={14} anchor="start" text={text(62)} fill={COLORS.up} delay="1.05s" animate={animate} />
      <BasicsLabel x={222} y={106} text={text(63)} fill={COLORS.down} delay="1.35s" animate={animate} />
      <BasicsLabel x={140} y={CAPTION_Y} text={text(64)} fill={COLORS.caption} delay="1.5s" animate={animate} />
    </Diagram>
  )
}
