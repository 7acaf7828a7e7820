import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { DrillAvatar } from '#features/training-hub/hub/DrillAvatar.tsx'
import { promptBoardName } from './boardNamePrompt.ts'
import { loadDrillProfile, updateDrillProfile, useDrillProfile } from './drillProfileStore.ts'
import './DrillProfileSettingsDialog.css'

const AVATAR_PX = 44
const SWITCHES = [
  { field: 'joinBoard', name: 'toggleJoin' },
  { field: 'showTrades', name: 'toggleTrades' },
  { field: 'showSymbols', name: 'toggleSymbols' },
] as const
const log = createLogger('drillProfile')

/** The board name, and what others may see. Each switch is saved at once. */
export function DrillProfileSettingsDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  const { profile, status } = useDrillProfile(open)
  const avatar = useAuthStore((state) => state.user?.avatar)
  const [saving, setSaving] = useState<string>()
  const text = (name: string) => t(`drillUi.board.${name}`)

  async function change(field: (typeof SWITCHES)[number]['field'], isOn: boolean): Promise<void> {
    setSaving(field)
    try {
      await updateDrillProfile({ [field]: isOn })
    } catch (failure) {
      log.warn('A switch was not saved.', failure)
      queuedToast.error(text('saveFailed'))
    }
    setSaving(undefined)
  }

  return (
    <TitledDialog open={open} onOpenChange={onClose} size="sm" title={t('drillUi.settings.title')}>
      <DialogBody className="drill-settings">
        {status === 'error' && <ErrorState onRetry={() => void loadDrillProfile({ force: true })} />}
        <div className="drill-settings__name">
          <DrillAvatar name={profile?.boardName ?? '?'} src={avatar} size={AVATAR_PX} />
          <span>
            <small>{text('nameRow')}</small>
            <strong>{profile?.boardName ?? text('noName')}</strong>
          </span>
          <Button disabled={!profile} onClick={() => void promptBoardName()}>
            {text(profile?.boardName ? 'rename' : 'setName')}
          </Button>
        </div>
        {SWITCHES.map(({ field, name }) => (
          <Switch
            key={field}
            labelPlacement="left"
            label={text(name)}
            checked={profile?.[field] ?? false}
            disabled={!profile || saving === field}
            onChange={(event) => void change(field, event.target.checked)}
          />
        ))}
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>{t('common.close')}</Button>
      </DialogFooter>
    </TitledDialog>
  )
}
