import { getLocale, t } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { SKILL_LIMITS } from '#packages/core/wire/communitySkills.ts'

export const MAX_STEPS = 12
const MIN_PRESET_BEGINNING = 4
const STEP_NUMBER = /^\s*\d+[.)、．]\s*/

/** Skills are stored and shared with the token of the language that they were written in. */
const SLOT_TOKENS: Record<Locale, string> = {
  'zh-CN': '【标的】',
  'zh-TW': '【標的】',
  en: '[instrument]',
  ja: '【銘柄】',
  ko: '[종목]',
}
/** A mention of which nobody knows the name. Only in scripts with spaces between words does it end with its word. */
const UNKNOWN_MENTION = String.raw`@[A-Za-z\d]+(?:[&.-][A-Za-z\d]+)*`

/** Stands for the instrument that a skill is used on. */
export const slotToken = () => SLOT_TOKENS[getLocale()]

/** A text in steps has each on a line with its number. */
export function splitSteps(text: string): string[] {
  const steps = text.split('\n').map((line) => line.replace(STEP_NUMBER, '').trim())
  return steps.filter(Boolean)
}

export function joinSteps(steps: readonly string[]): string {
  const filled = steps.map((step) => step.trim()).filter(Boolean)
  return filled.length > 1 ? filled.map((step, index) => `${index + 1}. ${step}`).join('\n') : (filled[0] ?? '')
}

export function isInSteps(text: string): boolean {
  const lines = text.split('\n').filter((line) => line.trim())
  return lines.length > 1 && lines.length <= MAX_STEPS && lines.every((line) => STEP_NUMBER.test(line))
}

/** Puts the instrument where the skill leaves it open. */
export function fillSkill(text: string, instrument: string): string {
  return Object.values(SLOT_TOKENS).reduce((filled, token) => filled.replaceAll(token, instrument), text)
}

/**
 * Makes a question reusable: the first instrument that it names gives way to the slot, wherever it is named. Others stay,
 * or a comparison would compare an instrument with itself. Each instrument comes with all its names. `otherNames` are of
 * what else may be mentioned, such as scripts.
 */
export function skillTextFromQuestion(
  question: string,
  instruments: readonly (readonly string[])[],
  otherNames: readonly string[] = [],
): string {
  const slot = slotToken()
  const named = new Map<string, unknown>()
  for (const names of instruments) {
    for (const name of names) if (Array.from(name.trim()).length >= 2) named.set(name.trim().toLowerCase(), names)
  }
  // An alert may be named after its instrument.
  const others = otherNames.map((name) => name.trim().toLowerCase()).filter((name) => name && !named.has(name))
  const mentioned = new Set(others.map((name) => `@${name}`))
  const known = [...named.keys(), ...mentioned].toSorted((a, b) => b.length - a.length).map(patternOf)
  let first: unknown
  const text = question.trim().replaceAll(new RegExp([...known, UNKNOWN_MENTION].join('|'), 'gi'), (found) => {
    if (mentioned.has(found.toLowerCase())) return found
    const name = found.replace('@', '')
    const instrument = named.get(name.toLowerCase()) ?? name.toLowerCase()
    first ??= instrument
    return instrument === first ? slot : name
  })
  const escaped = escapePattern(slot)
  const filled = text.replaceAll(new RegExp(String.raw`${escaped}(?:\s*[(（]\s*${escaped}\s*[)）])+`, 'g'), slot)
  const isOdd =
    new RegExp(String.raw`[^\s(（]\s*[(（]\s*${escaped}\s*[)）]`).test(filled) ||
    new RegExp(String.raw`${escaped}\s*[(（][^)）]*[)）]`).test(filled)
  return cut(isOdd ? question.trim() : filled)
}

function patternOf(name: string): string {
  const isWord = /^[A-Za-z\d.]+$/.test(name)
  return isWord ? String.raw`(?<![A-Za-z\d])@?${escapePattern(name)}(?![A-Za-z\d])` : `@?${escapePattern(name)}`
}

function escapePattern(text: string): string {
  return text.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`)
}

/** The questions of the panel's own buttons are no skills. */
export function isPresetQuestion(question: string): boolean {
  const text = question.trim()
  if (text === t('chartAgentStructure.presetQuestion') || text === t('agentCards.checkup.question')) return true
  const beginning = t('agentCards.checkup.questionGroup', { name: '\0' }).split('\0')[0]!.trim()
  return Array.from(beginning).length >= MIN_PRESET_BEGINNING && text.startsWith(beginning)
}

function cut(text: string): string {
  return cutText(text, SKILL_LIMITS.text)
}
