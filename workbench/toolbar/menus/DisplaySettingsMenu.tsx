/*
 * Draws the display settings of the chart as a list of checkboxes, driven by a table. Each row of
 * the table carries its texts and two functions: one reads the tick from the chart settings, the
 * other works out the change that a click makes. The menu closes first and then hands that change
 * to the store, whose new settings come back through the subscription. Crosshair linking and
 * fullscreen live outside the chart settings, so they are items of their own below the table.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { toggleScaleType } from '#chart/host/scale-corner/PriceScaleCorner.tsx'
import type { ChartSettings, ScaleType } from '#packages/core/chart/ChartSettings.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe } from '#state/workspace/symbols/chartSlots.ts'
import { recordFirstRunAction, type FirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { ChoiceItem } from '#workbench/controls/ChoiceItem.tsx'
import { useShortcutText } from '#workbench/controls/RowControl.tsx'
import type { MenuProps } from '#workbench/places/rows.ts'
import { useIsNarrow } from '#workbench/places/useShownRows.ts'
import { toggleFullscreen, useIsFullscreen } from '#workbench/toolbar/fullscreen.ts'

/**
 * The settings that are plain booleans, which is what lets flag() negate them.
 */
type Flag = 'invertScale' | 'showGrid' | 'showHighLowMarks' | 'showDragonMarks' | 'dblClickTogglesIndicators'

interface SettingRow {
  labelKey: string
  descriptionKey: string
  /**
   * isOn and toggled must stay pure: the first runs during render, the second on a click with the
   * settings of the last render.
   */
  isOn: (settings: ChartSettings) => boolean
  /**
   * Holds only the keys that change, such as { showGrid: false }.
   */
  toggled: (settings: ChartSettings) => Partial<ChartSettings>
  /** The intraday view has a scale of its own. */
  isOfPriceScale?: true
  guideTarget?: string
  firstRunAction?: FirstRunAction
}

/**
 * Built once when the module loads, so the edition check is not repeated per render. scale() and
 * flag() can be called here although they stand at the end, because function declarations are
 * hoisted. The labelKey also serves as React key and must be unique.
 */
const SETTING_ROWS: readonly SettingRow[] = [
  {
    labelKey: 'chartScaleCompare.priceScale.logTitle',
    descriptionKey: 'chartScaleCompare.priceScale.logDesc',
    isOfPriceScale: true,
    ...scale('log'),
  },
  {
    labelKey: 'chartScaleCompare.priceScale.percentTitle',
    descriptionKey: 'chartScaleCompare.priceScale.percentDesc',
    isOfPriceScale: true,
    ...scale('percent'),
  },
  {
    labelKey: 'configUi.toolbarMore.invertAxis',
    descriptionKey: 'configUi.toolbarMore.invertAxisDesc',
    isOfPriceScale: true,
    guideTarget: 'invert-scale-btn',
    firstRunAction: 'try-invert-scale',
    ...flag('invertScale'),
  },
  {
    labelKey: 'configUi.toolbarMore.gridLines',
    descriptionKey: 'configUi.toolbarMore.gridLinesDesc',
    ...flag('showGrid'),
  },
  {
    labelKey: 'configUi.toolbarMore.highLowMarks',
    descriptionKey: 'configUi.toolbarMore.highLowMarksDesc',
    ...flag('showHighLowMarks'),
  },
  ...(hasEditionFeature('dragon-tiger')
    ? [
        {
          labelKey: 'configUi.toolbarMore.dragonMarks',
          descriptionKey: 'configUi.toolbarMore.dragonMarksDesc',
          ...flag('showDragonMarks'),
        },
      ]
    : []),
  {
    labelKey: 'configUi.toolbarMore.dblClickIndicators',
    descriptionKey: 'configUi.toolbarMore.dblClickIndicatorsDesc',
    ...flag('dblClickTogglesIndicators'),
  },
]

export function DisplaySettingsMenu({ onClose }: MenuProps) {
  const { t } = useI18n()
  const settings = useAppStore((state) => state.chartSettings)
  // In the intraday view the price scale rows keep their tick and their click; only the
  // description changes.
  const isIntraday = useAppStore((state) => selectActiveTimeframe(state) === 'intraday')

  function toggle({ toggled, firstRunAction }: SettingRow): void {
    onClose()
    // Works from the rendered settings, so a click reverses the tick that the user saw.
    useAppStore.getState().updateChartSettings(toggled(settings))
    if (firstRunAction) recordFirstRunAction(firstRunAction)
  }

  return (
    <>
      {SETTING_ROWS.map((row) => (
        <ChoiceItem
          key={row.labelKey}
          kind="checkbox"
          isChecked={row.isOn(settings)}
          label={t(row.labelKey)}
          description={t(isIntraday && row.isOfPriceScale ? 'configUi.toolbarMore.notInIntraday' : row.descriptionKey)}
          data-guide-target={row.guideTarget}
          onClick={() => toggle(row)}
        />
      ))}
      {!useIsNarrow() && <LinkItem onClose={onClose} />}
      {!isDesktopHost() && document.fullscreenEnabled && <FullscreenItem onClose={onClose} />}
    </>
  )
}

/**
 * Linking has its own store field, chartSyncEnabled. The separator belongs to the item, so a
 * narrow window, which leaves the item out, shows no stray line.
 */
function LinkItem({ onClose }: MenuProps) {
  const { t } = useI18n()
  const isLinked = useAppStore((state) => state.chartSyncEnabled)
  return (
    <>
      <MenuSeparator />
      <ChoiceItem
        kind="checkbox"
        isChecked={isLinked}
        label={t('configUi.toolbarMore.crosshairSync')}
        description={`${t('configUi.toolbarMore.crosshairSyncDesc')} · ${t('configUi.toolbarMore.crosshairSyncHint')}`}
        onClick={() => {
          onClose()
          useAppStore.getState().setChartSyncEnabled(!isLinked)
        }}
      />
    </>
  )
}

function FullscreenItem({ onClose }: MenuProps) {
  const { t } = useI18n()
  // The hook runs on narrow windows too, where its text is not shown, since hooks must be called
  // in the same order on every render.
  const shortcutText = useShortcutText('TOGGLE_FULLSCREEN')
  return (
    <>
      <MenuSeparator />
      <MenuItem
        label={t(useIsFullscreen() ? 'chrome.exitFullscreen' : 'chrome.enterFullscreen')}
        trailing={!useIsNarrow() && shortcutText}
        onClick={() => {
          onClose()
          void toggleFullscreen()
        }}
      />
    </>
  )
}

/**
 * Both scale rows share the one scaleType field, so at most one is ticked: with 'log' stored,
 * scale('log') is on and scale('percent') is off.
 */
function scale(type: ScaleType): Pick<SettingRow, 'isOn' | 'toggled'> {
  return {
    isOn: ({ scaleType }) => scaleType === type,
    // Uses the same toggle as the price scale corner, which keeps the two controls in step.
    toggled: ({ scaleType }) => ({ scaleType: toggleScaleType(scaleType, type) }),
  }
}

function flag(name: Flag): Pick<SettingRow, 'isOn' | 'toggled'> {
  // With showGrid true, flag('showGrid') is on and a click yields { showGrid: false }.
  return { isOn: (settings) => settings[name], toggled: (settings) => ({ [name]: !settings[name] }) }
}
