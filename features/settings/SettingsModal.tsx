/*
 * Shows the settings dialog and brings a requested setting into view. The app store holds the
 * chosen tab, and picking a tab writes back to it. The requested key lives in a store of its own:
 * once the dialog body exists, the key is looked for there, and finding it clears the request.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { TabbedDialog } from '#app/kit/settings/TabbedDialog.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { SETTINGS_TAB_IDS, useRequestedSettingKey } from './openSettings.ts'
import { SETTINGS_TABS } from './settingsTabs.ts'

/** It is mounted while it is open. */
export function SettingsModal({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  const chosenId = useAppStore((state) => state.settingsModalInitialTab)
  const choose = useAppStore((state) => state.setSettingsModalInitialTab)
  const settingKey = useRequestedSettingKey()
  // Held as state and not as a ref, so that the element's arrival renders again and the effect
  // below runs with it.
  const [body, setBody] = useState<HTMLDivElement | null>(null)
  useEffect(() => {
    if (!body || !settingKey) return undefined
    // A request left in the store would scroll again at the next opening. The true replaces the
    // whole state, which is the key itself and no object to merge into.
    return scrollToSettingKey(body, settingKey, () => useRequestedSettingKey.setState(undefined, true))
  }, [body, settingKey])

  const tabs = SETTINGS_TAB_IDS.flatMap((id) => {
    const row = SETTINGS_TABS[id]
    return row && !(row.needsKeyboard && isPhoneSurfaceShown()) ? { ...row, id, label: t(`settings.tabs.${id}`) } : []
  })
  // A chosen tab that was filtered out above falls back to the first, so at least one tab must
  // remain.
  const shown = tabs.find(({ id }) => id === chosenId) ?? tabs[0]!
  return (
    <Dialog open={open} onOpenChange={onClose}>
      <DialogPortal>
        <TabbedDialog
          ref={setBody}
          className="settings-modal"
          title={t('settings.title')}
          description={t('settings.description')}
          tabs={tabs}
          value={shown.id}
          onValueChange={choose}
        >
          <LateBoundary key={shown.id} screen={shown.Content} fallback={<LoadingFallback />}>
            <shown.Content />
          </LateBoundary>
        </TabbedDialog>
      </DialogPortal>
    </Dialog>
  )
}

/** Scrolls a row or section into view. One that is still loading is waited for, until the returned function is called. */
export function scrollToSettingKey(container: Element, settingKey: string, onFound?: () => void): Release {
  const observer = new MutationObserver(reveal)
  function reveal(): void {
    const element = container.querySelector(`[data-setting-key="${CSS.escape(settingKey)}"]`)
    if (!element) return
    observer.disconnect()
    element.scrollIntoView({ block: 'start' })
    onFound?.()
  }
  // Observing starts before the first look, so that an element already present stops the observer.
  // In the other order it would go on watching after the find.
  observer.observe(container, { childList: true, subtree: true })
  reveal()
  return () => observer.disconnect()
}
