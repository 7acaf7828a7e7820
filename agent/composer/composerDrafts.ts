// What was typed but not sent, in each conversation. It lasts until the tab closes, also through a reload.
import { tabStore } from '#app/platform/browserStores.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { Attachment, Mention } from '#packages/core/agent/TurnRequest.ts'
import { choiceOf, isFilledText, isText, isWithinLength, itemsOf, recordOf } from '#packages/core/records/guards.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

export interface ComposerDraft {
  question: string
  attachments: Attachment[]
  /** Absent when there are none. */
  mentions?: Mention[]
}

export type ComposerDrafts = ReadonlyMap<string, ComposerDraft>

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

/** Keeps the latest. Returns whether they were stored. */
export function saveComposerDrafts(userId: string, drafts: ComposerDrafts): boolean {
  const kept = [...drafts].filter(([, { question }]) => bytesOf(question) <= MAX_QUESTION_BYTES).slice(-MAX_DRAFTS)
  if (kept.length === 0) return tabStore.remove(keyOf(userId))
  return tabStore.set(keyOf(userId), JSON.stringify({ version: VERSION, drafts: kept }))
}

function readDraft(pair: unknown, version: number): [string, ComposerDraft] {
  const [key, value] = Array.isArray(pair) && pair.length === 2 ? (pair as unknown[]) : []
  const { question, attachments = [], mentions = [] } = version === 1 ? { question: value } : fieldsOf(value)
  const isValid =
    isFilledText(key) &&
    isWithinLength(key, MAX_KEY_LENGTH) &&
    isText(question) &&
    bytesOf(question) <= MAX_QUESTION_BYTES &&
    hasAttachments(attachments) &&
    hasMentions(mentions)
  if (!isValid) throw new Error('invalid draft')
  return [key, { question, attachments, ...(mentions.length > 0 && { mentions }) }]
}
