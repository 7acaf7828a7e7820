/*
 * Decides whether a series is good enough for a backtest, and words the warning that goes with the
 * verdict. A quality without a label passes silently, "warming" and "rejected" block outright, and
 * the others block only if the last bar lies beyond the point up to which the series is complete.
 * Warnings are functions, so their text is put together when they are called. The candle cache
 * asks without a bar time, and refuses to keep a series that has any warning.
 */
import { t } from '#app/i18n/i18n.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import type { BacktestSeriesMeta } from '#market-data/facade/fetchBacktestCandles.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'

/** A quality without a label gives no cause for a warning. */
const QUALITY_KEYS: Record<string, string> = {
  partial: 'dataUi.backfill.labelPartial',
  stale: 'dataUi.backfill.labelStale',
  warming: 'dataUi.backfill.labelWarming',
  rejected: 'dataUi.backfill.labelRejected',
}

/**
 * A scope that isn't listed is described as history in general.
 */
const SCOPE_KEYS: Record<string, string> = {
  history_prefix: 'dataUi.backfill.scopeHistoryPrefix',
  tail: 'dataUi.backfill.scopeTail',
}

const STATE_KEYS: Record<string, string> = {
  queued: 'dataUi.backfill.stateQueued',
  in_progress: 'dataUi.backfill.stateInProgress',
  rate_limited: 'dataUi.backfill.stateRateLimited',
  upstream_incomplete: 'dataUi.backfill.stateUpstreamIncomplete',
  failed: 'dataUi.backfill.stateFailed',
  unavailable: 'dataUi.backfill.stateUnavailable',
  unsupported: 'dataUi.backfill.stateUnsupported',
  completed: 'dataUi.backfill.stateCompleted',
}

/**
 * A blocked verdict always carries its warning, so a caller that has checked `blocked` can show it
 * without a further test.
 */
export type SeriesQualityVerdict = { blocked: true; warning: () => string } | { blocked: false; warning?: () => string }

/** Whether a series may be backtested up to the given bar. `zone` is that of the time in the warning. */
export function assessSeriesQuality(
  meta: Partial<BacktestSeriesMeta> = {},
  lastBarTime = NaN,
  zone = 'UTC',
): SeriesQualityVerdict {
  const { seriesQuality = '', backfillState = 'not_needed', degradedReason } = meta
  const qualityKey = QUALITY_KEYS[seriesQuality]
  if (!qualityKey) return { blocked: false }
  const isRepairPending = backfillState !== 'not_needed'
  // The service writes 0 when it names no time.
  const completeThrough = positiveOr(meta.completeThrough, Infinity)
  // Without a known time, `through` and the coverage suffix stay empty. The reason for the
  // degradation is told only when no repair is under way; otherwise the state of the repair takes
  // its place.
  const tell = (key: string) => () => {
    const through = Number.isFinite(completeThrough) ? formatDateTimeInZone(completeThrough, zone) : ''
    return t(key, {
      quality: t(qualityKey),
      through,
      coverage: through && t('dataUi.backfill.coverageSuffix', { through }),
      repair: isRepairPending ? t('dataUi.backfill.repairSuffix', { repair: describeBackfillRepair(meta) }) : '',
      reason: !isRepairPending && degradedReason ? t('dataUi.backfill.reasonSuffix', { reason: degradedReason }) : '',
    })
  }
  if (seriesQuality === 'warming' || seriesQuality === 'rejected') {
    return { blocked: true, warning: tell('dataUi.backfill.qualityBlocked') }
  }
  // A bar exactly at `completeThrough` still passes. The comparison is false for a `lastBarTime`
  // of NaN and for a limit of Infinity, so a time that isn't known never blocks.
  if (lastBarTime > completeThrough) return { blocked: true, warning: tell('dataUi.backfill.coverageBlocked') }
  return { blocked: false, warning: tell('dataUi.backfill.qualityPartial') }
}

export function describeBackfillRepair(meta: Partial<BacktestSeriesMeta>): string {
  const { backfillScope = '', backfillState = '', backfillTriggered, retryAfterMs = 0 } = meta
  // Used for a state that isn't in the table: it then matters only whether a backfill was
  // triggered.
  const otherStateKey = backfillTriggered ? 'dataUi.backfill.stateTriggered' : 'dataUi.backfill.stateReviewing'
  const scope = t(SCOPE_KEYS[backfillScope] ?? 'dataUi.backfill.scopeHistory')
  // Rounded up, so that nobody is told to retry too early: 1001 ms become 2 s.
  const retry = retryAfterMs > 0 ? t('dataUi.backfill.retryHint', { seconds: Math.ceil(retryAfterMs / 1000) }) : ''
  return scope + t(STATE_KEYS[backfillState] ?? otherStateKey) + retry
}
