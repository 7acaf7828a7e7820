/*
 * Renders a button with the chart's current timeframe and a menu of the built-in ones. The chart's
 * symbol decides which entries are unavailable, unless the caller passes its own set. Choices from
 * the menu and the automatic fallback both go through setTimeframe, which writes to the workspace
 * store. The new value comes back as the currentTimeframe prop, since the component keeps no copy
 * of it.
 */
import { Check, ChevronDown } from 'lucide-react'
import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { unsupportedTimeframesOf } from '#market-data/instruments/isTimeframeSupported.ts'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIndexOf, DEFAULT_TIMEFRAME } from '#state/workspace/sessions/ChartSession.ts'

interface ChartTimeframeSelectorProps {
  chartId: string
  currentTimeframe: string
  /** The default is the timeframes that the chart's instrument does not support. */
  unsupportedTimeframes?: ReadonlySet<string>
}

/** Switches the timeframe of one chart. A chart whose instrument lacks its timeframe goes back to daily bars. */
export function ChartTimeframeSelector({
  chartId,
  currentTimeframe,
  unsupportedTimeframes,
}: ChartTimeframeSelectorProps) {
  const { t } = useI18n()
  const labelOf = useTimeframeLabel()
  const symbol = useAppStore((state) => state.getChartSession(chartId).symbol)
  // A passed set replaces the derived one entirely; the two are not merged.
  const unavailable = unsupportedTimeframes ?? unsupportedTimeframesOf(symbol)
  const { button, dropdown } = useDropdown()

  const isCurrentUnavailable = unavailable.has(currentTimeframe)
  // Depends on the boolean rather than on the set, whose identity may change between renders. If
  // the default were unavailable too, the boolean would stay true and the effect would not run
  // again, so there is no loop.
  useEffect(() => {
    if (isCurrentUnavailable) setTimeframe(chartId, DEFAULT_TIMEFRAME)
  }, [chartId, isCurrentUnavailable])

  // Choosing the current timeframe only closes the menu and leaves the store alone.
  const choose = (timeframe: string) => {
    if (timeframe !== currentTimeframe) setTimeframe(chartId, timeframe)
    dropdown.onClose()
  }
  // An unavailable entry stays in the list with its reason as title. That mark takes precedence
  // over the check, so a current timeframe that is unavailable shows no check in the moment before
  // the fallback.
  const item = (timeframe: string, index: number) => {
    const isCurrent = timeframe === currentTimeframe
    const isUnavailable = unavailable.has(timeframe)
    return (
      <MenuItem
        key={timeframe}
        id={`chart-tf-${index}`}
        label={labelOf(timeframe)}
        aria-current={isCurrent}
        aria-disabled={isUnavailable}
        title={isUnavailable ? t('chartUi.chartShell.symbolNotSupport', { option: labelOf(timeframe) }) : undefined}
        trailing={isUnavailable ? t('chartUi.chartShell.unavailable') : isCurrent && <Icon icon={Check} size="sm" />}
        onClick={() => choose(timeframe)}
      />
    )
  }

  return (
    <>
      <Tooltip content={t('chartUi.chartShell.switchTimeframe')} disabled={dropdown.isOpen}>
        <Button
          {...button}
          variant="ghost"
          iconRight={<Icon icon={ChevronDown} size="sm" />}
          aria-label={t('chartUi.chartShell.currentTimeframe', { label: labelOf(currentTimeframe) })}
          aria-haspopup="menu"
        >
          {labelOf(currentTimeframe)}
        </Button>
      </Tooltip>
      <DropdownPortal
        {...dropdown}
        className="ks-menu"
        placement="bottom-end"
        ariaLabel={t('chartUi.chartShell.timeframeMenu')}
        style={{ animation: 'none' }}
        autoFocus
      >
        {BUILTIN_TIMEFRAME_IDS.map(item)}
      </DropdownPortal>
    </>
  )
}

/**
 * The first chart's timeframe is set through the workspace's own action, any other chart's through
 * its session. For chart-1 the second branch runs, and chart-0 keeps its timeframe. The store is
 * read with getState because this runs in handlers and effects, outside rendering.
 */
function setTimeframe(chartId: string, timeframe: string): void {
  const workspace = useAppStore.getState()
  if (chartIndexOf(chartId) === 0) workspace.setTimeframe(timeframe)
  else workspace.setChartSessionTimeframe(chartId, timeframe)
}
