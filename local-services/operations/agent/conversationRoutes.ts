/*
 * Registers the routes with which signed-in users list, change, delete and restore conversations
 * and projects, and rate single turns. Each handler takes the owner from the session, not from the
 * request, and hands it to the store together with any id from the path. Texts from a body are
 * read and limited before the store is called, so a refused field leaves nothing half written.
 */
import { readChoice, readText, readTexts, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { CHART_AGENT_ROOT, MAX_TITLE_LENGTH } from '#packages/core/agent/contract.ts'
import type { TurnFeedback } from '#packages/core/agent/conversations.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

const MAX_COMMENT_LENGTH = 1000

/** How users keep their conversations in order. */
export function addConversationRoutes(api: Api, { agent }: Operations): void {
  const { conversations } = agent.store
  const root = `${CHART_AGENT_ROOT}/conversations`
  const projects = `${CHART_AGENT_ROOT}/projects`

  api.signedIn('GET', root, ({ session, query }) => {
    const { projectId, unassigned, entryKey, deleted, cursor } = query
    // Only the exact text "true" sets a flag: `deleted=1` counts as false. Both flags thus always
    // have a value, and just an absent `projectId` or `entryKey` is dropped below.
    const filter = { projectId, unassigned: unassigned === 'true', entryKey, deleted: deleted === 'true' }
    return conversations.list(session.userId, withoutUndefined(filter), cursor)
  })

  // The busy check comes before `act`, so when it throws, the conversation stays untouched.
  // Project routes don't pass through here.
  const change = ({ session, params }: SignedInCall, act: (owner: string, id: string) => unknown) => {
    agent.refuseBusy(session.userId, params['id']!)
    return act(session.userId, params['id']!)
  }
  api.signedIn('PATCH', `${root}/:id`, (call) => {
    const { title, projectId } = call.body
    // An absent field is left out of the change, while a `projectId` of null is passed on as null.
    return change(call, (owner, id) =>
      conversations.change(owner, id, {
        ...(title !== undefined && { title: readTitle(call.body) }),
        ...(projectId !== undefined && { projectId: projectId === null ? null : readText('projectId', projectId) }),
      }),
    )
  })
  api.signedIn('DELETE', `${root}/:id`, (call) =>
    change(call, (owner, id) => agent.store.deleteConversation(owner, id)),
  )
  api.signedIn('POST', `${root}/:id/restore`, (call) => change(call, (owner, id) => conversations.restore(owner, id)))

  api.signedIn('GET', projects, ({ session }) => conversations.listProjects(session.userId))
  api.signedIn('POST', projects, ({ session, body }) => ({
    project: conversations.createProject(session.userId, readTitle(body)),
  }))
  api.signedIn('PATCH', `${projects}/:id`, ({ session, params, body }) => ({
    project: conversations.renameProject(session.userId, params['id']!, readTitle(body)),
  }))
  api.signedIn('DELETE', `${projects}/:id`, ({ session, params }) =>
    conversations.deleteProject(session.userId, params['id']!),
  )
  api.signedIn('POST', `${projects}/:id/restore`, ({ session, params }) =>
    conversations.restoreProject(session.userId, params['id']!),
  )

  api.signedIn('POST', `${CHART_AGENT_ROOT}/turns/:id/feedback`, ({ session, params, body }) => {
    const turn = agent.read(session.userId, params['id']!)
    // Read before the store is called, so that an invalid body saves nothing.
    const feedback = readFeedback(body)
    agent.store.putFeedback(session.userId, turn.id, feedback)
    return { feedback }
  })
}

function readTitle({ title }: Body): string {
  // `Array.from` counts code points, but an emoji can take two UTF-16 units. The doubled first
  // limit leaves room for a title made of these; the exact limit applies after trimming, and a
  // title of spaces alone is refused.
  const text = readText('title', title, MAX_TITLE_LENGTH * 2).trim()
  if (text && Array.from(text).length <= MAX_TITLE_LENGTH) return text
  throw new InvalidField('title', `must have 1 to ${MAX_TITLE_LENGTH} characters`)
}

function readFeedback({ rating, reasons, report, comment }: Body): TurnFeedback {
  // Only `rating` is read even when absent. A `report` other than true, such as "yes", becomes
  // false instead of being refused.
  return withoutUndefined({
    rating: readChoice('rating', rating, ['up', 'down']),
    reasons: reasons === undefined ? undefined : readTexts('reasons', reasons, 12),
    report: report === undefined ? undefined : report === true,
    comment: comment === undefined ? undefined : readText('comment', comment, MAX_COMMENT_LENGTH),
  })
}
