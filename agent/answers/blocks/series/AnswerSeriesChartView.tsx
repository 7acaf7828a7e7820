/*
 * Shows a series chart as a drawing, a legend and a foldable table of its data, all taken from the
 * same `view`. Shortening a long list of horizontal bars changes only the drawing and its height;
 * the spoken description, the legend and the table go on reading the whole `view`. One theme feeds
 * both the chart options and the legend chips, so that their colours agree. The chart itself is
 * mounted once `isSeen` is true, inside a box that has its height from the start.
 */
import { useMemo, useState } from 'react'
import { answerTextCell, formatAnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { LegendChip } from '#agent/answers/blocks/LegendChip.tsx'
import { AnswerDataTableView } from '#agent/answers/blocks/table/AnswerDataTableView.tsx'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import { useSeenOnce } from '#agent/answers/useSeenOnce.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { buildSeriesChartOptions, isBarKind, seriesColor, type SeriesChartKind } from './buildSeriesChartOptions.ts'
import { seriesChartSummary, type SeriesChartData } from './seriesChartData.ts'
import './AnswerSeriesChartView.css'

/** A longer list of horizontal bars shows its rest on request. */
const MOST_CATEGORIES = 12
/** CSS px. */
const CATEGORY_HEIGHT = 24
const MIN_HEIGHT = 120

const X_HEADS = { date: 'category', time: 'axisTime', category: 'axisCategory' }
const MARKUP: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

interface AnswerSeriesChartViewProps {
  view: SeriesChartData
  kind: SeriesChartKind
  title: string
  lang: Locale
  /** Lays bars over categories on their side. */
  horizontal?: boolean
}

export function AnswerSeriesChartView({ view, kind, title, lang, horizontal = false }: AnswerSeriesChartViewProps) {
  const { t } = useI18n()
  const theme = useSeriesTheme()
  const { ref, isSeen } = useSeenOnce()
  const [showsAll, setShowsAll] = useState(false)
  const isHorizontal = horizontal && isBarKind(kind) && view.xKind === 'category'
  // 30 categories leave 18 hidden until the button is pressed. The button then goes away, since
  // nothing sets `showsAll` back.
  const hiddenCount = isHorizontal && !showsAll ? Math.max(0, view.x.length - MOST_CATEGORIES) : 0
  // With nothing hidden this is `view` itself, so the options aren't rebuilt for an equal copy.
  const shown = useMemo(() => (hiddenCount > 0 ? firstCategories(view) : view), [view, hiddenCount])
  const option = useMemo(
    () => buildSeriesChartOptions(shown, kind, theme, lang, escapeMarkup, { horizontal }),
    [shown, kind, theme, lang, horizontal],
  )
  // Reads the whole `view`, so the description also covers the categories that are still hidden.
  const summary = seriesChartSummary(view, lang)
  const description = summary ? t('chartAgent.answerBlocks.chart.summary', { title, ...summary }) : title
  // Twelve bars take 288 px. Three would take 72, and get the minimum of 120 instead.
  const height = isHorizontal
    ? Math.max(MIN_HEIGHT, shown.x.length * CATEGORY_HEIGHT)
    : 'var(--answer-chart-height, 168px)'
  return (
    <div className="answer-chart">
      <div ref={ref} role="img" aria-label={description} style={{ height }}>
        {isSeen && <BaseChart option={option} height="100%" notMerge />}
      </div>
      {hiddenCount > 0 && (
        <Button variant="ghost" size="xs" onClick={() => setShowsAll(true)}>
          {t('chartAgent.answerBlocks.chart.more', { n: hiddenCount })}
        </Button>
      )}
      {view.series.length > 1 && (
        <p className="answer-legend">
          {view.series.map((series, index) => (
            <LegendChip
              key={series.name + index}
              kind={series.role === 'benchmark' ? 'line' : 'series'}
              color={seriesColor(theme, series, index)}
            >
              {series.name}
            </LegendChip>
          ))}
        </p>
      )}
      <FoldSection label={t('chartAgent.answerBlocks.chart.viewData')}>
        <SeriesTable view={view} title={title} lang={lang} />
      </FoldSection>
    </div>
  )
}

function SeriesTable({ view, title, lang }: Pick<AnswerSeriesChartViewProps, 'view' | 'title' | 'lang'>) {
  const { t } = useI18n()
  const { x, xKind, series } = view
  // The keys use the position of a series, because two series may have the same name.
  const columns = useMemo(
    () => [
      { key: 'x', label: t(`chartAgent.answerBlocks.chart.${X_HEADS[xKind]}`) },
      ...series.map(({ name }, index) => ({ key: `series:${index}`, label: name, numeric: true })),
    ],
    [xKind, series, t],
  )
  // The cells of a row follow the order of `columns`: first the x text, then one cell for each
  // series. A series shorter than `x` passes undefined to the formatter.
  const rows = useMemo(
    () =>
      x.map((value, index) => [
        answerTextCell(value),
        ...series.map(({ values, format }) => formatAnswerCell(values[index], format, lang)),
      ]),
    [x, series, lang],
  )
  return <AnswerDataTableView columns={columns} rows={rows} label={title} />
}

/** The accent marks what the user has chosen, so it comes last among the colours of series. */
function useSeriesTheme() {
  const theme = useChartTheme()
  // Memoised because the chart options depend on this object: a new one at each render would
  // rebuild them.
  return useMemo(() => ({ ...theme, palette: [...theme.palette.slice(1), theme.accent] }), [theme])
}

/**
 * Cuts labels and values at the same length, so that a position still means the same category in
 * both. Reference lines and the kind of axis pass through unchanged.
 */
function firstCategories({ x, series, ...rest }: SeriesChartData): SeriesChartData {
  return {
    ...rest,
    x: x.slice(0, MOST_CATEGORIES),
    series: series.map((one) => ({ ...one, values: one.values.slice(0, MOST_CATEGORIES) })),
  }
}

function escapeMarkup(text: string): string {
  // One pass over the text, so the ampersand of a replacement isn't escaped a second time.
  return text.replaceAll(/[&<>"']/g, (character) => MARKUP[character]!)
}
