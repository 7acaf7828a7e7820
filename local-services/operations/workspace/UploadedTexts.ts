import { countJsonValues, MAX_JSON_VALUES, readRecord, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { Turns } from '#local-services/http/turns.ts'
import { WorkThread } from '#local-services/http/WorkThread.ts'
import type { SignedInCall } from '#local-services/operations/api/Api.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { runJsonTask, type JsonTask } from './jsonTexts.ts'

const DEADLINE_MS = 30 * SECOND_MS

/**
 * Reads uploads whose values are only stored, and therefore stay JSON texts. Parsing 16 MiB can hold a thread for
 * seconds, so that happens in a thread of its own, where the accounts take turns. A short upload is read on the spot.
 */
export class UploadedTexts {
  private readonly thread = new WorkThread<JsonTask, { result: unknown }>({
    name: 'jsonTexts.thread',
    beside: import.meta.url,
    deadlineMs: DEADLINE_MS,
  })

  /** Returns the body with each value at `path` as a text; `readJsonText` checks one. "*" stands for every key. */
  async readBody({ context, session }: SignedInCall, path: readonly string[]): Promise<Body> {
    const text = await context.req.text()
    // The turns go on after a hang-up, because a closing page does not wait for the answer to its last save.
    const turns = new Turns()
    const isLong = countJsonValues(text) > MAX_JSON_VALUES
    if (turns.isOver) await turns.next()
    return readRecord('The body', await this.run(session.userId, { split: text, path }, isLong))
  }

  /** Whether two texts hold the same value, apart from the times of its stored form. */
  async isSame(account: string, stored: Buffer, sent: Buffer): Promise<boolean> {
    if (stored.equals(sent)) return true
    // A text has at most as many values as bytes.
    const isLong = Math.max(stored.length, sent.length) > MAX_JSON_VALUES
    return (await this.run(account, { compare: [stored, sent] }, isLong)) === true
  }

  dispose(): void {
    this.thread.dispose()
  }

  private async run(account: string, task: JsonTask, isLong: boolean): Promise<unknown> {
    const reply = isLong ? await this.thread.run(account, task) : { result: runJsonTask(task) }
    if ('error' in reply) throw new Error(reply.error)
    return reply.result
  }
}

export function readJsonText(name: string, value: unknown): Buffer {
  if (!(value instanceof Uint8Array)) throw new InvalidField(name, 'must be given')
  return Buffer.from(value.buffer, value.byteOffset, value.byteLength)
}
