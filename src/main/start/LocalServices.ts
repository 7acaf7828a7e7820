import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { pathToFileURL } from 'node:url'
import { setTimeout as wait } from 'node:timers/promises'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { createMainLogger } from '#src/main/logger.ts'
import { HAS_OWN_PROCESS_GROUP } from '#src/main/runMode.ts'

const POLL_MS = 50
/** A program that takes the connection and says nothing is none of ours. */
const ANSWER_TIMEOUT_MS = 2000
const LOOK_INTERVAL_MS = 2500
/** Services that somebody is starting anew are back before that. */
const MAX_SILENT_LOOKS = 4
/** On Windows, the services end with the host. It waits until their data is in order, but not for one that is stuck. */
const MAX_CLOSING_MS = 5000

const log = createMainLogger('App')

interface Options {
  operationsOrigin: string
  dataOrigin: string
  /** The built script that runs both services. */
  script: string
  /** A script that ends a process together with the one that has started it. */
  endWithParent?: string
  lookIntervalMs?: number
}

/** The services have told the user themselves what is wrong. */
export class ServicesFailure extends Error {}

/**
 * The services on this machine: those that run already, or else a process of the host's own, which ends with it. When
 * they end before, whoever started them, a process of the host's own takes their place.
 */
export class LocalServices {
  private child: ChildProcess | undefined
  private isStopped = false

  constructor(private readonly options: Options) {}

  /** Rejects with a `ServicesFailure` when the services can't start. */
  async start(): Promise<void> {
    await this.provide()
    void this.watch()
  }

  /** Resolves when the host may end. */
  async stop(): Promise<void> {
    this.isStopped = true
    const { child } = this
    if (process.platform !== 'win32') child?.kill()
    else if (child?.connected) {
      // A signal would end them at once, and leave the newest data beside the database.
      child.disconnect()
      await Promise.race([once(child, 'exit'), wait(MAX_CLOSING_MS)])
    }
  }

  private async provide(): Promise<void> {
    if ((await this.areReady()) || this.isStopped) return
    const { script, endWithParent } = this.options
    const imported = endWithParent ? ['--import', pathToFileURL(endWithParent).href] : []
    const child = spawn(process.execPath, [...imported, script], {
      stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
      detached: HAS_OWN_PROCESS_GROUP,
    })
    this.child = child
    while (!this.isStopped && !(await this.areReady())) {
      if (hasExited(child)) throw new ServicesFailure('The services did not start.')
      await wait(POLL_MS)
    }
  }

  private async watch(): Promise<void> {
    const { lookIntervalMs = LOOK_INTERVAL_MS } = this.options
    let silentLooks = 0
    while (!this.isStopped) {
      // The wait keeps no process alive, nor does it follow one that ends right after its services.
      await wait(lookIntervalMs, undefined, { ref: false })
      // One that still answers holds its port, which new ones would need.
      silentLooks = (await this.look()).some(Boolean) ? 0 : silentLooks + 1
      const hasEnded = this.child !== undefined && hasExited(this.child)
      if (this.isStopped || silentLooks < (hasEnded ? 1 : MAX_SILENT_LOOKS)) continue
      if (this.child && !hasEnded) {
        // It still holds the ports and the data. One that is stuck does not hear the first signal.
        this.child.kill(silentLooks < 2 * MAX_SILENT_LOOKS ? 'SIGTERM' : 'SIGKILL')
        continue
      }
      silentLooks = 0
      this.child = undefined
      await this.provide().catch((error) => {
        this.child = undefined
        log.error('The services have ended, and will be tried again.', messageOf(error))
      })
    }
  }

  private async areReady(): Promise<boolean> {
    return (await this.look()).every(Boolean)
  }

  /** Returns for each of the two services whether it answers. */
  private look(): Promise<boolean[]> {
    const { operationsOrigin, dataOrigin } = this.options
    return Promise.all([
      isAnswered(operationsOrigin + OPERATIONS_ROUTES.appVersion),
      isAnswered(dataOrigin + DATA_ROUTES.readiness),
    ])
  }
}

function hasExited({ exitCode, signalCode }: ChildProcess): boolean {
  return exitCode !== null || signalCode !== null
}

async function isAnswered(address: string): Promise<boolean> {
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(ANSWER_TIMEOUT_MS), redirect: 'error' })
    return response.ok && isRecord(await response.json())
  } catch {
    return false
  }
}
