/*
 * Picks one neutral notice, or none, by the kind of the chart's state, and leaves the frame and
 * the optional bold title to `Notice`.
 */
import type { AgentChartState } from '#agent/sending/AskedCharts.ts'
import { agentDisplayTimeZone } from '#agent/asking/data/agentTimes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'

/** Says what a replay or a drill means for the agent's answers. */
export function ReplayGateNotice({ state }: { state: AgentChartState }) {
  const { t } = useI18n()
  switch (state.kind) {
    case 'replay': {
      // The zone is asked for at render time, so the banner shows a changed zone the next time it
      // renders.
      const time = formatDateTimeInZone(state.cutoffMs, agentDisplayTimeZone())
      return <Notice text={t('chartAgent.replay.banner', { time })} />
    }
    case 'training':
      return <Notice title={t('chartAgent.replay.trainingTitle')} text={t('chartAgent.replay.trainingBody')} />
    case 'replay_unsupported':
      return <Notice title={t('chartAgent.replay.unsupportedTitle')} text={t('chartAgent.replay.serverUnsupported')} />
    // Both kinds are named instead of falling to a default, and neither shows a notice.
    case 'live':
    case 'replay_selecting':
      return null
  }
}

function Notice({ title, text }: { title?: string; text: string }) {
  return (
    <InlineNotice tone="neutral" className="agent-panel__notice">
      {title && <strong>{title}</strong>} {text}
    </InlineNotice>
  )
}
