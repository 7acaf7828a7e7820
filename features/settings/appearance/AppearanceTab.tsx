/*
 * Lays out the appearance settings: drawing conflicts first, then theme, zoom and graphics, then
 * chart colours and language. Theme and zoom are written through the app store, and the sections
 * beside them read and write their own state. The theme tiles draw a small sample from the colours
 * of the theme they offer.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Select } from '#app/kit/form/field/Select.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { ChartColorSection } from '#features/settings/chart/ChartColorSection.tsx'
import { THEME_IDS, type ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { UI_ZOOM_OPTIONS } from '#state/workspace/ui/uiSlice.ts'
import { DrawingSyncConflictChooser } from './DrawingSyncConflictChooser.tsx'
import { GpuAccelerationItem } from './GpuAccelerationItem.tsx'
import { LanguageSection } from './LanguageSection.tsx'
import { OptionTiles } from './OptionTiles.tsx'

/** A rising line across the preview of a theme. */
const PREVIEW_LINE = 'M20 38l12-8 9 4 14-13 10 6 12-7 9 3 16-9'

export function AppearanceTab() {
  const { t } = useI18n()
  // The theme is read from the theme store but written with setTheme of the app store, so the
  // marked tile moves when the theme store has followed.
  const currentTheme = useThemeStore((state) => state.currentTheme)
  // A zoom between the options gets an entry of its own: with options 100 and 125, a stored 110
  // would list 100, 110, 125. A zoom that is an option already is dropped as a duplicate by the
  // Set.
  const uiZoom = useAppStore((state) => state.uiZoom)
  const { setTheme, setUiZoom } = useAppStore.getState()
  // A stored zoom may lie between the options, and the select must not claim another.
  const zooms = [...new Set([...UI_ZOOM_OPTIONS, uiZoom])].toSorted((a, b) => a - b)
  return (
    <>
      <DrawingSyncConflictChooser />
      <SettingsSection title={t('settings.appearance.title')} settingKey="appearance">
        <SettingItem label={t('settings.appearance.theme')} layout="stacked" settingKey="theme">
          <OptionTiles
            label={t('settings.appearance.theme')}
            values={THEME_IDS}
            value={currentTheme}
            onChange={setTheme}
          >
            {(id) => (
              <>
                <ThemeSample id={id} />
                <span className="option-tiles__name">{t(`theme.names.${id}`)}</span>
              </>
            )}
          </OptionTiles>
        </SettingItem>
        <SettingItem
          label={t('settings.appearance.zoom')}
          description={t('settings.appearance.zoomDesc')}
          settingKey="ui-zoom"
        >
          <Select
            aria-label={t('settings.appearance.zoom')}
            options={zooms.map((percent) => ({ value: percent, label: `${percent}%` }))}
            value={uiZoom}
            onChange={(event) => setUiZoom(Number(event.target.value))}
          />
        </SettingItem>
        <GpuAccelerationItem />
      </SettingsSection>
      <ChartColorSection />
      <LanguageSection />
    </>
  )
}

/**
 * The colours come from THEMES by id and not from the theme in use, so a tile looks the same
 * whichever theme is active. In the 112 by 48 box the preview line runs from (20, 38) to (102,
 * 14); y grows downwards, so it rises.
 */
function ThemeSample({ id }: { id: ThemeId }) {
  const { background, highlight, text } = THEMES[id].colors
  return (
    <svg className="option-tiles__sample" viewBox="0 0 112 48" style={{ background }} aria-hidden>
      <path d="M0 7h112v1H11v40h-1V8H0z" fill={text} opacity="0.16" />
      <path d={PREVIEW_LINE} fill="none" stroke={highlight} strokeWidth="1.5" strokeLinejoin="round" />
    </svg>
  )
}
