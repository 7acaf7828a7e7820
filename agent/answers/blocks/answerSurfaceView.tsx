// Turns a checked surface into the components that show it.
import type { ReactNode } from 'react'
import { answerQuoteDecimals, answerVolumeText, instrumentCodeOf } from '#agent/answers/answerInstrument.ts'
import { commonPriceDecimals } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { formatShortDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { agentDisplayTimeZone, withTimeZoneLabel } from '#agent/asking/data/agentTimes.ts'
import type {
  AnswerBoundNumber,
  AnswerBreadthData,
  AnswerComparisonData,
  AnswerFormat,
  AnswerHeatmapData,
  AnswerQuoteData,
} from '#packages/core/agent/blocks/answerData.ts'
import type { SurfaceNode } from '#packages/core/agent/blocks/parseAnswerSurface.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { AnswerBlockActions } from './AnswerBlockActions.ts'
import {
  answerTextCell,
  formatAnswerCell,
  formatBoundAnswerCell,
  PRICE_FORMAT,
  type AnswerCell,
} from './answerNumbers.ts'
import { AnswerBreadthBarView } from './figures/AnswerBreadthBarView.tsx'
import { AnswerHeatmapView } from './figures/AnswerHeatmapView.tsx'
import { AnswerMetricGridView } from './figures/AnswerMetricGridView.tsx'
import { AnswerQuoteCardView } from './figures/AnswerQuoteCardView.tsx'
import { AnswerTimelineView } from './figures/AnswerTimelineView.tsx'
import type { InstrumentOpenAction } from './figures/InstrumentOpenButton.tsx'
import { AnswerKlineView } from './kline/AnswerKlineView.tsx'
import { AnswerSeriesChartView } from './series/AnswerSeriesChartView.tsx'
import { seriesChartData } from './series/seriesChartData.ts'
import { AnswerDataTableView } from './table/AnswerDataTableView.tsx'
import { answerTableProps } from './table/answerTableProps.ts'

/**
 * `FramedBlock` builds this once for each set of inputs, and `Surface` is memoized on it, so a new
 * object here means the whole surface is drawn again. Nested nodes all get the same one.
 */
export interface SurfaceContext {
  lang: Locale
  t: Translate
  /** Names what has no label of its own. */
  title: string
  /**
   * All of the host's actions are optional. A missing one takes its control away rather than
   * failing.
   */
  actions: AnswerBlockActions
  /**
   * Gives undefined for an id that is not among the block's sources. Where two sources share an
   * id, the first one's label counts.
   */
  sourceLabel: (evidenceId: string) => string | undefined
  /** Where all of the block's data comes from, if that is one place. */
  onlySource: string | undefined
  /** The block has a dialog of its own. */
  expanded: boolean
  /** A button opens the block in such a dialog. */
  isExpandable: boolean
}

/** What an evidence field is named when its value was computed: "pct_change(close)". */
const DERIVATION = /^(pct_change|diff|ratio|count|sum|avg|min|max|median|count_distinct)(?:$|[:(.])/
/**
 * Needs a "T" and a time to the minute, so "2026-12-15" and "2026-12-15 15:00" don't match and
 * stay as they are. The end is open, so seconds and an offset may follow.
 */
const MOMENT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}/
/**
 * `quoteCard` adds the decimals of the quote to this, so that the change lines up with the prices.
 */
const SIGNED_PRICE: AnswerFormat = { style: 'price', signed: true, tone: 'sign' }
const SIGNED_PERCENT: AnswerFormat = { style: 'percent', signed: true, tone: 'sign' }
const COUNT: AnswerFormat = { style: 'count' }
/**
 * Without a scale the unit is picked by size: 41,400 reads 41.40K in English.
 */
const VOLUME: AnswerFormat = { style: 'volume' }
const AMOUNT: AnswerFormat = { style: 'amount' }

/**
 * Draws one node and calls itself for the children of a column. `Surface` calls it while
 * rendering, so that an error thrown here reaches the boundary around it and the block's text
 * takes over.
 */
export function answerSurfaceView(node: SurfaceNode, context: SurfaceContext): ReactNode {
  const { lang, t, actions, sourceLabel, expanded, isExpandable } = context
  // An empty label counts as none, so the figure still has a name from the block's title.
  const label = node.label || context.title
  switch (node.component) {
    // Children get the context unchanged, so those without a label all carry the same block title.
    case 'Column':
      return (
        <div className="answer-column">
          {node.children.map((child) => (
            <div key={child.id}>{answerSurfaceView(child, context)}</div>
          ))}
        </div>
      )
    case 'Notice':
      return <p className="answer-caption">{t(`chartAgent.answerBlocks.notice.${node.code}`)}</p>
    case 'QuoteCard':
      return quoteCard(node.quote, context)
    case 'MetricGrid': {
      const items = node.metrics.metrics.map(({ label: name, value, format }) => ({
        label: name,
        cell: formatBoundAnswerCell(value, format, lang),
        hint: boundHint(value, context),
      }))
      return <AnswerMetricGridView items={items} label={label} />
    }
    // In the dialog the table is roomy and no excerpt. In a panel with an expand button it is the
    // other way round, and in a bare block it is neither.
    case 'DataTable':
      return (
        <AnswerDataTableView
          {...answerTableProps(node, context)}
          label={label}
          sortable={node.sortable}
          roomy={expanded}
          isExcerpt={isExpandable}
        />
      )
    case 'ComparisonTable':
      return (
        // A comparison without one of its instruments would be another one, so it scrolls.
        <AnswerDataTableView {...comparisonTable(node.comparison, context)} label={label} roomy={expanded} />
      )
    case 'SeriesChart':
      return (
        <AnswerSeriesChartView
          view={seriesChartData(node.chart)}
          kind={node.kind}
          title={label}
          lang={lang}
          horizontal={actions.horizontalBars ?? false}
        />
      )
    case 'Heatmap':
      return <AnswerHeatmapView cells={heatCells(node.heatmap, context)} label={label} />
    case 'BreadthBar':
      return <AnswerBreadthBarView {...breadthBar(node.breadth, context)} label={label} />
    // Events may share a date, so the position is part of the key.
    case 'Timeline': {
      const items = node.timeline.events.map(({ date, kind, title, source, url }, index) => ({
        key: `${date}-${index}`,
        date,
        kind,
        kindLabel: t(`chartAgent.answerBlocks.timeline.kind.${kind}`),
        title,
        source,
        href: url,
      }))
      return <AnswerTimelineView items={items} layout={node.layout} label={label} />
    }
    // A quiet chart also loses its source list, which `FramedBlock` empties by the same flag.
    case 'KlineOverlay': {
      const quiet = actions.quietKline ?? false
      return <AnswerKlineView data={node.kline} title={label} {...{ lang, quiet, sourceLabel }} />
    }
    // A component without a case draws nothing, and the rest of its column still shows.
    default:
      return null
  }
}

/** Opens an instrument, if the block's host can. */
function openActionOf(
  { actions, t }: Pick<SurfaceContext, 'actions' | 't'>,
  instrumentId: string,
  name: string,
): InstrumentOpenAction | undefined {
  // Without `openInstrument` there is no action at all. A reason for being disabled comes along
  // with the action instead of replacing it, so the view has both.
  const { openInstrument, openLabel, instrumentDisabledReason } = actions
  if (!openInstrument) return undefined
  return {
    label: openLabel?.(name) ?? t('chartAgent.answerBlocks.instrument.open', { name }),
    // Within the dialog this is the wrapped action, which closes the dialog before it opens the
    // instrument.
    onOpen: () => openInstrument(instrumentId, name),
    disabledReason: instrumentDisabledReason?.(instrumentId),
  }
}

/** A moment is told in the reader's time, and a day as it is. */
function momentText(text: string): string {
  // NaN stands for both ways to fail: text that is no moment, and text that looks like one but has
  // no such date, as "2026-13-40T00:00". Either is shown as it came.
  const timeMs = MOMENT.test(text) ? Date.parse(text) : NaN
  return Number.isNaN(timeMs) ? text : withTimeZoneLabel(formatShortDateTimeInZone(timeMs, agentDisplayTimeZone()))
}

/** How a value came about, and where it was read. */
function boundHint({ evidenceId, field }: AnswerBoundNumber, { t, sourceLabel }: SurfaceContext): string | undefined {
  // "pct_change(close)" gives "pct_change", and a plain "close" gives nothing. The name must end
  // there or be followed by a bracket, colon or dot, so "counter" is not taken for a count.
  const derivation = DERIVATION.exec(field)?.[1]
  // Either fact may be missing. With both gone the joined text is empty and becomes undefined, so
  // that no empty hint is passed on.
  const facts = [derivation && t(`chartAgent.answerBlocks.derived.${derivation}`), sourceLabel(evidenceId)]
  return facts.filter(Boolean).join(' · ') || undefined
}

/**
 * Settles the decimals once and writes every price of the card with them, then corrects two stats
 * whose label or text depends on the instrument.
 */
function quoteCard(quote: AnswerQuoteData, context: SurfaceContext): ReactNode {
  const { lang, t } = context
  const { instrumentId, name, at, session, delayed } = quote
  const text = (key: string) => t(`chartAgent.answerBlocks.quote.${key}`)
  const { last, open, high, low, prevClose, volume } = quote
  // The last price and its instrument decide. If there is no last price, or no decimals are known
  // for it, the five prices decide together. The change is left out of that list but is written
  // with the result.
  const digits =
    (isFiniteNumber(last.value) ? answerQuoteDecimals(last.value, instrumentId) : undefined) ??
    commonPriceDecimals([last, open, high, low, prevClose].map(({ value }) => value))
  // Fixed digits switch off the choice per value in `answerNumbers.ts`, by which 1.084 and 1.08423
  // would stand side by side with three and five decimals.
  const price: AnswerFormat = { ...PRICE_FORMAT, digits }
  // The key names both the field of the quote and its label. Only volume and turnover need to pass
  // a format.
  const stat = (key: 'open' | 'high' | 'low' | 'prevClose' | 'volume' | 'amount', format = price) => ({
    label: text(key),
    cell: formatBoundAnswerCell(quote[key], format, lang),
    hint: boundHint(quote[key], context),
  })
  const basisStat = stat('prevClose')
  // Some quotes are measured against the settlement price. The value still comes in `prevClose`,
  // so only the label changes.
  if (prevClose.field === 'prevSettlement') basisStat.label = text('prevSettlement')
  const volumeStat = stat('volume', VOLUME)
  // Replaces the text with one that has the instrument's own unit, such as "41.40K lots". The cell
  // was made just above, so changing it touches nothing else, and a missing volume keeps its dash.
  if (isFiniteNumber(volume.value)) volumeStat.cell.text = answerVolumeText(volume.value, instrumentId)
  return (
    <AnswerQuoteCardView
      name={name}
      code={instrumentCodeOf(instrumentId)}
      last={formatBoundAnswerCell(last, price, lang)}
      change={formatBoundAnswerCell(quote.change, { ...SIGNED_PRICE, digits }, lang)}
      changePct={formatBoundAnswerCell(quote.changePct, SIGNED_PERCENT, lang)}
      priceLabels={{ last: text('last'), change: text('change'), changePct: text('changePct') }}
      stats={[stat('open'), stat('high'), stat('low'), basisStat, volumeStat, stat('amount', AMOUNT)]}
      asOfText={t('chartAgent.answerBlocks.quote.asOf', { time: momentText(at) })}
      sessionLabel={text(`session.${session}`)}
      delayedLabel={delayed ? text('delayed') : undefined}
      open={openActionOf(context, instrumentId, name)}
    />
  )
}

/**
 * Turns the data on its side: each metric becomes a row and each instrument a column. Values are
 * matched to instruments by position alone, so both lists must have the same order. The index in
 * the column key keeps an instrument that is listed twice apart.
 */
function comparisonTable({ entities, metrics }: AnswerComparisonData, context: SurfaceContext) {
  return {
    columns: [
      { key: 'metric', label: '' },
      ...entities.map(({ instrumentId, name }, index) => ({
        key: `${instrumentId}:${index}`,
        label: name,
        numeric: true,
        hint: instrumentId,
      })),
    ],
    rows: metrics.map(({ label, format, values }): AnswerCell[] => [
      answerTextCell(label),
      ...values.map((value) => ({
        ...formatBoundAnswerCell(value, format, context.lang),
        provenance: boundHint(value, context),
      })),
    ]),
  }
}

/**
 * A cell without an instrument gets no open action. A `secondary` that is undefined leaves the
 * second figure out, while null shows it as a dash.
 */
function heatCells({ cells, valueFormat, secondaryFormat }: AnswerHeatmapData, context: SurfaceContext) {
  const { lang, t } = context
  return cells.map(({ label, instrumentId, value, secondary }, index) => {
    // Made first because the label for screen readers repeats its text. The raw value goes along
    // beside it.
    const cell = formatAnswerCell(value, valueFormat, lang)
    return {
      key: `${label}-${index}`,
      label,
      value,
      cell,
      ariaLabel: t('chartAgent.answerBlocks.heatmap.cell', { label, value: cell.text }),
      secondary:
        secondary === undefined ? undefined : formatAnswerCell(secondary, secondaryFormat ?? { style: 'plain' }, lang),
      open: instrumentId ? openActionOf(context, instrumentId, label) : undefined,
    }
  })
}

/**
 * Splits the data into the three parts of the bar, the stats beside it and a caption that joins
 * scope and time.
 */
function breadthBar(breadth: AnswerBreadthData, context: SurfaceContext) {
  const { lang, t } = context
  const text = (key: string) => t(`chartAgent.answerBlocks.breadth.${key}`)
  // Parts carry the bare number next to its text, since the text, such as "3,214", can't be
  // measured.
  const part = (key: 'up' | 'flat' | 'down') => ({
    label: text(key),
    value: breadth[key].value,
    cell: formatBoundAnswerCell(breadth[key], COUNT, lang),
  })
  // Unlike the parts, these have a hint on how the value came about and where it was read.
  const stat = (key: 'limitUp' | 'limitDown' | 'amount', format: AnswerFormat) => ({
    label: text(key),
    cell: formatBoundAnswerCell(breadth[key], format, lang),
    hint: boundHint(breadth[key], context),
  })
  return {
    up: part('up'),
    flat: part('flat'),
    down: part('down'),
    stats: [stat('limitUp', COUNT), stat('limitDown', COUNT), stat('amount', AMOUNT)],
    caption: [
      text(`scope.${breadth.scope}`),
      t('chartAgent.answerBlocks.breadth.asOf', { time: momentText(breadth.asOf) }),
    ].join(' · '),
  }
}
