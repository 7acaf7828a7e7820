import type { Pen } from '#chart/drawings/figure/Pen.ts'
import { readableTextColor } from '#chart/drawings/model/drawingColors.ts'
import { isNear } from '#chart/drawings/model/geometry.ts'
import { drawingFont } from '#chart/drawings/model/labels/drawingTexts.ts'
import { PivotFigure } from './PivotFigure.ts'

/** The sizes are in CSS px. The offset keeps a disc clear of the handle on its pivot. */
const LARGE = { radius: 10, fontSize: 12, offset: 17 }
const SMALL = { radius: 9, fontSize: 11, offset: 16 }
const IMPULSE_COLORS = ['#2196f3', '#4caf50', '#ff9800', '#4caf50', '#ff9800', '#4caf50']

interface WaveCount {
  /** One for each point. A blank stands for a start without a label. */
  labels: string
  disc: typeof LARGE
  /**
   * The colour of the line and the discs. Without it, the line has the user's colour and the discs have the impulse's.
   */
  color?: string
  /** The pivots that the converging boundaries join. */
  boundaries?: [number, number][]
}

const WAVE_COUNTS = {
  elliottImpulse: { labels: '012345', disc: LARGE },
  elliottCorrection: { labels: ' ABC', disc: LARGE, color: '#ee6570' },
  // oxfmt-ignore
  elliottTriangle: { labels: ' ABCDE', disc: SMALL, color: '#9c27b0', boundaries: [[1, 3], [2, 4]] },
  elliottDouble: { labels: ' WXY', disc: SMALL, color: '#ff5722' },
  elliottTriple: { labels: ' WXYXZ', disc: SMALL, color: '#795548' },
} satisfies Record<string, WaveCount>

/** A wave count. Point 0 is its start, and each further point the end of a wave. */
export class ElliottWaveDrawing extends PivotFigure {
  private readonly count: WaveCount

  constructor(type: keyof typeof WAVE_COUNTS) {
    super(type, WAVE_COUNTS[type].labels.length)
    this.count = WAVE_COUNTS[type]
  }

  protected paint(pen: Pen): void {
    const { points } = this
    const { labels, disc, color, boundaries } = this.count
    pen.useLineStyle(color).polyline(points)
    if (boundaries && points.length >= 5) {
      pen.use({ color, width: 0.5, dash: [4, 4] })
      for (const boundary of this.guides(...boundaries)) pen.segment(...boundary)
    }
    points.forEach(({ x, y }, i) => {
      const label = labels[i]?.trim()
      const centre = { x, y: i === 0 || y < points[i - 1]!.y ? y - disc.offset : y + disc.offset }
      if (!label || !isNear(centre, this.scene.plot)) return
      const discColor = color ?? IMPULSE_COLORS[i]!
      pen.disc(centre, disc.radius, { color: discColor })
      pen.write(label, centre, drawingFont(disc.fontSize, 700), readableTextColor(this.resolveColor(discColor)))
    })
  }
}
