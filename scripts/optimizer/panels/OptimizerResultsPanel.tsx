/*
 * Lays out what a parameter sweep found: the best combination with its actions, a histogram of the
 * returns and a ranked table. The panel keeps no state of its own. Rows arrive already sorted, and
 * a click on a column or on the apply button goes back to the owner through a callback, which must
 * then pass new props for the view to change. The histogram is built from the full list of rows,
 * while the table takes just the first part of it and sizes its columns from the text in those
 * rows.
 */
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { askAboutSweep } from '#scripts/ask/askAboutOptimization.ts'
import { formatParamValue, type ParamRow, type ParamValues } from '#scripts/optimizer/inputs/paramRows.ts'
import {
  buildReturnHistogram,
  isCapitalLost,
  type SweepRow,
  type SweepSortKey,
} from '#scripts/optimizer/sweep/sweepRows.ts'
import type { Sweep } from '#scripts/optimizer/sweep/sweepStrategy.ts'
import type { WalkForwardResult } from '#scripts/optimizer/walk-forward/WalkForwardResult.ts'
import { RankingTable, type RankingColumn } from '#scripts/ranking/RankingTable.tsx'
import { formatFigure, formatPercent, formatSignedPercent } from '#scripts/report/reportFormat.ts'
import { Figure } from './Figure.tsx'
import './OptimizerResultsPanel.css'

/**
 * Limits the table alone; its title still counts all results. With 100 results there is no footer
 * about the limit, with 101 there is.
 */
const MAX_LISTED_ROWS = 100
/**
 * Used for both the box and the tallest bar, so a full bar exactly fills the box.
 */
const HISTOGRAM_HEIGHT_PX = 32
/** Generous widths of a character in the table, and the room for the gap between columns and the sort arrow. */
const NARROW_CHARACTER_PX = 7
const WIDE_CHARACTER_PX = 13
const COLUMN_GAP_PX = 24
/**
 * The limit includes the gap. A text of 19 narrow characters gives 19 * 7 + 24 = 157 and fits,
 * while 20 give 164 and are cut to 160.
 */
const MAX_COLUMN_WIDTH_PX = 160

/**
 * Each id is at once a field of `SweepRow`, a sort key and a column id, so `ResultsTable` can read
 * `row[id]` directly. The labels are translation keys, because `t` comes from a hook and is not
 * available at module level. The order here is the order of the columns.
 */
const METRIC_COLUMNS: { id: SweepSortKey; label: string; format: (value: number) => string }[] = [
  { id: 'totalReturnPct', label: 'scriptStudio.common.returnPct', format: formatSignedPercent },
  { id: 'winRate', label: 'scriptStudio.common.winRate', format: (value) => formatPercent(value, 1) },
  {
    id: 'maxDrawdownPct',
    label: 'scriptStudio.panels.optimizer.drawdownShort',
    format: (value) => formatPercent(value, 2),
  },
  { id: 'sharpeRatio', label: 'scriptStudio.common.sharpe', format: (value) => formatFigure(value, 2) },
  { id: 'totalTrades', label: 'scriptStudio.common.tradeCount', format: formatCount },
]

/**
 * A cell of the ranking table may also be an element, but here it has to be a string, because
 * `widthOf` measures its length.
 */
type SweepColumn = Omit<RankingColumn<SweepRow>, 'cell'> & { cell: (row: SweepRow) => string }

interface OptimizerResultsPanelProps {
  sortedResults: readonly SweepRow[]
  /**
   * Must be the same object as the one in `sortedResults`: the table marks the selected row with
   * `===`, so an equal copy would mark none. When undefined, the heading with its buttons and the
   * best values are left out.
   */
  bestResult: SweepRow | undefined
  sortKey: SweepSortKey
  sortAsc: boolean
  sweep: Sweep
  /**
   * When false, a notice appears and asking is disabled with a hint to run again. Applying the
   * best values stays possible.
   */
  resultCurrent: boolean
  /** A question closes the dialog, which would end what runs. */
  isBusy: boolean
  /** The check on unseen bars, while it belongs to these results. */
  walkForward: WalkForwardResult | undefined
  onSort: (key: SweepSortKey) => void
  onApplyBestParams: (params: ParamValues) => void
  /** A question has been asked, and the agent's panel must not stay covered. */
  onAsked: () => void
}

