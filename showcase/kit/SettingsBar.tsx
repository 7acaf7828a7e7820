/*
 * Draws a select for each setting that has a list of values, and a switch for the phone setting.
 * The current values come from a hook and each change goes out through changeSetting, so the bar
 * holds no state of its own.
 */
import { SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { changeSetting, useSettings, type Settings } from './settings.ts'

/**
 * Each name is a key of Settings, so one entry is enough to both read and change a setting. An
 * empty value is labelled `default`, as its option would otherwise have no text.
 */
const CHOICES: { name: keyof Settings; label: string; values: readonly string[] }[] = [
  { name: 'theme', label: 'Theme', values: THEME_IDS },
  { name: 'density', label: 'Density', values: ['compact', 'standard', 'spacious'] },
  { name: 'lang', label: 'Language', values: SUPPORTED_LOCALES },
  { name: 'accent', label: 'Accent', values: ['', 'ff6d00', 'ffe9a8', '10204a'] },
  { name: 'zoom', label: 'Zoom', values: ['80', '100', '125', '150'] },
]

/**
 * The phone setting is text, not a boolean: the switch compares it with '1' and writes '1' or '0'.
 */
export function SettingsBar() {
  const settings = useSettings()
  return (
    <header className="kit-settings">
      <h1>The design system</h1>
      {CHOICES.map(({ name, label, values }) => (
        <div key={name} className="kit-settings__choice">
          <span aria-hidden>{label}</span>
          <Select
            aria-label={label}
            size="sm"
            options={values.map((value) => ({ value, label: value || 'default' }))}
            value={settings[name]}
            onChange={(event) => changeSetting(name, event.target.value)}
          />
        </div>
      ))}
      <Switch
        label="Phone"
        size="sm"
        checked={settings.phone === '1'}
        onChange={(event) => changeSetting('phone', event.target.checked ? '1' : '0')}
      />
    </header>
  )
}
