// Small records of this device: which questions come again and again, and how often the user was asked for an opinion.
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

const REPEATS_KEY = 'agent-question-repeats'
const INVITES_KEY = 'agent-feedback-invites'
const HINT_AT = 3
const MAX_TURNS = 10
const MAX_QUESTIONS = 100
const INVITES_PER_DAY = 1
/** Nobody remembers an older answer well enough. */
export const INVITE_AGE_MS = DAY_MS / 24

/** How often a question has come, at the turn where that is worth a hint. Undefined at every other one. */
export function recordSkillRepeat(skillText: string, turnId: string): number | undefined {
  const key = skillText.trim().toLowerCase()
  if (!key || !turnId) return undefined
  const { [key]: known, ...others } = fieldsOf(readStoredJson(REPEATS_KEY))
  const { turns: stored, hintTurn: hinted } = fieldsOf(known)
  const before = asStringList(stored)
  const turns = before.includes(turnId) ? before : [...before, turnId].slice(-MAX_TURNS)
  const hintTurn = hinted ?? (turns.length >= HINT_AT ? turnId : undefined)
  if (turns !== before || hintTurn !== hinted) {
    const kept = Object.entries(others).slice(1 - MAX_QUESTIONS)
    writeStoredJson(REPEATS_KEY, Object.fromEntries([...kept, [key, { turns, hintTurn }]]))
  }
  return hintTurn === turnId ? turns.length : undefined
}

/** Whether the user may be asked what they think of an answer. That is granted once a day. */
export function claimFeedbackInvite(turnId: string, now = new Date()): boolean {
  const day = [now.getFullYear(), now.getMonth() + 1, now.getDate()].join('-')
  const stored = fieldsOf(readStoredJson(INVITES_KEY))
  const turns = stored['day'] === day ? asStringList(stored['turns']) : []
  if (turns.includes(turnId) || turns.length >= INVITES_PER_DAY) return false
  writeStoredJson(INVITES_KEY, { day, turns: [...turns, turnId] })
  return true
}
