/*
 * Turns the raw body of a request into a `TurnRequest` or refuses it with a `Failure`.
 * `readTurnRequest` measures the body first, then `readFields` hands each field to a small reader.
 * These readers report a bad value by throwing `InvalidField`, which a single catch turns into the
 * failure that the page gets. Workspace fields are the exception: one that its guard rejects is
 * dropped without a refusal. The question is kept as typed, and `plainQuestion` derives the form
 * for reading separately. Nothing here keeps state between requests.
 */
import { checkSpec } from './screener/checkSpec.ts'
import { findLanguage } from '#local-services/operations/api/languages.ts'
import {
  readChoice,
  readList,
  readRecord,
  readText,
  readTexts,
  readWhole,
  type Body,
} from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { isAgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { isClientResearchOf, type ClientResearchSnapshot } from '#packages/core/agent/clientResearch.ts'
import { DEFAULT_INPUT_LIMITS, TURN_PRESETS } from '#packages/core/agent/contract.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import {
  ENTRY_KINDS,
  TURN_ORIGINS,
  type AgentEntry,
  type Attachment,
  type DirectAction,
  type EntryData,
  type Mention,
  type PineFix,
  type StructureChoice,
  type TurnMode,
  type TurnRequest,
} from '#packages/core/agent/TurnRequest.ts'
import { areValidAttachments } from '#packages/core/agent/validateAgentTurn.ts'
import {
  isAgentChartDisplay,
  isAgentIndicators,
  isAgentLayout,
  isAgentReplay,
  isAgentTimeframes,
  isClientSettings,
  isDrawingCompositions,
  isUserDrawingsSnapshot,
} from '#packages/core/agent/workspaceState.ts'
import type { Guard } from '#packages/core/records/guards.ts'
import { withPlainWidth, withSingleBlanks } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

const LIMITS = DEFAULT_INPUT_LIMITS
/** The page fits its request to the limit, and its stream client adds a field after that. */
const ADDED_BYTES = 1024

/** A picture may take as much room in a model's memory as some pages of text. */
export const MAX_IMAGES = 4

/** Only a language model can write scripts. */
export function allowedModes({ hasModel }: { hasModel: boolean }): TurnMode[] {
  // Without a model, the list is just `auto`, `pine_run` and `mark_key_levels`. `readFields`
  // compares the mode of a request with such a list.
  return [...(hasModel ? (['pine_indicator', 'pine_strategy'] as const) : []), 'auto', 'pine_run', 'mark_key_levels']
}

/**
 * The keys serve both as names in the body and as names in the `TurnRequest`, so a new entry is
 * all that `readWorkspace` needs to read another field. `satisfies` makes the compiler refuse a
 * key that `TurnRequest` lacks, and still keeps the exact keys for the return type of
 * `readWorkspace`.
 */
const WORKSPACE_CHECKS = {
  indicators: isAgentIndicators,
  layout: isAgentLayout,
  chartDisplay: isAgentChartDisplay,
  customTimeframes: isAgentTimeframes,
  replay: isAgentReplay,
  userDrawings: isUserDrawingsSnapshot,
  clientSettings: isClientSettings,
  drawingCompositions: isDrawingCompositions,
} satisfies { [Field in keyof TurnRequest]?: Guard<NonNullable<TurnRequest[Field]>> }

/**
 * Takes any version of UUID, in small or capital letters: only the grouping 8-4-4-4-12 of hex
 * digits counts.
 */
const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i
const MAX_INSTRUMENT_ID_LENGTH = 191

/**
 * Checks a whole request before anything is stored. What the service doesn't use yet is left out, so nothing further in
 * reads a field that nobody has checked.
 */
export function readTurnRequest(body: Body, modes: readonly TurnMode[]): TurnRequest {
  // Counts UTF-8 bytes of the body written as JSON again, not characters: a Chinese character
  // takes 3. Blanks between the fields as they were sent don't count. A body of exactly the limit
  // plus 1024 bytes still passes.
  if (Buffer.byteLength(JSON.stringify(body)) > LIMITS.maxRequestBytes + ADDED_BYTES) {
    throw new Failure('CHART_AGENT_REQUEST_TOO_LARGE')
  }
  try {
    return readFields(body, modes)
  } catch (error) {
    // Only `InvalidField` is translated. Anything else goes on as it is, so the failure from
    // `readClientResearch` keeps its own code.
    if (!(error instanceof InvalidField)) throw error
    throw new Failure('CHART_AGENT_INVALID_REQUEST', { details: { field: error.field, rule: error.message } })
  }
}

export function readIdempotencyKey(value: unknown): string {
  return readUuid('idempotencyKey', value)
}

