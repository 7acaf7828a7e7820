import { createStore } from 'zustand'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import type { HoldingDay, HoldingDayAbsentItem, HoldingDayRow } from '#packages/core/review/records/HoldingDay.ts'
import type { HoldingDayAnswer, ImageSegment } from '#packages/core/wire/holdingDays.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { newReviewRequestId } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import {
  applyHoldingDayImport,
  findUnsold,
  holdingDayLedgerRows,
  isSoldInLedger,
  ledgerCostOf,
  type HoldingDayImportResult,
  type HoldingDaySell,
} from './applyHoldingDayImport.ts'
import type { HoldingDayApi } from './holdingDayApi.ts'
import { holdingDayFailureReason, type HoldingDayFailureReason } from './holdingDayFailure.ts'
import { isReadyToConfirm } from './holdingDayPending.ts'
import { shotPricesOf } from './recordedRows.ts'
import { priceAbsentSells } from './priceAbsentSells.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The ledger has taken over a recorded day, or was cleared. */
    'review:holding-snapshot-changed': { reason: 'confirmed' | 'cleared' }
  }
}

/** Which picture of a run could not be read. */
interface BatchFailure {
  /** From 1. */
  index: number
  unit: 'segment' | 'shot'
  multi: boolean
}

export interface RecordingState {
  loading: boolean
  loadFailed: boolean
  /** Whether the service can read screenshots. */
  canRead: boolean
  recordDay: string | null
  day: HoldingDay | null
  /** The last confirmed day, whole. */
  lastConfirmed: HoldingDayAnswer | null
  reading: boolean
  readingTotal: number
  readingIndex: number
  segmented: boolean
  batchFail: BatchFailure | null
  /**
   * Why the draft may lack pictures: one has failed here, or the draft was begun by another page, of which nothing is known.
   * Only the user confirms such a day.
   */
  partial: 'failed' | 'found' | null
  saving: boolean
  failure: HoldingDayFailureReason | null
  confirming: boolean
  /** The key of the text for a failed confirmation. */
  error: string | null
  /** Absent positions that the user still holds. */
  held: ReadonlySet<string>
  /** Sold positions whose price nobody knows. */
  unpriced: readonly HoldingDayAbsentItem[]
  /** The day for which the user has said that nothing is cut off. */
  completeDay: string | null
  /** The day that was recorded just now. */
  recorded: HoldingDayAnswer | null
}

const INITIAL: RecordingState = {
  loading: true,
  loadFailed: false,
  canRead: true,
  recordDay: null,
  day: null,
  lastConfirmed: null,
  reading: false,
  readingTotal: 0,
  readingIndex: 0,
  segmented: false,
  batchFail: null,
  partial: null,
  saving: false,
  failure: null,
  confirming: false,
  error: null,
  held: new Set(),
  unpriced: [],
  completeDay: null,
  recorded: null,
}

/** Another load may have taken the place of one. */
const LEDGER_LOADS = 3

/** The user replaces such a picture, since reading it again would end in the same way. */
const PICTURE_FAULTS: ReadonlySet<HoldingDayFailureReason> = new Set(['badInput', 'badType', 'tooBig', 'readFailed'])

const log = createLogger('Holdings')

/** A file, or one of the pictures that were made from it. */
type Picture = File | ImageSegment

interface Surroundings {
  api: HoldingDayApi
  toSegments: (file: File) => Promise<ImageSegment[]>
  /** The text that goes with the sales of a day. */
  noteOf: (day: string) => string
  onImported: (result: HoldingDayImportResult) => void
}

/**
 * Takes the user from screenshots of a broker's list to a day that is confirmed and in the ledger. All screens that show
 * the holdings share it. Screenshots are read on without one, but a day is confirmed only while one shows it. An answer for
 * a user who has left changes nothing.
 */
export class HoldingDayRecorder {
  readonly store = createStore<RecordingState>(() => INITIAL)
  private readonly uploads = new SerialQueue()
  private readonly patches = new SerialQueue()
  /** The request ids of pictures that could not be read, by their data, so that a second try reads nothing twice. */
  private readonly failedRequests = new Map<string, string>()
  private readonly typedPrices = new Map<string, number>()
  /** Pictures that a failure has kept from being read. The next upload reads them after its own. */
  private unread: readonly Picture[] = []
  /** The trading day whose list they show. */
  private unreadDay = ''
  /** Whether the run has met a picture that only another one can replace. */
  private hasFaultyPicture = false
  /** The last load. Pictures wait for it, so that the draft of another page isn't taken for their own. */
  private loaded: Promise<void> = Promise.resolve()
  private screens = 0
  /** Changes of rows that have not been answered. */
  private openPatches = 0
  /** Changes with the user. */
  private epoch = 0
  private batches = 0
  private total = 0
  private done = 0
  private attempted = ''
  private continueWithPrices = () => this.confirm()

