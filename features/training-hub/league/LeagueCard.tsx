/*
 * Draws a button that sums up the user's league standing and calls onOpen when it is clicked. With
 * a rank and a group size the line below the title tells place, zone and points; otherwise it is a
 * single hint, chosen by the board setting in the profile store.
 */
import { ChevronRight } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import type { LeagueStanding } from '#packages/core/wire/drillHub.ts'
import { LeagueTierBadge } from '#features/training-hub/honors/badges.tsx'
import { leagueTierLabel } from '#features/training-hub/honors/honorTexts.ts'
import { SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import { useDrillProfileStore } from '#features/training-hub/profile/drillProfileStore.ts'
import { LEAGUE_ZONE_LABEL_KEYS } from './leagueText.ts'

/** Where the user stands in this week's league, and the way to it. */
export function LeagueCard({ standing, onOpen }: { standing: LeagueStanding; onOpen: () => void }) {
  const { t } = useI18n()
  const { tier: held, groupRank, groupSize, zone, points } = standing
  const tier = leagueTierLabel(held, t)
  // Compares with false itself, so a profile that is not there yet leads to the text about a
  // missing group and not to the hint about boards.
  const hasLeftBoards = useDrillProfileStore(({ profile }) => profile?.joinBoard === false)
  // A zone that is absent becomes an empty text, which the filter below removes, so rank and
  // points are then joined by one separator.
  const line =
    groupRank && groupSize
      ? [
          t('drillUi.league.card.rank', { rank: groupRank, size: groupSize }),
          zone ? t(LEAGUE_ZONE_LABEL_KEYS[zone]) : '',
          t('drillUi.league.card.points', { count: points }),
        ]
      : [t(hasLeftBoards ? 'drillUi.board.meBarOffHint' : 'drillUi.league.card.noGroup')]
  return (
    <button
      type="button"
      className="league-card"
      aria-description={t('drillUi.league.card.aria', { tier })}
      onClick={onOpen}
    >
      <LeagueTierBadge tier={held} showLabel={false} tooltip={false} />
      <span>
        <strong>{t('drillUi.league.card.title', { tier })}</strong>
        <small>{line.filter(Boolean).join(SEPARATOR)}</small>
      </span>
      <Icon icon={ChevronRight} aria-hidden />
    </button>
  )
}
