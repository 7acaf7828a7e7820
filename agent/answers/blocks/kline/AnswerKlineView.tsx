/*
 * Draws the newest candles of an instrument on a canvas, with a legend and, in a fold, the same
 * data as tables. canvasInput turns the data into what the canvas draws, and plainLegend reads
 * that result to find levels outside the shown prices. A quiet view takes its legend from
 * klineLegendEntries instead. describe puts the picture into words for the canvas label. There
 * must be at least one bar, since several steps read the first and last without a check.
 */
import { useMemo, useRef } from 'react'
import { answerQuoteDecimals, answerVolumeText, barTimeText } from '#agent/answers/answerInstrument.ts'
import {
  answerPriceDecimals,
  answerTextCell,
  formatAnswerCell,
  formatAnswerNumber,
  PRICE_FORMAT,
} from '#agent/answers/blocks/answerNumbers.ts'
import { LegendChip } from '#agent/answers/blocks/LegendChip.tsx'
import { AnswerDataTableView } from '#agent/answers/blocks/table/AnswerDataTableView.tsx'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import type { Locale } from '#app/i18n/locale.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useRedraw } from '#app/kit/useRedraw.ts'
import type { AnswerKlineData } from '#packages/core/agent/blocks/answerData.ts'
import { DEFAULT_BARS, drawKlineCanvas } from './drawKlineCanvas.ts'
import { legendColor } from './klineColors.ts'
import { klineLegendEntries, type KlineLegendEntry } from './klineLegendEntries.ts'
import { shownPrices, type KlineCanvasInput } from './layoutKlineWindow.ts'
import { normalizeKlineOverlay } from './normalizeKlineOverlay.ts'
import './AnswerKlineView.css'

interface AnswerKlineViewProps {
  data: AnswerKlineData
  title: string
  lang: Locale
  /** For a host that shows the instrument itself: the legend has the newest values, and the candles have no labels. */
  quiet?: boolean
  /**
   * Only the legend of the quiet view asks for it.
   */
  sourceLabel: (evidenceId: string) => string | undefined
}

/** Candles of one instrument, with what the agent points at drawn over them. */
export function AnswerKlineView({ data, title, lang, quiet = false, sourceLabel }: AnswerKlineViewProps) {
  const { t } = useI18n()
  const { name, period, adjust, bars } = data
  // The input keeps its identity while data and quiet do, and so does the draw function that
  // KlineCanvas derives from it. A host that passes a new data object on each render causes a new
  // input each time.
  const input = useMemo(() => canvasInput(data, quiet), [data, quiet])
  const periodText = t(`chartAgent.answerBlocks.kline.period.${period}`)
  const adjustText = adjust === 'qfq' ? ` · ${t('chartAgent.answerBlocks.kline.qfq')}` : ''
  const countKey = period === '1d' ? 'recentDays' : 'recentBars'
  // The same count goes to the canvas as "bars", so the legend tells how many candles are shown
  // and not how many were sent.
  const shownCount = Math.min(DEFAULT_BARS, bars.length)
  return (
    <div className="answer-kline">
      <KlineCanvas input={input} label={describe(data, title, lang, t)} />
      {quiet ? (
        <p className="answer-legend">
          {klineLegendEntries(data, lang, t, sourceLabel).map((entry) => (
            <Chip key={entry.key} entry={entry} />
          ))}
          <span>
            {t(`chartAgent.answerBlocks.kline.${countKey}`, { count: shownCount })} · {periodText}
            {adjustText}
          </span>
        </p>
      ) : (
        <p className="answer-legend">
          <span>
            {name} · {periodText}
            {adjustText}
          </span>
          {plainLegend(data, input, lang).map((entry) => (
            <Chip key={entry.key} entry={entry} />
          ))}
        </p>
      )}
      <FoldSection label={t('chartAgent.answerBlocks.chart.viewData')}>
        <KlineTables data={data} title={title} lang={lang} />
      </FoldSection>
    </div>
  )
}

function KlineCanvas({ input, label, className }: { input: KlineCanvasInput; label: string; className?: string }) {
  const ref = useRef<HTMLCanvasElement>(null)
  // useRedraw gets a function that changes only with the input, not with each render.
  const draw = useMemo(() => (canvas: HTMLCanvasElement) => drawKlineCanvas(canvas, input), [input])
  useRedraw(ref, draw)
  return <canvas ref={ref} role="img" aria-label={label} className={className ?? 'answer-kline__canvas'} />
}

