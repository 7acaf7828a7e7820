/*
 * Lets the user replace the profile picture by pressing it. The visible button forwards the click
 * to a hidden file input, whose change starts the upload, and the new address goes into the auth
 * store, from which the picture is drawn again.
 */
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { firstGrapheme } from '#app/kit/interaction/firstGrapheme.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { AvatarImg } from '#features/account/AvatarImg.tsx'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { updateUser, useAuthStore } from '#services/auth/AuthStore.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { UPLOAD_IMAGE_TYPES } from '#packages/core/wire/operationsRoutes.ts'
import { uploadApi } from '#services/uploads/uploadApi.ts'

export function AvatarUploader({ nickname }: { nickname: string }) {
  const { t } = useI18n()
  // Taken from the store and not from a prop, so a finished upload shows without the parent's
  // help.
  const avatar = useAuthStore((state) => state.user?.avatar)
  const chooser = useRef<HTMLInputElement>(null)
  const [isUploading, setUploading] = useState(false)

  async function upload(input: HTMLInputElement): Promise<void> {
    // The file has to be read before the next step, which empties the list it comes from.
    const [file, userId] = [input.files?.[0], currentUserId()]
    // An emptied chooser reports the same file again.
    input.value = ''
    // The button stays clickable during an upload, so a second choice is ignored here.
    if (!file || !userId || isUploading) return
    setUploading(true)
    try {
      updateUser(userId, { avatar: await uploadApi.uploadAvatar(file) })
    } catch (failure) {
      // A failure is not told to somebody who has signed in since.
      if (userId === currentUserId()) notify.error(messageOf(failure) || t('configUi.account.avatarUploadFailed'))
    }
    // Reached after a success and after a handled failure alike.
    setUploading(false)
  }

  return (
    <>
      <Tooltip content={t('configUi.account.changeAvatarTip')}>
        <button
          type="button"
          className="avatar-uploader"
          aria-label={t('configUi.account.uploadAvatarAria')}
          aria-busy={isUploading}
          onClick={() => chooser.current?.click()}
        >
          <AvatarImg src={avatar} fallback={firstGrapheme(nickname).toUpperCase()} />
          <span>{isUploading ? '…' : t('configUi.account.changeAvatar')}</span>
        </button>
      </Tooltip>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={UPLOAD_IMAGE_TYPES.join()}
        onChange={(event) => void upload(event.target)}
      />
    </>
  )
}
