/*
 * Mounts components that each select one part of the store, then changes a price on one chart and
 * checks that only the reader of that chart's session renders again.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { barAt, usStock, workspace } from '#state/workspace/workspace.testing.ts'

test('a new price renders only what reads that session', async () => {
  const rendered: string[] = []
  const note = (name: string) => rendered.push(name)
  function Reader({ name, select }: { name: string; select: (state: AppState) => unknown }) {
    useAppStore(select)
    note(name)
    return null
  }
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setCurrentSymbol(usStock('MSFT'))
  // The patch below has the same time, so it corrects this bar instead of adding one.
  workspace().replaceChartSessionCandles('chart-0', [barAt(1)])
  await render(
    <>
      {['chart-0', 'chart-1', 'chart-8'].map((id) => (
        <Reader key={id} name={id} select={(state) => state.getChartSession(id)} />
      ))}
      <Reader name="symbol" select={(state) => state.getChartSession('chart-0').symbol} />
    </>,
  )
  // Forgets the renders of the mount, so that only those caused by the patch count.
  rendered.length = 0
  workspace().patchChartSessionTail('chart-0', [barAt(1, 11)])
  await expect.poll(() => rendered).toEqual(['chart-0'])
})
