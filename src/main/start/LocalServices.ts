import { spawn, type ChildProcess } from 'node:child_process'
import { pathToFileURL } from 'node:url'
import { setTimeout as wait } from 'node:timers/promises'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { createMainLogger } from '#src/main/logger.ts'

const POLL_MS = 50
/** A program that takes the connection and says nothing is none of ours. */
const ANSWER_TIMEOUT_MS = 2000
/** When the whole program ends, the services may end first. */
const RESTART_DELAY_MS = 1000

const log = createMainLogger('App')

interface Options {
  operationsOrigin: string
  dataOrigin: string
  /** The built script that runs both services. */
  script: string
  /** A script that ends a process together with the one that has started it. */
  endWithParent?: string
}

/** The services have told the user themselves what is wrong. */
export class ServicesFailure extends Error {}

/**
 * The services on this machine: those that run already, or else a process of the host's own, which ends with it. When
 * that process ends before, another takes its place.
 */
export class LocalServices {
  private child: ChildProcess | undefined
  private isStopped = false

  constructor(private readonly options: Options) {}

  /** Rejects with a `ServicesFailure` when the services can't start. */
  async start(): Promise<void> {
    if ((await this.areReady()) || this.isStopped) return
    const { script, endWithParent } = this.options
    const imported = endWithParent ? ['--import', pathToFileURL(endWithParent).href] : []
    const child = spawn(process.execPath, [...imported, script], { stdio: 'inherit' })
    this.child = child
    while (!this.isStopped && !(await this.areReady())) {
      if (child.exitCode !== null || child.signalCode !== null) throw new ServicesFailure('The services did not start.')
      await wait(POLL_MS)
    }
    child.once('exit', () => void this.restart())
  }

  stop(): void {
    this.isStopped = true
    this.child?.kill()
  }

  private async restart(): Promise<void> {
    await wait(RESTART_DELAY_MS)
    if (this.isStopped) return
    await this.start().catch((error) => log.error('The services have ended.', messageOf(error)))
  }

  private async areReady(): Promise<boolean> {
    const { operationsOrigin, dataOrigin } = this.options
    const replies = await Promise.all([
      isAnswered(operationsOrigin + OPERATIONS_ROUTES.appVersion),
      isAnswered(dataOrigin + DATA_ROUTES.readiness),
    ])
    return replies.every(Boolean)
  }
}

async function isAnswered(address: string): Promise<boolean> {
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(ANSWER_TIMEOUT_MS), redirect: 'error' })
    return response.ok && isRecord(await response.json())
  } catch {
    return false
  }
}
