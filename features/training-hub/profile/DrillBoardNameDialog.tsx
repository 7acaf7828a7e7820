import { useId, useState, type SubmitEvent } from 'react'
import { t as translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { AvatarUploader } from '#features/account/profile/AvatarUploader.tsx'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import {
  BIO_MAX,
  BOARD_NAME_MAX,
  BOARD_NAME_MIN,
  countBioCharacters,
  normalizeDrillBio,
  validateBoardName,
  validateDrillBio,
  type BioReason,
  type BoardNameReason,
} from '#packages/core/training/drillProfile.ts'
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
const BIO_ERRORS: Record<BioReason, string> = {
  bio_length: 'drillUi.bio.errLength',
  bio_contact: 'drillUi.bio.errContact',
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
  const [edited, setEdited] = useState<{ name?: string; bio?: string }>({})
  const [isChecked, setChecked] = useState(false)
  const [isSaving, setSaving] = useState(false)
  const [refusal, setRefusal] = useState<string>()
  const name = edited.name ?? profile?.boardName ?? ''
  const bio = edited.bio ?? profile?.bio ?? ''
  const nameReason = validateBoardName(name)
  const bioReason = validateDrillBio(bio)

  async function save(event: SubmitEvent): Promise<void> {
    event.preventDefault()
    setChecked(true)
    if (isSaving || nameReason || bioReason) return
    setSaving(true)
    try {
      await updateDrillProfile({ boardName: name, ...(edited.bio !== undefined && { bio }) })
      close?.(true)
    } catch (failure) {
      log.warn('A board name could not be saved.', failure)
      const isTaken = failure instanceof HttpError && failure.code === 'drill_name_taken'
      setRefusal(isTaken ? 'drillUi.name.errTaken' : 'drillUi.name.errGeneric')
      setSaving(false)
    }
  }

  async function leave(): Promise<void> {
    const isBioKept = normalizeDrillBio(bio) === normalizeDrillBio(profile?.bio ?? '')
    if (isBioKept || (await confirmBioLoss())) close?.(false)
  }

  const nameError = refusal ?? (isChecked && nameReason ? NAME_ERRORS[nameReason] : undefined)
  return (
    <TitledDialog
      open
      onOpenChange={() => void leave()}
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
              setRefusal(undefined)
              setEdited({ ...edited, name: event.target.value })
            }}
          />
          <Textarea
            size="lg"
            fullWidth
            rows={3}
            label={t('drillUi.bio.label')}
            hint={t('drillUi.bio.count', { n: countBioCharacters(bio), max: BIO_MAX })}
            value={bio}
            error={bioReason && t(BIO_ERRORS[bioReason], { max: BIO_MAX })}
            onChange={(event) => setEdited({ ...edited, bio: event.target.value })}
          />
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

function confirmBioLoss(): Promise<boolean> {
  return confirmDialog({
    title: translate('drillUi.settings.bioDiscardTitle'),
    message: translate('drillUi.settings.bioDiscardMessage'),
    confirmText: translate('drillUi.settings.bioDiscardConfirm'),
    cancelText: translate('drillUi.settings.bioDiscardCancel'),
    variant: 'warning',
    initialFocus: 'cancel',
  })
}
