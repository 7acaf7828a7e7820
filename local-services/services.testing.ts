import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { onTestFinished } from 'vitest'
import { normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import { makeDataFolder } from '#tools/testing/makeDataFolder.ts'
import { market as sharedMarket } from './data/dataService.testing.ts'
import { reservePorts, type ReservedPorts } from './http/reservePorts.testing.ts'
import { MarketClock } from './market/MarketClock.ts'
import { TestClient } from './operations/client.testing.ts'
import { readSettings, type Settings } from './readSettings.ts'
import { startServices, type RunningServices, type Surroundings } from './startServices.ts'

/** Both real services on ports of their own, with a data folder of their own, until the test ends. */
export async function startTestServices(overrides?: Partial<Settings>): Promise<TestServices> {
  const services = await TestServices.open(overrides)
  onTestFinished(() => services.close())
  return services
}

/** Windows deletes no open file, and the database driver lets go of its file only later. */
export function removeDataFolder(folder: string): void {
  try {
    rmSync(folder, { recursive: true })
  } catch (error) {
    if (process.platform !== 'win32') throw error
  }
}

/**
 * The services of a test, and a client of the operations service: `register()` returns a fresh account whose token
 * both services accept. Use `TestServices.open` and `close` where several tests, or a bench, share them.
 */
export class TestServices extends TestClient {
  private constructor(
    private running: RunningServices,
    readonly settings: Settings,
    /** A change takes effect at the next `restart`. */
    readonly surroundings: Surroundings,
    private readonly outside: { codes: Map<string, string>; skippedMs: number },
    private readonly ports: ReservedPorts,
  ) {
    super(running.pageOrigin, (target) => this.lastCode(target))
  }

  static async open(overrides: Partial<Settings> = {}, market = sharedMarket): Promise<TestServices> {
    const dataFolder = makeDataFolder()
    const pageFolder = join(dataFolder, 'page')
    mkdirSync(pageFolder)
    const ports = await reservePorts()
    const { pagePort, dataPort } = ports
    const settings = { ...readSettings({}), pagePort, dataPort, dataFolder, pageFolder, ...overrides }
    const outside = { codes: new Map<string, string>(), skippedMs: 0 }
    const surroundings: Surroundings = {
      deliver: ({ target, code }) => outside.codes.set(target, code),
      now: () => Date.now() + outside.skippedMs,
      clock: new MarketClock(),
      market,
    }
    return new TestServices(await startServices(settings, surroundings), settings, surroundings, outside, ports)
  }

  get pageOrigin() {
    return this.running.pageOrigin
  }

  get dataOrigin() {
    return this.running.dataOrigin
  }

  /** The markets' time. */
  get clock() {
    return this.running.clock
  }

  get faults() {
    return this.running.faults
  }

  get operations() {
    return this.running.operations
  }

  get routes() {
    return this.running.routes
  }

  lastCode(target: string): string {
    const code = this.outside.codes.get(normalizeAccount(target))
    if (!code) throw new Error(`No code was sent to ${target}.`)
    return code
  }

  publish(account: string, type: string, payload: unknown): void {
    this.operations.events.publish(account, type, payload)
  }

  /** Moves the time of the operations service on, which makes tokens and codes expire. The markets' clock stays. */
  skipTime(ms: number): void {
    this.outside.skippedMs += ms
  }

  async stop(): Promise<void> {
    await this.running.close()
    // The clients of this process need a whole round of the event loop to see that their kept sockets have closed.
    await nextTurn()
    await nextTurn()
  }

  /** Stops the services if they run, and starts them on the same ports with the same data. Faults are forgotten. */
  async restart(): Promise<void> {
    await this.stop()
    this.running = await startServices(this.settings, this.surroundings)
  }

  async close(): Promise<void> {
    await this.stop()
    this.ports.release()
    removeDataFolder(this.settings.dataFolder)
  }
}
