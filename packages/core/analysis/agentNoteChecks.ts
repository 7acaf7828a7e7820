// The agent's notes come from the service and from storage. A chart is given only notes that pass here, and the service
// refuses to write any other.
import { turnIdOfShape } from '#packages/core/agent/actions/agentLayer.ts'
import { INDICATOR_META_MAP, INDICATOR_OUTPUT_LINE_NAMES } from '#packages/core/indicators/indicatorMeta.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isText, isWithinLength } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isWhole } from '#packages/core/wire/contract.ts'
import type { AgentIndicatorNote, AgentNoteTarget } from './agentNotes.ts'
import { NOTE_LINES, VOLUME_NOTE_LINE } from './noteLines.ts'

/** Notes about one panel, as an answer gives them. */
export interface IndicatorNoteEvidence {
  kind: 'indicator_note'
  /** What the notes rest on, where the answer says so. */
  evidenceId?: string
  target: AgentNoteTarget
  notes: AgentIndicatorNote[]
}

export const MAX_AGENT_NOTES = 8
const AGENT_NOTE_TONES = ['bullish', 'bearish', 'neutral'] as const

type NoteKind = AgentIndicatorNote['kind']
type NoteField = Exclude<keyof AgentIndicatorNote, 'id' | 'kind' | 'tone' | 'text'>

/** `fields` are all required, and others are refused. More notes of a kind, or longer texts, would cover the panel. */
const KINDS: Record<NoteKind, { fields: readonly NoteField[]; textLength: number; most: number }> = {
  point: { fields: ['timeMs', 'line', 'value'], textLength: 16, most: 6 },
  hline: { fields: ['value'], textLength: 24, most: 4 },
  zone: { fields: ['value', 'toValue'], textLength: 24, most: 2 },
  span: { fields: ['timeMs', 'toMs'], textLength: 24, most: 3 },
}

const PARAM_LIMITS = { entries: 16, keyLength: 40, textLength: 64, listLength: 10 }
const MAX_NAME_LENGTH = 100

/** The volume tells how much was traded, never by whom. A note that names a buyer or a seller would be made up. */
const NAMES_A_TRADER =
  /主力|庄家|莊家|机构|機構|散户|散戶|大口|機関|個人投資|세력|기관|개인|main force|institution|retail|smart money|whale/i

export function isValidAgentNotePane(target: unknown): target is AgentNoteTarget {
  if (!isPlainRecord(target)) return false
  const { pane, indicatorId, instanceId, params, ...others } = target
  if (Object.keys(others).length > 0) return false
  if (pane === 'volume') return [indicatorId, instanceId, params].every((field) => field === undefined)
  return (
    pane === 'indicator' &&
    isText(indicatorId) &&
    INDICATOR_META_MAP.has(indicatorId) &&
    (instanceId === undefined || isName(instanceId)) &&
    (params === undefined || isParams(params))
  )
}

/** `target` must have passed its own check. */
export function isValidAgentIndicatorNote(note: unknown, target: AgentNoteTarget): note is AgentIndicatorNote {
  if (!isPlainRecord(note)) return false
  const { id, kind, tone, text, ...given } = note as Partial<AgentIndicatorNote>
  const rule = isText(kind) && Object.hasOwn(KINDS, kind) ? KINDS[kind] : undefined
  if (!rule || turnIdOfShape(id) === undefined) return false
  if (tone !== undefined && !AGENT_NOTE_TONES.includes(tone as (typeof AGENT_NOTE_TONES)[number])) return false
  if (text === undefined ? kind === 'point' : !isNoteText(text, rule.textLength, target)) return false
  const names = Object.keys(given)
  if (names.length !== rule.fields.length || !rule.fields.every((name) => names.includes(name))) return false

  const { timeMs, toMs, value, toValue, line } = given
  return (
    (timeMs === undefined || isWhole(timeMs, 1)) &&
    (toMs === undefined || isWhole(toMs, timeMs! + 1)) &&
    (value === undefined || isFiniteNumber(value)) &&
    (toValue === undefined || (isFiniteNumber(toValue) && toValue > value!)) &&
    (line === undefined || noteLinesOf(target).includes(line))
  )
}

export function isValidIndicatorNoteEvidence(item: unknown): item is IndicatorNoteEvidence {
  if (!isPlainRecord(item)) return false
  const { kind, evidenceId, target, notes, ...others } = item
  if (Object.keys(others).length > 0 || kind !== 'indicator_note') return false
  if (evidenceId !== undefined && !isName(evidenceId)) return false
  if (!isValidAgentNotePane(target) || !Array.isArray(notes)) return false
  if (notes.length === 0 || notes.length > MAX_AGENT_NOTES) return false
  if (!notes.every((note) => isValidAgentIndicatorNote(note, target))) return false
  const hasRoom = Object.entries(KINDS).every(
    ([name, { most }]) => notes.filter((each) => each.kind === name).length <= most,
  )
  return hasRoom && new Set(notes.map(({ id }) => id)).size === notes.length
}

/** The output lines of a panel on which a point can sit. Stored notes may name them as the legend does. */
function noteLinesOf({ pane, indicatorId = '' }: AgentNoteTarget): readonly string[] {
  if (pane === 'volume') return [VOLUME_NOTE_LINE]
  return [...Object.values(NOTE_LINES[indicatorId] ?? {}), ...(INDICATOR_OUTPUT_LINE_NAMES.get(indicatorId) ?? [])]
}

function isNoteText(text: unknown, maxLength: number, { pane }: AgentNoteTarget): boolean {
  return (
    isText(text) &&
    text.trim() !== '' &&
    isWithinLength(text, maxLength) &&
    !(pane === 'volume' && NAMES_A_TRADER.test(text))
  )
}

function isName(value: unknown): value is string {
  return isText(value) && value !== '' && isWithinLength(value, MAX_NAME_LENGTH)
}

function isParams(value: unknown): boolean {
  if (!isPlainRecord(value)) return false
  const entries = Object.entries(value)
  return (
    entries.length <= PARAM_LIMITS.entries &&
    entries.every(([key, param]) => isWithinLength(key, PARAM_LIMITS.keyLength) && isParamValue(param))
  )
}

function isParamValue(value: unknown): boolean {
  if (Array.isArray(value)) return value.length <= PARAM_LIMITS.listLength && value.every(isFiniteNumber)
  if (isText(value)) return isWithinLength(value, PARAM_LIMITS.textLength)
  return typeof value === 'boolean' || isFiniteNumber(value)
}
