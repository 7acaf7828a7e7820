/*
 * Turns a data source status into a description and a list of troubles, and offers a new check.
 * Both texts are chosen in the same order: a stall first, then freshness that is not live, then
 * the mode. A warning about the bars joins the list as a last item. The caller holds the open
 * state, so the dialog closes only by calling `onClose`.
 */
import { useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogDescription, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { MarketStreamFreshnessStatus } from '#packages/core/wire/stream.ts'
import type { DataSourceMode, DataSourceStatus } from './DataSourceHealth.ts'

interface DegradeItem {
  label: string
  detail: string
}

interface DataSourceDialogProps {
  status: DataSourceStatus
  warning: string | undefined
  onRetry: () => Promise<boolean>
  onClose: () => void
}

/**
 * Healthy and unknown modes have no entry. For them the list holds at most the warning, and the
 * description falls back to the text for a warning alone.
 */
const MODE_TEXTS: Partial<Record<DataSourceMode, { descriptionKey: string; labelKey: string; detailKey: string }>> = {
  degraded: {
    descriptionKey: 'shellUi.dataSource.descriptionDegraded',
    labelKey: 'shellUi.dataSource.degradeQuoteConnection',
    detailKey: 'shellUi.dataSource.degradeQuoteDetail',
  },
  fallback: {
    descriptionKey: 'shellUi.dataSource.descriptionFallback',
    labelKey: 'shellUi.dataSource.degradeSourceConnection',
    detailKey: 'shellUi.dataSource.degradeRetryDetail',
  },
  'fallback-hard': {
    descriptionKey: 'shellUi.dataSource.descriptionHardFailure',
    labelKey: 'shellUi.dataSource.degradeSourceConnection',
    detailKey: 'shellUi.dataSource.degradeHardDetail',
  },
}

/** Explains what is wrong with the market data, and offers to check again. */
export function DegradeSummaryDialog({ status, warning, onRetry, onClose }: DataSourceDialogProps) {
  const { t } = useI18n()
  const [isRetrying, setRetrying] = useState(false)
  const items = buildDegradeItems(status, t)
  // `buildDegradeItems` makes a new array at each call, so adding to it here does not pile up over
  // renders.
  if (warning) items.push({ label: t('shellUi.dataSource.warningItemLabel'), detail: warning })

  // Closes only on a healthy answer. Otherwise the button becomes usable again, and the list
  // follows whatever status the monitor has passed down meanwhile.
  async function recheck(): Promise<void> {
    setRetrying(true)
    const isHealthy = await onRetry()
    setRetrying(false)
    if (isHealthy) onClose()
  }

  // The dialog is mounted only while open, so `open` is constant and any change means closing.
  // During a check the retry button is `aria-disabled` and has no click handler, which blocks a
  // second check yet lets the button keep the focus that `disabled` could take away.
  return (
    <TitledDialog open onOpenChange={onClose} size="sm" title={t('shellUi.dataSource.dialogTitle')}>
      <DialogBody>
        <DialogDescription>{t(descriptionKeyOf(status))}</DialogDescription>
        <ul className="degrade-items" aria-label={t('shellUi.degrade.itemsAria')}>
          {items.map(({ label, detail }) => (
            <li key={label}>
              <strong>{label}</strong>
              <p>{detail}</p>
            </li>
          ))}
        </ul>
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>{t('shellUi.dataSource.acknowledge')}</Button>
        <Button
          variant="primary"
          data-autofocus
          aria-disabled={isRetrying}
          onClick={isRetrying ? undefined : () => void recheck()}
        >
          {t(isRetrying ? 'shellUi.dataSource.retrying' : 'shellUi.dataSource.recheck')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * Keep this order in step with `buildDegradeItems`, or the description and the list would speak of
 * different troubles. A failed probe keeps an earlier stall in the status, so the stall can lead
 * here even in a fallback mode.
 */
function descriptionKeyOf({ mode, streamStall, freshness }: DataSourceStatus): string {
  if (streamStall) return 'shellUi.dataSource.descriptionStreamStall'
  if (freshness && freshness.state !== 'live') return 'shellUi.dataSource.descriptionFreshness'
  return MODE_TEXTS[mode]?.descriptionKey ?? 'shellUi.dataSource.descriptionWarningOnly'
}

function buildDegradeItems({ mode, streamStall, freshness }: DataSourceStatus, t: Translate): DegradeItem[] {
  if (streamStall) {
    // Rounds to the nearest second but never shows zero: 12,400 ms gives 12, and 400 ms gives 1.
    const seconds = Math.max(1, Math.round(streamStall.silentMs / SECOND_MS))
    return [
      {
        label: t('shellUi.dataSource.degradeStreamStall'),
        detail: t('shellUi.dataSource.detailStreamStall', { seconds }),
      },
    ]
  }
  // A "live" record names no trouble, so it falls through to the mode, as after a failed probe.
  if (freshness && freshness.state !== 'live') {
    return [{ label: t('shellUi.dataSource.degradeFreshness'), detail: describeFreshnessDetail(freshness, t) }]
  }
  // Without an entry for the mode the list is empty, and only a warning can fill it.
  const texts = MODE_TEXTS[mode]
  return texts ? [{ label: t(texts.labelKey), detail: t(texts.detailKey) }] : []
}

/** Each further piece brings its own comma, as its language writes it. */
function describeFreshnessDetail(
  { state, lastDataAtMs, retryAfterMs }: MarketStreamFreshnessStatus,
  t: Translate,
): string {
  // Settles "stale" against "degraded" only. "unavailable" is picked out below, before this value
  // is used.
  const staleOrRecovering = state === 'stale' ? 'shellUi.dataSource.detailStale' : 'shellUi.dataSource.detailRecovering'
  // A missing or zero time adds an empty piece, which leaves no trace in the joined text. The wait
  // is rounded up, so 4200 ms reads as 5 s and never promises a try too early.
  return [
    t(state === 'unavailable' ? 'shellUi.dataSource.detailUnavailable' : staleOrRecovering),
    lastDataAtMs
      ? t('shellUi.dataSource.detailLastUpdated', { time: formatDate(lastDataAtMs, 'timeWithSeconds') })
      : '',
    retryAfterMs ? t('shellUi.dataSource.detailRetryAfter', { seconds: Math.ceil(retryAfterMs / SECOND_MS) }) : '',
    t('shellUi.dataSource.fullStop'),
  ].join('')
}
