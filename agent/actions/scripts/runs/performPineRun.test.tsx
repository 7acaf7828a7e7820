import { expect, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { COIN, mountChart } from '#chart/host/mountChart.testing.tsx'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { performPineRun } from './performPineRun.ts'

test('in a replay, a script runs on the bars that have closed there', async () => {
  vi.stubGlobal('Worker', AnsweringWorker)
  await mountChart(generateBars({ count: 100, intervalMs: DAY_MS }), { useWorker: false })
  useAppStore.getState().setCurrentSymbol({ ...COIN, instrumentId: 'coin' })
  useAppStore.getState().setReplayMode(true)
  const barCount = async (phase: number) => {
    useAppStore.getState().setReplayIndex(50, phase)
    const series = chartSeriesOf(useAppStore.getState(), 0)!
    const context = { ...series, chartId: 'chart-0', visibleFromMs: 0, visibleToMs: 1, replayCutoffMs: 1 }
    const outcome = await performPineRun({
      turn: { context } as ActionTurn,
      script: { code: 'indicator("Mine")\nplot(close)' },
      run: { sourceSha256: 'a'.repeat(64), target: 'sandbox', mode: 'run' },
      objectId: 'draft',
      signal: new AbortController().signal,
    })
    return 'pineRun' in outcome ? outcome.pineRun?.barCount : outcome
  }
  await expect.poll(() => barCount(1)).toBe(50)
  await expect.poll(() => barCount(3)).toBe(51)
})