  constructor(private readonly surroundings: Surroundings) {}

  /** For as long as a screen shows the recording. */
  watch(): Release {
    this.screens++
    void this.load()
    return () => {
      this.screens--
    }
  }

  reset(): void {
    this.epoch++
    this.failedRequests.clear()
    this.typedPrices.clear()
    Object.assign(this, { openPatches: 0, batches: 0, total: 0, done: 0, attempted: '', unread: [] })
    this.store.setState(INITIAL, true)
  }

  /** The ledger was cleared, and all records with it. */
  startAnew(): void {
    this.reset()
    if (this.screens > 0) void this.load()
  }

  load(): Promise<void> {
    return (this.loaded = this.loadCurrent())
  }

  /** While pictures are being read, the draft may be newer than what is known of it here. */
  private async loadCurrent(isReading = this.batches > 0): Promise<void> {
    const isOver = this.startWork()
    const { api } = this.surroundings
    this.set({ loading: true, loadFailed: false })
    try {
      const { recordDay, day, lastConfirmed, canRead } = await api.getHoldingDayCurrent()
      if (isOver()) return
      const { day: known, partial } = this.store.getState()
      const isKnown = isReading || (day?.day === known?.day && day?.revision === known?.revision)
      this.takeDay(day)
      this.set({ recordDay, canRead, partial: day?.status !== 'draft' ? null : isKnown ? partial : 'found' })
      const last = lastConfirmed && (await api.getHoldingDay(lastConfirmed.day))
      if (isOver()) return
      this.set({ lastConfirmed: last, loading: false })
      void this.confirmWhenReady()
    } catch (failure) {
      log.debug('The record of the day could not be read.', failure)
      if (!isOver()) this.set({ loadFailed: true, loading: false })
    }
  }

  /** Settles when this batch has ended. Batches are read one after the other. */
  async upload(files: readonly File[]): Promise<void> {
    if (files.length === 0) return
    const isOver = this.startWork()
    if (this.batches === 0) {
      this.set({ segmented: false, batchFail: null, failure: null })
      this.total = this.done = 0
      this.hasFaultyPicture = false
      this.loaded = this.beginRun(isOver)
    }
    this.batches++
    this.total += files.length
    this.set({ reading: true, recorded: null, error: null, unpriced: [] })
    this.showProgress()
    await this.uploads.run(async () => {
      await this.loaded
      if (!isOver()) await this.readBatch(files, isOver)
    })
    if (!isOver()) await this.takeLedgerCosts(isOver)
    if (isOver()) return
    this.batches--
    if (this.batches > 0) return
    this.set({ reading: false, readingTotal: 0, readingIndex: 0 })
    void this.confirmWhenReady()
  }

  /** Changes a row of the draft. Without a change, the row is left out. */
  async patchRow(index: number, change: Partial<HoldingDayRow> | null): Promise<void> {
    const isOver = this.startWork()
    const before = this.store.getState().day?.rows ?? []
    this.openPatches++
    this.set({ saving: true })
    await this.patches.run(async () => {
      const { day } = this.store.getState()
      if (!day || isOver()) return
      const target = placeOfRow(day.rows, before, index)
      if (target < 0) return
      const rows = day.rows.flatMap((row, place) => (place !== target ? row : change ? { ...row, ...change } : []))
      this.set({ failure: null })
      try {
        const saved = await this.surroundings.api.putHoldingDay(day.day, { revision: day.revision, rows })
        if (isOver()) return
        this.set({ batchFail: null })
        // Without a row, the draft has ended, and an earlier record of the day holds again.
        if (saved.rows.length > 0) this.takeDay(saved)
        else await this.load()
      } catch (error) {
        if (isOver()) return
        const reason = holdingDayFailureReason(error)
        // Nobody lists the instrument, or the records have no place for its kind.
        this.set({ failure: reason === 'badInput' && change?.symbol ? 'badCode' : reason })
        if (reason === 'conflict') await this.load()
      }
    })
    if (isOver()) return
    this.openPatches--
    // A further change would be lost if the day were confirmed before it.
    if (this.openPatches > 0) return
    this.set({ saving: false })
    void this.confirmWhenReady()
  }

