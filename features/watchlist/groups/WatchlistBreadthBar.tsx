/*
 * Shows a toggle button for the rising stocks and one for the falling, each with its count. The
 * owner holds the filter, so a click only reports its side and the pressed state comes back
 * through the props.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { nameWithShownText } from '#app/kit/button/nameWithShownText.ts'
import type { BreadthSide } from './useBreadth.ts'

/**
 * The const assertion keeps side and count as literal types, which lets count index the summary
 * and side pass as a BreadthSide.
 */
const SIDES = [
  {
    side: 'up',
    count: 'rising',
    text: 'rightPanel.groups.rise',
    label: 'rightPanel.groups.risingFilter',
    whenOn: 'rightPanel.groups.cancelRiseFilter',
    whenOff: 'rightPanel.groups.onlyRising',
  },
  {
    side: 'down',
    count: 'falling',
    text: 'rightPanel.groups.fall',
    label: 'rightPanel.groups.fallingFilter',
    whenOn: 'rightPanel.groups.cancelFallFilter',
    whenOff: 'rightPanel.groups.onlyFalling',
  },
] as const

interface WatchlistBreadthBarProps {
  summary: { rising: number; falling: number; neutral: number }
  filter: BreadthSide | null
  onFilterClick: (side: BreadthSide) => void
}

export function WatchlistBreadthBar({ summary, filter, onFilterClick }: WatchlistBreadthBarProps) {
  const { t } = useI18n()
  // With the filter on 'up', the first button is pressed and its title offers to cancel, while the
  // second offers to show only falling stocks.
  return SIDES.map(({ side, count, text, label, whenOn, whenOff }) => (
    <Button
      key={side}
      size="xs"
      variant="ghost"
      className="watchlist__side"
      aria-label={nameWithShownText(t(label, summary), `${t(text)} ${summary[count]}`)}
      aria-pressed={filter === side}
      title={t(filter === side ? whenOn : whenOff, summary)}
      onClick={() => onFilterClick(side)}
    >
      {t(text)} <span data-tone={side}>{summary[count]}</span>
    </Button>
  ))
}
