/*
 * Lets the user change the name, picture, bio and visibility switches of their profile in one
 * dialog. What is shown comes from the shared profile store; a change goes to the service and
 * shows once the store has taken its answer. The name is edited in a separate prompt, and only the
 * bio has a local draft, with a button of its own and a question before it is lost.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { AvatarUploader } from '#features/account/profile/AvatarUploader.tsx'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { DrillProfileChanges } from '#packages/core/training/drillProfile.ts'
import { BioField, mayLeaveBio, useBioDraft } from './BioField.tsx'
import { promptBoardName } from './boardNamePrompt.ts'
import { loadDrillProfile, updateDrillProfile, useDrillProfile } from './drillProfileStore.ts'
import '#features/account/profile/profile.css'
import './DrillProfileSettingsDialog.css'

/**
 * The literal types matter: each field must be a key of the profile and of its changes, both for
 * reading the state and for calling change. The name is the last part of the label's key.
 */
const SWITCHES = [
  { field: 'joinBoard', name: 'toggleJoin' },
  { field: 'showTrades', name: 'toggleTrades' },
  { field: 'showSymbols', name: 'toggleSymbols' },
] as const
const log = createLogger('drillProfile')

/** How others see the user, and what of them. Each switch is saved at once. */
export function DrillProfileSettingsDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  // A closed dialog doesn't ask for the profile, though it still gets what the store holds.
  const { profile, status } = useDrillProfile(open)
  // The hook above has its effect first. If that one has already started a read, this call returns
  // without a second request; if the profile was ready, this is the one that reads it again.
  useEffect(() => {
    // Another device may have changed it.
    if (open) void loadDrillProfile({ force: true })
  }, [open])
  const bio = useBioDraft()
  // Names the one field being saved, so that just its control is busy or disabled.
  const [saving, setSaving] = useState<keyof DrillProfileChanges>()
  const text = (name: string) => t(`drillUi.board.${name}`)

  // Never rejects, so callers may drop the promise. The type ties the value to its field. After a
  // failure the store is untouched, and a switch keeps showing the saved state.
  async function change<Field extends keyof DrillProfileChanges>(
    field: Field,
    value: DrillProfileChanges[Field],
  ): Promise<void> {
    setSaving(field)
    try {
      await updateDrillProfile({ [field]: value })
    } catch (failure) {
      log.warn('A part of the profile was not saved.', failure)
      queuedToast.error(text('saveFailed'))
    }
    setSaving(undefined)
  }

  async function leave(): Promise<void> {
    if (!(await mayLeaveBio(bio))) return
    // The parent may keep this component mounted with open set to false. Without the reset, a text
    // the user agreed to discard would be back at the next opening.
    bio.edit(undefined)
    onClose()
  }

  return (
    <TitledDialog open={open} onOpenChange={leave} size="sm" title={t('drillUi.settings.title')}>
      <DialogBody className="drill-settings">
        {status === 'error' && <ErrorState onRetry={() => void loadDrillProfile({ force: true })} />}
        <div className="drill-settings__name">
          <AvatarUploader nickname={profile?.boardName ?? '?'} />
          <span>
            <small>{text('nameRow')}</small>
            <strong>{profile?.boardName ?? text('noName')}</strong>
          </span>
          <Button disabled={!profile} onClick={() => void promptBoardName()}>
            {text(profile?.boardName ? 'rename' : 'setName')}
          </Button>
        </div>
        <div className="drill-settings__bio">
          <BioField draft={bio} disabled={!profile} />
          <Button
            size="sm"
            loading={saving === 'bio'}
            disabled={!bio.isChanged || bio.reason !== null}
            onClick={() => void change('bio', bio.text)}
          >
            {t('drillUi.name.save')}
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
        <Button onClick={() => void leave()}>{t('common.close')}</Button>
      </DialogFooter>
    </TitledDialog>
  )
}