  toggleHeld(symbol: string): void {
    const held = new Set(this.store.getState().held)
    if (!held.delete(symbol)) held.add(symbol)
    this.set({ held })
  }

  /** The user has said that the list ends with the screenshot. */
  dismissCut(): void {
    this.set({ completeDay: this.store.getState().day?.day ?? null })
    void this.confirmWhenReady()
  }

  submitPrice(symbol: string, price: number): Promise<void> {
    this.typedPrices.set(symbol, price)
    return this.continueWithPrices()
  }

  async confirm(): Promise<void> {
    const { day, held, confirming, saving } = this.store.getState()
    if (!day || confirming || saving) return
    const { holdings } = useReviewWorkspaceStore.getState()
    const isSoldAlready = ({ symbol }: HoldingDayAbsentItem) => isSoldInLedger(day.day, symbol, holdings)
    const isHeld = (item: HoldingDayAbsentItem) => held.has(item.symbol) && !isSoldAlready(item)
    const isOver = this.startWork()
    const { unread } = this
    // The user has decided that the day is whole without them. Later ones belong to another list.
    const dropUnread = () => {
      if (this.unread === unread) this.unread = []
    }
    this.continueWithPrices = () => this.confirm()
    this.set({ confirming: true, error: null, failure: null, batchFail: null })
    try {
      const orders = await this.priceSells(
        day.day,
        day.absent.filter((item) => !isHeld(item) && !isSoldAlready(item)),
      )
      if (!orders || isOver()) return
      const absent = day.absent.map((item) => ({ symbol: item.symbol, isHeld: isHeld(item) }))
      const { revision } = day
      const confirmed = await this.surroundings.api.confirmHoldingDay(day.day, { revision, absent })
      if (isOver()) return
      dropUnread()
      await this.record(confirmed, orders, isOver)
    } catch (failure) {
      if (!isOver() && (await this.recover(day, failure, isOver))) dropUnread()
    } finally {
      if (!isOver()) this.endConfirming()
    }
  }

  /** In these positions of the last confirmed day the ledger is right, and nobody is asked about them again. */
  async keepLedger(symbols: readonly string[]): Promise<void> {
    const { lastConfirmed } = this.store.getState()
    if (!lastConfirmed) return
    const isOver = this.startWork()
    const { day, revision } = lastConfirmed.day
    try {
      const kept = await this.surroundings.api.overruleHoldingDay(day, { revision, symbols })
      if (!isOver()) this.set({ lastConfirmed: { ...lastConfirmed, day: kept }, failure: null })
    } catch (error) {
      if (isOver()) return
      const failure = holdingDayFailureReason(error)
      this.set({ failure })
      if (failure === 'conflict') await this.load()
    }
  }

  /**
   * Brings in what the ledger lacks of the last confirmed day, once the user has put right what was in the way. Only the
   * given positions are touched.
   */
  async retryLedger(symbols: readonly string[]): Promise<void> {
    if (this.store.getState().confirming) return
    const isOver = this.startWork()
    this.continueWithPrices = () => this.retryLedger(symbols)
    this.set({ confirming: true })
    try {
      await this.load()
      const { lastConfirmed } = this.store.getState()
      if (!lastConfirmed || isOver() || !(await this.loadLedger(isOver))) return
      const { day, diff } = lastConfirmed
      const { holdings } = useReviewWorkspaceStore.getState()
      const isMeant = ({ symbol = '' }: { symbol?: string }) => symbols.includes(symbol)
      const unsold = findUnsold(day, diff, holdings).filter(isMeant)
      const orders = await this.priceSells(day.day, unsold.map(toAbsent))
      if (orders && !isOver()) this.bringIn(day, holdingDayLedgerRows(day.rows, holdings, day).filter(isMeant), orders)
    } finally {
      if (!isOver()) this.endConfirming()
    }
  }

  /** Each revision of a day is tried once. After a failure, the user confirms. */
  private async confirmWhenReady(): Promise<void> {
    const { day, completeDay, reading, saving, confirming, partial } = this.store.getState()
    const { holdings } = useReviewWorkspaceStore.getState()
    if (!day || this.screens === 0 || reading || saving || confirming || partial) return
    const attempt = `${day.day}:${day.revision}`
    if (attempt === this.attempted || !isReadyToConfirm(day, completeDay === day.day, holdings)) return
    this.attempted = attempt
    await this.confirm()
  }

