/*
 * Checks the stored notes of the agent at two levels. The first two tests go through the shared
 * list and the persistence manager, so they need the namespace and credentials that beforeEach
 * sets, and run on the real clock. The others call the parser and the pruning directly with
 * records built around the fixed NOW, which keeps their age limits exact.
 */
import { beforeEach, expect, test } from 'vitest'
import { layerIdOf, shapeIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { AgentIndicatorNote } from '#packages/core/analysis/agentNotes.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import {
  addAiLayerNotes,
  AI_LAYER_KEY,
  aiLayerRecords,
  notePanesOf,
  parseAiLayerRecord,
  pruneAiLayerRecords,
  removeAiLayerNotes,
  setAiLayerNotesHidden,
  type AiLayerRecord,
} from './aiLayerRecords.ts'

const NOW = Date.UTC(2026, 5, 18)
const SERIES = { instrumentId: 'cn.stock.sse.600519', interval: '1d', adjustment: 'qfq' } as const

const level = (number: number, value = number): AgentIndicatorNote => ({
  id: shapeIdOf(TURN_ID, number),
  kind: 'hline',
  value,
})
/**
 * createdAt follows the real clock because stored records are parsed against Date.now(); a fixed
 * date would in time be older than the 366 days allowed and the records would be dropped.
 */
const given = (notes: AgentIndicatorNote[], opIndex = 0) => ({
  ...SERIES,
  turnId: TURN_ID,
  opIndex,
  target: { pane: 'indicator' as const, indicatorId: 'RSI' },
  notes,
  createdAt: Date.now(),
})
/**
 * The defaults fit together as the parser demands: id and layerId derive from the same turn as the
 * note's id. A test overrides just the field it is about.
 */
const record = (changes: Partial<AiLayerRecord> = {}): AiLayerRecord => ({
  ...SERIES,
  v: 1,
  id: `${TURN_ID}:0`,
  turnId: TURN_ID,
  layerId: layerIdOf(TURN_ID),
  target: { pane: 'volume' },
  notes: [level(1)],
  hiddenIds: [],
  createdAt: NOW,
  ...changes,
})

beforeEach(() => {
  persistenceManager.setNamespace('ann')
  adoptCredentials('ann', 'token')
})

test('notes are kept once, can be hidden and shown again, and go with the last of their group', async () => {
  expect(await addAiLayerNotes(given([level(1), level(2)]))).toEqual({ added: [level(1).id, level(2).id] })
  // Notes are matched by id across records, so a second operation with the same two notes in
  // another order adds nothing and creates no record.
  expect(await addAiLayerNotes(given([level(2), level(1)], 1))).toEqual({ added: [] })

  expect(await setAiLayerNotesHidden([level(1).id, 'ai-other'], true)).toEqual([level(1).id])
  expect(notePanesOf(aiLayerRecords(), SERIES)).toMatchObject([{ target: { indicatorId: 'RSI' }, notes: [level(2)] }])
  expect(notePanesOf(aiLayerRecords(), { ...SERIES, interval: '1h' })).toEqual([])
  await setAiLayerNotesHidden([level(1).id], false)
  expect(notePanesOf(aiLayerRecords(), SERIES)).toMatchObject([{ notes: [level(1), level(2)] }])
  // Hidden again so that the removal below must also clear the id from hiddenIds.
  await setAiLayerNotesHidden([level(1).id], true)

  expect(await removeAiLayerNotes([level(1).id])).toEqual([level(1).id])
  expect(aiLayerRecords()).toMatchObject([{ notes: [level(2)], hiddenIds: [] }])
  await removeAiLayerNotes([level(2).id])
  expect(await persistenceManager.load(AI_LAYER_KEY)).toEqual([])
})

test('another tab has added notes meanwhile, and another user has none of them', async () => {
  await addAiLayerNotes(given([level(1)]))
  const theirs = record({ id: `${TURN_ID}:5`, notes: [level(5)], createdAt: Date.now() })
  // Writes to storage without going through this tab's list. The next addition must build on what
  // is stored, or it would overwrite note 5; the new record goes last, which gives 1, 5, 2.
  await persistenceManager.persist(AI_LAYER_KEY, [...aiLayerRecords(), theirs])
  await addAiLayerNotes(given([level(2)], 2))
  expect(aiLayerRecords().map(({ notes }) => notes[0]!.value)).toEqual([1, 5, 2])

  persistenceManager.setNamespace('bob')
  adoptCredentials('bob', 'token')
  expect(aiLayerRecords()).toEqual([])
  clearInMemoryCredentials()
  expect(await addAiLayerNotes(given([level(3)]))).toBeUndefined()
})

// Each row breaks one rule. The replaced turn id keeps its length, so ":0" still passes the suffix
// check and the mismatch is caught by startsWith. A date exactly DAY_MS ahead is still accepted,
// so one millisecond more is the first to fail.
test.each<[string, Partial<Record<keyof AiLayerRecord, unknown>>]>([
  ['of a later version', { v: 2 }],
  ['of another turn', { id: `${TURN_ID.replace('1', '2')}:0` }],
  ['of a foreign layer', { layerId: 'chart-agent-other' }],
  ['from the day after tomorrow', { createdAt: NOW + DAY_MS + 1 }],
  ['that is too old', { createdAt: NOW - 400 * DAY_MS }],
  ['whose notes are all broken', { notes: [{ ...level(1), value: 'high' }] }],
])('a record %s is dropped', (_, changes) => {
  // Shows that the unchanged record passes, so that the undefined below is due to the change.
  expect(parseAiLayerRecord(record(), NOW)).toEqual(record())
  expect(parseAiLayerRecord({ ...record(), ...changes }, NOW)).toBeUndefined()
})

test('of nine notes eight are kept, and what refers to the ninth is forgotten', () => {
  const notes = Array.from({ length: 9 }, (_, index) => level(index))
  // Level 8 is the ninth note, as numbering starts at 0. Hidden ids are filtered against the notes
  // that remain, so its id goes too.
  const read = parseAiLayerRecord(record({ notes, hiddenIds: [level(3).id, level(8).id] }), NOW)!
  expect({ notes: read.notes.length, hiddenIds: read.hiddenIds }).toEqual({ notes: 8, hiddenIds: [level(3).id] })
})

test('the oldest records of a crowded instrument go first, but never the new one', () => {
  const records = Array.from({ length: 30 }, (_, index) =>
    record({ id: `${TURN_ID}:${index}`, createdAt: NOW + index }),
  )
  const other = record({ id: 'other', instrumentId: 'cn.stock.sse.600000', createdAt: 0 })
  // The limit is 24 for one instrument. The kept record, though the oldest, takes one place and
  // the newest 23 take the rest, numbers 7 to 29, so 1 to 6 go. The other instrument has its own
  // count, so its record stays despite createdAt 0. The result keeps the input's order, not the
  // sorted one.
  const kept = pruneAiLayerRecords([...records, other], `${TURN_ID}:0`).map(({ id }) => id)
  expect(kept).toEqual([`${TURN_ID}:0`, ...records.slice(7).map(({ id }) => id), 'other'])
})
