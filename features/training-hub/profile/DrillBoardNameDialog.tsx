/*
 * Shows the dialog that answers a pending board name prompt. The fields start from the stored
 * profile and hold the user's edits over it; submitting checks both texts, sends them in one
 * update and ends the prompt with true. Leaving goes through the bio check first and ends it with
 * false. A failed save keeps the dialog open with the reason at the name.
 */
import { useId, useState, type SubmitEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { AvatarUploader } from '#features/account/profile/AvatarUploader.tsx'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import {
  BOARD_NAME_MAX,
  BOARD_NAME_MIN,
  validateBoardName,
  type BoardNameReason,
} from '#packages/core/training/drillProfile.ts'
import { BioField, mayLeaveBio, useBioDraft } from './BioField.tsx'
import { useBoardNamePrompt } from './boardNamePrompt.ts'
import { updateDrillProfile, useDrillProfile } from './drillProfileStore.ts'
import '#features/account/profile/profile.css'
import './DrillBoardNameDialog.css'

const NAME_ERRORS: Record<BoardNameReason, string> = {
  length: 'drillUi.name.errLength',
  email_like: 'drillUi.name.errEmailLike',
  phone_like: 'drillUi.name.errPhoneLike',
  charset: 'drillUi.name.errCharset',
  reserved: 'drillUi.name.errReserved',
}
const NAME_LIMITS = { min: BOARD_NAME_MIN, max: BOARD_NAME_MAX }
const log = createLogger('BoardName')

/** Asks for the name, the picture and the few words by which others know the user. */
export function DrillBoardNameDialog() {
  const { t } = useI18n()
  const close = useBoardNamePrompt((state) => state.close)
  const formId = useId()
  // Without a profile, the user starts from empty fields.
  const { profile } = useDrillProfile()
  const [edited, setEdited] = useState<string>()
  // Holds back the name's own error until the form is submitted or the field is left with
  // something in it. Leaving the field empty turns it off again, so somebody who only passes
  // through isn't scolded.
  const [isChecked, setChecked] = useState(false)
  const [isSaving, setSaving] = useState(false)
  const [refusal, setRefusal] = useState<string>()
  // Undefined means untouched, so a profile that arrives late still fills the field, while a name
  // the user has cleared stays ''.
  const name = edited ?? profile?.boardName ?? ''
  const nameReason = validateBoardName(name)
  const bio = useBioDraft()

  async function save(event: SubmitEvent): Promise<void> {
    event.preventDefault()
    // Comes before the return below, as a submit that is stopped by a bad name must show why. A
    // bad bio needs no such step, since its field shows the reason at once.
    setChecked(true)
    if (isSaving || nameReason || bio.reason) return
    setSaving(true)
    try {
      // Spreading false adds nothing, so an unchanged bio is left out of the update.
      await updateDrillProfile({ boardName: name, ...(bio.isChanged && { bio: bio.text }) })
      close?.(true)
    } catch (failure) {
      log.warn('A board name could not be saved.', failure)
      const isTaken = failure instanceof HttpError && failure.code === 'drill_name_taken'
      setRefusal(isTaken ? 'drillUi.name.errTaken' : 'drillUi.name.errGeneric')
      // Only a failure ends the saving state. After a success it stays on, and a second submit is
      // stopped by the check above.
      setSaving(false)
    }
  }

  async function leave(): Promise<void> {
    if (await mayLeaveBio(bio)) close?.(false)
  }

  // The service's refusal goes first: a taken name can pass the local check, which would then show
  // no error.
  const nameError = refusal ?? (isChecked && nameReason ? NAME_ERRORS[nameReason] : undefined)
  return (
    <TitledDialog
      open
      onOpenChange={leave}
      size="sm"
      title={t(profile?.boardName ? 'drillUi.name.titleEdit' : 'drillUi.name.title')}
      description={t('drillUi.name.why')}
    >
      <DialogBody>
        <form id={formId} className="board-name" noValidate onSubmit={(event) => void save(event)}>
          <AvatarUploader nickname={name.trim() || '?'} />
          <Input
            size="lg"
            fullWidth
            data-autofocus
            label={t('drillUi.name.label')}
            hint={t('drillUi.name.rules', NAME_LIMITS)}
            autoComplete="nickname"
            spellCheck={false}
            value={name}
            error={nameError && t(nameError, NAME_LIMITS)}
            onBlur={() => setChecked(name !== '')}
            onChange={(event) => {
              // The refusal was about the name as it was sent, so it goes with the first keystroke
              // after it.
              setRefusal(undefined)
              setEdited(event.target.value)
            }}
          />
          <BioField draft={bio} />
        </form>
      </DialogBody>
      <DialogFooter>
        <Button onClick={() => void leave()}>{t('common.cancel')}</Button>
        <Button type="submit" form={formId} variant="primary" loading={isSaving}>
          {t('drillUi.name.save')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