/**
 * Letter case stays as sent, so the same UUID in capitals is a different string to code that
 * compares the two.
 */
function readUuid(field: string, value: unknown): string {
  const text = readText(field, value)
  if (!UUID.test(text)) throw new InvalidField(field, 'must be a UUID')
  return text
}

function readFields(body: Body, modes: readonly TurnMode[]): TurnRequest {
  // Read ahead of the other fields, because `readClientResearch` at the end needs the checked
  // context.
  const context = readContext(body['context'])
  // Only the fields listed here get into the result, and those left undefined lose their key
  // altogether. They are read in this order, so the first bad one is the one reported. `checkSpec`
  // gets its language from the raw body: a missing `responseLanguage` becomes the text
  // "undefined", and English steps in when `findLanguage` finds nothing for it.
  return withoutUndefined({
    idempotencyKey: readIdempotencyKey(body['idempotencyKey']),
    mode: readChoice('mode', body['mode'], modes),
    question: readQuestion(body['question']),
    context,
    thinking: readChoice('thinking', body['thinking'], ['on', 'off']),
    clientVersion: readText('clientVersion', body['clientVersion']),
    attachments: optional(body['attachments'], readAttachments),
    conversationId: optional(body['conversationId'], (value) => readText('conversationId', value)),
    projectId: optional(body['projectId'], (value) => readText('projectId', value)),
    origin: optional(body['origin'], (value) => readChoice('origin', value, TURN_ORIGINS)),
    responseLanguage: optional(body['responseLanguage'], (value) => readText('responseLanguage', value)),
    presetTarget: optional(body['presetTarget'], readTarget),
    mentions: optional(body['mentions'], readMentions),
    entry: optional(body['entry'], readEntry),
    preset: optional(body['preset'], (value) => readChoice('preset', value, Object.values(TURN_PRESETS))),
    structure: optional(body['structure'], readStructure),
    checkupGroupId: optional(body['checkupGroupId'], (value) => readText('checkupGroupId', value)),
    modelId: optional(body['modelId'], (value) => readText('modelId', value)),
    directAction: optional(body['directAction'], readDirectAction),
    sourceTurnId: optional(body['sourceTurnId'], (value) => readUuid('sourceTurnId', value)),
    refineDraftId: optional(body['refineDraftId'], (value) => readUuid('refineDraftId', value)),
    pineFix: optional(body['pineFix'], readPineFix),
    pineDraftTurnId: optional(body['pineDraftTurnId'], (value) => readUuid('pineDraftTurnId', value)),
    pineRunTarget: optional(body['pineRunTarget'], (value) => readChoice('pineRunTarget', value, ['editor'])),
    screenSpec: optional(body['screenSpec'], (value) =>
      checkSpec(value, findLanguage(String(body['responseLanguage'])) ?? 'en'),
    ),
    ...readWorkspace(body),
    clientResearch: optional(body['clientResearch'], (value) => readClientResearch(value, context)),
  })
}

function readQuestion(value: unknown): string {
  // `Infinity` leaves the length to the check below, which counts in another way.
  const question = readText('question', value, Infinity)
  // Counts code points, so an emoji such as 😀 is 1 here, though its `length` is 2.
  const length = Array.from(question).length
  // Trimming only tests for a blank question. The text that is returned keeps its outer blanks.
  if (question.trim() && length <= LIMITS.maxQuestionChars) return question
  throw new InvalidField('question', `must have 1 to ${LIMITS.maxQuestionChars} characters`)
}

function readContext(value: unknown): TurnRequest['context'] {
  // Null is a value of its own here and stays in the request, since `withoutUndefined` is about
  // undefined fields.
  if (value === null || isAgentChartContext(value)) return value
  throw new InvalidField('context', 'must be null or the state of a chart')
}

/** The page asks again without it, so one that is refused costs no answer. */
function readClientResearch(value: unknown, context: TurnRequest['context']): ClientResearchSnapshot {
  // The snapshot is judged together with the context of the same request, not by its form alone.
  if (isClientResearchOf(context, value)) return value
  throw new Failure('CHART_AGENT_CLIENT_RESEARCH_INVALID')
}

function readAttachments(value: unknown): Attachment[] {
  const attachments = readList('attachments', value, MAX_IMAGES)
  // Copies the key alone, so whatever else the page sent with a picture goes no further.
  if (areValidAttachments(attachments)) return attachments.map(({ objectKey }) => ({ objectKey }))
  throw new InvalidField('attachments', 'must name images that the user has uploaded')
}

