// The skills that accounts share with each other: questions for the agent, written once and asked of any instrument.
import { COMMUNITY_ROOT, type Pagination } from './community.ts'

export const SKILLS_ROOT = `${COMMUNITY_ROOT}/skills`

/** Texts are measured in Unicode code points. */
export const SKILL_LIMITS = { name: 40, text: 2000, summary: 120, skills: 200 } as const

/** The lists that everybody sees. The first is a ranking. */
export const SKILL_TABS = ['popular', 'newest', 'downvoted'] as const
export const DISLIKE_REASONS = ['misleading', 'unclear', 'useless', 'duplicate'] as const

export type SkillTab = (typeof SKILL_TABS)[number]
export type DislikeReason = (typeof DISLIKE_REASONS)[number]
export type SkillVote = 'up' | 'down' | 'none'

export interface CommunitySkill {
  id: string
  name: string
  summary: string
  text: string
  /** Votes have taken a "downvoted" skill off the lists. */
  status: 'active' | 'downvoted'
  statusNote?: string
  /** Why most of its opponents disliked it. */
  delistedReason?: DislikeReason
  official: boolean
  author: { name: string }
  saves: number
  uses: number
  likes: number
  dislikes: number
  viewer: { vote: SkillVote; isAuthor: boolean; reported: boolean; saved: boolean; canVote: boolean }
}

export type SkillVoteReply = Pick<CommunitySkill, 'status' | 'likes' | 'dislikes'> & { vote: SkillVote }

/** The whole envelope of a list. */
export interface SkillPage {
  data: CommunitySkill[]
  pagination: Pagination
}