function Chip({ entry }: { entry: KlineLegendEntry }) {
  const { name, tone, kind, palette, value, provenance, dates } = entry
  // A value with a provenance can be focused, so that it can be reached by keyboard too.
  return (
    <LegendChip kind={kind} color={legendColor(tone, palette)}>
      {name}
      {value && <b {...(provenance && { 'data-prov': provenance, tabIndex: 0 })}>{value}</b>}
      {dates && <span>{dates}</span>}
    </LegendChip>
  )
}

function canvasInput(
  { bars, series, overlay, period, instrumentId }: AnswerKlineData,
  quiet: boolean,
): KlineCanvasInput {
  const plain = normalizeKlineOverlay(overlay)
  // This is the first candle shown. With fewer bars than DEFAULT_BARS, at() finds nothing and the
  // oldest bar is taken.
  const first = barTimeText(bars.at(-DEFAULT_BARS)?.time ?? bars[0]!.time, period, instrumentId)
  const isOneDay = first.slice(0, 10) === barTimeText(bars.at(-1)!.time, period, instrumentId).slice(0, 10)
  // A missing volume is drawn as 0, while the tables read the original bars and can still tell it
  // apart. The quiet view removes the labels of the marks on copies, so the normalized overlay
  // stays as it was. The decimals are the most that any shown close needs, so one price scale
  // suits them all.
  return {
    series: bars.map((bar) => ({ ...bar, volume: bar.volume ?? 0 })),
    overlay: quiet ? { ...plain, marks: plain.marks.map((mark) => ({ ...mark, label: undefined })) } : plain,
    seriesLines: series,
    bars: Math.min(DEFAULT_BARS, bars.length),
    rotateSeriesColors: quiet,
    decimals: Math.max(
      ...bars
        .slice(-DEFAULT_BARS)
        .map(({ close }) => answerQuoteDecimals(close, instrumentId) ?? answerPriceDecimals(close)),
    ),
    // The cuts count on a text like "2026-01-05 09:30". Weeks and months give "2026/01", and other
    // periods "01/05". If all shown bars fall on one day, that date would repeat at each tick, so
    // shorter periods give "09:30" instead.
    tickLabel(time) {
      const text = barTimeText(time, period, instrumentId)
      if (period === '1mo' || period === '1w') return text.slice(0, 7).replace('-', '/')
      return isOneDay && period !== '1d' ? text.slice(11) : text.slice(5, 10).replace('-', '/')
    },
  }
}

function describe(data: AnswerKlineData, title: string, lang: Locale, t: ReturnType<typeof useI18n>['t']): string {
  const { name, period, instrumentId, series, overlay } = data
  // The summary covers the shown candles alone, so its range and its highest and lowest price
  // match the picture.
  const bars = data.bars.slice(-DEFAULT_BARS)
  const price = (value: number) => formatAnswerNumber(value, PRICE_FORMAT, lang)
  const summary = t('chartAgent.answerBlocks.kline.summary', {
    title,
    name,
    period: t(`chartAgent.answerBlocks.kline.period.${period}`),
    from: barTimeText(bars[0]!.time, period, instrumentId),
    to: barTimeText(bars.at(-1)!.time, period, instrumentId),
    first: price(bars[0]!.close),
    last: price(bars.at(-1)!.close),
    max: price(Math.max(...bars.map(({ high }) => high))),
    min: price(Math.min(...bars.map(({ low }) => low))),
  })
  const lines = overlay.lines.filter((line) => line.price.value !== null).map(({ label }) => label)
  // A name that several lines or series share is told once, and empty names are dropped. The data
  // of sampleKline gives "EMA 20", "Highs" and "Stop". Marks are not among them.
  const names = [...new Set([...series.map((one) => one.name), ...lines])].filter(Boolean)
  if (names.length === 0) return summary
  const separator = t('chartAgent.answerBlocks.kline.separator')
  return summary + t('chartAgent.answerBlocks.kline.summaryOverlay', { names: names.join(separator) })
}

