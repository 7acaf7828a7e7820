/*
 * Goes through the chart tab of the settings for the chart types that have options, then through
 * the colors, and last through a reload. For each type it hears the options, enters numbers that
 * are refused and then corrected, and repeats this for each further mode. The type is set in the
 * page's own state while the dialog stays open, so the options change under the same locators. The
 * choices made at the end are heard before and after the reload, which shows whether they were
 * kept.
 */
import type { Locator } from 'playwright'
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'

/** Those that have options. */
const CHART_TYPES = ['renko', 'range', 'kagi', 'line_break', 'baseline', 'point_figure'] as const

test('the chart settings tell what is written down of them, also after a refusal', async () => {
  const { page, hear, hearChoices, press, walk } = await openAccustomed('e2e/settings/chartTold.txt', async () => {}, {
    path: '/?symbol=600519.SH',
    tellsLists: true,
  })
  const dialog = page.locator('.settings-modal')
  const panel = dialog.getByRole('tabpanel')
  const options = panel.locator('[data-setting-key="chart-type-options"]')
  const openChartTab = async () => {
    await page.getByRole('button', { name: 'Open settings' }).click()
    await dialog.getByRole('tab', { name: 'Chart' }).click()
  }
  const enterAll = async (fields: Locator, text: string) => {
    for (const field of await fields.all()) await field.fill(text)
  }
  const hearNumbers = async (screen: string) => {
    const fields = options.getByRole('textbox')
    // Some screens may have no number fields. Without this return, pressing Enter in the last
    // field would wait for one until it timed out.
    if ((await fields.count()) === 0) return
    // Three states are heard: -1 confirmed with Enter, then 02 typed but not yet confirmed, then
    // 02 confirmed.
    await enterAll(fields, '-1')
    await fields.last().press('Enter')
    await hear(`${screen} > refused`)
    await enterAll(fields, '02')
    await hear(`${screen} > corrected`)
    await fields.last().press('Enter')
    await hear(`${screen} > entered`)
  }
  await openChartTab()

  for (const chartType of CHART_TYPES) {
    // The function runs in the page and cannot see the variables of the test, so the type is
    // handed over as an argument.
    await page.evaluate((type) => workspaceState().updateChartSettings({ chartType: type }), chartType)
    await hear(chartType)
    await hearNumbers(chartType)
    await hearChoices(chartType, options)
    const modes = options.getByRole('combobox')
    // The first mode was heard under the name of the type itself, so this starts at the second:
    // index 1 is heard as "mode 2". Without a list the count is 0 and nothing is done.
    for (let index = 1; index < (await modes.locator('option').count()); index++) {
      await modes.selectOption({ index })
      await hear(`${chartType} > mode ${index + 1}`)
      await hearNumbers(`${chartType} > mode ${index + 1}`)
    }
  }

  await press('colors', panel.getByRole('button', { name: /^Single colors/ }))
  const color = (name: string) => panel.getByRole('textbox', { name: `${name} hex value`, exact: true })
  await walk('colors', {
    'no color': () => color('Line').fill('#12'),
    corrected: () => color('Line').fill('#112233'),
    'all others': async () => {
      for (const name of ['Limit up', 'Limit down', 'Grid', 'Crosshair']) await color(name).fill('#332211')
    },
    'a scheme': () => panel.getByRole('button', { name: /^International/ }).click(),
    reset: () => panel.getByRole('button', { name: 'Reset colors' }).click(),
  })

  await panel.getByRole('button', { name: /^Blue/ }).click()
  await panel.getByRole('combobox', { name: 'Adjusted prices' }).selectOption('Unadjusted')
  await panel.getByRole('textbox', { name: 'Vertical scale' }).fill('1.5')
  await panel.getByRole('switch', { name: 'Linked charts' }).click()
  await hear('changed')
  await page.reload()
  // The button shows that the page is in use again, which the end of the reload alone does not.
  await page.getByRole('button', { name: 'Open settings' }).waitFor()
  await hear('reloaded')
  // The reload closed the dialog, so it has to be opened again to hear what its fields now hold.
  await openChartTab()
  await hear('after a reload')
})
