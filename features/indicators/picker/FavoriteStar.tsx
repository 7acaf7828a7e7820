import { Star } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'

interface FavoriteStarProps {
  isFavorite: boolean
  tabIndex: number
  onToggle: () => void
}

/** The star that begins a row of an indicator, an own script or a community script. */
export function FavoriteStar({ isFavorite, tabIndex, onToggle }: FavoriteStarProps) {
  const { t } = useI18n()
  const label = t(isFavorite ? 'configUi.common.favoriteRemove' : 'configUi.common.favoriteAdd')
  return (
    <IconButton
      size="sm"
      className="indicator-star"
      icon={<Icon icon={Star} size="sm" />}
      title={label}
      aria-label={label}
      aria-pressed={isFavorite}
      tabIndex={tabIndex}
      onClick={onToggle}
    />
  )
}
