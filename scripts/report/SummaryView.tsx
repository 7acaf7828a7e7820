/*
 * Renders the result column of a report: the headline return with its score, the capital line and
 * a list of key figures. The figures are read from the metrics and starting equity of `view`,
 * which belong to the chosen date window. `result` itself serves for the look-ahead flag and the
 * question to the AI. The display mode switches the headline and the maximum drawdown between
 * percent and money, while the other rows keep one unit.
 */
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useBacktestAsk } from '#scripts/ask/useBacktestAsk.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { Fact } from './ReportColumns.tsx'
import {
  formatFigure,
  formatPercent,
  formatSignedPercent,
  type DisplayMode,
  type ReportFormat,
} from './reportFormat.ts'
import { scoreBacktest } from './scoreBacktest.ts'
import type { BacktestWindowAnalysis } from './window/sliceBacktestResult.ts'

/**
 * BacktestReportView spreads one object of this shape into both SummaryView and ChartsView, so a
 * new field here has to be filled there and reaches both columns.
 */
export interface WindowViewProps {
  result: BacktestReport
  view: BacktestWindowAnalysis
  /**
   * In the summary this changes the wording alone, from principal and total assets to the start
   * and end of the window. The amounts come from `view` either way.
   */
  viewSliceActive: boolean
  displayMode: DisplayMode
  format: ReportFormat
}

export function SummaryView({ result, view, viewSliceActive, displayMode, format }: WindowViewProps) {
  const { t } = useI18n()
  const { metrics, initialEquity } = view
  // `totalReturn` is an amount of money, unlike `totalReturnPct`, which is why it can be added to
  // the starting equity below.
  const { totalReturn, winTrades: wins, lossTrades: losses, flatTrades: flats } = metrics
  // `score` may be missing, so it is read behind `scored` alone, where the `!` relies on that
  // check.
  const { scored, grade, score, tone } = scoreBacktest(metrics, { knowsFuture: result.hasUnsafeLookahead })
  // Headline, grade and profit row share this sign. It follows the tone of the score, and each
  // tone other than 'positive' takes the colour of a fall.
  const sign = tone === 'positive' ? 1 : -1
  const isPercent = displayMode === 'percent'
  // `available` decides whether the button exists, together with at least one trade in the window.
  // Without `current` the button stays visible but disabled, and its target becomes the prompt to
  // run the backtest again.
  const { available, current, ask } = useBacktestAsk(result, view)
  const whyUnscored = result.hasUnsafeLookahead
    ? 'scriptStudio.summary.unscoredLookahead'
    : 'scriptStudio.summary.unscoredTooltip'
  // With 10000 at the start and a return of -250, the capital line ends at 9750 and the first row
  // is labelled a loss of 250, its minus dropped because the label already says it. A return of 0
  // counts as a profit. Flat trades add a note to the win rate: 6 wins, 3 losses and 1 flat trade
  // give a count of 9 there, while the note on the trade count lists all three numbers.
  return (
    <div className="report-summary">
      <div className="report-summary__head">
        <strong data-sign={sign}>
          {isPercent ? formatSignedPercent(metrics.totalReturnPct) : format.signedMoney(totalReturn)}
        </strong>
        {scored ? (
          <span className="report-dim">
            <b data-sign={sign}>{grade}</b> {t('scriptStudio.summary.scoreSuffix', { score: score! })}
          </span>
        ) : (
          <Tooltip content={t(whyUnscored)}>
            <span className="report-dim">{t('scriptStudio.summary.unscored')}</span>
          </Tooltip>
        )}
        {available && metrics.totalTrades > 0 && (
          <AskAiButton
            mark
            scene="backtest.summary"
            target={current ? undefined : t('askAi.prompt.rerunBacktest')}
            disabled={!current}
            onAsk={() => ask('backtest.summary')}
          />
        )}
      </div>
      <p className="report-summary__capital">
        <span>
          {t(viewSliceActive ? 'scriptStudio.summary.windowStart' : 'scriptStudio.summary.principal')}{' '}
          {format.money(initialEquity)} →
        </span>{' '}
        <b>
          {t(viewSliceActive ? 'scriptStudio.summary.windowEnd' : 'scriptStudio.summary.totalAssets')}{' '}
          {format.money(initialEquity + totalReturn)}
        </b>
      </p>
      <dl>
        <Fact
          label={t(totalReturn >= 0 ? 'scriptStudio.summary.profit' : 'scriptStudio.summary.lossLabel')}
          value={totalReturn >= 0 ? format.signedMoney(totalReturn) : format.money(-totalReturn)}
          sign={sign}
        />
        <Fact
          label={t('scriptStudio.common.maxDrawdown')}
          value={isPercent ? formatPercent(metrics.maxDrawdownPct) : format.money(metrics.maxDrawdown)}
          isKey
        />
        <Fact
          label={t('scriptStudio.common.winRate')}
          value={formatPercent(metrics.winRate, 1)}
          note={flats > 0 && t('scriptStudio.summary.decisiveStats', { count: wins + losses })}
        />
        <Fact label={t('scriptStudio.summary.profitFactorLabel')} value={formatFigure(metrics.profitFactor, 2)} />
        <Fact
          label={t('scriptStudio.summary.tradeCountLabel')}
          value={formatFigure(metrics.totalTrades, 0)}
          note={
            flats > 0
              ? t('scriptStudio.summary.winLossFlat', { wins, losses, flats })
              : t('scriptStudio.summary.winLoss', { wins, losses })
          }
        />
        <Fact label={t('scriptStudio.summary.sharpeShort')} value={formatFigure(metrics.sharpeRatio, 2)} />
        <Fact label={t('scriptStudio.summary.annualizedShort')} value={formatPercent(metrics.annualizedReturn, 1)} />
      </dl>
    </div>
  )
}
