/*
 * Registers the HTTP routes through which a signed-in user talks to the agent, and hands most of
 * the work on to `operations.agent`. A question is posted to `turns/stream` and answered with a
 * stream of frames; `turns/:id/events` follows a turn that exists already, and both build their
 * response with the local `stream` helper. The other turn routes name their turn by the id in the
 * path or, for a stop, by its idempotency key. Turns and conversations are looked up with the
 * session's user id, so an id alone is not enough. A conversation is sent in pieces.
 */
import { hash } from 'node:crypto'
import { callerOf } from '#local-services/http/callerOf.ts'
import { readWhole, type Body } from '#local-services/http/readRequest.ts'
import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure, languageOf } from '#local-services/operations/api/failures.ts'
import { findLanguage } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { scalarText } from '#packages/core/records/readFields.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { describeCapabilities } from './describeCapabilities.ts'
import { readIdempotencyKey, readTurnRequest } from './readTurnRequest.ts'
import type { TurnFrames } from './turns/LiveTurn.ts'
import type { StoredConversation } from './turns/Conversations.ts'
import type { TurnStore } from './turns/TurnStore.ts'
import { TurnStream } from './turns/TurnStream.ts'
import { addVoiceRoute } from './voice/voiceRoute.ts'

const log = createLogger('Agent')