export function OptimizerResultsPanel(props: OptimizerResultsPanelProps) {
  const { sweep, sortedResults, bestResult, resultCurrent, isBusy, walkForward, onApplyBestParams, onAsked } = props
  const { t } = useI18n()
  return (
    <section className="optimizer-results">
      {!resultCurrent && <InlineNotice tone="neutral">{t('scriptStudio.panels.optimizer.outdated')}</InlineNotice>}
      {bestResult && (
        <header className="optimizer__heading">
          <h3>{t('scriptStudio.panels.optimizer.bestParams')}</h3>
          <p>{t('scriptStudio.panels.optimizer.bestCaveat')}</p>
          <AskAiButton
            scene="backtest.optimize"
            size="sm"
            target={resultCurrent ? undefined : t('askAi.prompt.rerunOptimization')}
            disabled={!resultCurrent || isBusy}
            onAsk={() => askAboutSweep({ sweep, best: bestResult, sortedRows: sortedResults, walkForward }, onAsked)}
          />
          <Button
            size="sm"
            aria-label={t('scriptStudio.panels.optimizer.applyBestAria')}
            onClick={() => onApplyBestParams(bestResult.params)}
          >
            {t('scriptStudio.panels.optimizer.applyToScript')}
          </Button>
        </header>
      )}
      <div className="optimizer-results__best">
        {bestResult && <BestValues paramRanges={sweep.paramRanges} best={bestResult} />}
        <ReturnHistogram rows={sortedResults} />
      </div>
      <ResultsTable {...props} />
    </section>
  )
}

/**
 * Follows the order of `paramRanges` and looks each value up in `best.params` by the title of the
 * input. The title is also the React key, so titles have to be distinct within a sweep.
 */
function BestValues({ paramRanges, best }: { paramRanges: readonly ParamRow[]; best: SweepRow }) {
  const { t } = useI18n()
  return (
    <>
      <ul>
        {paramRanges.map(({ title }) => (
          <li key={title}>
            {title} <b>{formatParamValue(paramRanges, title, best.params[title])}</b>
          </li>
        ))}
      </ul>
      <Figure label={t('scriptStudio.common.returnPct')} sign={best.totalReturnPct}>
        {formatSignedPercent(best.totalReturnPct)}
      </Figure>
      <Figure label={t('scriptStudio.panels.optimizer.metricSharpeShort')}>{formatFigure(best.sharpeRatio, 2)}</Figure>
      <Figure label={t('scriptStudio.common.winRate')}>{formatPercent(best.winRate, 1)}</Figure>
      <Figure label={t('scriptStudio.common.tradeCount')}>{formatCount(best.totalTrades)}</Figure>
    </>
  )
}

function ReturnHistogram({ rows }: { rows: readonly SweepRow[] }) {
  const { t } = useI18n()
  const { lowest, highest, buckets } = buildReturnHistogram(rows)
  // The floor of 1 keeps the division below from being 0 / 0 when every bucket is empty, which
  // would give a height of NaN. With counts of 2, 8 and 4 the largest is 8, and the bars become 8,
  // 32 and 16 px high.
  const largest = Math.max(1, ...buckets.map(({ count }) => count))
  return (
    <figure className="optimizer-histogram">
      <figcaption>{t('scriptStudio.charts.returnDistribution')}</figcaption>
      <div className="optimizer-histogram__bars" style={{ height: HISTOGRAM_HEIGHT_PX }}>
        {buckets.map(({ count, isPositive }, index) => (
          <span
            key={index}
            data-positive={isPositive}
            data-filled={count > 0}
            style={{ height: (count / largest) * HISTOGRAM_HEIGHT_PX }}
          />
        ))}
      </div>
      <span>{formatSignedPercent(lowest, 0)}</span>
      <span>{formatSignedPercent(highest, 0)}</span>
    </figure>
  )
}

