import { readRecord, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { WorkThread } from '#local-services/http/WorkThread.ts'
import type { SignedInCall } from '#local-services/operations/api/Api.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { runJsonTask, type JsonResult, type JsonTask } from './jsonTexts.ts'

const DEADLINE_MS = 60 * SECOND_MS
/** Enough for 16 MiB of empty records, which take more memory than any other values. With 256 the thread would end. */
const MAX_HEAP_MIB = 384
/** A text has at most as many values as bytes, and so many take 50 ms to parse at worst. */
const MAX_BYTES_ON_THE_SPOT = 50_000

/**
 * Looks into JSON texts that are stored and sent as they are: splits uploads, compares, and omits secrets. Parsing
 * 16 MiB can hold a thread for seconds, so that happens in a thread of its own, where the accounts take turns. A short
 * text is read on the spot.
 */
export class StoredTexts {
  private readonly thread = new WorkThread<JsonTask, JsonResult>({
    name: 'jsonTexts.thread',
    beside: import.meta.url,
    deadlineMs: DEADLINE_MS,
    idleMs: MINUTE_MS,
    maxHeapMib: MAX_HEAP_MIB,
  })

  /** Returns the body with each value at `path` as a text, for `readJsonText`. The name "*" stands for every key. */
  async readBody({ context, session }: SignedInCall, path: readonly string[]): Promise<Body> {
    const body = await context.req.arrayBuffer()
    return readRecord('The body', await this.run(session.userId, { split: body, path }, body.byteLength, [body]))
  }

  /** Whether two texts hold the same value, apart from the times of its stored form. */
  async isSame(account: string, stored: Buffer, sent: Buffer): Promise<boolean> {
    if (stored.equals(sent)) return true
    return (await this.run(account, { compare: [stored, sent] }, Math.max(stored.length, sent.length))) === true
  }

  async omitSecrets(account: string, json: Buffer): Promise<Buffer> {
    return readJsonText('The text', await this.run(account, { omitSecretsOf: json }, json.length))
  }

  dispose(): void {
    this.thread.dispose()
  }

  private async run(account: string, task: JsonTask, bytes: number, handedOver?: ArrayBuffer[]): Promise<unknown> {
    if (bytes <= MAX_BYTES_ON_THE_SPOT) return runJsonTask(task).value
    const reply = await this.thread.run(account, task, handedOver)
    if ('error' in reply) throw new Error(reply.error)
    return reply.value
  }
}

export function readJsonText(name: string, value: unknown): Buffer {
  if (!(value instanceof Uint8Array)) throw new InvalidField(name, 'must be given')
  return Buffer.from(value.buffer, value.byteOffset, value.byteLength)
}
