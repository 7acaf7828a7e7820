import { test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import type { OwnStage } from '#e2e/harness/OwnStage.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { Player, SESSIONS } from '#local-services/operations/drills/Player.testing.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const atTime = (day: string, time: string) => Date.parse(`${day}T${time}+08:00`)

/** The user comes first. */
const NAMES = ['Owner', 'Ada', 'Bob', 'Cleo', 'Dan', 'Eve', 'Finn']
const TODAY = '2026-03-07'
/** How much of the account each player trades on each day's question. A week and a month have closed since the first. */
const SIZES: Record<string, (number | undefined)[]> = {
  '2026-02-24': [0.6, 0.5, 0.9, 0.2, 0.1, 0.3, undefined],
  '2026-02-26': [0.9, 0.5, 0.4, 0.7, undefined, 0.2, 0.8],
  '2026-03-04': [0.4, 0.7, 0.2, 0.5, 0.6, 0.1, 0.3],
  '2026-03-06': [0.7, 0.3, 0, 0.9, 0.5, undefined, 0.2],
  [TODAY]: [undefined, 0.8, 0.4, 0, 0.6, 0.2, undefined],
}

/** Returns the user as a player. */
async function furnishPlayers(stage: OwnStage, user: TestAccount): Promise<Player> {
  const client = operationsClient(stage.address)
  const owner = new Player(client, user)
  const players = [owner]
  while (players.length < NAMES.length) players.push(await Player.register(client))
  const ids: string[] = []
  for (const [index, boardName] of NAMES.entries()) {
    const { publicId } = await players[index]!.changeProfile({ boardName, bio: `${boardName} trades breakouts.` })
    ids.push(publicId!)
  }
  const follow = (player: Player, id: string) => player.call(`${ROUTES.drills}/follows/${id}`, {}, 'PUT')
  for (const id of ids.slice(1)) await follow(owner, id)
  await follow(players[1]!, ids[0]!)
  await players[5]!.changeProfile({ showTrades: false })
  await players[2]!.changeProfile({ showSymbols: false })
  for (const [day, sizes] of Object.entries(SIZES)) {
    for (const [index, size] of sizes.entries()) {
      if (size === undefined) continue
      await play(stage, players[index]!, { startMs: atTime(day, `09:${10 + index}:00`), minutes: 3 + index, size })
    }
    // Questions of the user's own, the last without a trade.
    const size = day === '2026-03-06' ? 0 : 0.5
    if (day !== TODAY) await play(stage, owner, { startMs: atTime(day, '20:00:00'), minutes: 2, size, isOwn: true })
  }
  // The last one is still playing.
  await players.at(-1)!.signIn()
  await players.at(-1)!.startOfficial()
  return owner
}

interface Play {
  startMs: number
  minutes: number
  /** The share of the account that is traded. */
  size: number
  isOwn?: boolean
}

/** Ends some seconds after a full minute, so that a slow machine tells the same. */
async function play(stage: OwnStage, player: Player, { startMs, minutes, size, isOwn = false }: Play): Promise<void> {
  await stage.setTime(startMs)
  await player.signIn()
  if (isOwn) player.view = await player.call(SESSIONS, { questionDays: 10 })
  else await player.startOfficial()
  if (size > 0) await player.step([player.buy({}, size)])
  await player.step([], { advance: { count: isOwn ? 5 : 30 + 10 * minutes } })
  await stage.setTime(startMs + minutes * MINUTE_MS + 5 * SECOND_MS)
  await player.finish()
}

test('the boards, players and records tell what is written down of them', async () => {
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

  await hub.getByRole('tab', { name: 'Board' }).click()
  await hear('board')
  for (const [index, player] of (await hub.locator('[data-board-item]').all()).entries()) {
    await player.click()
    await hear(`board > player ${index + 1}`)
  }
  await button('Earlier').click()
  await hear('board > yesterday')
  await button('Earlier').click()
  await hear('board > the day before')
  for (const name of ['Week', 'Month', 'League']) {
    await hub.getByRole('radio', { name }).click()
    await hear(`board > ${name}`)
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

  await play(stage, owner!, { startMs: atTime(TODAY, '14:00:00'), minutes: 6, size: 0.7 })
  // Its toast would come and go while the screen is heard.
  await owner!.call(`${ROUTES.drills}/me/honors/seen`, { honorKeys: ['steady'], rewardIds: [] })
  await page.reload()
  await openHub()
  await hear('mine, played')
  await hub.getByRole('tab', { name: 'Board' }).click()
  await hear('board, played')
})