/** Names alone, since the canvas writes the prices. Only a level beyond its edge is told here. */
function plainLegend({ series, overlay }: AnswerKlineData, input: KlineCanvasInput, lang: Locale): KlineLegendEntry[] {
  const names = new Set(series.map(({ name }) => name))
  // The range comes from the canvas input, so it is the one for the shown candles and not for all
  // bars.
  const { low, high } = shownPrices(input, DEFAULT_BARS)
  // Several levels of one kind share a name and a colour, and need one sign.
  const entries = new Map<string, KlineLegendEntry>()
  const add = (entry: Omit<KlineLegendEntry, 'key'>) => {
    // The value is part of the key. Two drawn stops have none, share "line:stop:Stop:" and make
    // one chip, while two stops beyond the edge keep a chip for each price.
    const key = [entry.kind, entry.tone, entry.name, entry.value].join(':')
    entries.set(key, { ...entry, key })
  }
  for (const { name, tone } of series) add({ kind: 'series', name, tone })
  for (const { label: name, tone, price } of input.overlay.lines) {
    // A level exactly on the edge counts as drawn. A drawn level with the name of a series gets no
    // chip of its own, but one beyond the edge is listed even then, since its price stands nowhere
    // else in the picture.
    const isDrawn = price >= low && price <= high
    if (!isDrawn) add({ kind: 'line', name, tone, value: formatAnswerNumber(price, PRICE_FORMAT, lang) })
    else if (!names.has(name)) add({ kind: 'line', name, tone })
  }
  for (const { label: name, tone } of overlay.marks) if (name) add({ kind: 'mark', name, tone })
  return [...entries.values()]
}

/** With the unit that the other screens have. */
function volumeText(volume: number | null | undefined, instrumentId: string): { text?: string } {
  // The empty object matters where this is spread over a formatted cell: without a volume, the
  // text of that cell stays.
  return typeof volume === 'number' ? { text: answerVolumeText(volume, instrumentId) } : {}
}

/** The numbers of the canvas, for those who want to read or copy them. */
function KlineTables({ data, title, lang }: { data: AnswerKlineData; title: string; lang: Locale }) {
  const { t } = useI18n()
  const tables = useMemo(() => {
    const { bars, series, period, instrumentId } = data
    // The levels are normalized in the same way as for the canvas, so the table and the picture
    // start from the same lists.
    const { lines, zones, labels } = normalizeKlineOverlay(data.overlay)
    const price = (value: number | null | undefined) => formatAnswerCell(value, PRICE_FORMAT, lang)
    const zone = t('chartAgent.answerBlocks.kline.zone')
    // A zone has two prices but one row, so both go into one cell as low – high.
    const overlayRows = [
      ...lines.map((line) => [answerTextCell(line.label), price(line.price)]),
      ...zones.map(({ low, high }) => [answerTextCell(zone), { text: `${price(low).text} – ${price(high).text}` }]),
      ...labels.map((label) => [answerTextCell(label.text), price(label.price)]),
    ]
    const columnOf = (key: string) => ({ key, label: t(`chartAgent.answerBlocks.${key}`), numeric: true })
    // The order must be that of the cells in barRows: open, high, low, close, volume.
    const prices = ['quote.open', 'quote.high', 'quote.low', 'kline.close', 'quote.volume'].map(columnOf)
    // Series columns are keyed by index, because two series may have the same name. The rows are
    // reversed only after the mapping, since values[index] belongs to the bar at that index in the
    // original order. The newest bar then comes first.
    return {
      overlayRows,
      overlayColumns: [
        { key: 'name', label: t('chartAgent.answerBlocks.kline.overlayName') },
        { key: 'price', label: t('chartAgent.answerBlocks.kline.overlayPrice'), numeric: true },
      ],
      barColumns: [
        { key: 'date', label: t('chartAgent.answerBlocks.chart.category') },
        ...prices,
        ...series.map(({ name }, index) => ({ key: `series:${index}`, label: name, numeric: true })),
      ],
      barRows: bars
        .map(({ time, open, high, low, close, volume }, index) => [
          answerTextCell(barTimeText(time, period, instrumentId)),
          ...[open, high, low, close].map(price),
          { ...formatAnswerCell(volume, { style: 'volume' }, lang), ...volumeText(volume, instrumentId) },
          ...series.map(({ values }) => price(values[index])),
        ])
        .toReversed(),
    }
  }, [data, lang, t])
  // All bars are listed, also those older than the canvas shows. The table of levels is left out
  // if there are none.
  return (
    <>
      {tables.overlayRows.length > 0 && (
        <AnswerDataTableView
          columns={tables.overlayColumns}
          rows={tables.overlayRows}
          label={t('chartAgent.answerBlocks.kline.overlayTable', { title })}
        />
      )}
      <AnswerDataTableView columns={tables.barColumns} rows={tables.barRows} label={title} />
    </>
  )
}
