import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { CommunitySkill, SkillTab } from '#packages/core/wire/communitySkills.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { communitySkills, isHubUnavailable } from './communitySkills.ts'

/** How many shared skills the composer's menu offers to somebody without any. */
const HOT_COUNT = 3

export type SkillHubTab = SkillTab | 'mine'

interface SkillHub {
  /** Undefined until a list has been asked for. While it is unavailable, nothing leads to the community. */
  availability: 'available' | 'unavailable' | undefined
  hot: { items: CommunitySkill[] }
  isOpen: boolean
  tab: SkillHubTab
  refreshHot: () => Promise<void>
  markAvailable: () => void
  markUnavailable: () => void
  openDialog: () => void
  closeDialog: () => void
  setTab: (tab: SkillHubTab) => void
}

const CLOSED: Pick<SkillHub, 'availability' | 'hot' | 'isOpen' | 'tab'> = {
  availability: undefined,
  hot: { items: [] },
  isOpen: false,
  tab: 'popular',
}

/** The community of skills, of which the page has one view. */
export const useSkillHub = create<SkillHub>((set, get) => ({
  ...CLOSED,
  async refreshHot() {
    if (!isSignedIn()) return
    try {
      const { data } = await communitySkills.list({ tab: 'popular', search: '', page: 1, pageSize: HOT_COUNT })
      set({ hot: { items: data }, availability: 'available' })
    } catch (error) {
      noteHubFailure(error)
    }
  },
  markAvailable: () => {
    if (get().availability !== 'available') set({ availability: 'available' })
  },
  markUnavailable: () => set({ availability: 'unavailable', isOpen: false }),
  openDialog: () => set({ isOpen: true }),
  closeDialog: () => set({ isOpen: false }),
  setTab: (tab) => set({ tab }),
}))

storeStartsFresh(useSkillHub)

export function noteHubFailure(error: unknown): void {
  if (isHubUnavailable(error)) useSkillHub.getState().markUnavailable()
}
