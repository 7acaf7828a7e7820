/*
 * Turns the timeframe groups into three-state switches and, for one opened group at a time, a
 * button for each timeframe. What is shown is worked out on each render from the drawing's
 * visibility map and the custom timeframes in the app store; only the open group is local state.
 * Group and single buttons both end in the same function, which merges their changes into a copy
 * of the map and writes it as one style field.
 */
import { ChevronDown, ChevronUp } from 'lucide-react'
import { Fragment, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import {
  hasOutlivedTimeframes,
  isShownOnTimeframe,
  type TimeframeVisibility,
} from '#chart/drawings/model/DrawingStyle.ts'
import { splitCustomTimeframe } from '#packages/core/markets/timeframes/customTimeframe.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { QuickButton, restyle, type SectionProps } from './controls.tsx'

/** The user's own timeframes join the group of their unit. */
const GROUPS = [
  { name: 'seconds', unit: '', timeframes: ['1s'] },
  { name: 'minutes', unit: 'm', timeframes: ['1m', '5m', '15m', '30m'] },
  { name: 'hours', unit: 'H', timeframes: ['1h', '2h', '4h', '6h', '8h', '12h'] },
  { name: 'days', unit: 'D', timeframes: ['1d'] },
  { name: 'weeks', unit: 'W', timeframes: ['1w'] },
  { name: 'months', unit: 'M', timeframes: ['1mo', '1q', '1y'] },
]

/** On which timeframes the drawing shows: a switch for each group, which opens into its single timeframes. */
export function TimeframesSection(section: SectionProps) {
  const { t } = useI18n()
  const labelOf = useTimeframeLabel()
  // Holds one group name, so opening a group closes the one that was open. Undefined means that
  // all are closed.
  const [openGroup, setOpenGroup] = useState<string>()
  const customTimeframes = useAppStore((state) => state.customTimeframes)
  const { style, scene } = section.drawing
  // The chart's current timeframe is added because it may no longer be among the custom ones, and
  // would then have no button. The Set drops it again where it is already listed, which also keeps
  // the React keys unique.
  const ownIds = [...new Set([...customTimeframes.map(({ id }) => id), scene.chart.currentTimeframe])]
  // The custom timeframes are part of the test, so adding or deleting one can change the answer
  // though the map stays the same.
  const isShown = (timeframe: string) => isShownOnTimeframe(style.timeframeVisibility, timeframe, customTimeframes)
  const show = (timeframes: string[], shows: boolean) => {
    // Hiding 1m and 5m, for example, gives { '1m': false, '5m': false }.
    const changes: TimeframeVisibility = Object.fromEntries(timeframes.map((timeframe) => [timeframe, shows]))
    // A drawing that shows on all because its own timeframe was deleted would else leave those that aren't chosen here.
    const others = hasOutlivedTimeframes(style.timeframeVisibility, customTimeframes) && { '*': true }
    // Later spreads win: the stored map comes first, then the '*' entry if it is needed, then the
    // choice just made. Where the check gives false, spreading it adds nothing. The whole map is
    // passed because it is a single style field, and the entries of other groups have to be
    // carried over.
    restyle(section, { timeframeVisibility: { ...style.timeframeVisibility, ...others, ...changes } })
  }

  return GROUPS.map(({ name, unit, timeframes: builtIn }) => {
    // An id that can't be split yields undefined as its unit and so joins no group here.
    const timeframes = [...builtIn, ...ownIds.filter((id) => splitCustomTimeframe(id)?.unit === unit)]
    // True if all are shown, 'mixed' if some are, false if none. With only 5m shown, minutes is
    // 'mixed'. That counts as on, so a click hides the whole group, and the next click shows all
    // of it.
    const state = timeframes.every(isShown) || (timeframes.some(isShown) && 'mixed')
    const label = t(`renderUi.drawing.timeframeGroup.${name}`)
    const isOpen = openGroup === name
    return (
      <Fragment key={name}>
        <div className="drawing-properties__group">
          <Tooltip
            placement="left"
            content={t(state ? 'chartUi.drawing.hidePeriodDrawing' : 'chartUi.drawing.showPeriodDrawing', { label })}
          >
            <Button variant="ghost" aria-pressed={state} onClick={() => show(timeframes, !state)}>
              <span>{label}</span>
              <span>{state === 'mixed' ? t('chartUi.drawing.displayRangePartial') : state ? 'ON' : 'OFF'}</span>
            </Button>
          </Tooltip>
          {timeframes.length > 1 && (
            <QuickButton
              icon={isOpen ? ChevronUp : ChevronDown}
              label={t(isOpen ? 'chartUi.drawing.collapsePeriodGroup' : 'chartUi.drawing.expandPeriodGroup', { label })}
              aria-expanded={isOpen}
              onClick={() => setOpenGroup(isOpen ? undefined : name)}
            />
          )}
        </div>
        {isOpen && (
          <div className="drawing-properties__timeframes" role="group" aria-label={label}>
            {timeframes.map((timeframe) => (
              <Button
                key={timeframe}
                variant="ghost"
                size="sm"
                aria-pressed={isShown(timeframe)}
                onClick={() => show([timeframe], !isShown(timeframe))}
              >
                {labelOf(timeframe)}
              </Button>
            ))}
          </div>
        )}
      </Fragment>
    )
  })
}
