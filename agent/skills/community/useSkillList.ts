/*
 * Loads one page of skills and lets rows patch or remove items without a new request. Each answer
 * is stored with the key of its request, and the list counts as loading for as long as that key
 * differs from the current one. Success and failure are also passed to the hub store, which tracks
 * whether the community is available.
 */
import { useEffect, useState } from 'react'
import type { CommunitySkill, SkillPage } from '#packages/core/wire/communitySkills.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { communitySkills } from './communitySkills.ts'
import { noteHubFailure, useSkillHub, type SkillHubTab } from './SkillHub.ts'

export const SKILLS_PER_PAGE = 20

type SkillPatch = Partial<CommunitySkill> | ((skill: CommunitySkill) => Partial<CommunitySkill>)

interface Answer {
  status: 'ready' | 'error'
  items: CommunitySkill[]
  /** Null for the user's own skills, which all stand on one page. */
  pagination: SkillPage['pagination'] | null
}

export interface SkillList extends Omit<Answer, 'status'> {
  status: Answer['status'] | 'loading'
  reload: () => void
  patchItem: (id: string, patch: SkillPatch) => void
  removeItem: (id: string) => void
}

const FAILED: Answer = { status: 'error', items: [], pagination: null }

/** One page of the shared skills. A new load cancels the one before. */
export function useSkillList(tab: SkillHubTab, search: string, page: number): SkillList {
  const userId = useAuthStore((state) => state.user?.id)
  const [attempt, setAttempt] = useState(0)
  // `attempt` makes a reload a new key although nothing else has changed. The user's id does the
  // same after a change of account.
  const key = JSON.stringify([userId, tab, search, page, attempt])
  // The first state has no key, so a signed-in user sees it as loading and not as the error in
  // `FAILED`.
  const [{ key: answeredKey, ...answer }, setAnswer] = useState<Answer & { key?: string }>(FAILED)
  useEffect(() => {
    // The returned function serves as the effect's cleanup, so it runs before the next load and on
    // unmount.
    return readThroughOutage(
      (signal) => loadSkills(tab, search, page, signal),
      (loaded) => {
        useSkillHub.getState().markAvailable()
        setAnswer({ ...loaded, key, status: 'ready' })
      },
      (error) => {
        noteHubFailure(error)
        setAnswer({ ...FAILED, key })
      },
    )
  }, [key, tab, search, page])
  // These change the list that is shown when they are called, which may be another than the one of the click.
  return {
    ...answer,
    status: !userId ? 'error' : answeredKey === key ? answer.status : 'loading',
    reload: () => setAttempt((count) => count + 1),
    patchItem: (id, patch) =>
      setAnswer((shown) => ({
        ...shown,
        items: shown.items.map((skill) =>
          skill.id === id ? { ...skill, ...(typeof patch === 'function' ? patch(skill) : patch) } : skill,
        ),
      })),
    removeItem: (id) =>
      setAnswer(({ items, pagination, ...shown }) => {
        const rest = items.filter((skill) => skill.id !== id)
        // Subtracts only what was really removed: a total of 41 becomes 40 for a listed id and
        // stays 41 for an unknown one. Without pagination the number is discarded and null is
        // kept.
        const total = Math.max(0, (pagination?.total ?? 0) - (items.length - rest.length))
        return { ...shown, items: rest, pagination: pagination && { ...pagination, total } }
      }),
  }
}

async function loadSkills(tab: SkillHubTab, search: string, page: number, signal: AbortSignal) {
  // The user's own skills come as a plain array, and search and page play no part in the request.
  if (tab === 'mine') return { items: await communitySkills.mine(signal), pagination: null }
  const { data, pagination } = await communitySkills.list({ tab, search, page, pageSize: SKILLS_PER_PAGE }, signal)
  return { items: data, pagination }
}
