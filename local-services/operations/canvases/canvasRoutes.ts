import { readChoice, readRecord, readText, readWhole } from '#local-services/http/readRequest.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure, pageLanguageOf } from '#local-services/operations/api/failures.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { CANVAS_LIMITS, countRunes, type CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import { readCanvasBlocks } from '#packages/core/canvas/readCanvasBlocks.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { REVIEW_CANVASES_ROOT as ROOT, type CanvasFailureDetails } from '#packages/core/wire/reviewCanvases.ts'
import { describeCatalog } from './catalogue/describeCatalog.ts'
import { findProblems } from './findProblems.ts'
import { describeLibrary } from './library/describeLibrary.ts'
import { blankDraft, draftOfPreset, PRESETS } from './library/presets.ts'
import { readWatchGroups } from './Member.ts'
import { StoredCanvases, type StoredCanvas } from './StoredCanvases.ts'

export function addCanvasRoutes(api: Api, { database }: Operations): void {
  api.signedIn('GET', ROOT, (call) => {
    const language = pageLanguageOf(call.context)
    const stored = new StoredCanvases(call.docs)
    // A GET is no transaction by itself.
    database.transaction(() =>
      stored.welcome(() => PRESETS.map((preset) => ({ ...draftOfPreset(preset, language), presetId: preset.id }))),
    )
    return { items: stored.list().map(({ id, canvas }) => describeCanvas(call, id, canvas)) }
  })

  api.signedIn('POST', ROOT, (call) => {
    const stored = new StoredCanvases(call.docs)
    const requestId = readText('requestId', call.body['requestId'])
    const id = stored.create(requestId, readNewCanvas(call, pageLanguageOf(call.context)))
    return describeCanvas(call, id, stored.get(id))
  })

  // These two stand before the route of a single canvas, which would take their names for an id.
  api.signedIn('GET', `${ROOT}/library`, ({ docs, context }) => describeLibrary(docs, pageLanguageOf(context)))
  api.signedIn('GET', `${ROOT}/catalog`, ({ context }) => describeCatalog(pageLanguageOf(context)))

  api.signedIn('GET', `${ROOT}/:id`, (call) => {
    const id = call.params['id']!
    return describeCanvas(call, id, new StoredCanvases(call.docs).get(id))
  })

  api.signedIn('PUT', `${ROOT}/:id`, (call) => {
    const id = call.params['id']!
    const stored = new StoredCanvases(call.docs)
    const draft = readDraft(call.body)
    const current = stored.get(id)
    if (readWhole('baseVersion', call.body['baseVersion']) !== current.version) {
      throw refusal('REVIEW_WORKFLOW_CONFLICT', { current: describeCanvas(call, id, current) })
    }
    stored.update(id, draft)
    return describeCanvas(call, id, stored.get(id))
  })

  api.signedIn('DELETE', `${ROOT}/:id`, ({ docs, params }) => new StoredCanvases(docs).remove(params['id']!))
}

function describeCanvas({ docs, context }: SignedInCall, id: string, canvas: StoredCanvas): ReviewCanvas {
  const groupIds = new Set(readWatchGroups(docs).map((group) => group.id))
  const [lastRun = null] = new StoredCanvases(docs).runsOf(id)
  const problems = findProblems(canvas.blocks, { language: pageLanguageOf(context), groupIds })
  return { ...canvas, id, problems, lastRun }
}

function readNewCanvas({ body }: SignedInCall, language: Language): Omit<StoredCanvas, 'version'> {
  const source = readChoice('source', body['source'], ['blank', 'preset', 'draft'])
  if (source === 'blank') return { ...blankDraft(language), presetId: null }
  if (source === 'draft') return { ...readDraft(readRecord('draft', body['draft'])), presetId: null }
  const preset = PRESETS.find(({ id }) => id === body['presetId'])
  if (!preset) throw new Failure('REVIEW_WORKFLOW_NOT_FOUND')
  return { ...draftOfPreset(preset, language), presetId: preset.id }
}

function readDraft({ name, blocks }: Record<string, unknown>): CanvasDraft {
  const read = readCanvasBlocks(blocks)
  const given = readText('name', name)
  if (!read || countRunes(given) > CANVAS_LIMITS.name) throw refusal('REVIEW_WORKFLOW_BAD_INPUT', { problems: [] })
  return { name: given, blocks: read }
}

function refusal(
  code: 'REVIEW_WORKFLOW_CONFLICT' | 'REVIEW_WORKFLOW_BAD_INPUT',
  details: CanvasFailureDetails,
): Failure {
  return new Failure(code, { details: { ...details } })
}
