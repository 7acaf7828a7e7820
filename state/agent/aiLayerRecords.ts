// The agent's notes on indicator panels, as they are kept. The agent writes them and the chart host draws them; drawings
// of the agent lie with the instrument's other drawings instead.
import { useSyncExternalStore } from 'react'
import { layerIdOf, turnIdOfShape } from '#packages/core/agent/actions/agentLayer.ts'
import { ADJUSTMENTS } from '#packages/core/agent/AgentChartContext.ts'
import {
  isValidAgentIndicatorNote,
  isValidAgentNotePane,
  MAX_AGENT_NOTES,
} from '#packages/core/analysis/agentNoteChecks.ts'
import type { AgentIndicatorNote, AgentNotePane, AgentNoteTarget } from '#packages/core/analysis/agentNotes.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isFilledText, isText, isWithinLength } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { SharedList } from '#state/persistence/SharedList.ts'
import type { ChartSeries } from './chartSeries.ts'

/** The notes of one operation of an answer. */
export interface AiLayerRecord extends ChartSeries {
  v: 1
  /** The turn's id, ":" and the operation's index. */
  id: string
  turnId: string
  layerId: string
  target: AgentNoteTarget
  /** The indicator instance that the notes were placed on. */
  instanceKey?: string
  /** Placing the notes has switched the volume pane on. */
  volumeShown?: true
  notes: AgentIndicatorNote[]
  /** The notes that the user has hidden. */
  hiddenIds: string[]
  createdAt: number
}

export type NewLayerNotes = Omit<AiLayerRecord, 'v' | 'id' | 'layerId' | 'hiddenIds'> & { opIndex: number }

export const AI_LAYER_KEY = 'chart-agent-notes'

const MAX_AGE_MS = 366 * DAY_MS
/** The clocks of two devices may differ by this much. */
const MAX_AHEAD_MS = DAY_MS
const MAX_RECORDS = { perInstrument: 24, inAll: 240 }
const MAX_LENGTH = { instrumentId: 191, interval: 16, instanceKey: 100 }

const NO_RECORDS: readonly AiLayerRecord[] = []

const createList = () => new SharedList<AiLayerRecord>(AI_LAYER_KEY, readRecords)
let list = createList()
onStartFresh(() => (list = createList()))

/** The records as this tab knows them. They are complete while somebody subscribes. */
export function aiLayerRecords(): readonly AiLayerRecord[] {
  return isSignedIn() ? list.items : NO_RECORDS
}

export function subscribeAiLayerRecords(listener: () => void): Release {
  return list.subscribe(listener)
}

export function useAiLayerRecords(): readonly AiLayerRecord[] {
  return useSyncExternalStore(subscribeAiLayerRecords, aiLayerRecords)
}

/** Returns the record as far as it is sound, or undefined. */
export function parseAiLayerRecord(value: unknown, now: number): AiLayerRecord | undefined {
  if (!isPlainRecord(value)) return undefined
  const { v, id, turnId, layerId, instrumentId, interval, adjustment, target, createdAt, instanceKey } = value
  const isSound =
    v === 1 &&
    isText(turnId) &&
    isText(id) &&
    /^:\d$/.test(id.slice(turnId.length)) &&
    id.startsWith(turnId) &&
    layerId === layerIdOf(turnId) &&
    isShort(instrumentId, MAX_LENGTH.instrumentId) &&
    isShort(interval, MAX_LENGTH.interval) &&
    isOneOf(adjustment, ADJUSTMENTS) &&
    isFiniteNumber(createdAt) &&
    createdAt >= now - MAX_AGE_MS &&
    createdAt <= now + MAX_AHEAD_MS &&
    isValidAgentNotePane(target)
  if (!isSound) return undefined
  const notes = listOf(value['notes'])
    .filter((note): note is AgentIndicatorNote => isValidAgentIndicatorNote(note, target))
    .filter((note) => turnIdOfShape(note.id) === turnId)
    .slice(0, MAX_AGENT_NOTES)
  if (notes.length === 0) return undefined
  return withoutUndefined({
    v,
    id,
    turnId,
    layerId,
    instrumentId,
    interval,
    adjustment,
    target,
    instanceKey: isShort(instanceKey, MAX_LENGTH.instanceKey) ? instanceKey : undefined,
    volumeShown: value['volumeShown'] === true && target.pane === 'volume' ? (true as const) : undefined,
    notes,
    hiddenIds: listOf(value['hiddenIds']).filter((hidden) => notes.some((note) => note.id === hidden)) as string[],
    createdAt,
  })
}

