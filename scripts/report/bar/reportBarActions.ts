import type { ComponentType } from 'react'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'

export interface ReportBarAction {
  id: string
  /** A ghost button of size "sm", together with whatever it opens. */
  Control: ComponentType<{ result: BacktestReport; isRunning: boolean }>
}

/** The buttons that follow the rules in the report's bar. */
export const REPORT_BAR_ACTIONS: ReportBarAction[] = []
