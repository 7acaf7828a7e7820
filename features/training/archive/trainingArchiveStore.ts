import { useSyncExternalStore } from 'react'
import { deviceStore } from '#app/platform/browserStores.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import {
  summarizeTrainingRounds,
  type TrainingRoundStatistics,
} from '#packages/core/training/summarizeTrainingRounds.ts'
import type { HaltReason, TrainingMode, TrainingSide } from '#packages/core/training/TrainingRun.ts'
import { currentUserId, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import { archiveKeyOf, GUEST, unstoredRounds } from './guestRounds.ts'

/** Rounds per user. The oldest give way. */
export const TRAINING_ARCHIVE_LIMIT = 2000
const MAX_WRITES = 6

interface ArchivedFill {
  time: number
  action: 'buy' | 'sell'
  price: number
  kind: 'entry' | 'add' | 'reduce' | 'exit'
  size?: number
}

/** A round that the page has played by itself. Prices are whole numbers at the price scale. */
export interface TrainingArchiveRecord {
  id: string
  finishedAt: number
  symbol: Pick<StockInfo, 'market' | 'code' | 'name' | 'type'>
  timeframe: string
  adjust: string
  mode: TrainingMode
  scored: boolean
  /** The instrument was hidden. */
  blind: boolean
  /** It still is, because the question goes on. The page may end before it can take this back. */
  isHidden?: true
  side: TrainingSide | null
  entryMode: 'next_open' | 'market' | 'price'
  priceScale: number
  planEntry: number | null
  planStop: number | null
  planTarget: number | null
  fillPrice: number | null
  exitPrice: number | null
  exitReason: HaltReason | 'unfilled'
  returnRate: number
  realizedR: number | null
  mfe: number | null
  mae: number | null
  holdingBars: number
  startTime: number
  endTime: number
  fills: ArchivedFill[]
  openSize?: number
  accountReturnRate?: number
}

type Records = readonly TrainingArchiveRecord[]

const NO_RECORDS: Records = []
const changes = new Listeners<[]>('training archive', createLogger('trainingArchive'))

let cached: { owner: string; records: Records } | undefined

onStartFresh(() => {
  cached = undefined
  unstoredRounds.clear()
})

/** The rounds of whoever uses the page, the oldest first. */
export function useTrainingArchive(): { records: Records } {
  return { records: useSyncExternalStore(watch, archivedRecords) }
}

/**
 * Returns false for a record that is not one. A round that is archived again replaces its earlier record. `owner` is who
 * played it, and may have left by now.
 */
export function appendTrainingArchiveRecord(record: TrainingArchiveRecord, owner = trainingArchiveOwner()): boolean {
  if (!isArchiveRecord(record)) return false
  // Another tab may have archived a round whose news has not arrived here yet.
  archive([...read(owner), record], owner)
  return true
}

/** Whether a round's question may still go on, so that its instrument must not be named. */
export function isStillHidden({ isHidden, finishedAt }: TrainingArchiveRecord, now = Date.now()): boolean {
  return isHidden === true && now - finishedAt < DAY_MS
}

/** Call it once a question has ended. Its rounds have an instrument then. */
export function nameArchivedRounds(ids: ReadonlySet<string>, owner: string): void {
  const named = read(owner).map(({ isHidden, ...record }) =>
    isHidden && !ids.has(record.id) ? { ...record, isHidden } : record,
  )
  archive(named, owner)
}

export function handOverGuestRounds(): void {
  const owner = trainingArchiveOwner()
  if (owner === GUEST) return
  const rounds = read(GUEST)
  // A full storage has no room for both copies.
  deviceStore.remove(archiveKeyOf(GUEST))
  unstoredRounds.delete(GUEST)
  if (rounds.length > 0) archive([...rounds, ...read(owner)], owner)
}

/** The statistics of the archived rounds, summed up like those of the question in the dock. */
export function summarizeTrainingArchive(records: Records): TrainingRoundStatistics {
  const traded = records.filter((record) => record.scored && wasTraded(record))
  const ordered = traded.toSorted((a, b) => a.finishedAt - b.finishedAt)
  return summarizeTrainingRounds(ordered.map((record) => ({ ...record, closedTrades: 1, haltReason: undefined })))
}

/** On how many days in a row somebody has practised, up to today or yesterday. */
export function trainingArchiveStreak(records: Records, now = Date.now()) {
  const dayOf = (time: number) => Math.floor((time + trainingDayOffsetMs(time)) / DAY_MS)
  const days = records.filter(wasTraded).map(({ finishedAt }) => dayOf(finishedAt))
  const today = dayOf(now)
  const todayCount = days.filter((day) => day === today).length
  const practised = new Set(days)
  let day = todayCount > 0 ? today : today - 1
  while (practised.has(day)) day--
  return { todayCount, streakDays: (todayCount > 0 ? today : today - 1) - day, practicedToday: todayCount > 0 }
}

export function trainingDayOffsetMs(time: number): number {
  return byEdition({ cn: 8 * HOUR_MS, global: -new Date(time).getTimezoneOffset() * MINUTE_MS })
}

function wasTraded({ exitReason }: TrainingArchiveRecord): boolean {
  return exitReason !== 'unfilled' && exitReason !== 'void'
}

function archivedRecords(): Records {
  const owner = trainingArchiveOwner()
  if (cached?.owner !== owner) cached = { owner, records: read(owner) }
  return cached.records
}

/** Whose rounds the page archives at the moment. */
export function trainingArchiveOwner(): string {
  return currentUserId() ?? GUEST
}

function read(owner: string): Records {
  const list = parseJson(deviceStore.get(archiveKeyOf(owner)) ?? '')
  const stored = Array.isArray(list) ? list.filter(isArchiveRecord) : []
  const records = withoutRepeats([...stored, ...(unstoredRounds.get(owner) ?? [])])
  return records.length > 0 ? records : NO_RECORDS
}

function archive(records: Records, owner: string): void {
  const rounds = withoutRepeats(records).toSorted((a, b) => a.finishedAt - b.finishedAt)
  const newest = rounds.slice(-TRAINING_ARCHIVE_LIMIT)
  const stored = store(newest, owner)
  if (stored) unstoredRounds.delete(owner)
  else unstoredRounds.set(owner, newest)
  cached = { owner, records: stored ?? newest }
  changes.emit()
}

/** Of two records of one round, the last is kept. */
function withoutRepeats(records: Records): Records {
  return [...new Map(records.map((record) => [record.id, record])).values()]
}

/** A full storage takes what is left without the oldest tenth. Returns what was stored, if anything was. */
function store(records: Records, owner: string): Records | undefined {
  let kept = records
  for (let write = 1; write <= MAX_WRITES && kept.length > 0; write++) {
    if (deviceStore.set(archiveKeyOf(owner), JSON.stringify(kept))) return kept
    kept = kept.slice(Math.ceil(kept.length / 10))
  }
  return undefined
}

function isArchiveRecord(value: unknown): value is TrainingArchiveRecord {
  if (!isRecord(value)) return false
  const { id, finishedAt, returnRate, symbol } = value
  const isNamed = typeof id === 'string' && isRecord(symbol) && typeof symbol['code'] === 'string'
  return isNamed && Number.isFinite(finishedAt) && typeof returnRate === 'number'
}

function watch(listener: () => void): Release {
  const followOtherPages = ({ key }: StorageEvent) => {
    if (key !== null && !key.startsWith(archiveKeyOf(''))) return
    cached = undefined
    listener()
  }
  return releaseAll(
    changes.add(listener),
    subscribeAuthIdentityChange(listener),
    listen(window, 'storage', followOtherPages),
  )
}
