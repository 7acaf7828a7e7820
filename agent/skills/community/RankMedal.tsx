/*
 * Draws a small medal as inline SVG with the rank as its text. It accepts any number, so the
 * caller decides which ranks deserve one, and `data-rank` lets style sheets tell them apart.
 */
import { useI18n } from '#app/i18n/useI18n.ts'

/** The first three places of a ranking. */
export function RankMedal({ rank }: { rank: number }) {
  const { t } = useI18n()
  return (
    <svg
      className="skill-medal"
      data-rank={rank}
      width="20"
      height="24"
      viewBox="0 0 20 24"
      role="img"
      aria-label={t('agentCards.skillCommunity.rank', { rank })}
    >
      <path d="M5 0h4l1.5 7h-3zM15 0h-4L9.5 7h3z" />
      <circle cx="10" cy="15" r="8" />
      <circle cx="10" cy="15" r="6.2" className="skill-medal__ring" />
      <text x="10" y="15" dominantBaseline="central" textAnchor="middle">
        {rank}
      </text>
    </svg>
  )
}