/** Drops the oldest records beyond what is kept for one instrument and in all, but never the one to keep. */
export function pruneAiLayerRecords(records: readonly AiLayerRecord[], keptId: string): readonly AiLayerRecord[] {
  const newestFirst = records.toSorted(
    (a, b) => Number(b.id === keptId) - Number(a.id === keptId) || b.createdAt - a.createdAt,
  )
  const counts = new Map<string, number>()
  const kept = newestFirst.filter(({ instrumentId }) => {
    const count = (counts.get(instrumentId) ?? 0) + 1
    counts.set(instrumentId, count)
    return count <= MAX_RECORDS.perInstrument
  })
  const ids = new Set(kept.slice(0, MAX_RECORDS.inAll).map(({ id }) => id))
  return ids.size === records.length ? records : records.filter(({ id }) => ids.has(id))
}

/**
 * Returns the ids of the notes that were not there yet, or undefined when nobody is signed in. It rejects when they
 * can't be stored.
 */
export async function addAiLayerNotes(given: NewLayerNotes): Promise<{ added: string[] } | undefined> {
  if (!isSignedIn()) return undefined
  const { opIndex, ...fields } = given
  let added: string[] = []
  await list.change((records) => {
    const known = new Set(records.flatMap(({ notes }) => notes.map(({ id }) => id)))
    const notes = given.notes.filter(({ id }) => !known.has(id))
    added = notes.map(({ id }) => id)
    if (notes.length === 0) return records
    const id = `${given.turnId}:${opIndex}`
    const record = withoutUndefined({
      v: 1 as const,
      id,
      layerId: layerIdOf(given.turnId),
      hiddenIds: [],
      ...fields,
      notes,
    })
    return pruneAiLayerRecords([...records.filter((other) => other.id !== id), record], id)
  })
  return { added }
}

/** Returns the ids of the notes that were there. */
export async function removeAiLayerNotes(noteIds: readonly string[]): Promise<string[]> {
  const removed: string[] = []
  if (!isSignedIn()) return removed
  await list.change((records) => {
    const changed = records.map((record) => {
      const notes = record.notes.filter(({ id }) => !noteIds.includes(id))
      if (notes.length === record.notes.length) return record
      removed.push(...record.notes.flatMap(({ id }) => (noteIds.includes(id) ? id : [])))
      return { ...record, notes, hiddenIds: record.hiddenIds.filter((id) => !noteIds.includes(id)) }
    })
    return removed.length === 0 ? records : changed.filter(({ notes }) => notes.length > 0)
  })
  return removed
}

/** Returns the ids of the notes that were shown before and are hidden now, or the other way round. */
export async function setAiLayerNotesHidden(noteIds: readonly string[], hidden: boolean): Promise<string[]> {
  const changedIds: string[] = []
  if (!isSignedIn()) return changedIds
  await list.change((records) => {
    const changed = records.map((record) => {
      const { notes, hiddenIds } = record
      const differing = notes.flatMap(({ id }) => (noteIds.includes(id) && hiddenIds.includes(id) !== hidden ? id : []))
      if (differing.length === 0) return record
      changedIds.push(...differing)
      const others = hiddenIds.filter((id) => !differing.includes(id))
      return { ...record, hiddenIds: hidden ? [...others, ...differing] : others }
    })
    return changedIds.length === 0 ? records : changed
  })
  return changedIds
}

/** The notes that belong on a chart of this series, for each panel. */
export function notePanesOf(records: readonly AiLayerRecord[], series: ChartSeries): AgentNotePane[] {
  return recordsOfSeries(records, series).flatMap(({ target, instanceKey, createdAt, notes, hiddenIds }) => {
    const shown = notes.filter(({ id }) => !hiddenIds.includes(id))
    return shown.length > 0 ? [withoutUndefined({ target, instanceKey, createdAt, notes: shown })] : []
  })
}

/** Values of an indicator belong to one timeframe and one adjustment. Volume is not adjusted, but bars are counted. */
export function recordsOfSeries(
  records: readonly AiLayerRecord[],
  { instrumentId, interval, adjustment }: ChartSeries,
): AiLayerRecord[] {
  return records.filter(
    (record) =>
      record.instrumentId === instrumentId && record.interval === interval && record.adjustment === adjustment,
  )
}

function readRecords(stored: unknown): AiLayerRecord[] {
  const now = Date.now()
  return listOf(stored).flatMap((record) => parseAiLayerRecord(record, now) ?? [])
}

function isShort(value: unknown, maxLength: number): value is string {
  return isFilledText(value) && isWithinLength(value, maxLength)
}
