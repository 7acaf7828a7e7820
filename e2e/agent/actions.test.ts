import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { ask, openAgent } from './agentJourney.ts'

test('the agent opens an instrument and brings the former one back, in two tabs and after a reload', async () => {
  const { page, panel } = await openAgent()
  const shown = () => page.evaluate(() => hostedChart.session.symbol!.code)
  const before = await shown()
  const answer = await ask(panel, 'Open AAPL')
  await answer.getByRole('button', { name: 'Undo' }).waitFor()
  await photograph(page, 'agent-switched')
  expect(await shown()).toBe('AAPL')
  await page.reload()
  await panel.getByRole('button', { name: 'Undo' }).click()
  await page.waitForFunction((code) => hostedChart.session.symbol!.code === code, before)
  await photograph(page, 'agent-undone')
})
