// What every day of the week begins and ends with.
import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import type { OwnStage } from '#e2e/harness/OwnStage.ts'
import { noteLoadedFiles } from '#e2e/phone/untilKept.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { recordHoldups } from './recordHoldups.ts'
import { Trader, type Language } from './Trader.ts'

export const DAY_TIMEOUT_MS = 1_200_000
export const HOME_SCREEN_PATH = '/app/'
const NO_NETWORK = /fetch|network|Unable to/i
const DESKTOP = { viewport: { width: 1440, height: 900 } }

interface Arrival {
  /** The folder of the day's pictures. */
  day: string
  language: Language
  device: 'desktop' | 'phone'
  /** Without one the trader signs in by hand, with `signIn`. */
  account?: TestAccount
  /** The page is started from the home screen, also without a network. */
  isInstalled?: boolean
}

export async function arrive(
  stage: OwnStage,
  { day, language, device, account, isInstalled = false }: Arrival,
): Promise<Trader> {
  const options = {
    ...(device === 'phone' ? PHONE : DESKTOP),
    ...(isInstalled && ({ serviceWorkers: 'allow', expectedErrors: NO_NETWORK } as const)),
    language,
    account,
    prepare: async (page: Page) => {
      await recordHoldups(page, day)
      if (!isInstalled) return
      await page.addInitScript(() => Object.defineProperty(navigator, 'standalone', { value: true }))
      await noteLoadedFiles(page)
    },
  }
  const page = await openWorkbench(isInstalled ? HOME_SCREEN_PATH : '/', options, stage.openProduct.bind(stage))
  return new Trader(page, language, (name) =>
    photograph(page, `${day}/${language}-${device}-${name}`, { animations: 'disabled' }),
  )
}

export async function signIn(trader: Trader, { username, password }: { username: string; password: string }) {
  const { page } = trader
  await trader.row('sign-in').click()
  await page.locator('.account-modal [name=account]').fill(username)
  await enterText(page.locator('.account-modal [name=password]'), password)
  // When it fails, the form's own words tell why.
  await expect.poll(() => page.locator('.account-modal').innerText()).toContain(username)
  await trader.look('signed-in')
  await closeWithEscape(page.locator('.account-modal'))
}

export async function signOut(trader: Trader): Promise<void> {
  await trader.choose('account', 'Sign out')
  await trader.press('Sign out', trader.find('dialog', 'Sign out?'))
  await trader.row('sign-in').waitFor()
}

/** Returns a list that grows with every request of the page. */
export function recordRequests(page: Page): string[] {
  const requests: string[] = []
  page.on('request', (request) => requests.push(`${request.url()} ${request.postData() ?? ''}`))
  return requests
}

/** Waits for nothing: call it once the screen shows what it is going to. */
export async function readScreen(page: Page): Promise<string> {
  return `${page.url()} ${await page.content()}`.replaceAll('&nbsp;', ' ')
}

/** The first Escape may only empty a search field. */
export async function closeWithEscape(layer: Locator): Promise<void> {
  const stateOf = (elements: Element[]) => {
    const shown = elements.filter((element) => element.checkVisibility())
    // A dialog that fades out is inert. One more Escape would close the layer below it.
    return shown.some((element) => !element.closest('[inert]')) ? 'open' : shown.length > 0 ? 'closing' : 'closed'
  }
  const close = async () => {
    const state = await layer.evaluateAll(stateOf)
    if (state === 'open') await layer.page().keyboard.press('Escape')
    return state
  }
  await expect.poll(close).toBe('closed')
}
