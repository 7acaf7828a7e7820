/*
 * Draws the button that opens the daily brief, with a badge and a tooltip that tell of a new one.
 * The feature check sits in an outer component, so the hooks of the button, one of which polls for
 * new briefs, don't run where the edition lacks the feature. A click changes the shared entry
 * state, which the button reads back for its expanded state.
 */
import { LayoutDashboard } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { openDailyBriefs, useBriefFace, useIsDailyBriefOpen } from './briefEntry.ts'

interface DailyBriefEntryProps {
  className?: string
  /** In px. */
  iconSize?: number
}

/** Opens the daily brief where the row of the title bar doesn't show. */
export function DailyBriefEntry(props: DailyBriefEntryProps) {
  return hasEditionFeature('daily-brief') && <EntryButton {...props} />
}

function EntryButton({ className, iconSize = 14 }: DailyBriefEntryProps) {
  const { t } = useI18n()
  const { hasBadge, tooltip } = useBriefFace()
  return (
    <Tooltip content={tooltip}>
      <IconButton
        className={className}
        icon={<LayoutDashboard size={iconSize} strokeWidth={1.7} />}
        badge={hasBadge}
        aria-label={t('shellUi.dailyBrief.openAria')}
        aria-haspopup="dialog"
        aria-expanded={useIsDailyBriefOpen()}
        data-testid="open-daily-brief"
        onClick={openDailyBriefs}
      />
    </Tooltip>
  )
}
