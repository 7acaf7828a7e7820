/*
 * Shows the state of the market data in the status bar, joining the monitor's status with warnings
 * from the event bus. `DataSourceItem` gathers both and hands them to `DataSourceIndicator`, which
 * picks a tone and a label. A calm tone gives a plain dot, a troubled one a button that opens the
 * dialog. The dialog gets the same status and warning, and its retry goes back to the monitor's
 * probe.
 */
import { useEffect, useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { LateDialog } from '#app/kit/dialog/LateDialog.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { seriesWarningKey } from '#market-data/facade/candleQuality.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe, selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { lazyScreen } from '#workbench/places/lazyScreen.tsx'
import { useIsNarrow } from '#workbench/places/useShownRows.ts'
import { useDataSourceHealth, type DataSourceMode, type DataSourceStatus } from './DataSourceHealth.ts'

/**
 * All warnings share one timer, which each new message starts again. With one message at 0 s and
 * another at 20 s, both go at 50 s.
 */
const WARNING_LIFETIME_MS = 30_000
/** A warning without a key concerns every chart. */
const ANY_SERIES = ''

/**
 * The tone also decides the form: "warning" and "danger" give a button with a dialog, the other
 * two only a dot.
 */
const MODES: Record<DataSourceMode, { labelKey: string; tone: 'neutral' | 'success' | 'warning' | 'danger' }> = {
  unknown: { labelKey: 'toolbar.statusBar.dataSource', tone: 'neutral' },
  normal: { labelKey: 'shellUi.dataSource.modeNormal', tone: 'success' },
  polling: { labelKey: 'shellUi.dataSource.modePolling', tone: 'success' },
  degraded: { labelKey: 'shellUi.dataSource.modeDegraded', tone: 'warning' },
  fallback: { labelKey: 'shellUi.dataSource.modeFallback', tone: 'warning' },
  'fallback-hard': { labelKey: 'shellUi.dataSource.modeHardFailure', tone: 'danger' },
}

/**
 * "live" has no entry, so `labelOf` must rule it out before it looks a state up here. The
 * `degraded` text also serves a warning that comes while the mode itself is healthy or unknown.
 */
const FRESHNESS_LABEL_KEYS = {
  degraded: 'shellUi.dataSource.freshnessDegraded',
  stale: 'shellUi.dataSource.freshnessStale',
  unavailable: 'shellUi.dataSource.freshnessUnavailable',
}

/** The dialog explains why the services cannot be reached, so its code must be there before that happens. */
const dialog = lazyScreen<'DegradeSummaryDialog', DataSourceIndicatorProps & { onClose: () => void }>(
  () => import('./DegradeSummaryDialog.tsx'),
  'DegradeSummaryDialog',
  'shellUi.dataSource.dialogTitle',
  'view',
)

interface DataSourceIndicatorProps {
  status: DataSourceStatus
  warning: string | undefined
  /**
   * Resolves with whether the source is healthy. The dialog closes on true and stays open on
   * false.
   */
  onRetry: () => Promise<boolean>
}

/**
 * A warning can come before the monitor's first status. The mode is then "unknown", and a retry
 * resolves with false, which leaves the dialog open.
 */
export function DataSourceItem() {
  const health = useDataSourceHealth()
  const warning = useActiveWarning()
  if (!health && !warning) return null
  return (
    <DataSourceIndicator
      status={health?.status ?? { mode: 'unknown' }}
      warning={warning}
      onRetry={health?.retry ?? (async () => false)}
    />
  )
}

/** A dot while all is well. Otherwise it says what is wrong, and opens a dialog that explains it. */
export function DataSourceIndicator({ status, warning, onRetry }: DataSourceIndicatorProps) {
  const { t } = useI18n()
  const isNarrow = useIsNarrow()
  const [isOpen, setOpen] = useState(false)
  useEffect(() => dialog.preload(), [])
  // A warning raises only a mode that reports no trouble itself. With "fallback-hard" the label
  // and the danger tone stay, and the warning appears only inside the dialog.
  const isWarned = !!warning && ['normal', 'polling', 'unknown'].includes(status.mode)
  const { tone } = MODES[isWarned ? 'degraded' : status.mode]
  const isTroubled = tone === 'warning' || tone === 'danger'
  // Setting state during render makes React render again at once, before it shows this result.
  // Without the reset, `isOpen` would stay true after a recovery, and the dialog would open by
  // itself at the next trouble.
  if (isOpen && !isTroubled) setOpen(false)
  const label = isWarned ? t(FRESHNESS_LABEL_KEYS.degraded) : labelOf(status, t)
  const tooltip = t('shellUi.dataSource.tooltip', { source: t('shellUi.dataSource.title'), label })
  const dot = <Badge dot tone={tone} />

  if (!isTroubled) {
    return (
      <Tooltip content={tooltip}>
        <span role="img" className="status-dot" aria-label={t('shellUi.dataSource.statusAria', { label })}>
          {dot}
          {isNarrow && tooltip}
        </span>
      </Tooltip>
    )
  }
  return (
    <>
      <Tooltip content={tooltip}>
        <Button
          variant="ghost"
          size="xs"
          icon={dot}
          aria-label={t('shellUi.dataSource.statusAriaWithDetail', { label })}
          onClick={() => setOpen(true)}
        >
          {label}
        </Button>
      </Tooltip>
      {isOpen && (
        <LateDialog screen={dialog} onClose={() => setOpen(false)}>
          <dialog.Component status={status} warning={warning} onRetry={onRetry} onClose={() => setOpen(false)} />
        </LateDialog>
      )}
    </>
  )
}

/** A failed probe keeps the stream's last record, which may still say "live". The failure is then what to tell. */
function labelOf({ mode, streamStall, freshness }: DataSourceStatus, t: Translate): string {
  // The freshness names the trouble only in mode "degraded" and without a stall. "degraded" with
  // "stale" reads as out of date, while "fallback" with a kept "stale" still reads as a connection
  // failure.
  const state = mode === 'degraded' && !streamStall ? freshness?.state : undefined
  return t(state && state !== 'live' ? FRESHNESS_LABEL_KEYS[state] : MODES[mode].labelKey)
}

/** Returns what the bar service has lately said against the active chart's series. */
function useActiveWarning(): string | undefined {
  // Keyed by series, so that a warning about one chart's bars does not show while another chart is
  // active.
  const [warnings, setWarnings] = useState<Record<string, string | undefined>>({})
  useEffect(() => {
    const lifetime = new Timer()
    return releaseAll(
      () => lifetime.clear(),
      eventBus.on('datasource:warning', ({ message, key = ANY_SERIES, resolved }) => {
        // Takes back only the warning under its own key. Returning the same object when there is
        // none spares a render.
        if (resolved) return setWarnings((others) => (others[key] ? { ...others, [key]: undefined } : others))
        // An event without a message changes nothing, and does not prolong the warnings that
        // stand.
        if (!message) return
        setWarnings((others) => ({ ...others, [key]: message }))
        lifetime.start(WARNING_LIFETIME_MS, () => setWarnings({}))
      }),
    )
  }, [])
  const symbol = useAppStore(selectCurrentStock)
  const timeframe = useAppStore(selectActiveTimeframe)
  // The active series' own warning goes before the general one. Without a symbol only the general
  // one can show.
  return (symbol && warnings[seriesWarningKey(symbol, timeframe)]) || warnings[ANY_SERIES]
}
