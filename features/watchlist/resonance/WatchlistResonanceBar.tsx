import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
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
  if (!hasIssues && resultCount === 0) return null
  return (
    <div className="watchlist__line">
      <span role="status" title={hasIssues ? t('panelExtras.resonance.issuesTooltip') : undefined}>
        {t(hasIssues ? 'panelExtras.resonance.incomplete' : 'panelExtras.resonance.daily')}
      </span>
      <Button
        size="xs"
        variant="ghost"
        aria-pressed={sortActive}
        disabled={resultCount === 0}
        title={t(sortActive ? 'panelExtras.resonance.cancelSortTooltip' : 'panelExtras.resonance.sortTooltip')}
        onClick={onToggleSort}
      >
        {t(sortActive ? 'panelExtras.resonance.cancelSort' : 'panelExtras.resonance.sortByLong')}
      </Button>
    </div>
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
  return (
    <Badge kind="data" size="sm" tone={TONES[tag.state]} role="img" title={text} aria-label={text}>
      {`${tag.longVotes}/${totalVotesOf(tag)}`}
    </Badge>
  )
}
