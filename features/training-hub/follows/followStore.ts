// Whom the user follows, as the screens know it. A player's page and the list of followed players fill it, the user's
// presses change it, and every button reads it, so that all of them say the same.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { drillErrorCode } from '#features/training/session/drillQueue.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { countOf } from '#features/training-hub/model/fields.ts'

export interface Follow {
  following: boolean
  /** How many follow the player. Null while it isn't known. */
  count: number | null
}

interface Follows {
  /** By the players' public ids. */
  players: ReadonlyMap<string, Follow>
  /** Rises with every follow that the service has begun or ended, for the board of those whom the user follows. */
  changes: number
  /** Rises only with those that have begun, for the list, which can't know the new player. */
  begun: number
}

const UNKNOWN: Follows = { players: new Map(), changes: 0, begun: 0 }
const log = createLogger('follows')

export const useFollowStore = create<Follows>(() => UNKNOWN)

/** Counts the changes. */
let changeNo = 0
/** When each player's follow was changed last, by that count. Infinity while the change is on its way. */
const changedAt = new Map<string, number>()

onStartFresh(forget)
useAuthStore.subscribe(({ user }, before) => user?.id !== before.user?.id && forget())

function forget(): void {
  changedAt.clear()
  useFollowStore.setState(UNKNOWN)
}

function remember(publicId: string, follow: Follow): void {
  useFollowStore.setState(({ players }) => ({ players: new Map(players).set(publicId, follow) }))
}

/**
 * Call it before asking the service about players. The returned function takes in what the answer says of one, unless the
 * user has changed that follow since.
 */
export function beginFollowRead(): (publicId: string, follow: Follow) => void {
  const askedAt = changeNo
  return (publicId, { following, count }) => {
    if ((changedAt.get(publicId) ?? 0) > askedAt) return
    const known = useFollowStore.getState().players.get(publicId)
    remember(publicId, { following, count: count ?? known?.count ?? null })
  }
}

/** Shows the change at once, and takes it back when the service refuses. */
export async function changeFollow(publicId: string, following: boolean): Promise<void> {
  if (changedAt.get(publicId) === Infinity) return
  const userId = currentUserId()
  const before = useFollowStore.getState().players.get(publicId) ?? { following: !following, count: null }
  const { count } = before
  changedAt.set(publicId, Infinity)
  remember(publicId, { following, count: count === null ? null : Math.max(0, count + (following ? 1 : -1)) })
  const settle = (follow: Follow) => {
    if (currentUserId() !== userId) return
    changedAt.set(publicId, ++changeNo)
    remember(publicId, follow)
  }
  try {
    const answer = fieldsOf(await (following ? drillApi.follow(publicId) : drillApi.unfollow(publicId)))
    settle({ following: answer['following'] === true, count: countOf(answer['followerCount']) })
    useFollowStore.setState(({ changes, begun }) => ({ changes: changes + 1, begun: begun + Number(following) }))
  } catch (failure) {
    log.warn('A follow was not changed.', failure)
    settle(before)
    const isOffline = drillErrorCode(failure) === 'network'
    queuedToast.error(t(isOffline ? 'drillUi.follow.failedOffline' : 'drillUi.follow.failed'))
  }
}
