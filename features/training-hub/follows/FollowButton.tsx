import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { requestLogin } from '#features/account/requestLogin.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { countOf } from '#features/training-hub/model/fields.ts'
import { markFollowsChanged, tellFollowFailure } from './followChanges.ts'

const log = createLogger('follows')

export interface FollowState {
  following: boolean
  /** How many follow the player. */
  count: number
}

interface FollowButtonProps {
  publicId: string
  name: string
  value: FollowState
  onChange: (value: FollowState) => void
}

/** Shows the change at once, and takes it back when the service refuses. */
export function FollowButton({ publicId, name, value, onChange }: FollowButtonProps) {
  const { t } = useI18n()
  const isRunning = useRef(false)
  const [isBusy, setBusy] = useState(false)
  const { following, count } = value

  async function toggle(): Promise<void> {
    if (!isSignedIn()) return requestLogin()
    if (isRunning.current) return
    isRunning.current = true
    setBusy(true)
    onChange({ following: !following, count: Math.max(0, count + (following ? -1 : 1)) })
    try {
      const answer = fieldsOf(await (following ? drillApi.unfollow(publicId) : drillApi.follow(publicId)))
      onChange({ following: answer['following'] === true, count: countOf(answer['followerCount']) })
      markFollowsChanged()
    } catch (failure) {
      log.warn('A follow was not saved.', failure)
      onChange(value)
      tellFollowFailure(failure)
    }
    isRunning.current = false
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
