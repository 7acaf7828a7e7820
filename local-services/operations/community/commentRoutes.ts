import { randomUUID } from 'node:crypto'
import { readText } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api } from '#local-services/operations/api/Api.ts'
import { answerOnce } from '#local-services/operations/api/answerOnce.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { COMMUNITY_LIMITS, type CommunityComment } from '#packages/core/wire/community.ts'
import type { Community } from './Community.ts'
import { addCommunityRoutes, commentsKindOf, type CommunityVisit } from './CommunityVisit.ts'

/** A comment's id is its script's id, this, and a part of its own. A route that has only the id thus finds the script. */
const ID_JOINT = '_'

interface StoredComment extends Omit<CommunityComment, 'user' | 'likes' | 'replies'> {
  likedBy: string[]
}

export function addCommentRoutes(api: Api, operations: Operations): void {
  addCommunityRoutes(api, operations, [
    [
      'POST',
      'scripts/:id/comments',
      (visit) =>
        answerOnce(
          visit.call,
          () => postComment(visit),
          (id) => readComment(visit, visit.script().id, id) && { id },
        ),
    ],
    ['POST', 'comments/:id/like', likeComment],
    ['DELETE', 'comments/:id', deleteComment],
  ])
}

/** The newest thread comes first. Within a thread, the replies stand in the order in which they were written. */
export function listComments(visit: CommunityVisit, scriptId: string): CommunityComment[] {
  const threads = new Map<string, CommunityComment>()
  for (const { body } of visit.community.docs.list<StoredComment>(commentsKindOf(scriptId))) {
    const { likedBy, ...fields } = body
    const comment = { ...fields, user: visit.person(body.userId), likes: likedBy.length, replies: [] }
    if (body.parentId) threads.get(body.parentId)?.replies.push(comment)
    else threads.set(body.id, comment)
  }
  return [...threads.values()].reverse()
}

/** Gives an account's comments and likes to another one. Call it inside a transaction. */
export function moveComments(community: Community, fromId: string, toId: string): void {
  const moved = (userId: string) => (userId === fromId ? toId : userId)
  for (const { id } of community.filter(() => true)) {
    const kind = commentsKindOf(id)
    for (const { key, body } of community.docs.list<StoredComment>(kind)) {
      if (body.userId !== fromId && !body.likedBy.includes(fromId)) continue
      const likedBy = [...new Set(body.likedBy.map(moved))]
      community.docs.put(kind, key, { ...body, userId: moved(body.userId), likedBy })
    }
  }
}

function postComment(visit: CommunityVisit): { id: string } {
  const { docs } = visit.community
  const { body } = visit.call
  const scriptId = visit.script().id
  const kind = commentsKindOf(scriptId)
  const content = readText('content', body['content'], COMMUNITY_LIMITS.commentLength).trim()
  if (!content) throw new InvalidField('content', 'must not be empty')
  const comments = docs.list<StoredComment>(kind).map(({ body }) => body)
  const own = comments.filter(({ userId, deletedAt }) => userId === visit.userId && !deletedAt)
  const limit = COMMUNITY_LIMITS.commentsOfAccount
  if (own.length >= limit) throw new Failure('COMMUNITY_LIMIT_REACHED', { details: { limit } })
  const parent = comments.find(({ id }) => id === body['parentId'])
  if (body['parentId'] !== undefined && !parent) throw new InvalidField('parentId', 'must be a comment of this script')
  const id = scriptId + ID_JOINT + randomUUID()
  const createdAt = new Date(visit.operations.now()).toISOString()
  const parentId = parent?.parentId ?? parent?.id
  docs.put<StoredComment>(kind, id, { id, userId: visit.userId, content, parentId, createdAt, likedBy: [] })
  return { id }
}

function likeComment(visit: CommunityVisit): void {
  const { comment, change } = findComment(visit)
  if (!comment.likedBy.includes(visit.userId)) change({ likedBy: [...comment.likedBy, visit.userId] })
}

/**
 * A comment with replies leaves an empty place above them, which goes with the last of them. Empty places count towards
 * nobody's limit, so one that stayed without replies would let an account fill the script.
 */
function deleteComment(visit: CommunityVisit): void {
  const { script, comment, change } = findComment(visit)
  if (visit.userId !== comment.userId && visit.userId !== script.authorId) throw new Failure('COMMENT_NOT_YOURS')
  const { docs } = visit.community
  const kind = commentsKindOf(script.id)
  const hasReplies = (id: string) => docs.list<StoredComment>(kind).some(({ body }) => body.parentId === id)
  if (hasReplies(comment.id)) {
    change({ content: '', likedBy: [], deletedAt: new Date(visit.operations.now()).toISOString() })
    return
  }
  docs.erase(kind, comment.id)
  const parent = comment.parentId === undefined ? undefined : docs.get<StoredComment>(kind, comment.parentId)?.body
  if (parent?.deletedAt && !hasReplies(parent.id)) docs.erase(kind, parent.id)
}

function findComment(visit: CommunityVisit) {
  const { docs } = visit.community
  const id = visit.call.params['id']!
  const script = visit.script(id.split(ID_JOINT)[0])
  const comment = readComment(visit, script.id, id)
  if (!comment) throw new Failure('NOT_FOUND')
  const change = (patch: Partial<StoredComment>) => docs.put(commentsKindOf(script.id), id, { ...comment, ...patch })
  return { script, comment, change }
}

/** Undefined for a deleted comment, also while its replies keep its place. */
function readComment({ community }: CommunityVisit, scriptId: string, id: string): StoredComment | undefined {
  const comment = community.docs.get<StoredComment>(commentsKindOf(scriptId), id)?.body
  return comment?.deletedAt ? undefined : comment
}
