// The calls to the skills that accounts share with each other. Each rejects with an `HttpError`.
import { HttpError } from '#packages/core/http/HttpError.ts'
import {
  SKILLS_ROOT,
  type CommunitySkill,
  type DislikeReason,
  type SkillPage,
  type SkillTab,
  type SkillVote,
  type SkillVoteReply,
} from '#packages/core/wire/communitySkills.ts'
import type { ReportReason } from '#packages/core/wire/community.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { postOnce } from '#services/http/postOnce.ts'

interface SkillQuery {
  tab: SkillTab
  search: string
  page: number
  pageSize: number
}

interface SkillFields {
  name: string
  text: string
  /** Absent: the service keeps the one that it has. */
  summary?: string | undefined
}

/**
 * Encoding keeps an id within one path segment. `action` brings its own slash: the id "a/b" with
 * "/vote" ends in "/a%2Fb/vote".
 */
const pathOf = (id: string, action = '') => `${SKILLS_ROOT}/${encodeURIComponent(id)}${action}`
const post = <Data>(path: string, body?: object) => apiRequest<Data>(path, { method: 'POST', body })

export const communitySkills = {
  list: ({ tab, search, page, pageSize }: SkillQuery, signal?: AbortSignal) => {
    const query = new URLSearchParams({ tab, search, page: String(page), pageSize: String(pageSize) })
    // Callers need the pagination that stands beside the data, so the whole envelope is requested
    // rather than the data alone.
    return apiRequest<SkillPage>(`${SKILLS_ROOT}?${query}`, { signal, rawEnvelope: true })
  },
  mine: (signal?: AbortSignal) => apiRequest<CommunitySkill[]>(`${SKILLS_ROOT}/mine`, { signal }),
  get: (id: string, signal?: AbortSignal) => apiRequest<CommunitySkill>(pathOf(id), { signal }),
  // Unlike the other posts, this one has no skill id in its path that would tie a repeated request
  // to the first, and it goes through `postOnce`.
  create: (fields: SkillFields) => postOnce('skill', fields, (body) => post<CommunitySkill>(SKILLS_ROOT, body)),
  update: (id: string, fields: SkillFields & { relist?: boolean }) =>
    apiRequest<CommunitySkill>(pathOf(id), { method: 'PATCH', body: fields }),
  withdraw: (id: string) => apiRequest(pathOf(id), { method: 'DELETE' }),
  vote: (id: string, vote: SkillVote, reason?: DislikeReason) =>
    post<SkillVoteReply>(pathOf(id, '/vote'), { vote, reason }),
  report: (id: string, reason: ReportReason, description?: string) =>
    post(pathOf(id, '/report'), { reason, description }),
  // The count may be absent from the reply, so a caller needs a fallback.
  save: (id: string) => post<{ saves?: number }>(pathOf(id, '/save')),
  recordUse: (id: string) => post(pathOf(id, '/use')),
}

/** Somebody has withdrawn the skill. */
export function isSkillGone(error: unknown): boolean {
  // Checks the code and not the status, because a 404 can also mean that the whole community is
  // absent.
  return error instanceof HttpError && error.code === 'COMMUNITY_SKILL_NOT_FOUND'
}

/** The service has no such community. A mere interruption says nothing about that. */
export function isHubUnavailable(error: unknown): boolean {
  // A 404 about a single skill must not close the community, so that code is excluded. A 404 with
  // another code or a 501 gives true, a 503 gives false.
  return error instanceof HttpError && [404, 501].includes(error.status) && !isSkillGone(error)
}
