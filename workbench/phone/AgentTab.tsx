/*
 * Shows the agent panel as a phone page, with a placeholder until its separately imported code has
 * arrived. The page's `openChart` is handed to the panel as `onOpenChart`.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import type { PhoneScreenProps } from '#workbench/places/rows.ts'
import { lazyScreen, type Screen } from '#workbench/places/lazyScreen.tsx'

/**
 * Created once at module level, because a component type made during a render would remount the
 * panel each time.
 */
export const AGENT: Screen<{ onOpenChart: () => void }> = lazyScreen(
  () => import('#agent/panel/ChartAgentPanel.tsx'),
  'ChartAgentPanel',
  'chartAgent.title',
)

/** The agent. It lives on while another page shows, and with it a conversation and its answer. */
export function AgentTab({ openChart }: PhoneScreenProps) {
  return (
    <LateBoundary screen={AGENT} fallback={<MobileAiTabPlaceholder />}>
      <AGENT.Component onOpenChart={openChart} />
    </LateBoundary>
  )
}

/**
 * A polite live region, so a screen reader does not interrupt the user.
 */
function MobileAiTabPlaceholder() {
  const { t } = useI18n()
  return (
    <div className="agent-placeholder" role="status" aria-live="polite">
      <SkeletonRows />
      <Spinner label={t('shellUi.mobileAi.moduleLoading')} />
      <div className="agent-placeholder__composer" />
    </div>
  )
}
