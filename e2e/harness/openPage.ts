import { chromium, type Browser, type BrowserContextOptions, type Locator, type Page } from 'playwright'
import { expect, inject, onTestFinished } from 'vitest'
import type { Edition } from '#packages/core/markets/parseEdition.ts'

export const PHONE: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  isMobile: true,
  hasTouch: true,
}

export interface PageOptions extends BrowserContextOptions {
  /** The interface language that the user has chosen. */
  language?: string
  /** Runs before the page loads, to fix its clock or to break its requests. */
  prepare?: (page: Page) => Promise<unknown>
}

let browser: Promise<Browser> | undefined

/** A page of the built product. It has storage of its own, and an error thrown or logged there fails the test. */
export function openProduct(path = '/', options: PageOptions = {}): Promise<Page> {
  return openPage(inject('stage').productOrigin + path, options)
}

/** The page `showcase/<name>/`; the name may carry a query. Only the cn edition's may call the data service. */
export function openShowcase(
  name: string,
  { edition = 'cn', ...options }: PageOptions & { edition?: Edition } = {},
): Promise<Page> {
  const [folder, query] = name.split('?')
  return openPage(`${inject('stage').showcaseOrigins[edition]}/showcase/${folder}/${query ? `?${query}` : ''}`, options)
}

/** Saves `screenshots/<name>.png` for a person to look at. */
export async function photograph(
  subject: Page | Locator,
  name: string,
  options: { fullPage?: boolean } = {},
): Promise<void> {
  await subject.screenshot({ path: `screenshots/${name}.png`, ...options })
}

async function openPage(address: string, { language, prepare, ...options }: PageOptions): Promise<Page> {
  const localStorage = language ? [{ name: 'ks_locale_preference', value: JSON.stringify({ locale: language }) }] : []
  const storageState = { cookies: [], origins: [{ origin: new URL(address).origin, localStorage }] }
  browser ??= chromium.connect(inject('stage').browserEndpoint)
  const context = await (await browser).newContext({ viewport: { width: 1280, height: 800 }, storageState, ...options })
  const errors: string[] = []
  context.on('weberror', (event) => errors.push(event.error().stack ?? event.error().message))
  // The browser's own lines, such as a failed request, have no arguments; journeys cause those on purpose.
  context.on('console', (line) => line.type() === 'error' && line.args().length > 0 && errors.push(line.text()))
  onTestFinished(async () => {
    await context.close()
    expect(errors, 'thrown or logged in the page').toEqual([])
  })
  const page = await context.newPage()
  await prepare?.(page)
  await page.goto(address)
  return page
}
