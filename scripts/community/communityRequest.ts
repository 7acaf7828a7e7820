import { HttpError } from '#packages/core/http/HttpError.ts'
import { COMMUNITY_ROOT, isCommunityId } from '#packages/core/wire/community.ts'
import type { CommunityScriptDetail, ScriptPage } from '#packages/core/wire/community.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'

type Query = Record<string, string | number | undefined>

/** Calls the community's route whose path has these parts. A part that is no plain id names nothing, and is not sent. */
export async function communityRequest<Data>(
  parts: readonly string[],
  { query = {}, ...options }: ApiRequestOptions & { query?: Query } = {},
): Promise<Data> {
  if (!parts.every(isCommunityId)) throw new HttpError('The id is not valid.', { status: 404, code: 'NOT_FOUND' })
  const search = new URLSearchParams()
  for (const [name, value] of Object.entries(query)) if (value) search.set(name, String(value))
  return apiRequest<Data>([COMMUNITY_ROOT, ...parts].join('/') + (search.size > 0 ? `?${search}` : ''), options)
}

export function fetchScriptPage(parts: readonly string[], query: Query): Promise<ScriptPage> {
  return communityRequest(parts, { query, rawEnvelope: true })
}

/** Somebody is waiting for it, so it goes ahead of the community's lists. */
export function fetchScriptDetail(id: string): Promise<CommunityScriptDetail> {
  return communityRequest(['scripts', id], { priority: 'high' })
}
