/*
 * Draws one row of the phone's list: a wide button that switches the item on or off, then optional
 * buttons for settings and the star. It keeps no state of its own, so what it shows changes only
 * when the parent passes new props. An optional button appears only if the parent gives its
 * handler.
 */
import { Check, Settings2, Star } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { usePressOrHold } from '#app/kit/touch/usePressOrHold.ts'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import type { IndicatorItem } from '#features/indicators/picker/indicatorSections.ts'

interface IndicatorTabRowProps {
  item: IndicatorItem
  enabled: boolean
  /** Shows `subline` in place of the item's description. */
  stacked?: boolean
  subline?: string
  favorited?: boolean
  onToggle: () => void
  /**
   * Undefined is spelled out because the list passes the result of "item.meta && …", which is
   * undefined for a managed tool.
   */
  onFavorite?: (() => void) | undefined
  onLongPress?: () => void
  onSettings?: () => void
}

export function IndicatorTabRow(props: IndicatorTabRowProps) {
  const { item, enabled, stacked, subline, favorited, onToggle, onFavorite, onLongPress, onSettings } = props
  const { label } = item
  const { t } = useI18n()
  // The tap and the hold share the wide button, so both handlers go through this hook and its
  // result is spread onto the button.
  const press = usePressOrHold(onToggle, onLongPress)

  // Returns a handler and runs nothing during the render.
  const withHaptics = (action: () => void) => () => {
    triggerHaptic('tap')
    action()
  }

  // Settings show only while the item is on. The star's pressed state is forced to a boolean,
  // since React would leave the attribute out for undefined and the button would no longer read as
  // a toggle.
  return (
    <li className="indicator-tab-row">
      <button type="button" className="indicator-row__toggle" aria-pressed={enabled} {...press}>
        <span className="indicator-row__texts">
          <span className="indicator-row__name">
            <span>{label}</span>
          </span>
          <span className="indicator-row__brief">{stacked ? subline : item.desc}</span>
        </span>
        {enabled && (
          <span className="indicator-row__check">
            <Icon icon={Check} />
          </span>
        )}
      </button>
      {item.hasSettings && enabled && onSettings && (
        <IconButton
          icon={<Icon icon={Settings2} />}
          aria-label={t('shellUi.mobileIndicator.settingsAria', { label })}
          onClick={withHaptics(onSettings)}
        />
      )}
      {onFavorite && (
        <IconButton
          className="indicator-star"
          icon={<Icon icon={Star} />}
          aria-pressed={!!favorited}
          aria-label={t(
            favorited ? 'shellUi.mobileIndicator.favoriteRemoveAria' : 'shellUi.mobileIndicator.favoriteAddAria',
            { label },
          )}
          onClick={withHaptics(onFavorite)}
        />
      )}
    </li>
  )
}
