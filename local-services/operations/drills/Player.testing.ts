/*
 * Plays drills through the service's routes as a signed-in test user. `view` holds the session as
 * last answered, and the next request takes its bars, rounds and sequence from there, so a test
 * need not track them. A player made by `register` has no view until a question is started, while
 * `start` does both.
 */
import type { TestAccount, TestClient } from '#local-services/operations/client.testing.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import type { DrillProfile, DrillProfileChanges } from '#packages/core/training/drillProfile.ts'
import type { OfficialToday } from '#packages/core/wire/drillHub.ts'
import type { DrillSessionView, DrillStepRequest, DrillStepResult } from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

export const SESSIONS = `${ROUTES.drills}/sessions`

/** A signed-in user in the middle of a question, with everything that the service has said. */
export class Player {
  /**
   * The JSON text of each answer that came through `call`, in order, so a test can search it for
   * something that should not have been told. What `outcome` returns is not added.
   */
  readonly heard: string[] = []
  /**
   * Unset until a question has begun. `path`, `request` and `buy` read it and would throw before
   * that.
   */
  view!: DrillSessionView

  constructor(
    private readonly services: TestClient,
    public account: TestAccount,
  ) {}

  /** Gets a new token, once the time has been moved. */
  async signIn(): Promise<void> {
    // Merged over the old account, so fields that signing in does not return are kept.
    this.account = { ...this.account, ...(await this.services.signIn(this.account)) }
  }

  /** Without a question. With a board name, the player can be ranked. */
  static async register(services: TestClient, boardName?: string): Promise<Player> {
    const player = new Player(services, await services.register())
    if (boardName !== undefined) await player.changeProfile({ boardName })
    return player
  }

  static async start(services: TestClient, body: object = {}): Promise<Player> {
    const player = await Player.register(services)
    player.view = await player.call<DrillSessionView>(SESSIONS, body)
    return player
  }

  get path() {
    return `${SESSIONS}/${this.view.id}`
  }

  async call<Data>(path: string, body?: object, method?: string): Promise<Data> {
    const data = await this.services.call<Data>(path, { token: this.account.token, body, method })
    this.heard.push(JSON.stringify(data))
    return data
  }

  outcome(path: string, body?: object): Promise<string> {
    return this.services.outcome(this.path + path, { token: this.account.token, body })
  }

  request(commands: DrillCommand[], changes: Partial<DrillStepRequest> = {}): DrillStepRequest {
    // Bars from 30 on with 11 items make 41 known bars, and two listed rounds make the third the
    // expected one. `changes` comes last, so a test can send outdated numbers on purpose.
    const { bars, rounds } = this.view
    return { commands, knownBars: bars.from + bars.items.length, expectedRound: rounds.length + 1, ...changes }
  }

  async step(commands: DrillCommand[], changes?: Partial<DrillStepRequest>): Promise<DrillStepResult> {
    const result = await this.call<DrillStepResult>(`${this.path}/step`, this.request(commands, changes))
    // The cast hides that a delta answer has no run. After one, `buy` would fail, as it reads the
    // run's sequence.
    this.view = result.session as DrillSessionView
    return result
  }

  buy(changes: Partial<DrillCommand> = {}, size = 0.5): DrillCommand {
    const { bars, priceScale, run } = this.view
    // The plan takes whole price units: a last close of 12.34 at a scale of 100 becomes 1234.
    const entryCents = Math.round(bars.items.at(-1)!.close * priceScale)
    const plan = { side: 'long', entryCents, stopCents: 0, targetCents: 0, entryMode: 'market', size } as const
    // The id is the same each time, so a test that sends several plans should pass its own. A
    // `plan` in `changes` replaces the whole plan.
    return { id: 'plan-0', expectedSequence: run.sequence, type: 'set_plan', plan, ...changes } as DrillCommand
  }

  changeProfile(changes: DrillProfileChanges): Promise<DrillProfile> {
    return this.call(`${ROUTES.drills}/me/profile`, changes, 'PUT')
  }

  today(): Promise<OfficialToday> {
    return this.call(`${ROUTES.drills}/official/today`)
  }

  /** Begins one of the day's questions, the first unless given. */
  async startOfficial(seq = 1): Promise<void> {
    const { questions } = await this.today()
    // `seq` counts from one and the list from zero, so question 1 is `questions[0]`.
    this.view = await this.call(`${ROUTES.drills}/challenges/${questions[seq - 1]!.challengeId}/start`, {})
  }

  /** Plays one of the day's questions with a trade of that size, which decides how the player stands among others. */
  async playOfficial({ seq = 1, size = 0.5 } = {}): Promise<void> {
    await this.startOfficial(seq)
    // A size of 0 plays the question without a trade.
    if (size > 0) await this.step([this.buy({}, size)])
    // Leaving the first bar keeps the attempt from being closed as void, even without a trade.
    await this.step([], { advance: { count: 20 } })
    await this.finish()
  }

  async finish(): Promise<DrillSessionView> {
    return (this.view = await this.call(`${this.path}/finish`, { reason: 'manual' }))
  }
}
