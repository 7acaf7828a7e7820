/*
 * Draws one built-in indicator as a row with a star, a button that adds or removes it, and a
 * settings button while it is active and has settings. Star and toggle act on the picker's state
 * directly, while focus and settings are reported to the list through callbacks. Pointer moves go
 * to the hover card's handle and render nothing here.
 */
import { Check, Settings2 } from 'lucide-react'
import { memo, type MouseEvent, type RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { OVERLAY_INDICATOR_TYPE_SET } from '#packages/core/indicators/indicatorMeta.ts'
import { FavoriteStar } from './FavoriteStar.tsx'
import type { IndicatorItem } from './indicatorSections.ts'
import type { HoverCardHandle } from './IndicatorTooltip.tsx'
import { toggleFavorite, toggleIndicator } from './usePickerItems.ts'

/** The row at which the first-run guide points. */
const GUIDED_TYPE = 'MA'

interface IndicatorRowProps {
  item: IndicatorItem
  color: string | undefined
  isActive: boolean
  isFavorite: boolean
  /** The row that Enter toggles. Only its controls are tab stops; the arrows reach the other rows. */
  isCurrent: boolean
  /**
   * Passed as a ref, so the handle is read when the pointer moves and the prop stays the same
   * between renders.
   */
  cardRef: RefObject<HoverCardHandle | null>
  /**
   * Called when any control in the row gets the focus, since React's focus event bubbles.
   */
  onFocus: (type: string) => void
  onEdit: (type: string) => void
}

/**
 * Renders again only for changed props, so the list has to pass callbacks that keep their
 * identity.
 */
export const IndicatorRow = memo(function IndicatorRow(props: IndicatorRowProps) {
  const { item, color, isActive, isFavorite, isCurrent, cardRef, onFocus, onEdit } = props
  const { type, label } = item
  const { t } = useI18n()
  // A button with -1 is skipped by Tab but can still be focused from code, as the arrow keys do.
  const tabIndex = isCurrent ? 0 : -1

  function hover({ clientX, clientY, currentTarget }: MouseEvent): void {
    // Measures the whole row and not just the button, so that the card also clears the settings
    // button.
    const anchorRect = currentTarget.parentElement!.getBoundingClientRect()
    cardRef.current?.hover({ indicatorType: type, mouseX: clientX, mouseY: clientY, anchorRect })
  }

  // The type follows the name only if the name lacks it as a whole word: "Relative strength index"
  // gets RSI added, and a name with "MACD" does not count as holding MA. The guide's target goes
  // away once its row is active.
  return (
    <div className="indicator-row" data-current={isCurrent || undefined} onFocus={() => onFocus(type)}>
      <FavoriteStar isFavorite={isFavorite} tabIndex={tabIndex} onToggle={() => toggleFavorite(type)} />
      <button
        type="button"
        className="indicator-row__toggle"
        aria-pressed={isActive}
        tabIndex={tabIndex}
        data-testid={type === GUIDED_TYPE ? 'indicator-ma' : undefined}
        data-guide-target={type === GUIDED_TYPE && !isActive ? 'indicator-choice' : undefined}
        onClick={() => toggleIndicator(type)}
        onMouseMove={hover}
        onMouseLeave={() => cardRef.current?.hover()}
      >
        <span className="indicator-row__swatch" style={{ background: color }} />
        <span className="indicator-row__texts">
          <span className="indicator-row__name">
            <span>{label}</span> {!label.toUpperCase().split(/\W+/).includes(type) && <span>{type}</span>}
          </span>
          <span className="indicator-row__brief">{item.desc}</span>
        </span>
        <span className="indicator-row__tag">
          {t(OVERLAY_INDICATOR_TYPE_SET.has(type) ? 'configUi.common.mainPanel' : 'configUi.common.subPanel')}
        </span>
        <span className="indicator-row__check">{isActive && <Icon icon={Check} />}</span>
      </button>
      {isActive && item.hasSettings && (
        <IconButton
          size="sm"
          icon={<Icon icon={Settings2} size="sm" />}
          title={t('configUi.indicator.editParams')}
          aria-label={t('configUi.indicator.editParamsAria', { name: label })}
          tabIndex={tabIndex}
          onClick={() => onEdit(type)}
        />
      )}
    </div>
  )
})
