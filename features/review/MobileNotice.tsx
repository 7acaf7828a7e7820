/*
 * Shows the header of the daily review above an empty state with one translated line; it takes no
 * props and reads nothing of the review's own state.
 */
import { ClipboardCheck } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'

/** The review needs the room of a computer's screen. */
export function MobileNotice() {
  const { t } = useI18n()
  return (
    <div>
      <PanelHeader title={t('reviewFlow.panel.dailyReview')} />
      <EmptyState icon={<Icon icon={ClipboardCheck} size="lg" />} title={t('aiCanvasHome.mobile.title')} />
    </div>
  )
}
