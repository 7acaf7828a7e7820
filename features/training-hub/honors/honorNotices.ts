/*
 * Turns answers of the drill service into toasts and reports what was announced as seen. An answer
 * comes from the poll or straight from a caller, is parsed, and is filtered against a module-wide
 * set of ids, so that only news goes on to the toast, the store and the report. Marks whose report
 * failed wait in a second module-wide record and are sent again with the next answer. A change of
 * the user or a fresh start drops all this state.
 */
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { invalidateDrillCache, loadDrillSummary } from '#features/training/session/drillFetch.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { HonorKey } from '#packages/core/training/honors.ts'
import type { DrillReward, HonorRecord, LeagueResult } from '#packages/core/wire/drillHub.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { formatLeagueResult } from '#features/training-hub/league/leagueText.ts'
import { isHonorObtained, parseHonors } from '#features/training-hub/model/honors.ts'
import { parseLeagueResults } from '#features/training-hub/model/leagues.ts'
import { parseRewards } from '#features/training-hub/model/rewards.ts'
import { summarizeHonorNotice } from './honorTexts.ts'

const SHORT_TOAST_MS = 8 * SECOND_MS
const LONG_TOAST_MS = 12 * SECOND_MS
const LEAST_POLL_GAP_MS = 30 * SECOND_MS

/** What has been earned and was not seen yet. */
export interface HonorNoticeBatch {
  honors: HonorRecord[]
  rewards: DrillReward[]
  leagues: LeagueResult[]
}

/** What the service has to be told, once it can be. */
interface SeenMarks {
  honorKeys: Set<HonorKey>
  rewardIds: Set<string>
  leagueWeeks: Set<string>
}

interface HonorNotices {
  /** Shown in a dialog. */
  batch: HonorNoticeBatch | null
  /** Announced since the page was opened, the newest first. */
  recentHonorKeys: HonorKey[]
}

const NO_NOTICES: HonorNotices = { batch: null, recentHonorKeys: [] }
/**
 * A function, because the sets are changed in place and must not be shared between users.
 */
const noMarks = (): SeenMarks => ({ honorKeys: new Set(), rewardIds: new Set(), leagueWeeks: new Set() })
const log = createLogger('honorNotices')

export const useHonorNoticeStore = create<HonorNotices>(() => NO_NOTICES)

/** An honour can be earned again, so its latest time counts. */
let announced = new Set<string>()
/**
 * Marks whose report failed. The object is replaced, not emptied, when the user changes, and its
 * identity tells running requests whose marks they hold.
 */
let unsent = noMarks()
let isRetrying = false
/**
 * Minus infinity lets the first poll through, whatever the clock says.
 */
let polledAtMs = -Infinity
/** Toasts outlast a change of the user, and would tell the next one what the last has earned. */
let toastIds: string[] = []

onStartFresh(forget)
// Compares ids, so a change to the same user's data keeps what was announced. Signing in or out
// counts as a change, as one side then has no id.
useAuthStore.subscribe(({ user }, before) => user?.id !== before.user?.id && forget())

function forget(): void {
  announced = new Set()
  // A report still under way holds the old object, so its late success or failure cannot touch the
  // marks of the next user.
  unsent = noMarks()
  isRetrying = false
  polledAtMs = -Infinity
  for (const id of toastIds) queuedToast.dismiss(id)
  toastIds = []
  useHonorNoticeStore.setState(NO_NOTICES)
}

/** Asks whether there is anything new, but not again and again. */
export async function pollDrillHonorNotices(signal: AbortSignal): Promise<void> {
  if (Date.now() - polledAtMs < LEAST_POLL_GAP_MS) return
  // Set before the request, so calls made while it runs are held back too, and a failed one is not
  // repeated until 30 seconds have passed.
  polledAtMs = Date.now()
  const summary = await loadDrillSummary(signal).catch(() => null)
  // The caller may have gone while the answer was on its way; it is then dropped before anything
  // is marked as announced.
  if (summary && !signal.aborted) processDrillHonorNotices(summary)
}

/** Announces what an answer of the drill service has that is new, each thing once, and tells the service. */
export function processDrillHonorNotices(answer: unknown): void {
  // Runs before the new things are handled, so it takes only marks left by earlier failures. The
  // news of this answer gets a report of its own.
  void retryUnsent()
  const { newHonors, newRewards, newLeagueResults } = fieldsOf(answer)
  // The order inside the honours' filter matters: isNews records the id it is asked about, so an
  // honour not yet obtained must be ruled out first. The prefixes keep a reward and a league week
  // with equal ids apart.
  const batch: HonorNoticeBatch = {
    honors: parseHonors(newHonors).filter((honor) => isHonorObtained(honor) && isNews(honorId(honor))),
    rewards: parseRewards(newRewards).filter(({ id }) => isNews(`reward:${id}`)),
    leagues: parseLeagueResults(newLeagueResults).filter(({ weekKey }) => isNews(`league:${weekKey}`)),
  }
  const { honors, rewards, leagues } = batch
  if (honors.length + rewards.length + leagues.length === 0) return
  announce(batch)
  void report({
    honorKeys: new Set(honors.map(({ key }) => key)),
    rewardIds: new Set(rewards.map(({ id }) => id)),
    leagueWeeks: new Set(leagues.map(({ weekKey }) => weekKey)),
  })
}

