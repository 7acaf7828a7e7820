/*
 * Walks through the training hub as a user with a furnished community and has each view heard
 * under a label of its own, against the text file named at the start. The stage is furnished
 * before the walk, which goes from the awards to the user's own page, the boards, the rules, the
 * search and the settings. The user then plays today's question through the service, and the two
 * main views are heard once more. Each step starts from the view that the one before it has left
 * open, so their order matters.
 */
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import type { Player } from '#local-services/operations/drills/Player.testing.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { atTime, furnishPlayers, playQuestion, TODAY } from './furnishPlayers.ts'

test('the boards, players and records tell what is written down of them', async () => {
  // Set by the furnishing callback, and needed again near the end to play as the same user.
  let owner: Player
  const { stage, page, hear, hearChoices } = await openAccustomed(
    'e2e/training/hub/told.txt',
    async ({ stage: own, user }) => (owner = await furnishPlayers(own, user)),
    {
      path: '/?symbol=600519',
      sinceMs: atTime('2026-02-24', '08:00:00'),
      hovered: '.training-lobby, .training-hub, [role="dialog"]',
      viewport: { width: 1440, height: 900 },
    },
  )
  const hub = page.locator('.training-hub')
  // Looks only inside the hub, so a button of the same name elsewhere on the page is not pressed.
  const button = (name: string | RegExp) => hub.getByRole('button', { name, exact: true })
  const openHub = async () => {
    // A press on the toast lies outside the lobby, and has closed it.
    await pressRow(page, 'training')
    await page.getByRole('button', { name: /^My records/ }).click()
    await hub.waitFor()
  }
  await pressRow(page, 'training')
  await page.getByRole('button', { name: 'View', exact: true }).click()
  await hear('awards')
  await page.getByRole('dialog').last().getByRole('button').last().click()

  await openHub()
  await hear('mine')
  await hearChoices('mine', hub.locator('.hub-profile'))
  await hub.locator('.session-record').nth(1).click()
  await hear('mine > a question')
  await button('Back').click()

  await hub.getByRole('tab', { name: 'Leaderboard' }).click()
  await hear('board')
  // The rows are listed once, without waiting for them, so the board must be on screen by now.
  // Labels count from 1: the row at index 0 is heard as player 1.
  for (const [index, player] of (await hub.locator('[data-board-item]').all()).entries()) {
    await player.click()
    await hear(`board > player ${index + 1}`)
  }
  await button('Earlier').click()
  await hear('board > yesterday')
  // Two steps back from 2026-03-07 lead to 2026-03-05, a day on which none of the furnished
  // players has played.
  await button('Earlier').click()
  await hear('board > the day before')
  for (const name of ['Week', 'Month', 'League']) {
    await hub.getByRole('radio', { name }).click()
    await hear(`board > ${name}`)
    // The league is heard in its present state only. For the week and the month, one step back
    // reaches the plays of late February.
    if (name === 'League') continue
    await button('Earlier').click()
    await hear(`board > the ${name} before`)
  }
  await button('Rules').click()
  await hear('league > rules')
  await page.keyboard.press('Escape')
  await hub.getByRole('radio', { name: 'Day' }).click()
  for (const name of ['Rewards', 'Rules']) {
    await button(name).click()
    await hear(`board > ${name}`)
    await page.keyboard.press('Escape')
  }
  await hub.getByRole('radio', { name: 'Following' }).click()
  await hear('board > following')
  await button('Find a player').click()
  await hub.getByRole('textbox').fill('n')
  await hear('board > found')
  await hub.locator('[data-board-item]').last().click()
  await hear('board > found player')
  await button('Open profile').click()
  await hear('player')
  await hearChoices('player', hub.locator('.hub-profile').last())
  await button('Back').click()
  await button('Board settings').click()
  await hear('settings')
  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')

  // The user has no play today until now. This one trades 70% of the account, advances 30 + 10 × 6
  // = 90 steps and ends at 14:06:30.
  await playQuestion(stage, owner!, { startMs: atTime(TODAY, '14:00:00'), minutes: 6, size: 0.7 })
  // Its toast would come and go while the screen is heard.
  await owner!.call(`${ROUTES.drills}/me/honors/seen`, { honorKeys: ['steady'], rewardIds: [] })
  // The play went through the service and not through this page, so the page is loaded anew to
  // show it.
  await page.reload()
  await openHub()
  await hear('mine, played')
  await hub.getByRole('tab', { name: 'Leaderboard' }).click()
  await hear('board, played')
})
