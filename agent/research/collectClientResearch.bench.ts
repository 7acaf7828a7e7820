/*
 * Measures the cost of collecting a whole research snapshot against two of the computations it is
 * compared with, run directly on the same bars. The chart is opened once, before the timing, so
 * that its setup counts for neither side.
 */
import { findSupportResistance } from '#analysis/report/levels/findSupportResistance.ts'
import { buildTechnicalReport } from '#analysis/report/buildTechnicalReport.ts'
import { computeVolumeProfile } from '#chart/engine/volume-profile/computeVolumeProfile.ts'
import * as formulas from '#chart/indicators/engine/indicatorFormulas.ts'
import { walkCandles } from '#chart/indicators/engine/randomWalk.testing.ts'
import { sliceBars } from '#packages/core/bars/BarColumns.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { collectClientResearch } from './collectClientResearch.ts'
import { openResearchChart } from './researchChart.testing.ts'

const { bars, context, sources } = openResearchChart(walkCandles(10_000))
/**
 * The baseline's report reads the last 300 bars and its volume profile the last 200, so neither
 * grows with the 10,000 bars.
 */
const recent = sliceBars(bars, bars.length - 300, bars.length)
const words = { translate: (key: string) => key, priceText: String }

/** It runs when the user presses Enter. */
await compareSpeed({
  name: 'the snapshot of 10,000 bars with every analysis, against its report and its volume profile',
  goal: 1.5,
  subject: () => collectClientResearch(0, context, sources),
  baseline: () => [
    buildTechnicalReport(recent, { ...words, formulas, levels: findSupportResistance(recent) }),
    computeVolumeProfile(bars, { start: bars.length - 200 }),
  ],
})
