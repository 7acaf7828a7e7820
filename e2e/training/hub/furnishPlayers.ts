// A small community that has played the day's questions for two weeks.
import { operationsClient } from '#e2e/harness/accounts.ts'
import type { OwnStage } from '#e2e/harness/OwnStage.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { Player, SESSIONS } from '#local-services/operations/drills/Player.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

export const atTime = (day: string, time: string) => Date.parse(`${day}T${time}+08:00`)

/** The user comes first. */
const NAMES = ['Owner', 'Ada', 'Bob', 'Cleo', 'Dan', 'Eve', 'Finn']
export const TODAY = '2026-03-07'
/** How much of the account each player trades on each day's question. A week and a month have closed since the first. */
const SIZES: Record<string, (number | undefined)[]> = {
  '2026-02-24': [0.6, 0.5, 0.9, 0.2, 0.1, 0.3, undefined],
  '2026-02-26': [0.9, 0.5, 0.4, 0.7, undefined, 0.2, 0.8],
  '2026-03-04': [0.4, 0.7, 0.2, 0.5, 0.6, 0.1, 0.3],
  '2026-03-06': [0.7, 0.3, 0, 0.9, 0.5, undefined, 0.2],
  [TODAY]: [undefined, 0.8, 0.4, 0, 0.6, 0.2, undefined],
}

/** Returns the user as a player. */
export async function furnishPlayers(stage: OwnStage, user: TestAccount): Promise<Player> {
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
      await playQuestion(stage, players[index]!, {
        startMs: atTime(day, `09:${10 + index}:00`),
        minutes: 3 + index,
        size,
      })
    }
    // Questions of the user's own, the last without a trade.
    const size = day === '2026-03-06' ? 0 : 0.5
    if (day !== TODAY)
      await playQuestion(stage, owner, { startMs: atTime(day, '20:00:00'), minutes: 2, size, isOwn: true })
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

/** Ends half a minute after a full one, so that a slow machine tells the same. */
export async function playQuestion(
  stage: OwnStage,
  player: Player,
  { startMs, minutes, size, isOwn = false }: Play,
): Promise<void> {
  await stage.setTime(startMs)
  await player.signIn()
  if (isOwn) player.view = await player.call(SESSIONS, { questionDays: 10 })
  else await player.startOfficial()
  if (size > 0) await player.step([player.buy({}, size)])
  await player.step([], { advance: { count: isOwn ? 5 : 30 + 10 * minutes } })
  await stage.setTime(startMs + (minutes + 0.5) * MINUTE_MS)
  await player.finish()
}
