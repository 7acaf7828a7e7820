import * as formulas from '#chart/indicators/engine/indicatorFormulas.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { buildTechnicalReport } from './buildTechnicalReport.ts'
import { computeReportIndicators } from './ReportIndicators.ts'

const bars = randomWalk(300)
/** The page sends figures alone, and the words come from the service. */
const words = { translate: (key: string) => key, priceText: String }

/** It runs on the page's thread when the user sends a question. */
await compareSpeed({
  name: 'a technical report on 300 bars, against computing its indicators once',
  goal: 8,
  subject: () => buildTechnicalReport(bars, { formulas, ...words }),
  baseline: () => computeReportIndicators(bars, formulas),
})
