/*
 * Renders the drawing settings as two sections of labelled controls. Magnet mode, stay mode, guide
 * and favourites bar live in the drawings store, while the default timeframe scope belongs to the
 * chart settings of the app store. The tab holds no state of its own: a control shows the store's
 * value, a change calls the store's setter, and the new value comes back with the next render.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import type { MagnetMode } from '#packages/core/drawings/DrawingRecord.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** The "drawing" tab of the settings. Each control writes straight to its store. */
export function DrawingTab() {
  const { t } = useI18n()
  // Read without a selector, this gives values and setters together. The app store below is read
  // through selectors instead, so that the tab depends on two of its members and not on the whole
  // workspace.
  const drawings = useDrawingsStore()
  const scope = useAppStore(({ chartSettings }) => chartSettings.drawingDefaultTimeframeScope)
  const updateChartSettings = useAppStore((state) => state.updateChartSettings)
  // Both selects hand back a plain string, which the casts take for the store's type. That holds
  // as long as the options list nothing but values of that type. The timeframe item carries a
  // scope text of its own, because it differs from the one its section announces.
  return (
    <>
      <SettingsSection
        title={t('settings.drawing.defaults')}
        settingKey="drawing-defaults"
        scope={t('settings.scope.device')}
      >
        <SettingItem label={t('settings.drawing.magnet')} description={t('settings.drawing.magnetDesc')}>
          <Select
            aria-label={t('settings.drawing.magnetAria')}
            value={drawings.magnetMode}
            options={[
              { value: 'off', label: t('settings.drawing.magnetOff') },
              { value: 'weak', label: t('settings.drawing.magnetWeak') },
              { value: 'strong', label: t('settings.drawing.magnetStrong') },
            ]}
            onChange={(event) => drawings.setMagnetMode(event.target.value as MagnetMode)}
          />
        </SettingItem>
        <SwitchItem
          label={t('settings.drawing.stayMode')}
          description={t('settings.drawing.stayModeDesc')}
          isOn={drawings.stayDrawingMode}
          onChange={drawings.setStayDrawingMode}
        />
        <SettingItem
          label={t('settings.drawing.timeframeScope')}
          description={t('settings.drawing.timeframeScopeDesc')}
          settingKey="drawing-timeframe"
          scope={t('settings.scope.allCharts')}
        >
          <Select
            aria-label={t('settings.drawing.timeframeScope')}
            value={scope}
            options={[
              { value: 'all', label: t('settings.drawing.scopeAll') },
              { value: 'current', label: t('settings.drawing.scopeCurrent') },
            ]}
            onChange={(event) =>
              updateChartSettings({ drawingDefaultTimeframeScope: event.target.value as typeof scope })
            }
          />
        </SettingItem>
      </SettingsSection>
      <SettingsSection title={t('settings.drawing.assist')} settingKey="drawing-assist">
        <SwitchItem
          label={t('settings.drawing.showSteps')}
          description={t('settings.drawing.showStepsDesc')}
          isOn={drawings.showDrawingGuide}
          onChange={drawings.setShowDrawingGuide}
        />
        <SwitchItem
          label={t('settings.drawing.favoriteBar')}
          description={t('settings.drawing.favoriteBarDesc', { count: drawings.favoriteTools.length })}
          isOn={drawings.showFavoriteToolbar}
          onChange={drawings.setShowFavoriteToolbar}
        />
      </SettingsSection>
      <p className="ks-setting-note" role="note">
        {t('settings.drawing.objectNote')}
      </p>
    </>
  )
}

interface SwitchItemProps {
  label: string
  description: string
  isOn: boolean
  /**
   * Gets the new state and not the event, so a store's setter can be passed as it is.
   */
  onChange: (isOn: boolean) => void
}

/**
 * Uses one label twice, as the visible text of the row and as the accessible name of the switch,
 * which has no text itself. The switch is controlled, so its position follows the value passed in.
 */
function SwitchItem({ label, description, isOn, onChange }: SwitchItemProps) {
  return (
    <SettingItem label={label} description={description}>
      <Switch aria-label={label} checked={isOn} onChange={(event) => onChange(event.target.checked)} />
    </SettingItem>
  )
}
