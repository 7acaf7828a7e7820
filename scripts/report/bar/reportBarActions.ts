import type { ComponentType } from 'react'
import { OptimizerButton } from '#scripts/optimizer/OptimizerButton.tsx'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'

interface ReportBarAction {
  id: string
  /** A ghost button of size "sm", together with whatever it opens. */
  Control: ComponentType<{ result: BacktestReport; isRunning: boolean }>
}

/** The buttons that follow the rules in the report's bar. */
export const REPORT_BAR_ACTIONS: ReportBarAction[] = [{ id: 'optimizer', Control: OptimizerButton }]
