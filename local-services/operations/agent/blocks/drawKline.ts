import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { ChosenSeries } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { countVolume, nameIn, priceText, quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { AnswerKlineData } from '#packages/core/agent/blocks/answerData.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { bindTo, cutText, draftBlock, tableText, type BlockDraft } from './draftBlock.ts'

const { AnswerKlineData: KLINE } = AGENT_SCHEMA_LIMITS
const SHOWN_BARS = 120
const MARK_LENGTH = KLINE.overlay.properties.marks.items.properties.label.maxLength

/** The timeframes that the page can draw, under the names that they have there. */
const PERIODS: Partial<Record<string, AnswerKlineData['period']>> = {
  '15m': '15m',
  '1h': '60m',
  '1d': '1d',
  '1w': '1w',
  '1mo': '1mo',
}

type Tone = AnswerKlineData['overlay']['lines'][number]['tone']

export interface KlineDrawing {
  series: ChosenSeries
  /** Oldest first. */
  bars: MarketBar[]
  evidenceId: string
  sources: BlockDraft['sources']
  language: Language
  /** The most important first. */
  lines?: { label: string; price: number; tone: Tone; field: string }[]
  /** One value for each bar. */
  averages?: { name: string; tone: Tone; values: (number | null)[] }[]
  /** A name that is too long for the chart is left out there. */
  marks?: { barMs: number; label: string; isAbove: boolean; tone: Tone }[]
  /** Shapes through points of time and price. */
  paths?: { points: PathPoint[]; tone: Tone }[]
}

/** At the start of a bar. */
interface PathPoint {
  timeMs: number
  price: number
}

/** Candles with what there is to point at. Undefined for a timeframe or an adjustment that the page has no name for. */
export function drawKline(drawing: KlineDrawing): BlockDraft | undefined {
  const { series, bars, evidenceId, sources, language, lines = [], averages = [], marks = [], paths = [] } = drawing
  const { instrument, interval, adjustment } = series
  const period = PERIODS[interval]
  const shown = bars.slice(-SHOWN_BARS)
  if (!period || adjustment === 'hfq' || shown.length === 0) return undefined
  const bound = bindTo(evidenceId)
  const name = nameIn(instrument, language)
  const firstMs = shown[0]!.startMs
  const labels = [...lines].toSorted((a, b) => b.price - a.price)
  return draftBlock({
    type: 'kline_overlay',
    title: name,
    sources,
    // The page has no table for candles.
    isExportable: false,
    components: [{ component: 'KlineOverlay', data: { path: '/kline' } }],
    data: {
      kline: {
        instrumentId: instrument.instrumentId,
        name: cutText(name, KLINE.name.maxLength),
        period,
        adjust: adjustment === 'qfq' ? 'qfq' : 'none',
        evidenceId,
        bars: shown.map(({ startMs: time, open, high, low, close, volume }) => ({
          time,
          open,
          high,
          low,
          close,
          volume: countVolume(instrument, volume).amount,
        })),
        series: averages.map(({ name: label, tone, values }) => ({
          name: cutText(label, KLINE.series.items.properties.name.maxLength),
          evidenceId,
          sourceColumn: 'close',
          tone,
          values: values.slice(-SHOWN_BARS),
        })),
        overlay: {
          lines: lines.map(({ label, price, tone, field }, i) => ({
            price: bound(quotedPrice(instrument, price), field),
            label: cutText(label, KLINE.overlay.properties.lines.items.properties.label.maxLength),
            tone,
            dash: 'dash',
            rank: Math.min(9, i + 1),
          })),
          zones: [],
          marks: marks
            .filter(({ barMs }) => barMs >= firstMs)
            .map(({ barMs, label, isAbove, tone }) => ({
              time: barMs,
              side: isAbove ? 'above' : 'below',
              tone,
              ...(label.length <= MARK_LENGTH && { label }),
            })),
          labels: [],
          paths: paths.flatMap(({ points, tone }) => {
            const visible = clipPath(points, bars, bars.length - shown.length)
            if (visible.length < 2) return []
            return { tone, points: visible.map(({ timeMs, price }) => ({ time: timeMs, price: bound(price, 'path') })) }
          }),
        },
      },
    },
    text: tableText(
      [name, term('value', language)],
      [
        [term('close', language), priceText(instrument, shown.at(-1)!.close)],
        ...labels.map(({ label, price }) => [label, priceText(instrument, price)]),
      ],
    ),
  })
}

/** What a path shows from the bar with the index `first` on. A line that comes in from before begins at its edge. */
function clipPath(points: PathPoint[], bars: MarketBar[], first: number): PathPoint[] {
  const firstMs = bars[first]!.startMs
  const next = points.findIndex(({ timeMs }) => timeMs >= firstMs)
  if (next < 0) return []
  const [from, to] = [points[next - 1], points[next]!]
  const visible = points.slice(next)
  const indexOf = ({ timeMs }: PathPoint) => bars.findIndex(({ startMs }) => startMs === timeMs)
  if (!from || to.timeMs === firstMs || indexOf(from) < 0) return visible
  const share = (first - indexOf(from)) / (indexOf(to) - indexOf(from))
  return [{ timeMs: firstMs, price: from.price + share * (to.price - from.price) }, ...visible]
}
