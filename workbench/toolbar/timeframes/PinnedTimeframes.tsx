/*
 * Shows the toolbar's row of timeframe buttons, followed by the button that opens the full menu.
 * The buttons come from the pinned timeframes in the store, with the current one added if it is
 * not among them. A chart with an external feed gets the fixed drill timeframes instead. On narrow
 * windows the menu opens as another screen, and an observer keeps the current button in view. The
 * short button texts come from shortLabelOf, which other modules can use too.
 */
import { ChevronDown } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import {
  filterTimeframeFavorites,
  insertTimeframeByDuration,
} from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { DRILL_TIMEFRAMES } from '#packages/core/wire/drills.ts'
import { useIsExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { maxPinnedTimeframes } from '#state/workspace/charts/timeframeLists.ts'
import { selectActiveTimeframe, selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import { Chevron, RowControl } from '#workbench/controls/RowControl.tsx'
import { lazyScreen } from '#workbench/places/lazyScreen.tsx'
import type { MenuButtonRow } from '#workbench/places/rows.ts'
import { useIsNarrow } from '#workbench/places/useShownRows.ts'
import { isTimeframeAvailable, selectTimeframe, unavailableTimeframeTip } from './timeframeCommands.ts'
import './timeframes.css'

/**
 * Matches "15m" and "custom_90m", but not "1mo", because the unit must be the last character.
 */
const MINUTES_OR_HOURS = /^(?:custom_)?(\d+)([mhH])$/
const NAMED_PERIODS = ['1d', '1w', '1mo', '1q', '1y']

export const TIMEFRAME_MENU_ROW: MenuButtonRow = {
  id: 'timeframe-menu',
  group: 'timeframes',
  labelKey: 'toolbar.tf.title',
  icon: ChevronDown,
  useFace: useMenuFace,
  menu: lazyScreen(() => import('./TimeframeMenu.tsx'), 'TimeframeMenu', 'toolbar.tf.title'),
  menuRole: 'dialog',
}

/**
 * Differs from the row above in its menu alone; id, face and role stay the same.
 */
const SHEET_ROW: MenuButtonRow = {
  ...TIMEFRAME_MENU_ROW,
  menu: lazyScreen(() => import('#workbench/phone/TimeframeMoreSheet.tsx'), 'TimeframeMoreSheet', 'toolbar.tf.title'),
}

/** A button for each pinned timeframe and for the current one, and the menu of all. */
export function PinnedTimeframes() {
  const { t } = useI18n()
  const current = useAppStore(selectActiveTimeframe)
  const pinned = useAppStore((state) => state.pinnedTimeframes)
  const customs = useAppStore((state) => state.customTimeframes)
  const limit = useAppStore((state) => maxPinnedTimeframes(state.extendedPinnedTimeframesEnabled))
  const favorites = filterTimeframeFavorites(pinned, customs, limit)
  // The addition is for display only and does not touch the stored pins. Without it, no button
  // would show which timeframe is active.
  const ofChart = favorites.includes(current) ? favorites : insertTimeframeByDuration(favorites, current)
  const isNarrow = useIsNarrow()
  const shown = useIsExternalFeedChart(chartIdOf(0)) ? DRILL_TIMEFRAMES : ofChart
  const pinnedRef = useRef<HTMLDivElement>(null)
  // A string compares by value, so the effect below does not restart merely because a render made
  // a new array with the same timeframes.
  const order = shown.join()
  useEffect(() => {
    const row = pinnedRef.current
    if (!row || !isNarrow) return undefined
    // The room for the buttons changes when the phone turns, and when the controls beside them have loaded.
    const observer = new ResizeObserver(() =>
      row.querySelector('[aria-current="true"]')?.scrollIntoView({ block: 'nearest', inline: 'nearest' }),
    )
    // A ResizeObserver also reports once when observation begins. That first call scrolls to the
    // current button after the effect restarts for a new timeframe or a new order.
    observer.observe(row)
    return () => observer.disconnect()
  }, [isNarrow, current, order])
  return (
    <div role="group" className="timeframes" aria-label={t('toolbar.tf.title')}>
      <div ref={pinnedRef} className="timeframes__pinned">
        {shown.map((id) => (
          <TimeframeButton key={id} id={id} isCurrent={id === current} />
        ))}
      </div>
      <RowControl row={isNarrow ? SHEET_ROW : TIMEFRAME_MENU_ROW} />
    </div>
  )
}

/**
 * An unavailable timeframe uses aria-disabled in place of disabled, so the button can still be
 * reached and its tooltip can give the reason. That attribute does not stop clicks, which is why
 * the handler is left out as well.
 */
function TimeframeButton({ id, isCurrent }: { id: string; isCurrent: boolean }) {
  const { t } = useI18n()
  const symbol = useAppStore(selectShownStock)
  const isAvailable = isTimeframeAvailable(symbol, id)
  return (
    <Tooltip content={!isAvailable && unavailableTimeframeTip(id)} placement="bottom">
      <Button
        variant="ghost"
        className={classNames('bar-button timeframes__button', isCurrent && 'is-current')}
        aria-current={isCurrent}
        aria-disabled={!isAvailable}
        onClick={isAvailable ? () => selectTimeframe(id) : undefined}
      >
        {shortLabelOf(id, t)}
      </Button>
    </Tooltip>
  )
}

function useMenuFace() {
  return useIsNarrow() ? {} : { icon: <Chevron /> }
}

export function shortLabelOf(id: string, t: Translate): string {
  // An id that does not match gives an empty array, and count stays undefined.
  const [, count, unit] = MINUTES_OR_HOURS.exec(id) ?? []
  // "custom_90m" gives the minutes text with count 90; "2h" and "2H" both give the hours text with
  // count 2.
  if (count) return t(unit === 'm' ? 'toolbar.tf.short.minutes' : 'toolbar.tf.short.hours', { count })
  // "1w" has a short text of its own, while an id such as "intraday" falls through to the general
  // label.
  return NAMED_PERIODS.includes(id) ? t(`toolbar.tf.short.${id}`) : translateTimeframeLabel(id, t)
}
