/*
 * Keeps the draft of the user's bio, draws its field and asks before a changed draft is dropped. A
 * dialog calls the hook once and hands the same draft to the field and to the check on leaving, so
 * both judge one text. Typing only alters the draft; saving it is left to the dialog.
 */
import { useState } from 'react'
import { t as translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import {
  BIO_MAX,
  countBioCharacters,
  normalizeDrillBio,
  validateDrillBio,
  type BioReason,
} from '#packages/core/training/drillProfile.ts'
import { useUnsavedContent } from '#services/updates/useUnsavedContent.ts'
import { useDrillProfile } from './drillProfileStore.ts'

const BIO_ERRORS: Record<BioReason, string> = {
  bio_length: 'drillUi.bio.errLength',
  bio_contact: 'drillUi.bio.errContact',
}

interface BioDraft {
  text: string
  isChanged: boolean
  /** Why others can't be shown it. */
  reason: BioReason | null
  /** Undefined goes back to what is saved. */
  edit: (text: string | undefined) => void
}

/** What the user writes about themselves. Until they write, it follows the profile. */
export function useBioDraft(): BioDraft {
  const { profile } = useDrillProfile()
  const [edited, edit] = useState<string>()
  const saved = profile?.bio ?? ''
  // An emptied field stays empty: ?? falls back on undefined only, so '' counts as an edit and not
  // as a return to the saved bio.
  const text = edited ?? saved
  // Both sides are normalized, so a difference that normalizing removes is no change and nobody is
  // asked about it.
  const isChanged = normalizeDrillBio(text) !== normalizeDrillBio(saved)
  useUnsavedContent(isChanged, {
    reason: 'drill-bio',
    description: translate('drillUi.bio.unsaved'),
    discard: () => edit(undefined),
  })
  return { text, isChanged, reason: validateDrillBio(text), edit }
}

export function BioField({ draft: { text, reason, edit }, disabled = false }: { draft: BioDraft; disabled?: boolean }) {
  const { t } = useI18n()
  return (
    <Textarea
      size="lg"
      fullWidth
      rows={3}
      label={t('drillUi.bio.label')}
      hint={t('drillUi.bio.count', { n: countBioCharacters(text), max: BIO_MAX })}
      value={text}
      disabled={disabled}
      error={reason && t(BIO_ERRORS[reason], { max: BIO_MAX })}
      onChange={(event) => edit(event.target.value)}
    />
  )
}

/** Returns whether a dialog may close. Only a text that would be lost is asked about. */
export async function mayLeaveBio({ isChanged }: BioDraft): Promise<boolean> {
  // An unchanged draft gives true at once, without a dialog.
  return (
    !isChanged ||
    confirmDialog({
      title: translate('drillUi.settings.bioDiscardTitle'),
      message: translate('drillUi.settings.bioDiscardMessage'),
      confirmText: translate('drillUi.settings.bioDiscardConfirm'),
      cancelText: translate('drillUi.settings.bioDiscardCancel'),
      variant: 'warning',
      initialFocus: 'cancel',
    })
  )
}
