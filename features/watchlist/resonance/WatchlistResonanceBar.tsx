/*
 * Presents the indicators' votes on the watchlist: a status line with a button that sorts by them,
 * and a badge for a single tag. Both draw from their props and keep no state of their own; the
 * sorting is left to whoever passes `onToggleSort`.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { StatusLine } from '#app/kit/status/StatusLine.tsx'
import { totalVotesOf, type ResonanceTag } from './queryResonanceBatch.ts'

const TONES = { bull: 'up', bear: 'down', mixed: 'flat' } as const

interface WatchlistResonanceBarProps {
  hasIssues: boolean
  sortActive: boolean
  resultCount: number
  onToggleSort: () => void
}

export function WatchlistResonanceBar({
  hasIssues,
  sortActive,
  resultCount,
  onToggleSort,
}: WatchlistResonanceBarProps) {
  const { t } = useI18n()
  // With issues but no results the line still appears, to say that the votes are incomplete, and
  // its button is disabled.
  if (!hasIssues && resultCount === 0) return null
  return (
    <StatusLine
      action={{
        label: t(sortActive ? 'panelExtras.resonance.cancelSort' : 'panelExtras.resonance.sortByLong'),
        title: t(sortActive ? 'panelExtras.resonance.cancelSortTooltip' : 'panelExtras.resonance.sortTooltip'),
        'aria-pressed': sortActive,
        disabled: resultCount === 0,
        onClick: onToggleSort,
      }}
    >
      <span role="status" title={hasIssues ? t('panelExtras.resonance.issuesTooltip') : undefined}>
        {t(hasIssues ? 'panelExtras.resonance.incomplete' : 'panelExtras.resonance.daily')}
      </span>
    </StatusLine>
  )
}

/** The long votes out of all, which is also what the list is sorted by. */
export function ResonanceBadge({ tag }: { tag: ResonanceTag }) {
  const { t } = useI18n()
  const text = t('panelExtras.resonance.votes', {
    long: tag.longVotes,
    short: tag.shortVotes,
    neutral: tag.neutralVotes,
  })
  // Votes of 5 long, 2 short and 1 neutral read "5/8". The label spells out all three, which the
  // fraction cannot.
  return (
    <Badge kind="data" size="sm" tone={TONES[tag.state]} role="img" title={text} aria-label={text}>
      {`${tag.longVotes}/${totalVotesOf(tag)}`}
    </Badge>
  )
}
