/*
 * Shows how the values chosen on one stretch of bars did on the bars after it: scores on top, the
 * combined unseen figures, a row for each window, then advice and a summary in words. Everything
 * is derived from the `result` prop, and no state is kept here. Two checks decide where a
 * placeholder stands in for a number: too few trades in the whole result blank the scores, and a
 * window without chosen values blanks its own cells.
 */
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { formatCount, MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { askAboutWalkForward } from '#scripts/ask/askAboutOptimization.ts'
import type { Sweep } from '#scripts/optimizer/sweep/sweepStrategy.ts'
import type { WalkForwardResult, WalkForwardWindowResult } from '#scripts/optimizer/walk-forward/WalkForwardResult.ts'
import {
  buildWalkForwardRecommendations,
  buildWalkForwardSummary,
  hasTooFewTrades,
  HIGH_DECAY,
} from '#scripts/optimizer/walk-forward/walkForwardVerdict.ts'
import { RankingTable, type RankingColumn } from '#scripts/ranking/RankingTable.tsx'
import { formatFigure, formatPercent, formatSignedPercent } from '#scripts/report/reportFormat.ts'
import { Figure } from './Figure.tsx'
import './WalkForwardPanel.css'

const COLUMN_WIDTH_PX = 96
/**
 * Both limits are inclusive and are compared with the unrounded percent: 70 is `success`, 40 is
 * `warning`, and anything lower is `danger`.
 */
const GOOD_PERCENT = 70
const FAIR_PERCENT = 40

/**
 * The helper functions below are hoisted, but they run while this array is being built, so
 * `COLUMN_WIDTH_PX` has to be declared above it. The titles are translation keys, which the panel
 * replaces with text on each render; the ids stay the same in every language.
 */
const WINDOW_COLUMNS: RankingColumn<WalkForwardWindowResult>[] = [
  { id: 'params', title: 'scriptStudio.panels.wf.thBestParams', cell: (row) => <BestParams {...row} /> },
  returnColumn('scriptStudio.panels.wf.thIsReturn', 'inSampleMetrics'),
  returnColumn('scriptStudio.panels.wf.thOosReturn', 'outOfSampleMetrics'),
  sharpeColumn('scriptStudio.panels.wf.thIsSharpe', 'inSampleMetrics'),
  sharpeColumn('scriptStudio.panels.wf.thOosSharpe', 'outOfSampleMetrics'),
  {
    id: 'decay',
    title: 'scriptStudio.panels.wf.thDecay',
    widthPx: COLUMN_WIDTH_PX,
    // The decay is a fraction, so 0.83 is shown as 83.0%. It needs both chosen values and at least
    // one unseen trade, otherwise the placeholder appears. `|| undefined` drops the attribute when
    // the decay is not high; React would write `false` out as `data-bad="false"`, and a selector
    // for the bare attribute would still match it.
    cell: ({ sharpDecay, bestParams, outOfSampleTrades }) =>
      bestParams && outOfSampleTrades > 0 ? (
        <span data-bad={sharpDecay > HIGH_DECAY || undefined}>{formatPercent(sharpDecay * 100, 1)}</span>
      ) : (
        MISSING_NUMBER
      ),
  },
]

interface WalkForwardPanelProps {
  /** The one whose ranges were validated. */
  sweep: Sweep
  result: WalkForwardResult
  resultCurrent: boolean
  /** A question closes the dialog, which would end what runs. */
  isBusy: boolean
  /** A question has been asked, and the agent's panel must not stay covered. */
  onAsked: () => void
}

/**
 * The table, the advice and the summary are shown even for an outdated result. The button for a
 * question needs at least one window with chosen values, and it is disabled while the result is
 * outdated or something runs.
 */
export function WalkForwardPanel({ sweep, result, resultCurrent, isBusy, onAsked }: WalkForwardPanelProps) {
  const { t } = useI18n()
  const { aggregatedOOSMetrics: unseen, avgSharpeDecay } = result
  // Governs the four figures in the first group, including the mark for a high mean decay. The
  // combined unseen figures below it are plain measurements and are shown either way.
  const isJudged = !hasTooFewTrades(result)
  return (
    <div className="walk-forward">
      {!resultCurrent && <InlineNotice tone="neutral">{t('scriptStudio.panels.wf.outdated')}</InlineNotice>}
      <div className="walk-forward__figures">
        <ScoreGauge
          label={t('scriptStudio.panels.wf.consistency')}
          score={isJudged ? result.consistencyScore : undefined}
        />
        <ScoreGauge
          label={t('scriptStudio.panels.wf.paramStability')}
          score={isJudged ? result.paramStability : undefined}
        />
        <Figure label={t('scriptStudio.panels.wf.efficiency')}>
          {isJudged ? formatFigure(result.efficiencyRatio, 2) : MISSING_NUMBER}
        </Figure>
        <Figure label={t('scriptStudio.panels.wf.avgDecay')} isBad={isJudged && avgSharpeDecay > HIGH_DECAY}>
          {isJudged ? formatPercent(avgSharpeDecay * 100, 1) : MISSING_NUMBER}
        </Figure>
      </div>
      <h4>{t('scriptStudio.panels.wf.oosAgg')}</h4>
      <div className="walk-forward__figures">
        <Figure label={t('scriptStudio.common.returnPct')} sign={unseen.totalReturnPct}>
          {formatSignedPercent(unseen.totalReturnPct)}
        </Figure>
        <Figure label={t('scriptStudio.panels.optimizer.metricSharpeShort')}>
          {formatFigure(unseen.sharpeRatio, 2)}
        </Figure>
        <Figure label={t('scriptStudio.common.winRate')}>{formatPercent(unseen.winRate, 1)}</Figure>
        <Figure label={t('scriptStudio.panels.wf.drawdownShort')}>{formatPercent(unseen.maxDrawdownPct, 2)}</Figure>
        <Figure label={t('scriptStudio.panels.wf.tradesShort')}>{formatCount(unseen.totalTrades)}</Figure>
      </div>
      <RankingTable
        label={t('scriptStudio.panels.wf.thWindow')}
        className="optimizer__table"
        columns={WINDOW_COLUMNS.map((column) => ({ ...column, title: t(column.title) }))}
        rows={result.windows}
      />
      <h4>{t('scriptStudio.panels.wf.recsTitle')}</h4>
      <ul>
        {buildWalkForwardRecommendations(result, t).map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
      <p>{buildWalkForwardSummary(result, t)}</p>
      {result.windows.some(({ bestParams }) => bestParams) && (
        <AskAiButton
          scene="backtest.optimize"
          size="sm"
          target={resultCurrent ? undefined : t('askAi.prompt.rerunWalkForward')}
          disabled={!resultCurrent || isBusy}
          onAsk={() => askAboutWalkForward(sweep, result, onAsked)}
        />
      )}
    </div>
  )
}

/** Without a score it shows that there is none. */
function ScoreGauge({ label, score, max = 100 }: { label: string; score: number | undefined; max?: number }) {
  // Compares with undefined rather than testing for a falsy value, because 0 is a real score and
  // must appear as 0/100 with an empty bar.
  if (score === undefined) return <Figure label={label}>{MISSING_NUMBER}</Figure>
  // The cap keeps the bar inside its track if a score exceeds `max`; the printed number is not
  // capped. With `max` at 100, a score of 61 fills 61% in the `warning` tone, and 72 fills 72% in
  // `success`.
  const percent = Math.min(100, (score / max) * 100)
  const tone = percent >= GOOD_PERCENT ? 'success' : percent >= FAIR_PERCENT ? 'warning' : 'danger'
  return (
    <Figure label={label}>
      {score.toFixed(0)}
      <small>/{max}</small>
      <div className="optimizer__bar" aria-hidden>
        <div style={{ width: `${percent}%`, background: `var(--ks-ds-s-${tone})` }} />
      </div>
    </Figure>
  )
}

function BestParams({ bestParams }: WalkForwardWindowResult) {
  // A window without chosen values yields an empty string, which the fallback below turns into the
  // placeholder. `{ Length: 5, Step: 2 }` becomes `Length=5, Step=2`.
  const text = Object.entries(bestParams ?? {})
    .map(([name, value]) => `${name}=${value}`)
    .join(', ')
  return <span title={text}>{text || MISSING_NUMBER}</span>
}

/**
 * Selects which metrics of a window a column reads, so that one helper serves both the bars that
 * chose the values and the unseen ones.
 */
type Part = 'inSampleMetrics' | 'outOfSampleMetrics'

/**
 * The translation key doubles as the id, so two columns built here must not share a title.
 */
function returnColumn(title: string, part: Part): RankingColumn<WalkForwardWindowResult> {
  // Shared by the cell and the table's `signOf`, so the text and its sign come from the same
  // number. It does not look at `bestParams`, so the metrics object has to exist even for a window
  // without chosen values.
  const signOf = (row: WalkForwardWindowResult) => row[part].totalReturnPct
  return {
    id: title,
    title,
    widthPx: COLUMN_WIDTH_PX,
    cell: (row) => (row.bestParams ? formatSignedPercent(signOf(row)) : MISSING_NUMBER),
    signOf,
  }
}

function sharpeColumn(title: string, part: Part): RankingColumn<WalkForwardWindowResult> {
  return {
    id: title,
    title,
    widthPx: COLUMN_WIDTH_PX,
    // Without chosen values no run stands behind the ratio, so the placeholder is shown instead of
    // a number that would read as a result.
    cell: (row) => (row.bestParams ? formatFigure(row[part].sharpeRatio, 2) : MISSING_NUMBER),
  }
}
