import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useResonanceMarks } from '#chart/host/analyses/useResonanceMarks.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import type { LayerProps } from '#chart/host/layers/ChartLayer.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import type { ResonanceSnapshot } from '#packages/core/analysis/resonance.ts'
import { ResonancePanelStore, useResonanceSnapshot } from '#state/analyses/ResonancePanelStore.ts'
import { BIAS_KEYS, STATE_KEYS } from './resonanceTexts.ts'
import './resonance.css'

/** From this share on, the needle takes the colour of the leading side. */
const LEADING_PERCENT = 60

/** Runs the vote on the surrounding chart, and shows its lamp. */
export function ResonanceLayer({ compact }: LayerProps) {
  useResonanceMarks()
  const hasLamp = ResonancePanelStore(
    ({ config }) =>
      config.enabled && config.showFloatingLamp && config.mountedIndicators.some(({ enabled }) => enabled),
  )
  return hasLamp && !compact && <ResonanceLamp />
}

function ResonanceLamp() {
  const { t } = useI18n()
  const snapshot = useResonanceSnapshot(useHostedChart().chartId)
  const isDock = useUsesSheets()
  const { state, longVotes: long, shortVotes: short, totalEnabledIndicators: total } = snapshot
  const percent = Math.round(50 + (50 * (long - short)) / Math.max(1, total))
  const tone = percent >= LEADING_PERCENT ? 'long' : percent <= 100 - LEADING_PERCENT ? 'short' : 'neutral'
  const label = t(STATE_KEYS[state])
  return (
    <Tooltip disabled={isDock} placement="bottom" content={<ResonanceVoteTooltip snapshot={snapshot} />}>
      <div
        role="meter"
        className="resonance-lamp"
        data-state={state}
        data-dock={isDock || undefined}
        aria-label={t('chartUi.resonance.lampAria', { state: label, percent })}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
        aria-valuetext={t('chartUi.resonance.lampAriaVotes', { state: label, long, short })}
      >
        <span className="resonance-lamp__track">
          <i className="resonance-dot" data-tone={tone} style={{ left: `${percent}%` }} />
        </span>
        <span className="resonance-lamp__label">
          {label}
          {isDock && state !== 'mixed' && ` ${Math.max(long, short)}/${total}`}
        </span>
      </div>
    </Tooltip>
  )
}

function ResonanceVoteTooltip({
  snapshot: { votes, longVotes, shortVotes, neutralVotes },
}: {
  snapshot: ResonanceSnapshot
}) {
  const { t } = useI18n()
  if (votes.length === 0) return t('chartUi.resonance.calculating')
  return (
    <div className="resonance-votes" role="group" aria-label={t('chartUi.resonance.voteDetail')}>
      {t('chartUi.resonance.voteSummary', { short: shortVotes, neutral: neutralVotes, long: longVotes })}
      {votes.map(({ type, bias }) => (
        <span key={type}>
          <i className="resonance-dot" data-tone={bias} />
          {`${type} · ${t(BIAS_KEYS[bias])}`}
        </span>
      ))}
    </div>
  )
}
