import { spawn } from 'node:child_process'
import { pathToFileURL } from 'node:url'
import { setTimeout as wait } from 'node:timers/promises'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const POLL_MS = 50
/** A program that takes the connection and says nothing is none of ours. */
const ANSWER_TIMEOUT_MS = 2000

interface Options {
  operationsOrigin: string
  dataOrigin: string
  /** The built script that runs both services, and the one that ends them with this process. */
  script: string
  endWithParent: string
}

/** The services on this machine: those that run already, or else a process of the host's own, which ends with it. */
export class LocalServices {
  constructor(private readonly options: Options) {}

  /** Rejects when the services can't start. They have then told the user why. */
  async start(): Promise<void> {
    if (await this.areReady()) return
    const { script, endWithParent } = this.options
    const child = spawn(process.execPath, ['--import', pathToFileURL(endWithParent).href, script], { stdio: 'inherit' })
    process.once('exit', () => child.kill())
    while (!(await this.areReady())) {
      if (child.exitCode !== null) throw new Error('The services did not start.')
      await wait(POLL_MS)
    }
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
