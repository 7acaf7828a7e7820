/*
 * Pops a chart window out of the desktop's main window and presses the buttons of its bars. Naming
 * bars makes `pressAll` go through the dialogs, too; whatever the last selector matches is left
 * out.
 */
import { test } from 'vitest'
import { DOCK, openDesktop, popOut } from '#e2e/desktop/chartWindow.ts'
import { pressAll } from './frameButtons.ts'

/** Without a display, no window can stay above others. */
const PIN = '[data-row="chart-window-pin"]'

test('nothing is dead in a chart window', async () => {
  const { main } = await openDesktop()
  const chart = await popOut(main)
  await chart.setViewportSize({ width: 1200, height: 800 })
  const bars = ['.chart-window-bar', '.chart-window-watchlist .ks-panel-header']
  await pressAll(chart, bars, `${DOCK}, ${PIN}, .window-controls *`)
})
