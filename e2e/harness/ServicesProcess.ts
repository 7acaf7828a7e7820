import { execFileSync, spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { closeSync, openSync, readFileSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { reservePorts, type ReservedPorts } from '#local-services/http/reservePorts.testing.ts'
import { makeDataFolder } from '#tools/testing/makeDataFolder.ts'
import type { SmallDisk } from './SmallDisk.ts'

const OUTPUT_POLL_MS = 20

/** `npm run flaky` moves the tests' own clock. Services and pages have the same time. */
export const TESTS_CLOCK = {
  offsetMs: Number(process.env['VITE_TESTS_OFFSET_MS'] ?? 0),
  stepMs: Number(process.env['VITE_TESTS_STEP_MS'] ?? 1),
}

/** Where a running set of services is found. It is plain data, so that it can be handed to the test processes. */
export interface ServicesAddress {
  productOrigin: string
  dataOrigin: string
  /** What the services have printed since their last start, verification codes included. */
  outputFile: string
}

/** The built services as `npm start` runs them, on ports of their own and with a data folder of their own. */
export class ServicesProcess {
  private readonly folder = makeDataFolder()
  private ports: ReservedPorts | undefined
  private child: ChildProcess | undefined
  private offsetMs = 0

  /** The services serve the page that lies in `dist/page` of their working folder. */
  constructor(
    private readonly settings: Record<string, string> = {},
    private readonly workingFolder = '.',
    private readonly disk?: SmallDisk,
  ) {}

  get dataFolder(): string {
    return join(this.disk?.folder ?? this.folder, 'data')
  }

  /** Every later start takes the same ports and finds the same data. */
  async start(): Promise<ServicesAddress> {
    this.ports ??= await reservePorts()
    const outputFile = join(this.folder, 'output.txt')
    // A write to a file is synchronous, so a code is there before the reply that announces it.
    const output = openSync(outputFile, 'w')
    const own = {
      KESTRUNE_PAGE_PORT: String(this.ports.pagePort),
      KESTRUNE_DATA_PORT: String(this.ports.dataPort),
      KESTRUNE_DATA_DIR: this.dataFolder,
      JOURNEY_TIME_OFFSET_MS: String(TESTS_CLOCK.offsetMs + this.offsetMs),
    }
    const shiftTime = pathToFileURL('e2e/harness/shiftTime.js').href
    const launcher = this.disk?.launcher(this.workingFolder) ?? []
    const [command, ...args] = [...launcher, process.execPath, '--import', shiftTime, resolve('dist/node/services.js')]
    this.child = spawn(command, args, {
      cwd: this.workingFolder,
      env: { ...process.env, ...this.settings, ...own },
      stdio: ['ignore', output, 'inherit', 'ipc'],
    })
    closeSync(output)
    while (this.isRunning && !readFileSync(outputFile, 'utf8').includes('\n')) await wait(OUTPUT_POLL_MS)
    const [firstLine] = readFileSync(outputFile, 'utf8').split('\n')
    const [productOrigin, dataOrigin] = firstLine!.match(/http:\/\/[\d.:]+/g) ?? []
    if (!productOrigin || !dataOrigin)
      throw new Error('The built services did not start. `npm test` builds them first.')
    return { productOrigin, dataOrigin, outputFile }
  }

  /** Kills the process, which gets no chance to tidy up. With "SIGTERM" it ends as on Ctrl+C. */
  async stop(signal: 'SIGKILL' | 'SIGTERM' = 'SIGKILL'): Promise<void> {
    if (!this.isRunning) return
    this.child!.kill(signal)
    await once(this.child!, 'exit')
  }

  /** The time of both services runs on from here, also through a restart. */
  async setTime(timeMs: number): Promise<void> {
    this.offsetMs = timeMs - Date.now()
    if (!this.isRunning) return
    this.child!.send(TESTS_CLOCK.offsetMs + this.offsetMs)
    await once(this.child!, 'message')
  }

  now(): number {
    return Date.now() + this.offsetMs
  }

  /** What the process holds in memory. */
  memoryMib(): number {
    const kib = execFileSync('ps', ['-o', 'rss=', '-p', String(this.child!.pid)], { encoding: 'utf8' })
    return Math.round(Number(kib) / 1024)
  }

  async close(): Promise<void> {
    await this.stop()
    this.ports?.release()
    rmSync(this.folder, { recursive: true })
  }

  /** Instead of `close` where this process ends at once and can wait for nothing. After `close` it does nothing. */
  abandon(): void {
    this.child?.kill('SIGKILL')
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 10 })
  }

  private get isRunning(): boolean {
    return this.child?.exitCode === null && this.child.signalCode === null
  }
}

/** The page knows the data service at port 8020 only, where a running `npm start` must not be disturbed. */
export function browserArgumentsFor({ dataOrigin }: ServicesAddress): string[] {
  return [`--host-resolver-rules=MAP 127.0.0.1:8020 ${new URL(dataOrigin).host}`]
}
