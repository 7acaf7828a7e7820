import { Rewind } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isCoveredByReplay } from '#state/workspace/replay/replaySlice.ts'
import './ReplayCover.css'

/** Hides a chart while another one replays its instrument. Its bars go on loading, so that it returns at once. */
export function ReplayCover() {
  const { t } = useI18n()
  const { chartIndex } = useHostedChart()
  const isHidden = useAppStore((state) => isCoveredByReplay(chartIndex, state))
  if (!isHidden) return null
  return (
    <div className="replay-cover">
      <EmptyState
        icon={<Icon icon={Rewind} size="lg" />}
        title={t('chartUi.replay.coverTitle')}
        description={t('chartUi.replay.coverHint')}
      />
    </div>
  )
}
