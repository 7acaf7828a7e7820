/*
 * Lets a signed-in account list, create, change, delete, sample and run its canvases over HTTP.
 * Each handler turns the body into checked values with the readers at the end, works on a
 * StoredCanvases built for that call, and mostly answers through describeCanvas, which adds the
 * current problems and the last run. Saving and running name the version that the client saw, and
 * a different stored version is answered with a conflict that carries the stored canvas. Runs and
 * the compiling of sentences are handed on to `canvases`.
 */
import { Turns } from '#local-services/http/turns.ts'
import { readChoice, readList, readRecord, readText, readWhole } from '#local-services/http/readRequest.ts'
import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure, pageLanguageOf } from '#local-services/operations/api/failures.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { CANVAS_LIMITS, countRunes, type CanvasBlock, type CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import { readCanvasBlocks, readFieldRef } from '#packages/core/canvas/readCanvasBlocks.ts'
import type { CanvasProblem, CanvasProblemCode, ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { REVIEW_CANVASES_ROOT as ROOT, type CanvasFailureDetails } from '#packages/core/wire/reviewCanvases.ts'
import { describeCatalog } from './catalogue/describeCatalog.ts'
import { sampleFilter } from './filter/sampleFilter.ts'
import { findProblems } from './findProblems.ts'
import { describeLibrary } from './library/describeLibrary.ts'
import { blankDraft, draftOfPreset, PRESETS } from './library/presets.ts'
import { readWatchGroups } from './Member.ts'
import { MAX_RUNS, StoredCanvases, type StoredCanvas } from './StoredCanvases.ts'

const MAX_SENTENCE_LENGTH = 2000
const MAX_DISTRIBUTIONS = 50
/** What is too large to be worked out for each stroke of a key. */
const LIMITS = new Set<CanvasProblemCode>(['tooMany', 'tooDeep', 'columns', 'gate'])

export function addCanvasRoutes(api: Api, { agent, canvases, catalogue, database }: Operations): void {
  api.signedIn('GET', ROOT, (call) => {
    const language = pageLanguageOf(call.context)
    const stored = canvasesOf(call)
    // A GET is no transaction by itself.
    database.transaction(() =>
      stored.welcome(() => PRESETS.map((preset) => ({ ...draftOfPreset(preset, language), presetId: preset.id }))),
    )
    // Canvases are described one by one as the reply is written, so the list never has to stand in
    // memory as one text.
    return replyInPieces(call, writeCanvases(call, stored))
  })

  api.signedIn('POST', ROOT, (call) => {
    const stored = canvasesOf(call)
    const requestId = readText('requestId', call.body['requestId'])
    // The body is read before `create` is called, so a bad one stores nothing. The canvas is then
    // read back by id, because a repeated requestId gives the id of the canvas made the first
    // time.
    const id = stored.create(requestId, readNewCanvas(call, pageLanguageOf(call.context)))
    return describeCanvas(call, id, stored.get(id))
  })

  // These two stand before the route of a single canvas, which would take their names for an id.
  api.signedIn('GET', `${ROOT}/library`, ({ docs, context }) => describeLibrary(docs, pageLanguageOf(context)))
  api.signedIn('GET', `${ROOT}/catalog`, ({ context }) => describeCatalog(pageLanguageOf(context)))

  api.signedIn('GET', `${ROOT}/:id`, (call) => {
    const id = call.params['id']!
    return describeCanvas(call, id, canvasesOf(call).get(id))
  })

  api.signedIn('PUT', `${ROOT}/:id`, (call) => {
    const id = call.params['id']!
    const stored = canvasesOf(call)
    // Read before the versions are compared, so a draft that can't be read is bad input even if it
    // is also out of date.
    const draft = readDraft(call.body)
    const current = stored.get(id)
    // Nothing is awaited between this comparison and the update, so no other request of this
    // process can change the canvas in between. With an await here, two changes from one version
    // could both pass.
    if (readWhole('baseVersion', call.body['baseVersion']) !== current.version) {
      throw refusal('REVIEW_WORKFLOW_CONFLICT', { current: describeCanvas(call, id, current) })
    }
    stored.update(id, draft)
    // Read again for the version: a draft that changes nothing keeps it, any other raises it.
    return describeCanvas(call, id, stored.get(id))
  })

  api.signedIn('DELETE', `${ROOT}/:id`, (call) => {
    const id = call.params['id']!
    // Stands before the removal, so that a refusal leaves the canvas in place.
    canvases.refuseRunning(call.session.userId, id)
    canvasesOf(call).remove(id)
  })

  api.signedInWithWait('POST', `${ROOT}/catalog:sample`, async (call) => {
    const { body, context, session } = call
    // Called only for its check, which fails if the account has no such canvas. The blocks come
    // from the body, so changes that aren't saved yet can be sampled.
    canvasesOf(call).get(readText('canvasId', body['canvasId']))
    const blocks = readBlocks(body['blocks'])
    // Both have to match: the uid of a block of another kind, such as a sort, finds nothing and is
    // bad input.
    const filter = blocks.find(({ kind, uid }) => kind === 'filter' && uid === body['uid'])
    const distributions = readList('distributions', body['distributions'] ?? [], MAX_DISTRIBUTIONS).map(readFieldRef)
    // One unreadable field refuses the whole request. Leaving out `distributions` is fine and
    // counts as an empty list.
    if (!filter || !distributions.every((field) => field !== undefined)) throw badInput()
    const language = pageLanguageOf(context)
    // Only the codes in LIMITS stop a sample, so an unfinished block elsewhere, say a sector block
    // with `sectorMissing`, doesn't. This is also why the account's watch groups aren't read here.
    const tooLarge = findProblems(blocks, { language, groupIds: new Set() }).filter(({ code }) => LIMITS.has(code))
    if (tooLarge.length > 0) throw badInput(tooLarge)
    const turns = Turns.of(context)
    const world = await canvases.openWorld(session.userId, turns)
    const sample = await sampleFilter({ blocks, filter, distributions, language }, world)
    return () => sample
  })

  api.signedInWithWait('POST', `${ROOT}/catalog:compile`, async (call) => {
    const { body, context, session } = call
    canvasesOf(call).get(readText('canvasId', body['canvasId']))
    const requestId = readText('requestId', body['requestId'])
    const sentence = readText('text', body['text'], MAX_SENTENCE_LENGTH)
    const language = pageLanguageOf(context)
    const compiled = await canvases.compile(session.userId, { requestId, sentence, language })
    return () => compiled
  })

  // The pattern takes the whole last segment if it ends in `:run`. For `/abc:run` the parameter is
  // 'abc:run', and cutting off the 4 characters of the suffix leaves the id 'abc'.
  api.signedIn('POST', `${ROOT}/:run{[^/]+:run}`, (call) => {
    const { body, context, params, session } = call
    const canvasId = params['run']!.slice(0, -':run'.length)
    const canvas = canvasesOf(call).get(canvasId)
    // Keeps a client from running blocks other than those it shows. The conflict carries the
    // stored canvas, as it does when saving.
    if (readWhole('version', body['version']) !== canvas.version) {
      throw refusal('REVIEW_WORKFLOW_CONFLICT', { current: describeCanvas(call, canvasId, canvas) })
    }
    if (canvas.blocks.length === 0) throw badInput()
    const requestId = readText('requestId', body['requestId'])
    // Problems don't refuse the run here. They are passed to `start` along with the canvas.
    const { problems } = describeCanvas(call, canvasId, canvas)
    const language = pageLanguageOf(context)
    return canvases.start({ owner: session.userId, canvasId, requestId, canvas, problems, language })
  })

  api.signedIn('GET', `${ROOT}/:id/runs`, (call) => {
    const { context, params, query, session } = call
    // The result isn't needed: this makes an unknown canvas an error instead of an empty list of
    // runs.
    canvasesOf(call).get(params['id']!)
    const limit = readWhole('limit', query['limit']) ?? MAX_RUNS
    return canvases.listRuns(session.userId, params['id']!, pageLanguageOf(context)).slice(0, limit)
  })

  api.signedIn('GET', `${ROOT}/:id/runs/:runId`, (call) => {
    const { context, params, session } = call
    const [canvasId, runId] = [params['id']!, params['runId']!]
    const ended = canvases.readEnded(session.userId, canvasId, runId)
    // The text of an ended run is sent as it is stored. Only when there is none does `read` build
    // the reply, which takes the language of the page.
    if (ended) return replyInPieces(call, [ended])
    return canvases.read(session.userId, canvasId, runId, pageLanguageOf(context))
  })

  api.signedInWithWait('POST', `${CHART_AGENT_ROOT}/turns/:turn{[^/]+:toWorkflow}`, async (call) => {
    const { context, params, session } = call
    const turn = agent.read(session.userId, params['turn']!.slice(0, -':toWorkflow'.length))
    // It knows names as the agent does, whose code loads with the first question.
    const { draftOfTurn } = await import('./draftOfTurn.ts')
    const draft = draftOfTurn(turn, catalogue(), pageLanguageOf(context))
    return () => draft
  })

  // Writes `{"items":[...]}` with one piece per canvas. The separator is what has to stand before
  // the next one: the opening at first, then a comma. Two canvases give `{"items":[A`, then `,B`,
  // then `]}`. If none was written, the separator is still the opening, and the last line yields
  // the complete empty list.
  function* writeCanvases(call: SignedInCall, stored: StoredCanvases): Generator<JsonPiece> {
    // Read once for the whole list and passed along, since describeCanvas would otherwise read the
    // watch groups again for each canvas.
    const groupIds = groupIdsOf(call)
    let separator = '{"items":['
    for (const id of stored.ids()) {
      const canvas = stored.find(id)
      // It may have been deleted since the reply began.
      if (!canvas) continue
      yield separator + JSON.stringify(describeCanvas(call, id, canvas, groupIds))
      separator = ','
    }
    yield separator === ',' ? ']}' : '{"items":[]}'
  }

  function describeCanvas(
    call: SignedInCall,
    id: string,
    canvas: StoredCanvas,
    groupIds = groupIdsOf(call),
  ): ReviewCanvas {
    const language = pageLanguageOf(call.context)
    // Takes the first run of the list, or null if the canvas has never been run.
    const [lastRun = null] = canvases.listRuns(call.session.userId, id, language)
    // Problems are worked out for each reply and not stored, because they depend on the watch
    // groups as they are now and on the language of the page.
    return { ...canvas, id, problems: findProblems(canvas.blocks, { language, groupIds }), lastRun }
  }
}

function canvasesOf({ docs, context }: SignedInCall): StoredCanvases {
  return new StoredCanvases(docs, pageLanguageOf(context))
}

function groupIdsOf({ docs }: SignedInCall): ReadonlySet<string> {
  return new Set(readWatchGroups(docs).map(({ id }) => id))
}

/**
 * Only a canvas made from a preset keeps a presetId. For a blank one or a draft it is null, even
 * if the body names a preset.
 */
function readNewCanvas({ body }: SignedInCall, language: Language): Omit<StoredCanvas, 'version'> {
  const source = readChoice('source', body['source'], ['blank', 'preset', 'draft'])
  if (source === 'blank') return { ...blankDraft(language), presetId: null }
  if (source === 'draft') return { ...readDraft(readRecord('draft', body['draft'])), presetId: null }
  const preset = PRESETS.find(({ id }) => id === body['presetId'])
  // An unknown preset is answered as not found, not as bad input.
  if (!preset) throw new Failure('REVIEW_WORKFLOW_NOT_FOUND')
  return { ...draftOfPreset(preset, language), presetId: preset.id }
}

function readDraft({ name, blocks }: Record<string, unknown>): CanvasDraft {
  const given = readText('name', name)
  // A name of exactly the limit passes, and so does an empty one.
  if (countRunes(given) > CANVAS_LIMITS.name) throw badInput()
  return { name: given, blocks: readBlocks(blocks) }
}

function readBlocks(value: unknown): CanvasBlock[] {
  const blocks = readCanvasBlocks(value)
  // An empty list is truthy and passes, so a canvas without blocks can be saved. The run route is
  // what refuses it.
  if (!blocks) throw badInput()
  return blocks
}

function badInput(problems: CanvasProblem[] = []): Failure {
  return refusal('REVIEW_WORKFLOW_BAD_INPUT', { problems })
}

function refusal(
  code: 'REVIEW_WORKFLOW_CONFLICT' | 'REVIEW_WORKFLOW_BAD_INPUT',
  details: CanvasFailureDetails,
): Failure {
  return new Failure(code, { details: { ...details } })
}