  /** Another tab or device may have begun a draft since the last load, and have pictures of it that are unread. */
  private async beginRun(isOver: () => boolean): Promise<void> {
    const hasFailed = this.store.getState().partial === 'failed' || this.unread.length > 0
    // A new session has begun since, and with it another list. The user may send only what the old one lacked.
    const isOtherList = hasFailed && this.unreadDay !== latestBegunTradeDate(Date.now())
    await this.loaded
    if (!isOver()) await this.loadCurrent(false)
    if (isOver()) return
    const { partial } = this.store.getState()
    this.set({ partial: partial === 'found' || isOtherList ? 'found' : null })
  }

  private async readBatch(files: readonly File[], isOver: () => boolean): Promise<void> {
    const today = latestBegunTradeDate(Date.now())
    // The page may have stood open overnight, and the list of the day before says nothing of this one.
    const kept = this.unreadDay === today ? this.unread : []
    this.total += kept.length
    let waiting: Picture[] = [...files, ...kept]
    let place = 0
    this.unread = []
    try {
      // Nobody knows then whose draft the pictures would join.
      if (this.store.getState().loadFailed) throw new Error('The record of the day could not be read.')
      const images: ImageSegment[] = []
      for (const picture of waiting) {
        const own = picture instanceof File ? await this.surroundings.toSegments(picture) : [picture]
        if (own.length > 1) this.set({ segmented: true })
        // The user may have sent again what was kept.
        const isSentAgain = ({ data }: ImageSegment) =>
          place >= files.length && images.some((image) => image.data === data)
        images.push(...own.filter((image) => !isSentAgain(image)))
        place++
      }
      this.total += images.length - waiting.length
      ;[waiting, place] = [images, 0]
      while (images.length > 0) {
        if (isOver()) return
        this.showProgress()
        await this.readSegment(images[0]!, isOver)
        images.shift()
        this.done++
      }
      // What an earlier batch of the run had to leave has been read with this one.
      if (this.store.getState().partial === 'failed' && !this.hasFaultyPicture)
        this.set({ failure: null, batchFail: null, partial: null })
    } catch (error) {
      if (isOver()) return
      const failure = holdingDayFailureReason(error)
      const { segmented, partial } = this.store.getState()
      if (failure === 'ledgerCleared') {
        this.set({ failure })
        return this.load()
      }
      const unit = segmented ? 'segment' : 'shot'
      const batchFail = { index: this.done + place + 1, unit, multi: this.total > 1 } as const
      this.set({ failure, batchFail, partial: partial ?? 'failed' })
      const failed = waiting.splice(place, 1)
      this.unreadDay = today
      this.hasFaultyPicture ||= PICTURE_FAULTS.has(failure)
      this.unread = PICTURE_FAULTS.has(failure) ? waiting : [...waiting, ...failed]
    }
  }

  private async readSegment(image: ImageSegment, isOver: () => boolean): Promise<void> {
    const requestId = this.failedRequests.get(image.data) ?? newReviewRequestId()
    this.failedRequests.set(image.data, requestId)
    const { day } = await this.surroundings.api.readHoldingDayShot({ requestId, image })
    this.failedRequests.delete(image.data)
    if (isOver()) return
    this.takeDay(day)
    this.set({ recordDay: day.day })
    // Nothing of it has to be recorded, and an earlier record of the day still holds.
    if (day.rows.length + day.absent.length === 0) await this.load()
  }

  /**
   * After a profitable partial sale, mainland brokers show a cost below zero, which the ledger has no place for. Where it
   * holds the same quantity already, its own cost stays.
   */
  private async takeLedgerCosts(isOver: () => boolean): Promise<void> {
    const isOpen = ({ symbol, missing = [], conflict = [] }: HoldingDayRow) =>
      symbol && missing.join() === 'cost' && conflict.length === 0
    const { day: draft, batchFail } = this.store.getState()
    // What could not be read is the user's to settle first.
    if (batchFail || !draft?.rows.some(isOpen) || !(await this.loadLedger(isOver))) return
    const { holdings } = useReviewWorkspaceStore.getState()
    for (const [index, row] of draft.rows.entries()) {
      const cost = isOpen(row) ? ledgerCostOf(row, draft.day, holdings) : undefined
      if (cost !== undefined) await this.patchRow(index, { cost })
    }
  }