export function openHonorNoticeBatch(batch: HonorNoticeBatch): void {
  useHonorNoticeStore.setState({ batch })
}

export function closeHonorNoticeBatch(): void {
  useHonorNoticeStore.setState({ batch: null })
}

/**
 * Asking also records the id, so a second call for the same thing says no. A duplicate within one
 * answer is dropped in this way too.
 */
function isNews(id: string): boolean {
  const isNew = !announced.has(id)
  announced.add(id)
  return isNew
}

const honorId = ({ key, lastAt }: HonorRecord) => `honor:${key}@${lastAt}`

function announce(batch: HonorNoticeBatch): void {
  const { honors, rewards, leagues } = batch
  const keys = honors.map(({ key }) => key)
  // The new keys come first, and a Set keeps the first place of a duplicate, so an honour earned
  // again moves to the front.
  useHonorNoticeStore.setState(({ recentHonorKeys }) => ({
    recentHonorKeys: [...new Set([...keys, ...recentHonorKeys])],
  }))
  // A single honour or reward is told in full by its toast. A league result, or two things and
  // more, gets the longer time and a button that opens the batch.
  const isLong = leagues.length > 0 || honors.length + rewards.length > 1
  const ids = [...honors.map(honorId), ...rewards.map(({ id }) => id), ...leagues.map(({ weekKey }) => weekKey)]
  const toastId = queuedToast.success(textOf(batch), {
    priority: 'important',
    duration: isLong ? LONG_TOAST_MS : SHORT_TOAST_MS,
    dedupeKey: `drill-honor-notice:${ids.join()}`,
    ...(isLong && { action: { label: t('drillHonorUi.notice.view'), onClick: () => openHonorNoticeBatch(batch) } }),
  })
  // Kept so that forget can dismiss the toast when the user changes.
  toastIds.push(toastId)
}

function textOf({ honors, rewards, leagues }: HonorNoticeBatch): string {
  const merged = t('drillUi.league.notice.merged')
  const earned = summarizeHonorNotice(honors, rewards, t)
  // The league sentence is left out without results, joined to the awards if there are some, and
  // stands alone otherwise: one result is spelled out, several share the general sentence.
  if (leagues.length === 0) return earned
  if (earned) return t('drillHonorUi.notice.join', { first: earned, second: merged })
  return leagues.length === 1 ? formatLeagueResult(leagues[0]!, t) : merged
}

/** What could not be reported travels with the next answer, and is not announced again meanwhile. */
async function report(marks: SeenMarks): Promise<void> {
  // Taken before the request, because unsent may belong to another user by the time it ends.
  const pending = unsent
  const [honorKeys, rewardIds, leagueWeeks] = [[...marks.honorKeys], [...marks.rewardIds], [...marks.leagueWeeks]]
  try {
    // The field leagueWeeks is left out altogether when there are none.
    await drillApi.markHonorsSeen({ honorKeys, rewardIds, ...(leagueWeeks.length > 0 && { leagueWeeks }) })
    invalidateDrillCache({ today: false })
    // Removes marks that an earlier failure had left. For a first report that succeeds there is
    // nothing to remove, and delete does nothing.
    for (const name of MARK_NAMES) for (const mark of marks[name]) (pending[name] as Set<string>).delete(mark)
  } catch (failure) {
    log.info('What has been seen is reported with the next answer.', failure)
    for (const name of MARK_NAMES) for (const mark of marks[name]) (pending[name] as Set<string>).add(mark)
  }
}

const MARK_NAMES = ['honorKeys', 'rewardIds', 'leagueWeeks'] as const

async function retryUnsent(): Promise<void> {
  // One retry at a time, so that several answers in a row do not send the same marks twice.
  if (isRetrying || MARK_NAMES.every((name) => unsent[name].size === 0)) return
  isRetrying = true
  const retried = unsent
  // The sets are copied because report removes what it was given. With the live sets it would also
  // remove marks that another failed report added meanwhile and that were never sent.
  await report({
    honorKeys: new Set(retried.honorKeys),
    rewardIds: new Set(retried.rewardIds),
    leagueWeeks: new Set(retried.leagueWeeks),
  })
  // After a change of the user, the flag belongs to somebody else.
  if (retried === unsent) isRetrying = false
}
