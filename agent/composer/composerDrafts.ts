// The questions that were begun, in each conversation. They last until the tab closes, also through a reload.
import { fitEntryData } from '#agent/asking/data/fitEntryData.ts'
import type { ComposedQuestion } from '#agent/sending/composedQuestion.ts'
import type { ComposerAdditions } from '#agent/sending/TurnSendRequest.ts'
import { tabStore } from '#app/platform/browserStores.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { TURN_MODES } from '#packages/core/agent/TurnRequest.ts'
import {
  choiceOf,
  isFilledText,
  isText,
  isWithinLength,
  itemsOf,
  optionalOf,
  recordOf,
} from '#packages/core/records/guards.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

/** What one conversation's composer held. */
export interface ComposerDraft extends ComposedQuestion {
  /** The project of a conversation that has no answer yet. The service doesn't know of it. */
  projectId?: string
}

const VERSION = 2
const MAX_DRAFTS = 50
const MAX_KEY_LENGTH = 128
const MAX_QUESTION_BYTES = 16 * 1024
const MAX_STORED = 512 * 1024

const keyOf = (userId: string) => `kestrune-chart-agent-drafts:${userId}`
const hasAttachments = itemsOf(recordOf({ objectKey: isFilledText }))
const hasMentions = itemsOf(
  recordOf({ kind: choiceOf({ enum: ['instrument', 'script', 'alert'] }), id: isFilledText, name: isFilledText }),
  AGENT_SCHEMA_LIMITS.TurnRequest.mentions,
)
/** Only the page itself writes here, so these fields tell a whole part from a damaged one. */
const hasParts = recordOf({
  mode: optionalOf(choiceOf({ enum: TURN_MODES })),
  refineDraftId: optionalOf(isText),
  prefill: optionalOf(recordOf({ prompt: isText })),
  entry: optionalOf(recordOf({ scene: isText, intent: isText, dispatch: isText, route: isText })),
  screenSpec: optionalOf(isRecord),
  off: optionalOf(itemsOf(isText)),
})
const hasProject = optionalOf(isFilledText)
const bytesOf = (text: string) => jsonBytes(text) - 2

/** Throws when the record is not whole: a part of it could be taken for all. */
export function loadComposerDrafts(userId: string): Map<string, ComposerDraft> {
  const text = tabStore.get(keyOf(userId))
  if (text === null) return new Map()
  if (text.length > MAX_STORED || bytesOf(text) > MAX_STORED) throw new Error('draft storage limit')
  const { version, drafts } = fieldsOf(parseJson(text))
  if ((version !== 1 && version !== VERSION) || !Array.isArray(drafts) || drafts.length > MAX_DRAFTS) {
    throw new Error('invalid drafts')
  }
  return new Map(drafts.map((pair) => readDraft(pair, version)))
}

/** Keeps the latest that there is room for. Returns whether they were stored. */
export function saveComposerDrafts(userId: string, drafts: ReadonlyMap<string, ComposerDraft>): boolean {
  const kept = [...drafts]
    .filter(([, { question }]) => bytesOf(question) <= MAX_QUESTION_BYTES)
    .slice(-MAX_DRAFTS)
    .map(([key, draft]) => [key, writeDraft(draft)])
  let text = JSON.stringify({ version: VERSION, drafts: kept })
  while (bytesOf(text) > MAX_STORED) {
    kept.shift()
    text = JSON.stringify({ version: VERSION, drafts: kept })
  }
  return kept.length === 0 ? tabStore.remove(keyOf(userId)) : tabStore.set(keyOf(userId), text)
}

function writeDraft({ question, additions, projectId }: ComposerDraft): object {
  const { entry, off, ...others } = additions
  // Another screen may tell more than a question can take.
  const data = entry?.data && fitEntryData(entry.data)
  return { question, projectId, ...others, ...(entry && { entry: { ...entry, data } }), off: [...off] }
}

function readDraft(pair: unknown, version: number): [string, ComposerDraft] {
  const [key, value] = Array.isArray(pair) && pair.length === 2 ? (pair as unknown[]) : []
  const { question, projectId, ...others } = version === 1 ? { question: value } : fieldsOf(value)
  const { attachments = [], mentions = [], off = [], ...parts } = others
  const isValid =
    isFilledText(key) &&
    isWithinLength(key, MAX_KEY_LENGTH) &&
    isText(question) &&
    hasProject(projectId) &&
    bytesOf(question) <= MAX_QUESTION_BYTES &&
    hasAttachments(attachments) &&
    hasMentions(mentions) &&
    hasParts({ ...parts, off })
  if (!isValid) throw new Error('invalid draft')
  const additions = { mode: 'auto', ...parts, attachments, mentions, off: new Set(off as string[]) }
  return [key, { question, additions: additions as ComposerAdditions, ...(projectId && { projectId }) }]
}
