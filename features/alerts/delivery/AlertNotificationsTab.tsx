/*
 * Shows and changes how this device announces an alert: by sound, by system notification and, on
 * the desktop host, by a flashing tray icon. Both sections read the same stored settings through
 * `useAlertSoundSettings` and write each change at once as a patch, so there is no save step and
 * the hook brings the new values back. The notification switch also depends on the browser's
 * permission, which the system section keeps in a state of its own.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { Slider } from '#app/kit/form/value/Slider.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { isDesktopHost } from '#services/config/shell.ts'
import {
  playAlertSound,
  SOUND_TYPES,
  updateAlertSoundSettings,
  useAlertSoundSettings,
  type SoundType,
} from './alertSounds.ts'
import { PERMISSION_TEXTS, readNotificationPermission } from './notificationPermission.ts'
import './AlertNotificationsTab.css'

/**
 * Keyed by `SoundType`, so a sound that is added to `SOUND_TYPES` doesn't compile until it has a
 * label here.
 */
const SOUND_LABELS: Record<SoundType, string> = {
  beep: 'settings.alerts.soundBeep',
  chime: 'settings.alerts.soundChime',
  alarm: 'settings.alerts.soundAlarm',
}

export function AlertNotificationsTab() {
  const { t } = useI18n()
  return (
    <>
      <InlineNotice tone="info" className="alert-settings__note">
        {t('settings.alerts.cloudNote')}
      </InlineNotice>
      <SoundSection />
      <SystemSection />
    </>
  )
}

/**
 * Type and volume are shown only while sound is on, but switching it off patches `soundEnabled`
 * alone, so both choices are still there afterwards. The preview passes `isClicked`, which lets
 * `playAlertSound` create its audio context within the click itself.
 */
function SoundSection() {
  const { t } = useI18n()
  const { soundEnabled, soundType, soundVolume } = useAlertSoundSettings()
  // The setting is a fraction from 0 to 1, the slider works in whole percent. Rounding is needed
  // for the way back: 29 is stored as 0.29, and 0.29 * 100 gives 28.999999999999996.
  const percent = Math.round(soundVolume * 100)
  return (
    <SettingsSection title={t('settings.alerts.sound')} settingKey="alert-notifications">
      <SettingItem label={t('settings.alerts.soundCue')}>
        <Switch
          aria-label={t('settings.alerts.soundCueAria')}
          checked={soundEnabled}
          onChange={({ target }) => updateAlertSoundSettings({ soundEnabled: target.checked })}
        />
      </SettingItem>
      {soundEnabled && (
        <>
          <SettingItem label={t('settings.alerts.soundType')}>
            <Select
              aria-label={t('settings.alerts.soundTypeAria')}
              options={SOUND_TYPES.map((value) => ({ value, label: t(SOUND_LABELS[value]) }))}
              value={soundType}
              onChange={({ target }) => updateAlertSoundSettings({ soundType: target.value as SoundType })}
            />
          </SettingItem>
          <SettingItem
            label={t('settings.alerts.volume')}
            description={t('settings.alerts.volumeDesc')}
            layout="stacked"
          >
            <div className="alert-settings__volume">
              <Slider
                aria-label={t('settings.alerts.volumeAria')}
                min={0}
                max={100}
                value={percent}
                valueText={`${percent}%`}
                onChange={(value) => updateAlertSoundSettings({ soundVolume: value / 100 })}
              />
              <Button
                size="sm"
                variant="secondary"
                onClick={() => void playAlertSound(soundType, soundVolume, { isClicked: true })}
              >
                {t('settings.alerts.preview')}
              </Button>
            </div>
          </SettingItem>
        </>
      )}
    </SettingsSection>
  )
}

function SystemSection() {
  const { t } = useI18n()
  const { desktopNotification, trayFlash } = useAlertSoundSettings()
  // The function itself is passed, so React calls it for the first render only. After that the
  // state changes just in `turn`.
  const [permission, setPermission] = useState(readNotificationPermission)
  const descriptionKey = PERMISSION_TEXTS[permission]

  // The browser is asked only when the user switches on and has not answered yet. In the other
  // cases the permission is read anew, which also picks up a change made in the browser's settings
  // since the section was mounted.
  async function turn(isOn: boolean): Promise<void> {
    const answer =
      isOn && readNotificationPermission() === 'default'
        ? await Notification.requestPermission()
        : readNotificationPermission()
    setPermission(answer)
    // A refusal is stored as off: `isOn` true with the answer `denied` gives false. Switching off
    // stores false whatever the permission is.
    updateAlertSoundSettings({ desktopNotification: isOn && answer === 'granted' })
  }

  // The stored choice counts as on until it is set to false, even on a device that was never
  // asked. The switch therefore shows on only if the permission is granted as well.
  return (
    <SettingsSection title={t('settings.alerts.system')}>
      <SettingItem
        label={t('settings.alerts.systemNotif')}
        scope={t('settings.scope.device')}
        description={descriptionKey && t(descriptionKey)}
      >
        <Switch
          aria-label={t('settings.alerts.systemNotifAria')}
          checked={desktopNotification && permission === 'granted'}
          disabled={permission === 'unsupported'}
          onChange={({ target }) => void turn(target.checked)}
        />
      </SettingItem>
      {isDesktopHost() && (
        <SettingItem
          label={t('settings.alerts.trayFlash')}
          description={t('settings.alerts.trayFlashDesc')}
          scope={t('settings.scope.desktopOnly')}
        >
          <Switch
            aria-label={t('settings.alerts.trayFlashAria')}
            checked={trayFlash}
            onChange={({ target }) => updateAlertSoundSettings({ trayFlash: target.checked })}
          />
        </SettingItem>
      )}
    </SettingsSection>
  )
}
