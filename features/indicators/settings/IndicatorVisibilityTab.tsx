/*
 * Draws the tab that sets whether an indicator shows at all and on which timeframes. The built-in
 * timeframes and the custom ones from the store are joined into one list, and both the rows and
 * the box for all of them are derived from it on each render. The tab keeps no state of its own: a
 * change goes out through the handlers and returns as new props.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { BUILTIN_TIMEFRAME_IDS } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

export const BUILTIN_VISIBILITY_TIMEFRAMES: readonly string[] = [...BUILTIN_TIMEFRAME_IDS]

/**
 * A message key and, where the wording takes a number, its count: '15m' gives periodMinutes with
 * 15. An id that is absent here gets its label from the fallbacks in labelOf.
 */
const LABELS: Record<string, [key: string, count?: number]> = {
  '1m': ['chartUi.indicator.periodMinutes', 1],
  '5m': ['chartUi.indicator.periodMinutes', 5],
  '15m': ['chartUi.indicator.periodMinutes', 15],
  '30m': ['chartUi.indicator.periodMinutes', 30],
  '1h': ['chartUi.indicator.periodHour1'],
  '2h': ['chartUi.indicator.periodHours', 2],
  '4h': ['chartUi.indicator.periodHours', 4],
  '6h': ['chartUi.indicator.periodHours', 6],
  '8h': ['chartUi.indicator.periodHours', 8],
  '12h': ['chartUi.indicator.periodHours', 12],
  '1d': ['chartUi.indicator.periodDaily'],
  '1w': ['chartUi.indicator.periodWeekly'],
  '1mo': ['chartUi.indicator.periodMonthly'],
}

interface IndicatorVisibilityTabProps {
  visible: boolean
  handleVisibleChange: (visible: boolean) => void
  /** An empty list means that the indicator shows on no timeframe. */
  visibleTimeframes: readonly string[]
  handleTimeframeToggle: (id: string, isChosen: boolean) => void
  handleToggleAllTimeframes: (isChosen: boolean) => void
}

/**
 * Built-in ids come first, then the custom ones in their stored order. The Set drops repeats, so a
 * custom '1h' adds no second row, and the ids can serve as React keys.
 */
export function listVisibilityTimeframes(custom: readonly { id: string }[] = []): string[] {
  return [...new Set([...BUILTIN_VISIBILITY_TIMEFRAMES, ...custom.map(({ id }) => id)])]
}

/**
 * Visible ids that are not listed make no difference. With '1h' visible and '1h' and '4h' listed
 * the answer is false; an empty list gives true.
 */
export function includesAllTimeframes(visibleIds: readonly string[], listedIds: readonly string[]): boolean {
  return listedIds.every((id) => visibleIds.includes(id))
}

export function IndicatorVisibilityTab(props: IndicatorVisibilityTabProps) {
  const { visible, visibleTimeframes, handleVisibleChange, handleTimeframeToggle, handleToggleAllTimeframes } = props
  const { t } = useI18n()
  const generalLabelOf = useTimeframeLabel()
  const custom = useAppStore((state) => state.customTimeframes)
  const listed = listVisibilityTimeframes(custom)
  // When this is false, the box for all timeframes looks mixed if some id is visible and plainly
  // unticked if none is, in which case the warning below appears as well.
  const hasAll = includesAllTimeframes(visibleTimeframes, listed)

  function labelOf(id: string): string {
    // The empty array keeps the destructuring from throwing for an id without an entry; key is
    // then undefined.
    const [key, count] = LABELS[id] ?? []
    // The fixed wording wins, then the custom timeframe's own label, then the general one. A
    // custom timeframe whose id is in LABELS therefore shows the fixed wording.
    return key ? t(key, { count }) : (custom.find((other) => other.id === id)?.label ?? generalLabelOf(id))
  }

  return (
    <>
      <Checkbox
        size="lg"
        label={t('chartUi.indicator.visibilityShow')}
        checked={visible}
        onChange={(event) => handleVisibleChange(event.target.checked)}
      />
      <p className="indicator-settings__divider indicator-settings__note">
        {t('chartUi.indicator.visibilityHintLong')}
      </p>
      <Checkbox
        label={t('chartUi.indicator.visibilityAll')}
        checked={hasAll}
        indeterminate={!hasAll && visibleTimeframes.length > 0}
        onChange={(event) => handleToggleAllTimeframes(event.target.checked)}
      />
      <div className="indicator-settings__timeframes">
        {listed.map((id) => (
          <Checkbox
            key={id}
            label={labelOf(id)}
            checked={visibleTimeframes.includes(id)}
            onChange={(event) => handleTimeframeToggle(id, event.target.checked)}
          />
        ))}
      </div>
      {visibleTimeframes.length === 0 && (
        <InlineNotice tone="warning">{t('chartUi.indicator.visibilityNoneWarning')}</InlineNotice>
      )}
    </>
  )
}
