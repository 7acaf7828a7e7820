import { useEffect } from 'react'
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** In display order. The dialog shows those that have a row in `SETTINGS_TABS`. */
export const SETTINGS_TAB_IDS = ['appearance', 'language', 'chart', 'review', 'drawing', 'alerts', 'shortcuts'] as const
export type SettingsTabId = (typeof SETTINGS_TAB_IDS)[number]

/** The setting that the dialog scrolls to as it opens. */
export const useRequestedSettingKey = create<string | undefined>(() => undefined)
storeStartsFresh(useRequestedSettingKey)

/** Settings belong to an account, so a visitor is asked to sign in. Only a phone shows them to everybody. */
export function openSettings(tab?: SettingsTabId, settingKey?: string): void {
  if (!mayOpenSettings(useAuthStore.getState().isLoggedIn)) {
    return requestLogin('account', { afterwards: () => openSettings(tab, settingKey) })
  }
  useRequestedSettingKey.setState(settingKey, true)
  useAppStore.getState().setSettingsModalInitialTab(tab ?? null)
  useAppStore.getState().setSettingsModalVisible(true)
}

export function closeSettings(): void {
  const workspace = useAppStore.getState()
  workspace.setSettingsModalVisible(false)
  workspace.setSettingsModalInitialTab(null)
  useRequestedSettingKey.setState(undefined, true)
}

/** Also withdraws a request that may not be met, so that the dialog does not appear after the next sign-in. */
export function useIsSettingsOpen(): boolean {
  const isRequested = useAppStore((state) => state.settingsModalVisible)
  const isAllowed = mayOpenSettings(useAuthStore((state) => state.isLoggedIn))
  useEffect(() => {
    if (isRequested && !isAllowed) closeSettings()
  }, [isRequested, isAllowed])
  return isRequested && isAllowed
}

export function useSettingsFace(): { tooltip?: string } {
  const { t } = useI18n()
  return mayOpenSettings(useAuthStore((state) => state.isLoggedIn)) ? {} : { tooltip: t('settings.signInFirst') }
}

function mayOpenSettings(isLoggedIn: boolean): boolean {
  return isLoggedIn || isPhoneSurfaceShown()
}
