import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf, numericReading, scalarText } from '#packages/core/records/readFields.ts'
import type { KeyValueStore } from '#packages/core/stream/streamClient.ts'
import { isWhole } from '#packages/core/wire/contract.ts'
import { marketStreamShardForInstrument, type ReceivedEnvelope } from '#packages/core/wire/stream.ts'

export const SSE_RESUME_STORAGE_KEY = 'kestrune.market.v3.resume.sse'
export const MAX_PERSISTED_REVISIONS = 256
export const MAX_PERSISTED_REVISIONS_BYTES = 24_576

const utf8 = new TextEncoder()

/** Where each shard of the stream resumes, as it is stored and as subscribe requests carry it. */
export interface MarketResumeState {
  /** The sequence numbers, by shard. */
  sequences: Record<string, number>
  cursors: Record<string, string>
  /** The revisions by `eventRevisionKey`, oldest first. */
  revisions: Record<string, number>
}

/**
 * A market client's memory of what it has applied. It tells new events from repeated ones, and gives the positions
 * from which a new connection continues. It is stored only with a subscribe request or a resynchronisation, not with
 * every event. All pages of an origin share the key, and the last writer wins.
 */
export class MarketResume {
  private state: MarketResumeState
  /** The revisions of the events since `state` was last brought up to date, oldest first. */
  private readonly newRevisions = new Map<string, number>()
  /** The last sequence applied, by stream and shard. Sequences of different streams say nothing about each other. */
  private readonly appliedSequences = new Map<string, Map<number, number>>()

  constructor(
    private readonly store: KeyValueStore | undefined,
    private readonly storageKey = SSE_RESUME_STORAGE_KEY,
  ) {
    this.state = loadResume(store, storageKey)
  }

  /** Records the event and returns true, unless it repeats or precedes one that was applied. */
  accept(envelope: ReceivedEnvelope): boolean {
    const { streamId, shard, sequence } = envelope
    let applied = this.appliedSequences.get(streamId)
    if (!applied) this.appliedSequences.set(streamId, (applied = new Map<number, number>()))
    if (sequence <= (applied.get(shard) ?? -Infinity)) return false
    applied.set(shard, sequence)
    this.state.sequences[shard] = sequence
    this.state.cursors[shard] = envelope.cursor

    const key = eventRevisionKey(envelope)
    if (key) this.recordRevision(key, numericReading(fieldsOf(envelope.data)['revision']))
    return true
  }

  /** Drops what concerns other instruments, stores the rest, and returns it. */
  pruneTo(instrumentIds: readonly string[]): MarketResumeState {
    this.takeInNewRevisions()
    this.state = pruneMarketResumeForInstruments(this.state, instrumentIds)
    this.save()
    return structuredClone(this.state)
  }

  /** Forgets the positions of these shards, but keeps the revisions. */
  forgetShards(shards: readonly number[]): void {
    for (const shard of shards) {
      delete this.state.sequences[shard]
      delete this.state.cursors[shard]
      for (const applied of this.appliedSequences.values()) applied.delete(shard)
    }
    this.takeInNewRevisions()
    this.save()
  }

  forgetAll(): void {
    this.state = emptyResume()
    this.newRevisions.clear()
    this.appliedSequences.clear()
    this.save()
  }

  private recordRevision(key: string, revision: number): void {
    this.newRevisions.delete(key)
    this.newRevisions.set(key, revision)
    // The oldest are dropped many at a time. With hundreds of instruments, every event would otherwise drop one.
    if (this.newRevisions.size < 16 * MAX_PERSISTED_REVISIONS) return
    this.takeInNewRevisions()
  }

  private takeInNewRevisions(): void {
    const older = Object.entries(this.state.revisions).filter(([key]) => !this.newRevisions.has(key))
    this.state.revisions = boundedRevisions(Object.fromEntries([...older, ...this.newRevisions]))
    this.newRevisions.clear()
  }

  private save(): void {
    saveResume(this.store, this.storageKey, this.state)
  }
}

export function emptyResume(): MarketResumeState {
  return { sequences: {}, cursors: {}, revisions: {} }
}

/** Returns nothing for the kinds of event whose revisions are not kept, such as bars. */
export function eventRevisionKey({ type, data }: Pick<ReceivedEnvelope, 'type' | 'data'>): string | undefined {
  const { instrumentId, revision, sessionDate } = fieldsOf(data)
  if (typeof instrumentId !== 'string' || !instrumentId || !isWhole(numericReading(revision))) return undefined
  if (type === 'quote.upsert' || type === 'depth.replace') return `${instrumentId}|${type}`
  return type === 'orderflow.upsert' ? `${instrumentId}|orderflow|${scalarText(sessionDate) ?? ''}` : undefined
}

/** Keeps the newest revisions that fit both bounds, in their order. */
export function boundedRevisions(value: unknown): Record<string, number> {
  const chosen: [string, number][] = []
  let bytes = '{}'.length
  for (const [key, revision] of Object.entries(fieldsOf(value)).reverse()) {
    if (!retainedRevisionKey(key) || !isWhole(revision)) continue
    const entryBytes = utf8.encode(`${chosen.length > 0 ? ',' : ''}${JSON.stringify(key)}:${revision}`).length
    if (bytes + entryBytes > MAX_PERSISTED_REVISIONS_BYTES) continue
    bytes += entryBytes
    if (chosen.push([key, revision]) === MAX_PERSISTED_REVISIONS) break
  }
  return Object.fromEntries(chosen.reverse())
}

export function pruneMarketResumeForInstruments(
  state: MarketResumeState,
  instrumentIds: readonly string[],
): MarketResumeState {
  const instruments = new Set(instrumentIds)
  const pruned = emptyResume()
  for (const shard of new Set(instrumentIds.map(marketStreamShardForInstrument))) {
    const [sequence, cursor] = [state.sequences[shard], state.cursors[shard]]
    if (!isWhole(sequence, 1) || typeof cursor !== 'string' || !cursor) continue
    pruned.sequences[shard] = sequence
    pruned.cursors[shard] = cursor
  }
  for (const [key, revision] of Object.entries(state.revisions)) {
    if (key.indexOf('|') > 0 && instruments.has(key.slice(0, key.indexOf('|')))) pruned.revisions[key] = revision
  }
  return pruned
}

function retainedRevisionKey(key: string): boolean {
  return key.endsWith('|quote.upsert') || key.endsWith('|depth.replace') || key.includes('|orderflow|')
}

/** The shards' entries are taken unchecked: pruning checks them before any is sent. */
function loadResume(store: KeyValueStore | undefined, storageKey: string): MarketResumeState {
  const { sequences, cursors, revisions } = fieldsOf(parseJson(store?.get(storageKey) ?? ''))
  return {
    sequences: fieldsOf(sequences) as MarketResumeState['sequences'],
    cursors: fieldsOf(cursors) as MarketResumeState['cursors'],
    revisions: boundedRevisions(revisions),
  }
}

function saveResume(store: KeyValueStore | undefined, storageKey: string, state: MarketResumeState): void {
  store?.set(storageKey, JSON.stringify(state))
}