function ResultsTable(props: OptimizerResultsPanelProps) {
  const { sortedResults, bestResult, sortKey, sortAsc, onSort } = props
  const { paramRanges } = props.sweep
  const { t } = useI18n()
  const title = t('scriptStudio.panels.optimizer.resultsTitle', { count: formatCount(sortedResults.length) })
  // Cutting after the sort means that these are the leading rows under the current key and
  // direction, so another sort can bring other rows into the list.
  const rows = sortedResults.slice(0, MAX_LISTED_ROWS)
  // The inputs come first, then the metrics. The prefix `input:` keeps an input that a script
  // calls `winRate` apart from the metric with that id. Only the metrics are marked as sortable,
  // and the cast to `SweepSortKey` in `onSort` relies on that, since an `input:` id is no sort
  // key.
  const columns: SweepColumn[] = [
    ...paramRanges.map(({ title: name }) => ({
      id: `input:${name}`,
      title: name,
      cell: ({ params }: SweepRow) => formatParamValue(paramRanges, name, params[name]),
    })),
    ...METRIC_COLUMNS.map(({ id, label, format }) => ({
      id,
      title: t(label),
      cell: (row: SweepRow) => format(row[id]),
      signOf: id === 'totalReturnPct' ? (row: SweepRow) => row.totalReturnPct : undefined,
      isSortable: true,
      sortLabel: t('scriptStudio.panels.optimizer.sortByAria', { label: t(label) }),
    })),
  ]
  // The note about lost capital looks at the listed rows alone, so such a row beyond the limit
  // does not bring it up.
  return (
    <>
      <header className="optimizer__heading">
        <h3>{title}</h3>
      </header>
      <RankingTable
        label={title}
        className="optimizer__table optimizer-results__table"
        columns={columns.map((column) => ({ ...column, widthPx: widthOf(column, rows) }))}
        rows={rows}
        isUnranked={isCapitalLost}
        isSelected={(row) => row === bestResult}
        sort={{ columnId: sortKey, ascending: sortAsc }}
        onSort={(columnId) => onSort(columnId as SweepSortKey)}
      />
      {rows.some(isCapitalLost) && (
        <p className="optimizer-results__footer">{t('scriptStudio.panels.optimizer.capitalLostRows')}</p>
      )}
      {sortedResults.length > MAX_LISTED_ROWS && (
        <p className="optimizer-results__footer">
          {t('scriptStudio.panels.optimizer.footerLimit', { max: MAX_LISTED_ROWS })}
        </p>
      )}
    </>
  )
}

/** The titles are the script's own, and a return may have any number of digits. */
function widthOf({ title, cell }: SweepColumn, rows: readonly SweepRow[]): number {
  // The title is measured along with the cells, so there is a width to take the maximum of even
  // without rows. A longest text of `+12.00%` gives 7 * 7 + 24 = 73 px.
  const widthsPx = [title, ...rows.map(cell)].map((text) => {
    // Counts UTF-16 units from the CJK radicals up to the full-width forms, in step with
    // `text.length`. Surrogates fall into this range too, so an emoji made of one pair counts as
    // two wide characters, 26 px. `match` returns null when nothing is found, hence the fallback
    // to 0.
    const wideCount = text.match(/[\u2E80-\uFFEF]/g)?.length ?? 0
    return wideCount * WIDE_CHARACTER_PX + (text.length - wideCount) * NARROW_CHARACTER_PX
  })
  return Math.min(Math.max(...widthsPx) + COLUMN_GAP_PX, MAX_COLUMN_WIDTH_PX)
}
