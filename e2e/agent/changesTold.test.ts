/*
 * Lets a scripted model change the watchlist, alerts and settings, and holds what the page tells
 * of each change to `changesTold.txt`: when it is answered, when it is done and when it is undone.
 * One change is asked for during the setup and left unconfirmed, to be heard as expired; the
 * others are asked for in the panel. The rounds share one account, so each undo prepares the
 * ground for the next. The feedback form and the stock search are then walked through on the same
 * page.
 */
import { test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { AgentClient, question } from '#local-services/operations/agent/agent.testing.ts'
import { openModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import type { ToolName } from '#local-services/operations/agent/tools/agentTools.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { ask } from './agentJourney.ts'
import { SHARE_CHART } from './furnishAgent.ts'

/** What is asked of the agent, with the changes that the model makes for it. */
const CHANGES: Record<string, [ToolName, object][]> = {
  'Remove Apple': [['change_watchlist', { op: 'remove', instrumentIds: ['AAPL'] }]],
  'Tell me at 900': [['create_price_alert', { instrumentId: 'AAPL', price: 900 }]],
  'Green for rising': [['change_settings', { priceColors: 'green_up' }]],
  'All at once': [
    ['change_watchlist', { op: 'add', instrumentIds: ['00700.HK', 'EUR/USD'] }],
    ['reorder_watchlist', { instrumentIds: ['AAPL'], position: 'last' }],
    ['create_price_alert', { instrumentId: '600519.SH', price: 1 }],
  ],
}

test('the changes of the agent tell what is written down of them, before, after and once they are undone', async () => {
  const model = await openModelServer()
  const { page, hear, hearChoices, press, walk } = await openAccustomed(
    'e2e/agent/changesTold.txt',
    async ({ stage, user, call }) => {
      // AAPL must be in the watchlist before a change can remove it.
      await call(ROUTES.watchlist, { symbol: 'AAPL', stockMarket: 'US', stockType: 'stock', stockName: 'AAPL' })
      // The same calls as for `Remove Apple`, but under a question of its own, by which the
      // conversation is found in the history below.
      model.follow({ calls: CHANGES['Remove Apple'] }, { text: 'As follows.' })
      const agent = new AgentClient(operationsClient(stage.address), user)
      await agent.answer(question({ question: 'Too late', context: SHARE_CHART }))
    },
    { settings: { KESTRUNE_MODEL_URL: model.url.href, KESTRUNE_MODEL_NAME: 'Oracle' } },
  )
  await page.locator('[data-row="agent"]').click()
  const panel = page.locator('.agent-panel')
  // What a screen reader has been told last depends on how soon the service answers.
  await page.addStyleTag({ content: '[data-agent-announcer] { visibility: hidden }' })
  await panel.getByRole('button', { name: /^Conversations/ }).click()
  await page.getByRole('button', { name: 'Too late', exact: true }).click()
  await panel.getByRole('article', { name: 'Too late' }).waitFor()
  await hear('expired')
  for (const [asked, calls] of Object.entries(CHANGES)) {
    model.follow({ calls }, { text: 'As follows.' })
    const answer = await ask(panel, asked)
    const card = answer.locator('.action-card')
    const undo = card.getByRole('button', { name: 'Undo', exact: true })
    const confirm = card.locator('.action-card__buttons .ks-btn--primary')
    // Some changes are made at once and offer Undo, others wait for the primary button. This waits
    // for whichever comes, and fails if both are there. The three calls of `All at once` must
    // therefore share a single Undo.
    await undo.or(confirm).waitFor()
    await hear(asked)
    // `isVisible` answers without waiting, so it relies on the wait above. The card is heard
    // before this click, as the click changes it.
    if (await confirm.isVisible()) await confirm.click()
    await undo.waitFor()
    await hear(`${asked} > done`)
    await hearChoices(`${asked} > done`, card)
    // The undo is more than a check: `All at once` moves AAPL within the watchlist, from which
    // `Remove Apple` has taken it.
    await press(`${asked} > undone`, undo)
    // An alert isn't deleted without another word.
    const confirmDeletion = card.getByRole('button', { name: 'Delete alert' })
    if (await confirmDeletion.isVisible()) await press(`${asked} > deleted`, confirmDeletion)
  }

  const answer = panel.locator('[data-turn-id]').last()
  const form = page.getByRole('dialog', { name: 'What was wrong?' })
  // The steps build on each other: the first opens the form, the second changes a choice in it,
  // and the third saves it.
  await walk('feedback', {
    report: () => answer.getByRole('button', { name: 'Report', exact: true }).click(),
    'no report': () => form.getByText('Keep as a report').click(),
    reported: () => form.getByRole('button', { name: 'Save', exact: true }).click(),
  })

  const launcher = page.getByRole('dialog', { name: 'Screen stocks' })
  const found = panel.getByRole('region', { name: 'Stocks found' })
  await walk('search', {
    open: () => panel.getByRole('button', { name: 'Screen stocks' }).click(),
    template: () => launcher.getByRole('button', { name: 'Oversold by RSI' }).click(),
    // A method's name isn't in scope in its own body, so `found` below is still the region
    // declared above. As a named function expression it would refer to itself.
    async found() {
      await launcher.getByRole('button', { name: 'Find stocks' }).click()
      await found.getByRole('table').waitFor()
    },
    conditions: () => found.getByRole('button', { name: 'Change conditions' }).click(),
    enlarged: () => found.getByRole('button', { name: 'Enlarge' }).click(),
  })
})
