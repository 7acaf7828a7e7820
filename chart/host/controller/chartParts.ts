/*
 * Collects the parts that a workspace chart's engine plugs in, and puts off loading the heavier
 * ones. The marks renderer is requested as soon as the parts are made, whereas the indicator
 * painters get a loader for later use.
 */
import { importUntilLoaded } from '#app/platform/importWithRecovery.ts'
import type { ChartParts } from '#chart/engine/ChartControllerOptions.ts'
import { marksParts } from '#chart/engine/marks/marksParts.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import { INDICATOR_TOOLS, lateIndicatorParts } from '#chart/indicators/lateIndicatorParts.ts'
import { workerParts } from '#chart/worker/ChartWorkerBridge.ts'

/** Everything that plugs into the engine of a workspace chart. */
export function chartParts(): ChartParts {
  return {
    ...lateIndicatorParts(loadIndicatorPainters),
    ...marksParts(INDICATOR_TOOLS, loadMarksRenderer()),
    ...workerParts(),
    // `switchAnalyses` brings it after the first bars.
    analyses: () => undefined,
  }
}

async function loadIndicatorPainters({ hasWorker }: { hasWorker: boolean }) {
  // Only with a worker does the import wait for the first bars; without one it starts at once.
  if (hasWorker) await afterFirstBars()
  return (await importUntilLoaded(() => import('#chart/indicators/addIndicatorPainters.ts'))).addIndicatorPainters
}

async function loadMarksRenderer() {
  await afterFirstBars()
  return (await importUntilLoaded(() => import('#chart/engine/marks/MarksRenderer.ts'))).MarksRenderer
}
