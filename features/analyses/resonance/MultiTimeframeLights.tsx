/*
 * Scans one symbol on four timeframes and shows a dot for each, with a sentence that sums them up.
 * The hook below starts the scan in an effect and stores the answer together with the question it
 * belongs to. Rendering compares the two, so an answer for an earlier symbol or refresh is not
 * shown. A visitor who is not signed in causes no scan and sees the login prompt in place of the
 * summary.
 */
import { RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { SettingsGroup, SettingsHint } from '#features/analyses/sheet/controls.tsx'
import { resonanceVerdict } from '#packages/core/analysis/resonanceVerdict.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { BIAS_KEYS, resonanceSummaryText } from './resonanceTexts.ts'
import { scanResonanceTimeframes, type ResonanceTimeframeScan } from './scanResonanceTimeframes.ts'

/**
 * The scans come back in this order and are matched to the lights by index. The array lives
 * outside the component, so the effect need not list it as a dependency.
 */
const TIMEFRAMES = ['15m', '1h', '1d', '1w']
const TONES = { bullish: 'long', bearish: 'short', neutral: 'neutral' } as const

/** One light for each timeframe, as the data service votes on it now. */
export function MultiTimeframeLights({ symbol }: { symbol: StockInfo }) {
  const { t } = useI18n()
  const timeframeLabel = useTimeframeLabel()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  // The settings section builds a new `StockInfo` on each render, while the scan effect compares
  // by identity. Without a stable object, a mere render would abort the scan and start another.
  const { scans, refresh } = useResonanceScan(
    useStableValue(symbol, `${canonicalSymbolKey(symbol)}|${symbol.instrumentId}`),
    isSignedIn,
  )
  const summary = scans ? resonanceSummaryText(resonanceVerdict(scans), t) : t('miscUi.resonance.scanning')
  const button = (
    <IconButton
      size="sm"
      icon={<Icon icon={RefreshCw} size="sm" />}
      aria-label={t('miscUi.resonance.refresh')}
      onClick={refresh}
    />
  )
  return (
    <SettingsGroup title={t('miscUi.resonance.title')} aside={isSignedIn && button}>
      <div className="resonance-lights" role="group" aria-label={t('miscUi.resonance.aria', { summary })}>
        {TIMEFRAMES.map((timeframe, i) => {
          const scan = scans?.[i]
          // A failed or unsupported scan carries the signal `neutral`, so it has to be sorted out
          // first, or it would look like a real neutral vote.
          const tone = scan && !scan.error && !scan.unsupported ? TONES[scan.signal] : undefined
          return (
            <Tooltip
              key={timeframe}
              content={tone ? `${t(BIAS_KEYS[tone])} ${scan?.score}` : scan && t('miscUi.resonance.noData')}
            >
              <span>
                <i className="resonance-dot" data-tone={tone ?? 'none'} />
                {timeframeLabel(timeframe)}
              </span>
            </Tooltip>
          )
        })}
      </div>
      {isSignedIn ? <span data-testid="resonance-summary">{summary}</span> : <LoginToViewState />}
      <SettingsHint>{t('miscUi.resonance.defaultsHint')}</SettingsHint>
    </SettingsGroup>
  )
}

/** There are no scans while they are on their way, nor for a visitor. A refresh passes the cache by. */
function useResonanceScan(symbol: StockInfo, isSignedIn: boolean) {
  const [refreshes, setRefreshes] = useState(0)
  const [answer, setAnswer] = useState<{ symbol: StockInfo; refreshes: number; scans: ResonanceTimeframeScan[] }>()
  useEffect(() => {
    if (!isSignedIn) return undefined
    const controller = new AbortController()
    const { signal } = controller
    // Failures of the service arrive as scans with an `error`, so they need no rejection handler.
    // An aborted scan also resolves, and its result is dropped here.
    void scanResonanceTimeframes(symbol, TIMEFRAMES, signal, { force: refreshes > 0 }).then(
      (scans) => signal.aborted || setAnswer({ symbol, refreshes, scans }),
    )
    return () => controller.abort()
  }, [symbol, refreshes, isSignedIn])
  // When a refresh takes the count from 0 to 1, the answer stored with 0 stops being current in
  // that same render, and the summary returns to the scanning text.
  const isCurrent = isSignedIn && answer?.symbol === symbol && answer.refreshes === refreshes
  return { scans: isCurrent ? answer.scans : undefined, refresh: () => setRefreshes(refreshes + 1) }
}
