/*
 * Drives the workbench in a browser through window sizes and zoom levels, and checks that work in
 * progress survives them. The first test keeps an import dialog open, and later an alert editor,
 * while the viewport changes around them. The second opens the news pane before each of several
 * actions and takes the pane's removal as the sign that the chart is in view again. Each test
 * opens its own page.
 */
import { expect, test } from 'vitest'
import { button, finishQuestion } from '#e2e/training/finishQuestion.ts'
import { openWorkbench, pressRow } from './openWorkbench.ts'

test('a list typed beside the charts outlasts a smaller window and a larger zoom, with every button in reach', async () => {
  const page = await openWorkbench()
  await page.getByRole('button', { name: 'Watchlist actions' }).click()
  await page.getByRole('menuitem', { name: 'Import codes' }).click()
  const dialog = page.getByRole('dialog', { name: 'Import codes' })
  const list = dialog.getByRole('textbox')
  await list.fill('600519\n000858')
  // Pushed aside, to see the chart.
  const head = (await dialog.boundingBox())!
  // Takes hold of the dialog 8 pixels below its top edge, so that it starts off centre when the
  // window shrinks.
  await page.mouse.move(head.x + head.width / 2, head.y + 8)
  await page.mouse.down()
  await page.mouse.move(head.x + head.width / 2 + 400, head.y + 200, { steps: 3 })
  await page.mouse.up()

  for (const [width, zoom] of [
    [640, 100],
    [1280, 150],
  ] as const) {
    await page.setViewportSize({ width, height: 720 })
    await page.evaluate((percent) => workspaceState().setUiZoom(percent), zoom)
    expect(await list.inputValue()).toBe('600519\n000858')
    for (const button of await dialog.getByRole('button').all()) {
      // Polled, since the dialog may move back a moment after the resize. The whole button must
      // fit: at width 640, a box from x 600 that is 50 wide ends at 650 and fails.
      await expect
        .poll(() =>
          button
            .boundingBox()
            .then((box) => box!.x >= 0 && box!.y >= 0 && box!.x + box!.width <= width && box!.y + box!.height <= 720),
        )
        .toBe(true)
    }
  }
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await dialog.waitFor({ state: 'detached' })

  // The page has one editor for alerts, which the panel of either frame would open.
  await page.evaluate(() => workspaceState().setUiZoom(100))
  // The loop above left the window 1280 wide, so the rail is there to be clicked.
  await page.locator('.rail [data-row="alerts"]').click()
  await page.getByRole('button', { name: 'New alert' }).click()
  const editor = page.getByRole('dialog', { name: 'New alert' })
  await editor.waitFor()
  await page.setViewportSize({ width: 640, height: 720 })
  const pane = page.locator('.narrow-pane')
  await pane.waitFor()
  // Counted once the narrow pane is up, because a second editor could come only with it.
  expect(await editor.count()).toBe(1)
  await editor.getByRole('button', { name: 'Cancel' }).click()
  await pane.getByRole('button', { name: 'New alert' }).waitFor()
})

test('whatever begins on the chart of a narrow window comes into view from under an open pane', async () => {
  const page = await openWorkbench('/', { viewport: { width: 700, height: 900 } })
  const pane = page.locator('.narrow-pane')
  // Waits for the pane before it begins the action. Otherwise a pane that had not appeared yet
  // would already count as detached.
  async function fromNews(begin: () => Promise<void>): Promise<void> {
    await page.locator('.bottom-bar [data-row="news"]').click()
    await pane.waitFor()
    await begin()
    await pane.waitFor({ state: 'detached' })
  }
  await fromNews(() => pressRow(page, 'replay'))
  await pressRow(page, 'replay')
  await fromNews(() => finishQuestion(page))
  await button(page, 'Leave training').last().click()
  await fromNews(async () => {
    await pressRow(page, 'training')
    await page.locator('.lobby-entry').last().getByRole('button').first().click()
    await page.locator('.session-record').first().click()
    await button(page, 'Replay on chart').click()
  })
  await page.getByRole('group', { name: 'Review', exact: true }).waitFor()
})
