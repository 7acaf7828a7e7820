import { readFileSync } from 'node:fs'
import { chromium, type Browser, type Page } from 'playwright'
import { onTestFinished } from 'vitest'
import type { Fault } from '#local-services/data/faults/Fault.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { BROWSER_START_TIMEOUT_MS, findBrowser } from '#tools/browser.js'
import { operationsClient, registerAccount } from './accounts.ts'
import { openPage, USER_DELAY, type PageOptions } from './openPage.ts'
import { browserArgumentsFor, ServicesProcess, type ServicesAddress } from './ServicesProcess.ts'
import type { SmallDisk } from './SmallDisk.ts'

declare global {
  /** In a page whose clock is set: what that clock has replaced. */
  var __pwClock:
    | { builtins: Record<string, unknown> & Pick<Window, 'requestAnimationFrame' | 'cancelAnimationFrame'> }
    | undefined
}

/** Matches what a page reports when an outage meets code that it is loading. A lost worker fails without a message. */
export const LOST_FILE =
  /\[lazyWithRetry\].* (Failed to fetch|Unable to (pre)?load)|Worker error.* no message|Worker 异常\S*: *$/

interface StageOptions {
  /** The services and every page start at this time. */
  timeMs?: number
  /** The services serve the page that was built into its `dist/page`, in place of the product. */
  workingFolder?: string
  /** The data folder lies on it. */
  disk?: SmallDisk
  /** Environment variables of the services, such as those that name a language model. */
  settings?: Record<string, string>
  browserArguments?: string[]
}

/**
 * Services and a browser for one journey alone, until its test ends. The journey may stop them, start them again on
 * the same ports, break them and set them to another time, none of which the shared stage allows.
 */
export class OwnStage {
  private isTimeSet = false
  private faultSender: Promise<TestAccount> | undefined

  private constructor(
    private readonly services: ServicesProcess,
    /** For the functions of `accounts.ts`. */
    readonly address: ServicesAddress,
    readonly browser: Browser,
  ) {}

  static async open({
    timeMs,
    workingFolder,
    disk,
    settings,
    browserArguments = [],
  }: StageOptions = {}): Promise<OwnStage> {
    const services = new ServicesProcess({ KESTRUNE_DATA_FAULTS: '1', ...settings }, workingFolder, disk)
    onTestFinished(() => services.close())
    if (timeMs !== undefined) await services.setTime(timeMs)
    const address = await services.start()
    const browser = await chromium.launch({
      executablePath: findBrowser(),
      args: [...browserArgumentsFor(address), ...browserArguments],
      timeout: BROWSER_START_TIMEOUT_MS,
      ...USER_DELAY,
    })
    onTestFinished(() => browser.close())
    const stage = new OwnStage(services, address, browser)
    stage.isTimeSet = timeMs !== undefined
    return stage
  }

  /** What the services have printed since their last start. The first start prints the first account. */
  get output(): string {
    return readFileSync(this.address.outputFile, 'utf8')
  }

  openProduct(path = '/', { prepare, ...options }: PageOptions = {}): Promise<Page> {
    const prepareWithTime = async (page: Page) => {
      if (this.isTimeSet) {
        await page.clock.setSystemTime(this.services.now())
        await page.addInitScript(keepFrames)
      }
      await prepare?.(page)
    }
    const venue = { browser: this.browser, services: this.address }
    return openPage(venue, this.address.productOrigin + path, { ...options, prepare: prepareWithTime })
  }

  registerAccount(): Promise<TestAccount> {
    return registerAccount(this.address)
  }

  /** Kills the services. */
  stop(): Promise<void> {
    return this.services.stop()
  }

  /** The services find their data again, but no faults. */
  async start(): Promise<void> {
    await this.services.start()
  }

  /** Sets the time of the markets, of tokens and sessions, and of the open pages. Workers keep the real time. */
  async setTime(timeMs: number): Promise<void> {
    this.isTimeSet = true
    await this.services.setTime(timeMs)
    await Promise.all(this.browser.contexts().map(({ clock }) => clock.setSystemTime(this.services.now())))
  }

  addFaults(...faults: Fault[]): Promise<void> {
    return this.sendFaults({ add: faults })
  }

  clearFaults(): Promise<void> {
    return this.sendFaults({ clear: true })
  }

  /** Signs in each time, because the journey may have moved the time beyond any earlier token. */
  private async sendFaults(request: object): Promise<void> {
    this.faultSender ??= this.registerAccount()
    const { token } = await operationsClient(this.address).signIn(await this.faultSender)
    const headers = { Authorization: `Bearer ${token}` }
    const body = JSON.stringify(request)
    const response = await fetch(`${this.address.dataOrigin}/faults`, { method: 'POST', headers, body })
    if (!response.ok) throw new Error(await response.text())
  }
}

/**
 * Playwright's clock replaces the frames by timers, which don't keep step with what is painted. A sheet that begins to slide
 * late then passes for one at rest, and on a busy machine it was clicked on its way.
 */
function keepFrames(): void {
  const { requestAnimationFrame, cancelAnimationFrame } = __pwClock!.builtins
  globalThis.requestAnimationFrame = (callback) => requestAnimationFrame(() => callback(performance.now()))
  globalThis.cancelAnimationFrame = cancelAnimationFrame
}
