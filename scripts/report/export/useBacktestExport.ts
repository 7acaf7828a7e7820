/*
 * Turns a finished backtest into a CSV download and tells the user how it went. The caller's
 * choice picks an entry of `FILES`, whose builder makes the text; that goes into a Blob and on to
 * `saveFile`. An error thrown on the way is logged and shown as a failure.
 */
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { saveFile } from '#app/platform/saveFile.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { buildReportCsv, buildTradesCsv } from './backtestCsv.ts'

const log = createLogger('BacktestExport')

/**
 * Both builders are called with the result and the script's name; `buildTradesCsv` simply ignores
 * the second.
 */
const FILES = {
  trades: { name: 'trades', build: buildTradesCsv, doneKey: 'scriptStudio.backtestExport.tradesExported' },
  report: { name: 'backtest-report', build: buildReportCsv, doneKey: 'scriptStudio.backtestExport.reportExported' },
}

/** An export holds the whole run, whatever window the report shows. `scriptName` tells whose run it was. */
export function useBacktestExport(result: BacktestReport | null | undefined, scriptName: () => string) {
  function exportReport(tradesOnly: boolean): void {
    if (!result) return
    const { name, build, doneKey } = tradesOnly ? FILES.trades : FILES.report
    try {
      const file = new Blob([build(result, scriptName())], { type: 'text/csv;charset=utf-8' })
      saveFile(file, `${name}-${Date.now()}.csv`)
      notify.success(t(doneKey))
    } catch (error) {
      log.error('Export failed:', error)
      notify.error(t('scriptStudio.backtestExport.exportFailed'))
    }
  }
  return { exportReport }
}
