/*
 * Turns the result of a script run into the body of a card and into a one-line summary. A
 * backtest's figures take the place of the plots, and errors, the bar count and warnings are shown
 * around them. The figures of both kinds pass through one formatter, which also stands in for
 * missing values. The summary stays empty unless the run ended well, so a caller can drop it.
 */
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import type { PineRunResult } from '#packages/core/agent/actions/scriptActions.ts'
import { formatPlainNumber, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import './RunFigures.css'

type Figures = NonNullable<PineRunResult['backtest']>

const PLOT_DECIMALS = 8
/** More lines than these would bury the rest of the card. */
const MAX_SHOWN_PLOTS = 8

/**
 * The order here is the order of the rows, and each name is also the last part of its label's
 * translation key. A figure without an entry, such as annualizedReturn, is not shown.
 */
const METRICS: { name: keyof Figures; form: 'change' | 'percent' | 'number' }[] = [
  { name: 'totalTrades', form: 'number' },
  { name: 'totalReturnPct', form: 'change' },
  { name: 'buyHoldReturnPct', form: 'change' },
  { name: 'maxDrawdownPct', form: 'percent' },
  { name: 'winRate', form: 'percent' },
  { name: 'profitFactor', form: 'number' },
  { name: 'sharpeRatio', form: 'number' },
  { name: 'avgHoldingBars', form: 'number' },
]

/** What the run of a script has shown: its errors, the figures of a backtest, or the last values of its lines. */
export function RunFigures({ result }: { result: PineRunResult }) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  const { errors, backtest, plots, warnings, interval, barCount } = result
  // With a backtest the plots are left out altogether. Without one, the first eight plots are
  // listed; with no plots either, the list is empty and no dl is rendered.
  const shown = backtest
    ? METRICS.map(({ name, form }) => ({
        label: t(`chartAgent.pineRun.metric.${name}`),
        value: figureText(backtest[name], form),
      }))
    : plots.slice(0, MAX_SHOWN_PLOTS).map(({ name, last }) => ({ label: name, value: figureText(last, 'number') }))
  return (
    <>
      {errors.map(({ line, message }, index) => (
        <p key={index} className="action-card__error">
          <span>{line === undefined ? message : t('scriptingUi.chart.errorAtLine', { line, message })}</span>
        </p>
      ))}
      {shown.length > 0 && (
        <dl className="run-figures">
          {shown.map(({ label, value }, index) => (
            <div key={index}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      <p className="action-card__note">
        {t('chartAgent.pineRun.summary', { interval: timeframeLabel(interval), bars: barCount })}
      </p>
      {backtest && <p className="action-card__note">{t('chartAgent.backtest.disclaimer')}</p>}
      {warnings.map((warning) => (
        <p key={warning} className="action-card__note">
          {warning}
        </p>
      ))}
    </>
  )
}

/** The outcome in one line, for the card's summary. Why a run has failed is told by the action's status. */
export function useRunSummary(): (result: PineRunResult | undefined) => string {
  const { t } = useI18n()
  return (result) => {
    // Covers a result that is not there yet as well as a failed run.
    if (result?.status !== 'ok') return ''
    const { backtest } = result
    if (!backtest) return t('chartAgent.pineRun.status.ok')
    return t('chartAgent.pineRun.backtestSummary', {
      trades: backtest.totalTrades,
      returnPct: formatChartPercent(backtest.totalReturnPct),
    })
  }
}

/**
 * In English, 14.2 becomes "+14.20%" as a change, 9.3 becomes "9.3%" as a percent, and null
 * becomes "--" in any form.
 */
function figureText(value: number | null, form: 'change' | 'percent' | 'number'): string {
  if (value === null) return MISSING_NUMBER
  if (form === 'change') return formatChartPercent(value)
  const text = withRealMinus(formatPlainNumber(value, PLOT_DECIMALS))
  return form === 'percent' ? `${text}%` : text
}
