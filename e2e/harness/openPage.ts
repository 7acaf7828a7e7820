import {
  chromium,
  type Browser,
  type BrowserContextOptions,
  type ConsoleMessage,
  type Locator,
  type Page,
} from 'playwright'
import { expect, inject, onTestFinished } from 'vitest'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { moveClock } from '#tools/testing/moveClock.ts'
import { openBrowserSession } from './accounts.ts'
import { TESTS_CLOCK, type ServicesAddress } from './ServicesProcess.ts'

/** Longer than a busy machine may hold up a page. */
export const PAGE_TIMEOUT_MS = 120_000

export const PHONE: BrowserContextOptions = {
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  isMobile: true,
  hasTouch: true,
}

export interface PageOptions extends BrowserContextOptions {
  /** The interface language that the user has chosen. */
  language?: string
  /** The page opens signed in: as a new account, or in a new session of one from `registerAccount`. */
  account?: TestAccount | 'fresh'
  /** Runs before the page loads, to fix its clock or to break its requests. */
  prepare?: (page: Page) => Promise<unknown>
  /** Matches the errors that the journey causes on purpose. */
  expectedErrors?: RegExp
  /** Two quick taps on the same place are a double tap, as for users. Journeys are so quick that each stands for itself. */
  hasDoubleTaps?: boolean
}

/** `npm run flaky` lets the user act late, when more has come to the page. */
export const USER_DELAY = { slowMo: Number(process.env['KESTRUNE_USER_DELAY_MS'] ?? 0) }

/** A browser, and the services that its pages reach. */
interface Venue {
  browser: Browser | Promise<Browser>
  services: ServicesAddress
}

let sharedBrowser: Promise<Browser> | undefined

/** A page of the built product. It has storage of its own, and an error thrown, logged or reported there fails the test. */
export function openProduct(path = '/', options: PageOptions = {}): Promise<Page> {
  return openPage(sharedVenue(), inject('stage').productOrigin + path, options)
}

/** The page `showcase/<name>/`; the name may carry a query. It has no services behind it. */
export function openShowcase(
  name: string,
  { edition = 'cn', ...options }: PageOptions & { edition?: Edition } = {},
): Promise<Page> {
  const [folder, query] = name.split('?')
  return openPage(
    sharedVenue(),
    `${inject('stage').showcaseOrigins[edition]}/showcase/${folder}/${query ? `?${query}` : ''}`,
    options,
  )
}

/** Saves `screenshots/<name>.png` for a person to look at, under `npm run pictures` only. */
export async function photograph(
  subject: Page | Locator,
  name: string,
  options: { fullPage?: boolean; animations?: 'disabled' } = {},
): Promise<void> {
  if (!process.env['KESTRUNE_PICTURES']) return
  await subject.screenshot({ path: `screenshots/${name}.png`, ...options })
}

export async function openPage(
  { browser, services }: Venue,
  address: string,
  { language, account, prepare, expectedErrors, hasDoubleTaps, ...options }: PageOptions,
): Promise<Page> {
  const localStorage = language ? [{ name: 'ks_locale_preference', value: JSON.stringify({ locale: language }) }] : []
  const session = account && (await openBrowserSession(account, services))
  localStorage.push(...(session?.localStorage ?? []))
  const storageState = { cookies: session?.cookies ?? [], origins: [{ origin: new URL(address).origin, localStorage }] }
  // A request that passes through the service worker is out of reach of `page.route`.
  const defaults = { viewport: { width: 1280, height: 800 }, serviceWorkers: 'block', storageState } as const
  const context = await (await browser).newContext({ ...defaults, ...options })
  context.setDefaultTimeout(PAGE_TIMEOUT_MS)
  const errors: string[] = []
  context.on('weberror', (event) => errors.push(event.error().stack || event.error().message))
  context.on('console', (line) => line.type() === 'error' && isFault(line) && errors.push(line.text()))
  await context.addInitScript(moveClock, TESTS_CLOCK)
  await context.addInitScript(keepConsoleErrors)
  await context.addInitScript(keepMeasures)
  if (!hasDoubleTaps) await context.addInitScript(keepTapsApart)
  context.on('request', (request) => {
    if (request.url().endsWith(OPERATIONS_ROUTES.errorReport)) errors.push(...messagesOf(request.postData()))
  })
  onTestFinished(async () => {
    for (const page of context.pages()) errors.push(...(await reportedErrors(page).catch(() => [])))
    await context.close()
    const unexpected = errors.filter((error) => !expectedErrors?.test(error))
    expect(unexpected, 'thrown, logged or reported in the page').toEqual([])
  })
  const page = await context.newPage()
  await prepare?.(page)
  await page.goto(address)
  return page
}

/**
 * The browser's own lines have no arguments. Journeys cause most of them on purpose, such as failed requests, but a
 * violation of the content policy is always a fault.
 */
export function isFault(line: ConsoleMessage): boolean {
  return line.args().length > 0 || line.text().includes('Content Security Policy')
}

/** The messages that the page's error reporter holds and has not sent yet. */
export async function reportedErrors(page: Page): Promise<string[]> {
  const stored = await page.evaluate(() => {
    // The reporter stores its records at this event.
    window.dispatchEvent(new Event('beforeunload'))
    return Object.keys(localStorage).flatMap((key) => (key.startsWith('ks_errors_') ? [localStorage.getItem(key)] : []))
  })
  return stored.flatMap(messagesOf)
}

function messagesOf(report: string | null): string[] {
  return listOf(fieldsOf(parseJson(report ?? ''))['records']).map((record) => String(fieldsOf(record)['message']))
}

/** A release build silences the console by assigning to it. A failure that is only logged should fail a journey too. */
function keepConsoleErrors(): void {
  const { error } = console
  Object.defineProperty(console, 'error', { get: () => error, set() {} })
}

/** A page ignores the second click of a double one where the first has taken away what it was on. */
function keepTapsApart(): void {
  const count = (event: PointerEvent) => {
    if (event.pointerType === 'touch') Object.defineProperty(event, 'detail', { value: 1 })
  }
  addEventListener('click', count, { capture: true })
}

/**
 * Playwright's clock replaces `performance` with one that measures nothing, and after each key the code editor reads what
 * it has measured. So the browser's own marks and measures go into the replacement.
 */
function keepMeasures(): void {
  const own = performance
  const measures = {
    mark: own.mark.bind(own),
    measure: own.measure.bind(own),
    getEntriesByName: own.getEntriesByName.bind(own),
    clearMarks: own.clearMarks.bind(own),
    clearMeasures: own.clearMeasures.bind(own),
  }
  let current = own
  Object.defineProperty(window, 'performance', {
    get: () => current,
    set(replacement: Performance) {
      current = Object.assign(replacement, measures)
    },
  })
}

function sharedVenue(): Venue {
  const stage = inject('stage')
  sharedBrowser ??= chromium.connect(stage.browserEndpoint, USER_DELAY)
  return { browser: sharedBrowser, services: stage }
}
