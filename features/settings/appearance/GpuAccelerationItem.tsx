/*
 * Offers the switch for GPU acceleration where the desktop bridge has the calls for it. The state
 * is read from the host once the row mounts, and a change is shown after the host has replied with
 * the new state.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { isIpcErrorReply, type GpuAccelerationState } from '#packages/core/desktop/HostBridge.ts'

/** Only a desktop window has a say in this, and the row is absent until the host has told the current choice. */
export function GpuAccelerationItem() {
  const { t } = useI18n()
  const [state, setState] = useState<GpuAccelerationState>()
  const { gpuAccelerationGet, gpuAccelerationSet } = getDesktopBridge()
  // Without a bridge call the optional chain ends before then, the state stays undefined and the
  // row stays hidden.
  useEffect(() => void gpuAccelerationGet?.().then((reply) => setState(stateOf(reply))), [gpuAccelerationGet])
  if (!state || !gpuAccelerationSet) return null

  const label = t('settings.appearance.gpu')
  async function choose(isEnabled: boolean): Promise<void> {
    // An error reply or an empty one becomes undefined here. The old state is then kept, so the
    // switch stays where it was and a message appears.
    const next = stateOf(await gpuAccelerationSet!(isEnabled))
    if (next) setState(next)
    else notify.error(t('settings.appearance.gpuFailed'))
  }
  return (
    <SettingItem
      label={label}
      description={t(state.disabledBy === 'auto' ? 'settings.appearance.gpuCrashed' : 'settings.appearance.gpuDesc')}
      settingKey="gpu-acceleration"
    >
      <Switch aria-label={label} checked={!state.disabled} onChange={(event) => void choose(event.target.checked)} />
    </SettingItem>
  )
}

/**
 * The cast checks no fields: whatever is truthy and no error reply counts as a state.
 */
function stateOf(reply: unknown): GpuAccelerationState | undefined {
  return reply && !isIpcErrorReply(reply) ? (reply as GpuAccelerationState) : undefined
}