  /** A list that was read meanwhile has waited for its turn. */
  private endConfirming(): void {
    this.set({ confirming: false })
    void this.confirmWhenReady()
  }

  /** Null when the user has to give a price first. */
  private async priceSells(day: string, items: readonly HoldingDayAbsentItem[]): Promise<HoldingDaySell[] | null> {
    const shown = shotPricesOf(this.store.getState().lastConfirmed)
    const { orders, missing } = await priceAbsentSells(day, items, shown, this.typedPrices)
    this.set({ unpriced: missing })
    return missing.length > 0 ? null : orders
  }

  /**
   * Another tab or device may have confirmed the same draft. The ledger here takes it over all the same. Resolves to
   * whether that was so.
   */
  private async recover(day: HoldingDay, failure: unknown, isOver: () => boolean): Promise<boolean> {
    const reason = holdingDayFailureReason(failure)
    log.debug('A recorded day was not confirmed.', messageOf(failure))
    if (reason === 'conflict') {
      const answer = await this.surroundings.api.getHoldingDay(day.day).catch(() => undefined)
      if (isOver()) return false
      if (answer?.day.status === 'confirmed' && answer.day.revision > day.revision) {
        const orders = await this.priceSells(day.day, (answer.diff?.cleared ?? []).map(toAbsent))
        if (orders && !isOver()) await this.record(answer, orders, isOver)
        return true
      }
    }
    const known = { conflict: 'holdingDay.error.conflict', badInput: 'holdingDay.error.confirmInput' }
    this.set({ error: reason in known ? known[reason as keyof typeof known] : 'holdingDay.error.confirmFailed' })
    if (reason === 'conflict') await this.load()
    return false
  }

  private async record(
    answer: HoldingDayAnswer,
    orders: readonly HoldingDaySell[],
    isOver: () => boolean,
  ): Promise<void> {
    // What isn't brought in now is noticed later, since the record says so.
    if (await this.loadLedger(isOver)) this.bringIn(answer.day, answer.day.rows, orders)
    if (isOver()) return
    this.typedPrices.clear()
    this.set({ recorded: answer, unpriced: [] })
    await this.load()
  }

  private bringIn(day: HoldingDay, rows: readonly HoldingDayRow[], sells: readonly HoldingDaySell[]): void {
    const note = this.surroundings.noteOf(day.day)
    this.surroundings.onImported(applyHoldingDayImport({ day, rows, sells, note }))
    eventBus.emit('review:holding-snapshot-changed', { reason: 'confirmed' })
  }

  /** A position that another device has recorded must not begin a second holding here. */
  private async loadLedger(isOver: () => boolean): Promise<boolean> {
    for (let load = 0; load < LEDGER_LOADS && !isOver(); load++) {
      if (await useReviewWorkspaceStore.getState().hydrateFromCloud()) return !isOver()
    }
    return false
  }

  /**
   * What the user has decided about an absent position holds for as long as it is absent. At first, it counts as held
   * where it may stand on another page or in the list of another broker.
   */
  private takeDay(day: HoldingDay | null): void {
    const { day: before, held } = this.store.getState()
    const isNew = day?.day !== before?.day || day?.revision !== before?.revision
    const isHeld = ({ symbol, from }: HoldingDayAbsentItem) => {
      const isKnown = before?.absent.some((own) => own.symbol === symbol && own.from === from)
      return isKnown ? held.has(symbol) : from === 'snapshot'
    }
    this.set({
      day,
      held: new Set(day?.absent.filter(isHeld).map(({ symbol }) => symbol)),
      ...(isNew && { unpriced: [] }),
    })
  }

  private showProgress(): void {
    this.set({ readingTotal: this.total, readingIndex: Math.min(this.done + 1, this.total) })
  }

  private startWork(): () => boolean {
    const { epoch } = this
    return () => epoch !== this.epoch
  }

  private set(state: Partial<RecordingState>): void {
    this.store.setState(state)
  }
}

/** Where a row stands now. An earlier change may have left out another row while this one waited for its turn. */
function placeOfRow(rows: readonly HoldingDayRow[], before: readonly HoldingDayRow[], index: number): number {
  if (rows.length === before.length) return index
  return rows.findIndex(({ symbol, name }) => symbol === before[index]?.symbol && name === before[index]?.name)
}

function toAbsent(cleared: Pick<HoldingDayAbsentItem, 'symbol' | 'name' | 'quantity' | 'cost'>): HoldingDayAbsentItem {
  return { ...cleared, from: 'snapshot', lastDay: null }
}
