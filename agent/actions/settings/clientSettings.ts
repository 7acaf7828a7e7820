// What the agent can know and change of how the page looks.
import { resolveThemeColors } from '#app/kit/theme/themeVariables.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import {
  COLOR_PRESETS,
  isHexColor,
  patchOfColor,
  patchOfPreset,
  toHexColor,
} from '#features/settings/chart/chartColors.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { PriceColors, SettingOp } from '#packages/core/agent/actions/memberActions.ts'
import type { ClientSettingsSnapshot } from '#packages/core/agent/workspaceState.ts'
import { CHART_TYPES, type ChartType } from '#packages/core/chart/ChartSettings.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { THEME_IDS, type ThemeColors, type ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { PRICE_COLOR_PRESETS } from '#packages/core/theme/themes.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/**
 * Maps names of theme overrides to colours. Null stands for "no override", which is also how
 * `readOverrides` reports a name that isn't set, so patches read and patches written can be
 * compared as JSON.
 */
type ColorPatch = Record<string, string | null>

/** What takes one setting back, as long as it still has the value `to`. */
export type SettingUndo = { index: number } & (
  | { setting: 'theme'; from: ThemeId; to: ThemeId }
  | { setting: 'price_colors'; from: ColorPatch; to: ColorPatch }
  | { setting: 'default_chart_type'; from: ChartType; to: ChartType }
)

const workspace = useAppStore.getState

/**
 * Reads the settings as they are at the moment of the call. Price colours are left out unless both
 * are hex colours, and a preset is named only if both of its colours match the shown ones.
 */
export function clientSettingsSnapshot(): ClientSettingsSnapshot {
  const colors = shownColors()
  const preset = (['red_up', 'green_up'] as const).find((name) => isSameJson(PRICE_COLOR_PRESETS[name], colors))
  return {
    theme: useThemeStore.getState().currentTheme,
    ...([colors.up, colors.down].every(isHexColor) && { priceColors: { ...colors, ...(preset && { preset }) } }),
    defaultChartType: workspace().chartSettings.chartType,
  }
}

/** Works out what one change would do. An undo record comes with those that change something. */
export function planSettingOp(op: SettingOp, index: number): { result: ActionItemResult; undo?: SettingUndo } {
  const unavailable = { result: { index, status: 'failed', errorCode: 'setting_unavailable' } } as const
  // Nothing is written here. The record holds the value now in place and the wanted one, so the
  // caller can store it before it changes anything.
  const undo = undoOf(op, index)
  if (!undo) return unavailable
  // A value that is already in place gives no undo record, so it is neither written nor taken back
  // later.
  if (isSameJson(undo.from, undo.to)) return { result: { index, status: 'skipped', errorCode: 'setting_unchanged' } }
  return { result: { index, status: 'applied' }, undo }
}

/**
 * Checks the wanted value against the known themes, chart types or the hex format, and gives
 * undefined for one that doesn't pass. The plan then reports the setting as unavailable.
 */
function undoOf(op: SettingOp, index: number): SettingUndo | undefined {
  switch (op.setting) {
    case 'theme': {
      const { currentTheme: from } = useThemeStore.getState()
      return isOneOf(op.theme, THEME_IDS) ? { index, setting: 'theme', from, to: op.theme } : undefined
    }
    case 'price_colors': {
      const to = patchOfPriceColors(op.priceColors)
      // `from` is read for just the names in `to`, so an undo touches no other override.
      return to && { index, setting: 'price_colors', from: readOverrides(to), to }
    }
    case 'default_chart_type': {
      const { chartType: from } = workspace().chartSettings
      return isOneOf(op.chartType, CHART_TYPES) ? { index, setting: op.setting, from, to: op.chartType } : undefined
    }
    default:
      return undefined
  }
}

/**
 * Gives the present value in the same shape as `from` and `to`, so that callers can tell with a
 * JSON comparison which of the two is in place.
 */
export function readSetting(undo: SettingUndo): unknown {
  if (undo.setting === 'theme') return useThemeStore.getState().currentTheme
  return undo.setting === 'price_colors' ? readOverrides(undo.to) : workspace().chartSettings.chartType
}

/**
 * Serves both directions: 'to' applies the change and 'from' takes it back. For price colours the
 * nulls in a patch go to the store as well, for the overrides that were not set before.
 */
export function writeSetting(undo: SettingUndo, which: 'from' | 'to'): void {
  if (undo.setting === 'theme') useThemeStore.getState().setTheme(undo[which])
  else if (undo.setting === 'price_colors') workspace().setThemeOverrides(undo[which])
  else workspace().updateChartSettings({ chartType: undo[which] })
}

/** The settings that a scheme of the chart settings writes. Those that the theme follows anyway keep its own candles. */
function patchOfPriceColors({ up, down }: PriceColors): ColorPatch | undefined {
  if (![up, down].every(isHexColor)) return undefined
  // Only the asked colours are lower-cased here, so '#AABBCC' can match a preset that is listed as
  // '#aabbcc'.
  const preset = COLOR_PRESETS.find(({ bullish, bearish }) =>
    isSameJson([bullish, bearish], [up.toLowerCase(), down.toLowerCase()]),
  )
  // The preset is compared with the theme's colours without overrides; with them, earlier choices
  // of the user would pass for the theme's own.
  if (preset) return patchOfPreset(preset, themeColors()) as ColorPatch
  const patch = { ...patchOfColor('bullish', up), ...patchOfColor('bearish', down) }
  // A free pair of colours is no scheme, so the overrides for limits and line are set to null
  // along with it. They are part of the patch, and an undo therefore brings back their former
  // values.
  return { ...patch, limitUp: null, limitDown: null, line: null } as ColorPatch
}

/**
 * Keeps the keys and their order from the patch. The order matters if the result is compared as
 * text, and the null for an unset name is what lets an undo record it.
 */
function readOverrides(patch: ColorPatch): ColorPatch {
  const overrides = workspace().themeOverrides as Record<string, string | undefined>
  return Object.fromEntries(Object.keys(patch).map((name) => [name, overrides[name] ?? null]))
}

/**
 * Without an argument these are the colours of the theme and the user's custom colours alone;
 * `shownColors` adds the workspace's overrides.
 */
function themeColors(overrides = {}): ThemeColors {
  const { currentTheme, customColors } = useThemeStore.getState()
  return resolveThemeColors(currentTheme, customColors, overrides)
}

/**
 * What the chart shows now, in lower-case hex where the colour can be converted, so that the
 * snapshot can compare it with the presets.
 */
function shownColors(): { up: string; down: string } {
  const { bullish, bearish } = themeColors(workspace().themeOverrides)
  return { up: toHexColor(bullish).toLowerCase(), down: toHexColor(bearish).toLowerCase() }
}
