/*
 * Mounts a chart on generated daily bars and records, in order, what followBars publishes. The
 * test swaps the feed for one with another setting over the same 300 bars, then loads the full
 * history.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { loadBars, mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { followBars } from './followBars.ts'

const HISTORY = generateBars({ count: 500, intervalMs: DAY_MS })

beforeEach(() => openWorkspace())
afterEach(unmountCharts)

test('a result stays through a change of settings, and goes at once with its bars', async () => {
  const chart = await mountChart(HISTORY.slice(-300))
  const published: unknown[] = []
  const follow = (setting: string) =>
    followBars(chart, {
      compute: async (bars) => `${setting} ${bars.length}`,
      publish: (result) => published.push(result),
      failureMessage: 'failed',
    })
  const release = follow('old')
  await expect.poll(() => published).toEqual(['old 300'])

  // Releasing a feed publishes nothing, so the value after 'old 300' must already be the new
  // feed's.
  release()
  chart.own(follow('new'))
  await expect.poll(() => published.slice(1)).toEqual(['new 300'])

  // The full history begins at an earlier first bar, which makes it another series for followBars:
  // undefined comes first, then the result for 500 bars.
  loadBars(HISTORY)
  await expect.poll(() => published.slice(2)).toEqual([undefined, 'new 500'])
})