export function addAgentRoutes(api: Api, operations: Operations): void {
  const { agent, database, images, sessions } = operations

  // Loading isn't awaited: the capabilities are described while it may still be under way, and its
  // failure is only logged. A posted question awaits `load()` itself.
  api.signedIn('GET', `${CHART_AGENT_ROOT}/capabilities`, ({ docs, context }) => {
    // The panel has opened, so its first question will find everything loaded.
    agent.load().catch((error: unknown) => log.error('The agent could not be loaded', error))
    return describeCapabilities(agent, { catalogue: operations.catalogue(), docs, language: languageOf(context) })
  })

  api.signedIn('GET', `${CHART_AGENT_ROOT}/preferences`, ({ docs }) => agent.models.readPreferences(docs))
  api.signedIn('PUT', `${CHART_AGENT_ROOT}/preferences`, ({ docs, body }) => agent.models.savePreferences(docs, body))

  api.signedIn('GET', `${CHART_AGENT_ROOT}/images/access`, ({ docs, query }) => {
    const name = query['objectKey'] ?? ''
    // Ownership is tested first, so no address is made for an object that isn't the caller's.
    // Either miss ends in the same NOT_FOUND.
    const url = images.isOwn(docs, name) && images.addressOf(docs, name)
    if (!url) throw new Failure('NOT_FOUND')
    return { url }
  })

  addVoiceRoute(api, operations)

  api.signedIn('POST', OPERATIONS_ROUTES.consents, ({ docs, body }) => agent.consent.accept(docs, body))

  const stream = ({ session, context }: SignedInCall, frames: TurnFrames, after: number) => {
    const outlet = new TurnStream(callerOf(context), frames, after)
    // The listener hears of other sessions too, hence the comparison of ids. Without it, a stream
    // would outlive the session that opened it.
    outlet.own(sessions.onEnded((id) => id === session.id && outlet.dispose()))
    // Frames begin to flow only once the transaction has been committed, so the client isn't told
    // of a turn that could still be rolled back.
    database.afterCommit(() => outlet.start())
    return outlet.toResponse()
  }

  // All that must be awaited comes first. The returned function then asks and opens the stream
  // without a further wait.
  api.signedInWithWait('POST', `${CHART_AGENT_ROOT}/turns/stream`, async (call) => {
    const request = readTurnRequest(call.body, agent.models.modes)
    const language = findLanguage(request.responseLanguage) ?? languageOf(call.context)
    // The hash is taken from the body as it was sent, not from the `request` read out of it.
    const question = { request, requestHash: hashRequest(call.body), language, means: await agent.load() }
    return () => stream(call, agent.ask(call.session.userId, question), 0)
  })

  api.signedIn('GET', `${CHART_AGENT_ROOT}/turns/:id/events`, (call) => {
    const { session, params, query, context } = call
    // HEAD comes here too, and its stream would never be read.
    if (context.req.method !== 'GET') throw new Failure('NOT_FOUND')
    // Without `after` in the query, the turn is followed from 0, as a new one is.
    const after = readWhole('after', query['after']) ?? 0
    return stream(call, agent.follow(session.userId, params['id']!, after, languageOf(context)), after)
  })

  api.signedIn('GET', `${CHART_AGENT_ROOT}/turns/:id`, ({ session, params }) =>
    agent.read(session.userId, params['id']!),
  )

  api.signedIn(
    'POST',
    `${CHART_AGENT_ROOT}/turns/stop`,
    ({ session, body }) => agent.stopKey(session.userId, readIdempotencyKey(body['idempotencyKey'])),
    { isAlwaysStored: true },
  )

  api.signedIn(
    'POST',
    `${CHART_AGENT_ROOT}/turns/:id/cancel`,
    ({ session, params, body }) => {
      // The id of an action counts only with the reason `step_failed`. With another reason it is
      // ignored, even when the body has one.
      const failedActionId = body['reason'] === 'step_failed' ? scalarText(body['actionId']) : undefined
      return agent.cancel(session.userId, params['id']!, failedActionId)
    },
    { isAlwaysStored: true },
  )
  api.signedIn(
    'POST',
    `${CHART_AGENT_ROOT}/turns/:id/actions/receipt`,
    ({ session, params, body }) => agent.settle(session.userId, params['id']!, body),
    { isAlwaysStored: true },
  )

  for (const command of ['execute', 'undo'] as const) {
    api.signedIn('POST', `${CHART_AGENT_ROOT}/turns/:id/actions/${command}`, ({ session, context, params, body }) => {
      // A new alert is checked at once, as one from the alerts panel is.
      database.afterCommit(() => void operations.alerts.evaluator.check())
      return agent.act({ owner: session.userId, language: languageOf(context) }, params['id']!, command, body)
    })
  }

  api.signedIn('GET', `${CHART_AGENT_ROOT}/conversations/:id`, (call) => {
    const { session, params } = call
    const conversation = agent.store.conversations.find(session.userId, params['id']!)
    // Checked before the reply begins, since a failure could no longer replace a body that is
    // partly sent.
    if (!conversation) throw new Failure('CHART_AGENT_CONVERSATION_NOT_FOUND')
    return replyInPieces(call, writeConversation(agent.store, session.userId, params['id']!, conversation))
  })
}

/** An `AgentConversation`, with the answers in their stored texts. */
function* writeConversation(
  store: TurnStore,
  owner: string,
  id: string,
  { turnIds, ...head }: StoredConversation,
): Generator<JsonPiece> {
  const { title, projectId = null, createdAt } = head
  // Cuts off the closing brace so that the turns can follow in the same object: `{"id":"c1", …
  // "createdAt":5` goes on with `,"turns":[`, and the last piece closes both.
  yield `${JSON.stringify({ id, title, projectId, createdAt }).slice(0, -1)},"turns":[`
  let separator = ''
  for (const turnId of turnIds) {
    const text = store.readAnswerText(owner, turnId)
    // A turn that is still being answered has none.
    if (!text) continue
    yield separator
    yield text
    // Set only after a text has been sent, so a skipped turn leaves no stray comma: A, none, B
    // becomes `A,B`.
    separator = ','
  }
  yield ']}'
}

/** The client adds `resumableStream` when it sends, so that field says nothing about the question. */
function hashRequest({ resumableStream: _resumableStream, ...request }: Body): string {
  // `JSON.stringify` keeps the order of the keys, so the same fields in another order give another
  // hash.
  return hash('sha256', JSON.stringify(request))
}
