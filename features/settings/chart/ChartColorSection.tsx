/*
 * Edits the chart colours kept as theme overrides in the app store. What is shown is the theme's
 * colours with the overrides laid on top, and presets, single rows and the reset button change it
 * by writing a patch. A row keeps unfinished text to itself until it is a colour.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { resolveThemeColors } from '#app/kit/theme/themeVariables.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import {
  activePreset,
  COLOR_PRESETS,
  COLOR_ROWS,
  isHexColor,
  patchOfColor,
  patchOfPreset,
  RESET_COLORS,
  toHexColor,
} from './chartColors.ts'
import '#features/settings/appearance/appearance.css'
import './chartSettings.css'

/**
 * A row whose key has no resolved colour shows its fallback, which is bullish unless the row names
 * another. Rows marked mainlandOnly appear in the cn edition alone.
 */
export function ChartColorSection() {
  const { t } = useI18n()
  const { currentTheme, customColors } = useThemeStore()
  const overrides = useAppStore((state) => state.themeOverrides)
  const write = useAppStore((state) => state.setThemeOverrides)
  const colors = resolveThemeColors(currentTheme, customColors, overrides)
  // Resolved without overrides, so the patch of a preset starts from the theme and not from
  // colours the user set before.
  const themeColors = resolveThemeColors(currentTheme, customColors, {})
  // The buttons compare presets by identity, so this has to be an entry of COLOR_PRESETS itself.
  // With no active preset the custom badge shows, inside a status element that is present
  // beforehand so that its arrival can be announced.
  const active = activePreset(colors, overrides)
  return (
    <SettingsSection
      title={t('settings.chart.colors')}
      description={t('settings.chart.colorsDesc')}
      scope={t('settings.scope.account')}
      settingKey="chart-colors"
    >
      <div className="option-tiles color-schemes" role="group" aria-label={t('settings.chart.colorSchemeAria')}>
        {COLOR_PRESETS.map((preset) => (
          <button
            key={preset.id}
            type="button"
            aria-pressed={preset === active}
            onClick={() => write(patchOfPreset(preset, themeColors))}
          >
            <span className="color-schemes__name">
              <i style={{ background: preset.bullish }} />
              <i style={{ background: preset.bearish }} />
              {t(preset.nameKey)}
            </span>
            <span className="ks-setting-note">{t(preset.descriptionKey)}</span>
          </button>
        ))}
        <span role="status">{!active && <Badge>{t('settings.chart.customScheme')}</Badge>}</span>
      </div>
      <SettingsSection
        sub
        collapsible
        defaultOpen={false}
        title={t('settings.chart.advancedColors')}
        description={t('settings.chart.advancedColorsDesc')}
        settingKey="chart-colors-advanced"
      >
        {COLOR_ROWS.filter(({ mainlandOnly }) => !mainlandOnly || EDITION === 'cn').map(
          ({ key, labelKey, fallback = 'bullish' }) => (
            <ColorPickerRow
              key={key}
              label={t(labelKey)}
              value={colors[key] ?? colors[fallback]}
              onChange={(color) => write(patchOfColor(key, color))}
            />
          ),
        )}
        <Button onClick={() => write(RESET_COLORS)}>{t('settings.chart.resetChartColors')}</Button>
      </SettingsSection>
    </SettingsSection>
  )
}

/**
 * The swatch is painted with the value as it is, which may be an rgba text with transparency. The
 * colour input and the text field need a hex form, hence toHexColor.
 */
function ColorPickerRow({
  label,
  value,
  onChange,
}: {
  label: string
  value: string
  onChange: (color: string) => void
}) {
  const { t } = useI18n()
  /** A typed text that is not a colour yet. A change of the value from elsewhere replaces it. */
  const [draft, setDraft] = useState<{ text: string; value: string }>()
  // A draft counts only while the value it was typed over still holds. With the value #f23645,
  // typing #12 stores both, and the field shows #12 with an error. If the value then turns into
  // #00aa00, the draft no longer matches and the field shows the new colour.
  const text = draft?.value === value ? draft.text : toHexColor(value)
  const enter = (entered: string) => {
    // A complete colour needs no draft, since the value that comes back through the props supplies
    // the text.
    setDraft(isHexColor(entered) ? undefined : { text: entered, value })
    if (isHexColor(entered)) onChange(entered)
  }
  return (
    <SettingItem label={label}>
      <span className="color-row">
        <span className="color-row__swatch" style={{ background: value }}>
          <input
            type="color"
            aria-label={label + t('common.colorPicker')}
            value={toHexColor(value).toLowerCase()}
            onChange={(event) => enter(event.target.value)}
          />
        </span>
        <Input
          aria-label={`${label} ${t('common.hexValue')}`}
          maxLength={7}
          spellCheck={false}
          value={text}
          error={!isHexColor(text) && t('common.hexFormatError')}
          onChange={(event) => enter(event.target.value)}
          onBlur={() => setDraft(undefined)}
        />
      </span>
    </SettingItem>
  )
}
