import type { StoreApi } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { INITIAL_CAPITAL_ID, type CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { normalizeHolding } from '#packages/core/review/ledger/normalizeHolding.ts'
import {
  EMPTY_REVIEW_NOTES,
  NOTE_KEYS,
  type HoldingReview,
  type ReviewNotes,
  type ReviewWorkspaceDay,
} from '#packages/core/review/records/ReviewDay.ts'
import {
  mergeWorkflowIdentities,
  normalizeReviewWorkflow,
  type ReviewWorkflow,
} from '#packages/core/review/records/ReviewWorkflow.ts'
import { pickInstrumentIdentity } from '#packages/core/review/records/watchItems.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { changeOnDay, fieldsOnDay, presentReviewDay, type DayAddress } from './fieldsOnDay.ts'
import { isRetryableReviewError, parseReviewApiError } from './model/reviewErrors.ts'
import type { ReviewApi } from './outbox/reviewApi.ts'
import type { ReviewOutbox } from './outbox/ReviewOutbox.ts'
import { conflictKeys, entryIds, reviewDateKey } from './outbox/ReviewOutboxEntry.ts'
import { withOwedChanges } from './outbox/withOwedChanges.ts'
import type { ReviewFields } from './ReviewState.ts'

/** Whether a record was written here and the answer that is being merged can't know of it yet. */
type IsPending = (recordKey: string) => boolean

/**
 * Loads a day from the service and joins it with what this device has. What is still owed keeps its local value, as does
 * what was written while the answer was on its way. Of several loads, the one that began last holds.
 */
export class DayLoader {
  private token = 0
  /** Changes with the market and with the user. */
  private epoch = 0
  private loading: Promise<boolean> | undefined
  private missed: DayAddress | undefined
  private readonly returnRetry = new ReturnRetry(() => void this.hydrateFromCloud(this.missed))

  constructor(
    private readonly store: StoreApi<ReviewFields>,
    private readonly api: ReviewApi,
    private readonly outbox: ReviewOutbox,
    private readonly device: {
      canLoad(): boolean
      whenRead(): Promise<void> | undefined
      /** Hears how each load of a signed-in user has ended. */
      onEnd: ((isLoaded: boolean) => void) | undefined
    },
  ) {}

  /** Discards the loads that are under way. */
  cancel(): void {
    this.token++
    this.epoch++
    this.returnRetry.reset()
  }

  async hydrateFromCloud(day?: DayAddress): Promise<boolean> {
    // The load under way may be of the day that the window waits for, and must not give way to another day's.
    while (day && this.loading) await this.loading
    const loading = this.load(day)
    this.loading = loading
    const isLoaded = await loading
    const hasGivenWay = this.loading !== loading
    if (!hasGivenWay) this.loading = undefined
    // The window has asked for its own day meanwhile. Whoever has named a day still needs that one.
    return day && hasGivenWay ? this.hydrateFromCloud(day) : isLoaded
  }

  private async load(given?: DayAddress): Promise<boolean> {
    const token = ++this.token
    const isStale = () => token !== this.token
    await this.device.whenRead()
    if (isStale()) return false
    const address = given ?? shownDayOf(this.store.getState())
    if (!this.device.canLoad()) {
      this.markHydrated(address)
      return false
    }
    this.store.setState({ cloudLoading: true, cloudError: null })
    try {
      await this.outbox.replayOutbox()
      if (isStale()) return false
      const startedAt = this.outbox.nextStamp()
      const day = await this.api.getWorkspace(address.date, address.market)
      if (isStale()) return false
      const isPending = (key: string) => this.outbox.isPending(key, startedAt)
      this.store.setState((state) => ({
        ...changeOnDay(state, address, mergeDay(fieldsOnDay(state, address), day, address, isPending)),
        lastSavedAt: day.savedAt ?? state.lastSavedAt,
        cloudLoading: false,
        ...owedMessage(state),
      }))
      this.markHydrated(address)
      this.returnRetry.reset()
      this.device.onEnd?.(true)
      return true
    } catch (error) {
      if (isStale()) return false
      this.missed = given
      this.returnRetry.after(error)
      this.device.onEnd?.(false)
      const cloudRetryable = isRetryableReviewError(parseReviewApiError(error))
      this.store.setState({ cloudLoading: false, cloudError: messageOf(error), cloudRetryable })
      this.markHydrated(address)
      return false
    }
  }

  /** A failure marks the date too, or the carry-over of watch items would wait for it for ever. */
  async hydrateWorkflowDate(date: string): Promise<void> {
    const { reviewMarket: market } = this.store.getState()
    const { epoch } = this
    const startedAt = this.outbox.nextStamp()
    const day = this.device.canLoad() ? await this.api.getWorkspace(date, market).catch(() => undefined) : undefined
    if (epoch !== this.epoch) return
    const { workflowByDate } = this.store.getState()
    if (day?.workflow && !this.outbox.isPending(entryIds.workflow(date, market), startedAt)) {
      const workflow = joinWorkflow(workflowByDate[date], day.workflow)
      this.store.setState({ workflowByDate: { ...workflowByDate, [date]: workflow } })
    }
    this.markHydrated({ date, market })
  }

  private markHydrated({ date, market }: DayAddress): void {
    const key = reviewDateKey(date, market)
    this.store.setState(({ hydratedDates }) => ({ hydratedDates: { ...hydratedDates, [key]: Date.now() } }))
  }
}

/** A closed window shows nothing. What loads the review then is some other screen, which means the present one. */
function shownDayOf({ isOpen, reviewDate: date, reviewMarket: market }: ReviewFields): DayAddress {
  return isOpen ? { date, market } : presentReviewDay()
}

/** By now, a write that the replay has not sent may have gone by itself, and others may have come. */
function owedMessage({ outbox, cloudError, cloudRetryable }: ReviewFields): Partial<ReviewFields> {
  if (outbox.length === 0) return { cloudError: null }
  return cloudError === null
    ? { cloudError: t('stateUi.review.pendingSync'), cloudRetryable: true }
    : { cloudError, cloudRetryable }
}

function mergeDay(
  state: ReviewFields,
  day: ReviewWorkspaceDay,
  { date, market }: DayAddress,
  isPending: IsPending,
): Partial<ReviewFields> {
  const address = { date, market }
  const isSessionPending = isPending(conflictKeys.session(date, market))
  const localWorkflow = state.workflowByDate[date]
  const workflow =
    day.workflow && !isPending(entryIds.workflow(date, market))
      ? joinWorkflow(localWorkflow, day.workflow)
      : localWorkflow
  return {
    notesByDate: {
      ...state.notesByDate,
      [date]: mergeCloudNotes(state.notesByDate[date], day.notes, address, isPending),
    },
    ...(workflow && { workflowByDate: { ...state.workflowByDate, [date]: workflow } }),
    holdings: mergeCloudHoldings(state, day.holdings, isPending),
    holdingReviewsByDate: {
      ...state.holdingReviewsByDate,
      [date]: mergeCloudHoldingReviews(state.holdingReviewsByDate[date], day.holdingReviews, address, isPending),
    },
    ...(!isSessionPending && {
      sessionsByDate: { ...state.sessionsByDate, [date]: day.session ?? null },
      snapshotsByDate: { ...state.snapshotsByDate, [date]: day.latestSnapshot ?? null },
    }),
    ...(day.capitalLedger && mergeCapital(state, day.capitalLedger, isPending)),
  }
}

export function mergeCloudNotes(
  local: ReviewNotes | undefined,
  cloud: Partial<ReviewNotes> = {},
  { date, market }: DayAddress,
  isPending: IsPending,
): ReviewNotes {
  const notes = { ...EMPTY_REVIEW_NOTES, ...cloud }
  for (const key of NOTE_KEYS) if (isPending(entryIds.note(date, key, market))) notes[key] = local?.[key] ?? ''
  return notes
}

/** Holdings that the service doesn't have were cleared elsewhere, unless they are still to be sent. */
export function mergeCloudHoldings(
  { holdings: local, outbox }: Pick<ReviewFields, 'holdings' | 'outbox'>,
  cloud: readonly Holding[],
  isPending: IsPending,
): Holding[] {
  const localById = new Map(local.map((holding) => [holding.id, holding]))
  const cloudIds = new Set(cloud.map(({ id }) => id))
  const merged = cloud.map((holding) => {
    const own = localById.get(holding.id)
    if (own && isPending(conflictKeys.holding(holding.id))) {
      // The version that is being edited stays the one that the answer to its save looks for.
      const joined = outbox.some((entry) => entry.kind === 'holding' && entry.holding.id === own.id)
        ? withOwedChanges(holding, own, outbox)
        : own
      return { ...joined, revision: own.revision, mutationId: own.mutationId, deletedAt: own.deletedAt }
    }
    if (own && isSameVersion(own, holding)) return own
    return normalizeHolding({ ...holding, ...pickInstrumentIdentity(own), ...pickInstrumentIdentity(holding) })
  })
  const unsent = local.filter(({ id }) => !cloudIds.has(id) && isPending(conflictKeys.holding(id)))
  return [...unsent, ...merged]
}

/** The same version keeps its identity, so that nothing is worked out again. */
function isSameVersion(own: Holding, cloud: Holding): boolean {
  const isSaved = own.revision === cloud.revision && own.mutationId === cloud.mutationId
  return isSaved && own.trades.length === cloud.trades.length && !own.deletedAt === !cloud.deletedAt
}

export function mergeCloudHoldingReviews(
  local: readonly HoldingReview[] = [],
  cloud: readonly HoldingReview[] = [],
  { date, market }: DayAddress,
  isPending: IsPending,
): HoldingReview[] {
  const isOwn = ({ holdingId }: HoldingReview) => isPending(entryIds.holdingReview(date, holdingId, market))
  return [...cloud.filter((review) => !isOwn(review)), ...local.filter(isOwn)]
}

/** Without an initial capital at the service, there is none, since one that was set here is owed until it is there. */
function mergeCapital(
  { initialCapital, capitalLedger }: ReviewFields,
  cloud: readonly CapitalEntry[],
  isPending: IsPending,
): Pick<ReviewFields, 'initialCapital' | 'capitalLedger'> {
  const isOwn = ({ id }: CapitalEntry) => isPending(conflictKeys.capital(id))
  const initial = cloud.find(({ type }) => type === 'init')
  const amount = Number(initial?.amount ?? 0)
  const entries = cloud.filter((entry) => entry.type !== 'init' && !isOwn(entry))
  return {
    initialCapital: isPending(conflictKeys.capital(INITIAL_CAPITAL_ID)) ? initialCapital : Math.max(0, amount || 0),
    capitalLedger: [...entries, ...capitalLedger.filter(isOwn)].sort((a, b) => b.ts - a.ts),
  }
}

function joinWorkflow(local: ReviewWorkflow | undefined, cloud: ReviewWorkflow): ReviewWorkflow {
  return mergeWorkflowIdentities(local ?? null, normalizeReviewWorkflow(cloud))
}
