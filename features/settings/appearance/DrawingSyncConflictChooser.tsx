/*
 * Asks for a decision on drawings whose sync is in conflict and hands the answer to the drawings
 * store. The store's list of conflict keys drives the section, which vanishes when the list is
 * empty. A click on a side opens a confirmation first, and the store is called if the user agrees
 * and the same list is still mounted.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { SettingsSection } from '#app/kit/settings/SettingsSection.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'

/**
 * The side goes to the store as it stands, and the question and confirm button of the dialog take
 * their texts from the same entry.
 */
const CHOICES = [
  {
    side: 'local',
    variant: 'secondary',
    labelKey: 'settings.appearance.syncConflictKeepLocal',
    questionKey: 'settings.appearance.syncConflictKeepLocalConfirm',
  },
  {
    side: 'remote',
    variant: 'ghost',
    labelKey: 'settings.appearance.syncConflictUseRemote',
    questionKey: 'settings.appearance.syncConflictUseRemoteConfirm',
  },
] as const

/** Lets the user say whose drawings hold, where this device and the cloud could not be merged. */
export function DrawingSyncConflictChooser() {
  // With the keys a and b the React key is "a,b". Once a is resolved it becomes "b", and a new
  // list mounts with no error and no busy state.
  const conflicts = useDrawingsStore((state) => state.drawingSyncConflicts)
  // Another list is another question: the key drops the state of the last one, and with it any answer still to come.
  return conflicts.length > 0 && <ConflictList key={conflicts.join()} conflicts={conflicts} />
}

function ConflictList({ conflicts }: { conflicts: string[] }) {
  const { t } = useI18n()
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState('')
  // Counts the times this list was unmounted. It is a ref because the waiting resolve must read
  // the present count and not the one of its own render.
  const generation = useRef(0)
  useEffect(
    () => () => {
      generation.current++
    },
    [],
  )
  const labelOf = (key: string) => `${t('settings.appearance.syncConflictDrawing')} · ${key}`

  // While one question is open, the buttons of every conflict are disabled, so two answers cannot
  // overlap.
  async function resolve(key: string, { side, labelKey, questionKey }: (typeof CHOICES)[number]): Promise<void> {
    const askedIn = generation.current
    setBusy(true)
    setError('')
    try {
      const isConfirmed = await confirmDialog({
        title: labelOf(key),
        message: t(questionKey),
        confirmText: t(labelKey),
        cancelText: t('common.cancel'),
        variant: 'warning',
      })
      // The dialog may outlive the list it was asked from. A count that moved from 0 to 1
      // meanwhile makes the answer void.
      if (isConfirmed && askedIn === generation.current)
        await useDrawingsStore.getState().resolveDrawingSyncConflict(key, side)
    } catch (failure) {
      setError(messageOf(failure))
    }
    // Reached after a refusal and a failure too, or the buttons would stay disabled.
    setBusy(false)
  }

  return (
    <SettingsSection
      title={t('settings.appearance.syncConflictTitle')}
      description={t('settings.appearance.syncConflictDescription')}
      settingKey="drawing-conflicts"
    >
      {conflicts.map((key) => (
        <SettingItem key={key} label={labelOf(key)}>
          {CHOICES.map((choice) => (
            <Button
              key={choice.side}
              variant={choice.variant}
              disabled={isBusy}
              onClick={() => void resolve(key, choice)}
            >
              {t(choice.labelKey)}
            </Button>
          ))}
        </SettingItem>
      ))}
      {error && <ErrorLine>{error}</ErrorLine>}
    </SettingsSection>
  )
}
