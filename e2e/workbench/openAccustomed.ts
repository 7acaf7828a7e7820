import { pathToFileURL } from 'node:url'
import type { Locator, Page } from 'playwright'
import { onTestFinished } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import type { PageOptions } from '#e2e/harness/openPage.ts'
import { expectAsWritten, holdToasts, RESTING_MS, ToldScreens } from '#e2e/harness/ToldScreens.ts'
import type { TestAccount, TestClient } from '#local-services/operations/client.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { openWorkbench } from './openWorkbench.ts'
import { settle } from '#e2e/everyScreen/tours.ts'

const CHOICES = `:is(
  [role="tab"], [role="radio"], [role="switch"], [aria-pressed], [aria-sort] button, [aria-expanded="false"]
):not(:disabled, [aria-haspopup], [data-chosen]):visible`

/** The buttons of three rows stand for those of all. */
const MOST_OF_A_NAME = 3

/** The Monday before `RESTING_MS`, while the mainland trades. */
const FURNISHED_MS = Date.parse('2026-03-02T11:00:00+08:00')

/** Sends a request as one user, and returns the `data` of the reply. */
export type Call = <Data>(path: string, body?: unknown, method?: string) => Promise<Data>

/** The services deal the same questions in every run. */
const STEADY_CHANCE = { NODE_OPTIONS: `--import ${pathToFileURL('e2e/harness/steadyChance.js').href}` }

interface Account {
  stage: OwnStage
  user: TestAccount
  /** Sends as the account's user. */
  call: Call
}

interface Furnishing extends Account {
  /** Registers somebody else, under a name that is the same in every run. */
  meet: (username: string) => Promise<Call>
}

/** Gives the account what it should hold. */
export type Furnish = (furnishing: Furnishing) => Promise<unknown>

interface AccustomedOptions extends PageOptions {
  path?: string
  /** Of the services. */
  settings?: Record<string, string>
  /** When the user has begun, if it was before that Monday. */
  sinceMs?: number
  /** Matches what also tells the tooltips that open under the pointer. */
  hovered?: string
  /** Whether a list field tells all its options. */
  tellsLists?: boolean
}

interface Accustomed extends Account {
  page: Page
  /** Compares what the page tells with the rows that are written down of this screen. */
  hear: (screen: string) => Promise<void>
  /** Makes every choice within `scope` that opens no other layer, one after the other, and hears the screen after each. */
  hearChoices: (screen: string, scope: Locator) => Promise<void>
  /** Presses a button, and hears the screen after it. */
  press: (screen: string, button: Locator) => Promise<void>
  /** Takes the steps one after the other, and hears the screen after each, which the step's name tells from the others. */
  walk: (screen: string, steps: Record<string, () => Promise<unknown>>) => Promise<void>
}

/**
 * The workbench of a user who has used it for a while, on a resting Saturday. `furnish` makes what they have, from the
 * Monday before on, and may move the time. The test fails when a screen tells something else than `file` has written down.
 */
export async function openAccustomed(
  file: string,
  furnish: Furnish,
  { path = '/', sinceMs = FURNISHED_MS, hovered, tellsLists, settings, ...options }: AccustomedOptions = {},
): Promise<Accustomed> {
  const stage = await OwnStage.open({ timeMs: sinceMs, settings: { ...STEADY_CHANCE, ...settings } })
  const user = await stage.registerAccount()
  const client = operationsClient(stage.address)
  const call = callAs(client, user)
  const meet = async (username: string) => callAs(client, await client.register('desktop', username))
  await furnish({ stage, user, call, meet })
  await stage.setTime(RESTING_MS)
  const screens = new ToldScreens(file, user.username, [], { isThorough: true, hovered, tellsLists })
  onTestFinished(() => expectAsWritten(screens.differences))
  const page = await openWorkbench(path, { account: user, reducedMotion: 'reduce', ...options }, (where, more) =>
    stage.openProduct(where, more),
  )
  await page.addInitScript(holdToasts)
  await page.evaluate(holdToasts)
  const hear = async (screen: string) => {
    await settle(page)
    await screens.hear(page, screen)
  }
  const hearChoices = async (screen: string, scope: Locator) => {
    const unseen = scope.locator(CHOICES).first()
    const current = scope.locator('[data-chosen="now"]')
    const times = new Map<string, number>()
    // A screen that loads may take the choice away at any moment, so finding and marking it is one step.
    const markNext = () =>
      unseen.evaluateAll(([element]) => {
        element?.setAttribute('data-chosen', 'now')
        return (
          element && ((element.ariaLabel ?? element.textContent) || element.getAttribute('title') || element.className)
        )
      })
    for (let name = await markNext(); name !== undefined; name = await markNext()) {
      times.set(name, (times.get(name) ?? 0) + 1)
      const isHeard = times.get(name)! <= MOST_OF_A_NAME
      if (isHeard) await current.click()
      await current.evaluateAll((elements) => elements.forEach((element) => element.setAttribute('data-chosen', '')))
      if (isHeard) await hear(`${screen} > ${name}${times.get(name)! > 1 ? ` ${times.get(name)}` : ''}`)
    }
  }
  const press = async (screen: string, button: Locator) => {
    await button.click()
    await hear(screen)
  }
  const walk = async (screen: string, steps: Record<string, () => Promise<unknown>>) => {
    for (const [name, step] of Object.entries(steps)) {
      await step()
      await hear(`${screen} > ${name}`)
    }
  }
  return { stage, user, call, page, hear, hearChoices, press, walk }
}

/** Signs in again once the stage's time has left the session behind. */
function callAs(client: TestClient, account: TestAccount): Call {
  let { token } = account
  return async <Data>(route: string, body?: unknown, method?: string) => {
    if ((await client.outcome(OPERATIONS_ROUTES.me, { token })) !== 'ok') token = (await client.signIn(account)).token
    return client.call<Data>(route, { token, body, method })
  }
}
