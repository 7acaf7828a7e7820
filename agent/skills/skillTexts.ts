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
const UNKNOWN_MENTION = /@[A-Za-z\d]+(?:[&.-][A-Za-z\d]+)*/g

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

/** Makes a question reusable: the instruments that it names give way to the slot. */
export function skillTextFromQuestion(question: string, names: readonly string[]): string {
  const slot = slotToken()
  const fallback = cut(question.trim())
  let text = question.trim()
  const known = [...new Set(names.map((name) => name.trim()))].filter((name) => Array.from(name).length >= 2)
  for (const name of known.toSorted((a, b) => b.length - a.length)) {
    const pattern = name.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`)
    const isWord = /^[A-Za-z\d.]+$/.test(name)
    text = text.replaceAll(
      new RegExp(isWord ? `(?<![A-Za-z\\d])@?${pattern}(?![A-Za-z\\d])` : `@?${pattern}`, 'gi'),
      slot,
    )
  }
  text = text.replaceAll(UNKNOWN_MENTION, slot)
  const escaped = slot.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`)
  text = text.replaceAll(new RegExp(String.raw`${escaped}(?:\s*[(（]\s*${escaped}\s*[)）])+`, 'g'), slot)
  const isOdd =
    new RegExp(String.raw`[^\s(（]\s*[(（]\s*${escaped}\s*[)）]`).test(text) ||
    new RegExp(String.raw`${escaped}\s*[(（][^)）]*[)）]`).test(text)
  return isOdd ? fallback : cut(text)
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
