/*
 * Draws a button that follows a player or ends it, and asks a visitor to log in first. What it
 * shows comes from `following` alone, so the owner has to pass the new value after changeFollow().
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { changeFollow } from './followStore.ts'

interface FollowButtonProps {
  publicId: string
  name: string
  following: boolean
}

export function FollowButton({ publicId, name, following }: FollowButtonProps) {
  const { t } = useI18n()
  const [isBusy, setBusy] = useState(false)

  async function toggle(): Promise<void> {
    // Passes a plain follow and no toggle: someone signed out can only have meant to begin
    // following.
    if (!isSignedIn()) return requestLogin('account', { afterwards: () => void changeFollow(publicId, true) })
    setBusy(true)
    await changeFollow(publicId, !following)
    setBusy(false)
  }

  return (
    <Button
      size="sm"
      variant={following ? 'secondary' : 'primary'}
      aria-pressed={following}
      aria-label={t(following ? 'drillUi.follow.unfollowAria' : 'drillUi.follow.followAria', { name })}
      aria-disabled={isBusy}
      onClick={() => void toggle()}
    >
      {t(following ? 'drillUi.follow.following' : 'drillUi.follow.action')}
    </Button>
  )
}
