/*
 * Shows the outcome of an indicator's run as a status bar above three columns: counts, latest
 * values and the console. `IndicatorRunReport` filters out the hidden plots once and hands the
 * rest to `LatestValues` and their number to `Counts`, so both speak of the same plots. `Counts`
 * also lists errors and engine warnings, and gives a hint when a run without errors drew nothing.
 * The components keep no state of their own; all they show is derived from the result.
 */
import type { ReactNode } from 'react'
import { readText } from '#app/i18n/i18n.ts'
import { decimalsToTell, MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { PinePlotOutput } from '#packages/core/scripts/pineOutputs.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { explainDiagnostic, locateDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import { engineWarningsOf } from '#scripts/run/engineWarnings.ts'
import { Fact, ReportColumns, type ReportColumn } from '#scripts/report/ReportColumns.tsx'
import { formatFigure } from '#scripts/report/reportFormat.ts'
import './IndicatorRunReport.css'

interface IndicatorRunReportProps {
  result: PineScriptResult
  /** The studio's console. */
  console: ReactNode
  /**
   * Shown beside the console's title. Zero is turned into `undefined` below, so that no count is
   * passed for an empty console.
   */
  logCount: number
}

/** What an indicator's run produced. It fills its parent, which is a flex column. */
export function IndicatorRunReport({ result, console, logCount }: IndicatorRunReportProps) {
  const { t } = useI18n()
  const hasErrors = result.errors.length > 0
  // Hidden plots are neither counted nor listed, so a script whose plots are all hidden can still
  // get the hint that it drew nothing.
  const plots = result.plots.filter(({ hidden }) => !hidden)
  // Says whether the script draws over the main chart or in a pane of its own. It is shown only
  // when the run had no errors; otherwise the bar says that the output is incomplete.
  const placeKey = result.meta.overlay
    ? 'scriptStudio.summary.indicator.drawnToMain'
    : 'scriptStudio.summary.indicator.drawnToSub'
  const columns: ReportColumn[] = [
    {
      key: 'result',
      title: t('scriptStudio.report.colResult'),
      content: <Counts result={result} plotCount={plots.length} />,
    },
    { key: 'values', title: t('scriptStudio.summary.indicator.latestValues'), content: <LatestValues plots={plots} /> },
    { key: 'console', title: t('scriptStudio.panels.console'), count: logCount || undefined, content: console },
  ]
  // `data-failed` is `undefined` rather than `false` on success, because React writes `false` into
  // a data attribute as text and a selector for the bare attribute would still match.
  return (
    <div className="report" data-testid="indicator-report">
      <div className="report-bar" aria-live="polite">
        <span className="indicator-report__status" data-failed={hasErrors || undefined}>
          {t(hasErrors ? 'scriptStudio.summary.indicator.runFailed' : 'scriptStudio.summary.indicator.runSucceeded')}
        </span>
        <span>{result.meta.title || t('scriptStudio.summary.indicator.unnamed')}</span>
        <span className="report-bar__meta">
          {t(hasErrors ? 'scriptStudio.summary.indicator.incomplete' : placeKey)}
        </span>
      </div>
      <ReportColumns label={t('scriptStudio.summary.indicator.metricsAria')} columns={columns} />
    </div>
  )
}

/**
 * `plotCount` comes from the parent because `result.plots` still contains the hidden ones.
 */
function Counts({ result, plotCount }: { result: PineScriptResult; plotCount: number }) {
  const { t } = useI18n()
  // Candle plots and line fills may be absent from a result. Without the empty lists the sum below
  // would fail on `length`.
  const { plotCandles = [], hlines, lines, linefills = [], boxes, labels, tables, errors, logs } = result
  const warnings = engineWarningsOf(logs).map(readText)
  const others = [plotCandles, hlines, lines, linefills, boxes, labels, tables]
  // The sum starts from the visible plots: 2 plots, 3 lines and 1 label make 6. Shapes are left
  // out, as they are counted by signal.
  const outputCount = others.reduce((sum, list) => sum + list.length, plotCount)
  // A shape has one condition per bar, and each bar where it holds is a signal. Conditions of
  // true, false, true and of false, true make 3 signals from two shapes.
  const signalCount = result.shapes.reduce((sum, { conditions }) => sum + conditions.filter(Boolean).length, 0)
  // The closing hint needs errors, outputs and signals all at zero; alert events do not enter that
  // sum. The elapsed time has one decimal below 10 ms and none from there on.
  return (
    <div className="report-summary">
      {errors.length > 0 && (
        <div role="alert" className="indicator-report__errors">
          <b>{t('scriptStudio.summary.indicator.runError')}</b>
          {errors.map(locateDiagnostic).map((error, index) => (
            <p key={index}>
              {error.line !== undefined && t('scriptStudio.summary.indicator.linePrefix', { line: error.line })}
              {explainDiagnostic(error)}
            </p>
          ))}
        </div>
      )}
      {warnings.length > 0 && (
        <div role="status" className="indicator-report__warnings">
          {warnings.map((warning) => (
            <p key={warning}>{warning}</p>
          ))}
        </div>
      )}
      <dl aria-label={t('scriptStudio.summary.indicator.metricsAria')}>
        <Fact label={t('scriptStudio.summary.indicator.plotOutput')} value={formatFigure(outputCount, 0)} />
        <Fact label={t('scriptStudio.summary.indicator.shapeSignals')} value={formatFigure(signalCount, 0)} />
        <Fact
          label={t('scriptStudio.summary.indicator.alertEvents')}
          note={result.alertEvents.length > 0 && t('scriptStudio.summary.indicator.alertEventsSilent')}
          value={formatFigure(result.alertEvents.length, 0)}
        />
        <Fact
          label={t('scriptStudio.summary.indicator.elapsed')}
          value={`${formatFigure(result.executionTime, result.executionTime < 10 ? 1 : 0)} ms`}
        />
      </dl>
      {errors.length + outputCount + signalCount === 0 && (
        <p className="indicator-report__hint">{t('scriptStudio.summary.indicator.noDrawableOutput')}</p>
      )}
    </div>
  )
}

function LatestValues({ plots }: { plots: PinePlotOutput[] }) {
  const { t } = useI18n()
  if (plots.length === 0) return <p className="report-note">{t('scriptStudio.summary.indicator.noValue')}</p>
  return (
    <table className="report-table indicator-report__values">
      <tbody>
        {plots.map(({ title, color, values }, index) => {
          // Drops NaN, infinities and nulls, so the value shown is the last finite one and not
          // necessarily that of the last bar. Values of NaN, 1.5, 2 and NaN give a count of 2 and
          // a latest value of 2.
          const valid = values.filter(Number.isFinite)
          return (
            <tr key={index}>
              <td>
                <span className="indicator-report__swatch" style={{ backgroundColor: color }} />
                {title || t('scriptStudio.summary.indicator.curveN', { index: index + 1 })}
              </td>
              <td className="report-table__figure report-dim">
                {t('scriptStudio.summary.indicator.validValues', { count: valid.length })}
              </td>
              <td className="report-table__figure">{formatValue(valid.at(-1))}</td>
            </tr>
          )
        })}
      </tbody>
    </table>
  )
}

/**
 * Gets `undefined` when a plot had no finite value at all, and then writes the sign for a missing
 * number.
 */
function formatValue(value: number | undefined): string {
  if (value === undefined) return MISSING_NUMBER
  // Zero gets two decimals directly. For other values `decimalsToTell` chooses how many are
  // needed.
  return formatFigure(value, value === 0 ? 2 : decimalsToTell(value, 2))
}
