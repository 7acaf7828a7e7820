/*
 * Fills in the settings dialog as a user would, by its visible labels, and checks what reaches the
 * script store. The first test goes from a refused confirmation to an accepted one, and the second
 * opens the dialog on dates that were stored before.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { RunConfigDialog } from './RunConfigDialog.tsx'

test('each field of the backtest settings stores its own value, once they are confirmed', async () => {
  // The fields are found by their English labels, so the language must be set before the dialog is
  // rendered.
  await Promise.all([speak('en'), openWorkspace()])
  useAppStore.setState({ timeframe: '1d' })
  const onConfirm = vi.fn<() => void>()
  await render(<RunConfigDialog confirmText="Run" onConfirm={onConfirm} onClose={() => {}} />)
  // Chosen before the texts are filled in, because the date fields exist only while the range is
  // "Custom".
  const choices = { Range: 'Custom', Direction: 'Short only', 'Fill timing': "Signal bar's close" }
  for (const [name, value] of Object.entries(choices)) {
    await page.getByRole('combobox', { name }).selectOptions(value)
  }
  // The lot size of 0 is wrong on purpose, one below the lowest allowed, so that the first click
  // is refused.
  const texts = {
    From: '2024-01-02',
    To: '2024-03-04',
    'Initial capital': '5000',
    'Commission (%)': '0.1',
    'Slippage (ticks)': '2',
    'Position size (% of equity)': '30',
    'Lot size': '0',
  }
  // Exact, since a short label such as "To" could otherwise match within a longer one.
  for (const [label, text] of Object.entries(texts)) await page.getByLabelText(label, { exact: true }).fill(text)
  await page.getByRole('button', { name: 'Run' }).click()
  await expect.element(page.getByText('Enter a whole number from 1 to 1,000,000')).toBeVisible()
  expect(onConfirm).not.toHaveBeenCalled()

  // Only the wrong field is mended. The refused confirmation has kept the other entries.
  await page.getByLabelText('Lot size').fill('10')
  await page.getByRole('button', { name: 'Run' }).click()
  await expect.poll(() => onConfirm.mock.calls.length).toBe(1)
  // Percentages are stored as fractions: 0.1 becomes 0.001, and 30 becomes 0.3. Filling at the
  // signal bar's close becomes `processOrdersOnClose`.
  expect(useScriptStore.getState()).toMatchObject({
    backtestConfig: {
      initialCapital: 5000,
      commission: 0.001,
      slippage: 2,
      positionSizePct: 0.3,
      lotSize: 10,
      processOrdersOnClose: true,
    },
    tradeDirection: 'short_only',
    backtestComputeRange: 'custom',
    backtestComputeStartDate: '2024-01-02',
    backtestComputeEndDate: '2024-03-04',
  })
})

test('after a run of all history, "Custom" still has the own dates', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  useAppStore.setState({ timeframe: '1d' })
  useScriptStore.getState().setBacktestWindow('custom', { start: '2024-01-02', end: '2024-03-04' })
  // Stored without dates, so the two from the call before must survive for the dialog to offer
  // them.
  useScriptStore.getState().setBacktestWindow('all')
  await render(<RunConfigDialog confirmText="Run" onConfirm={() => {}} onClose={() => {}} />)
  await page.getByRole('combobox', { name: 'Range' }).selectOptions('Custom')
  await expect.element(page.getByLabelText('From', { exact: true })).toHaveValue('2024-01-02')
})