function readTarget(value: unknown): { instrumentId: string } {
  const { instrumentId } = readRecord('presetTarget', value)
  return { instrumentId: readText('presetTarget.instrumentId', instrumentId, MAX_INSTRUMENT_ID_LENGTH) }
}

function readDirectAction(value: unknown): DirectAction {
  const { kind, turnId, evidenceId, levelRef } = readRecord('directAction', value)
  return {
    kind: readChoice('directAction.kind', kind, ['price_alert']),
    turnId: readUuid('directAction.turnId', turnId),
    evidenceId: readText('directAction.evidenceId', evidenceId),
    levelRef: readWhole('directAction.levelRef', levelRef) ?? 0,
  }
}

function readMentions(value: unknown): Mention[] {
  // The labels carry no index, so a refusal tells which field is wrong but not in which mention.
  return readList('mentions', value, AGENT_SCHEMA_LIMITS.TurnRequest.mentions.maxItems).map((item) => {
    const { kind, id, name } = readRecord('Each mention', item)
    return {
      kind: readChoice('mentions.kind', kind, ['instrument', 'script', 'alert']),
      id: readText('mentions.id', id),
      name: readText('mentions.name', name, AGENT_SCHEMA_LIMITS.Mention.name.maxLength * 2),
    }
  })
}

function readEntry(value: unknown): AgentEntry {
  const { scene, intent, dispatch, key, data } = readRecord('entry', value)
  return withoutUndefined({
    scene: readText('entry.scene', scene),
    intent: readText('entry.intent', intent),
    dispatch: readChoice('entry.dispatch', dispatch, ['fill', 'direct']),
    key: optional(key, (text) => readText('entry.key', text)),
    data: optional(data, readEntryData),
  })
}

function readStructure(value: unknown): StructureChoice {
  const { selected, primary } = readRecord('structure', value)
  return { selected: readTexts('structure.selected', selected, 8), primary: readText('structure.primary', primary) }
}

function readPineFix(value: unknown): PineFix {
  // The default covers only a missing list. The result has `errors` either way, if need be an
  // empty one.
  const { entryScript, draftTurnId, errors = [] } = readRecord('pineFix', value)
  const { maxItems, items } = AGENT_SCHEMA_LIMITS.TurnRequest.pineFix.properties.errors
  return withoutUndefined({
    entryScript: entryScript === true ? entryScript : undefined,
    draftTurnId: optional(draftTurnId, (id) => readUuid('pineFix.draftTurnId', id)),
    errors: readList('pineFix.errors', errors, maxItems).map((item) => {
      const { line, column, message } = readRecord('Each error', item)
      return withoutUndefined({
        line: readWhole('pineFix.errors.line', line),
        column: readWhole('pineFix.errors.column', column),
        message: readText('pineFix.errors.message', message, items.properties.message.maxLength * 2),
      })
    }),
  })
}

function readEntryData(value: unknown): EntryData {
  const data = readRecord('entry.data', value)
  // `kind` has to follow the spread, so that the checked value replaces the raw one. The other
  // fields are passed on as they came.
  return { ...data, kind: readChoice('entry.data.kind', data['kind'], ENTRY_KINDS) }
}

/** What a page tells of its workspace in another form than this service knows is left out: it only helps an answer. */
function readWorkspace(body: Body): Pick<TurnRequest, keyof typeof WORKSPACE_CHECKS> {
  // Each field is judged alone: with good `indicators` and a malformed `layout`, the result is
  // `indicators` only, and the turn goes on.
  const known = Object.entries(WORKSPACE_CHECKS).filter(([field, isKnown]) => isKnown(body[field]))
  return Object.fromEntries(known.map(([field]) => [field, body[field]]))
}

function optional<Value>(value: unknown, read: (value: unknown) => Value): Value | undefined {
  // Only undefined means absent. A null reaches the reader, which decides about it as about any
  // other value.
  return value === undefined ? undefined : read(value)
}

/**
 * Many patterns would try it from each of its places. Shorter runs stay, as the indentation of a script does, and since
 * changes quote the question as it was typed.
 */
const LONG_BLANK = /\s{100,}/g

/** What is read of a question. In its usual width a single character may become 18, so it is cut to its limit again. */
export function plainQuestion(question: string): string {
  // The order matters. Widening can lengthen the text and shortening blanks changes it again, so
  // the cut comes last; made earlier, it wouldn't bound the result. It also lets words behind a
  // long run of blanks fit in. A run of 99 blanks stays, one of 100 goes to `withSingleBlanks`.
  return withPlainWidth(question).replaceAll(LONG_BLANK, withSingleBlanks).slice(0, LIMITS.maxQuestionChars)
}
