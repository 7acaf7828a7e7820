// What the journeys and trials about lost work share: pages that hold `workProbe.ts`, and the wait until they agree.
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { onTestFinished } from 'vitest'
import { DesktopProcess } from '#e2e/desktop/DesktopProcess.ts'
import type { OwnStage } from '#e2e/harness/OwnStage.ts'
import type { WorkProbe } from '#e2e/harness/workProbe.ts'
import { ENGLISH, signIn, untilOpen } from '#e2e/start/visitor.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import type { Finding, View, Workbook } from './Workbook.ts'

declare const work: WorkProbe

/** Longer than the longest pause after which the editor of canvases tries a failed save again. */
const AGREEMENT_MS = 65_000
const LOOK_INTERVAL_MS = 700

export async function openBrowser(stage: OwnStage, account: TestAccount): Promise<Page> {
  return whenReady(await stage.openProduct('/', { ...ENGLISH, account }))
}

/** The window of the desktop program, whose host stores the work in a file of its own. */
export async function openDesktop(
  { address: { productOrigin, dataOrigin } }: OwnStage,
  account: TestAccount,
  workingFolder: string,
): Promise<{ desktop: DesktopProcess; page: Page }> {
  const desktop = new DesktopProcess(
    { OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin },
    workingFolder,
  )
  onTestFinished(() => desktop.close())
  const page = await desktop.start()
  await untilOpen(page)
  await page.evaluate(() => localStorage.setItem('ks_locale_preference', '{"locale":"en","followSystem":false}'))
  await page.reload()
  await signIn(page, account)
  await whenReady(page)
  return { desktop, page }
}

export async function whenReady(page: Page): Promise<Page> {
  await page.waitForFunction(() => 'work' in window && work.isReady())
  return page
}

export async function untilAllIsSent(page: Page): Promise<void> {
  await page.waitForFunction(() => work.unsent().length === 0)
}

/** The page looks again only when its last pull is half a minute old, so its clock is put forward for that moment. */
export function bringToFront(page: Page): Promise<void> {
  return page.evaluate(() => {
    const { now } = Date
    Date.now = () => now() + 31_000
    document.dispatchEvent(new Event('visibilitychange'))
    Date.now = now
  })
}

/** Shows the pages in turn until they agree, miss nothing and have nothing left to send, or the time is up. */
export async function untilAtRest(pages: Page[], workbook: Workbook) {
  const startMs = Date.now()
  for (;;) {
    await Promise.all(pages.map(bringToFront))
    await wait(LOOK_INTERVAL_MS)
    // Asked before the look: what a page sends between the two would be missed by both.
    const unsent = (await Promise.all(pages.map((page) => page.evaluate(() => work.unsent())))).flat()
    const views = await Promise.all(pages.map((page) => workbook.look(page)))
    const findings = [
      ...new Map(views.flatMap((view) => workbook.compare(view)).map((one) => [one.thing, one])).values(),
    ]
    const differences = differingThings(views)
    const tookMs = Date.now() - startMs
    if (findings.length + differences.length + unsent.length > 0 && tookMs < AGREEMENT_MS) continue
    workbook.accept(views[0]!)
    const faults = [
      ...findings.map(describe),
      ...differences.map((thing) => `differs: ${thing}`),
      ...unsent.map((key) => `unsent: ${key}`),
    ]
    return { faults, tookMs }
  }
}

export function describe({ fault, thing, story }: Finding): string {
  return `${fault}: ${thing} ${story}`
}

/** The figures of a list of faults as `untilAtRest` names them. */
export function countFaults(faults: string[]): Record<string, number> {
  const count = (fault: string) => faults.filter((text) => text.startsWith(fault)).length
  return {
    'saved, but lost': count('lost'),
    'deleted, but back': count('back'),
    'copies that nobody made': count('unasked'),
    'differences between the pages': count('differs'),
    'never sent': count('unsent'),
  }
}

function differingThings(views: View[]): string[] {
  const things = new Set(views.flatMap((view) => Object.keys(view)))
  return [...things].filter((thing) => views.some((view) => view[thing] !== views[0]![thing]))
}
