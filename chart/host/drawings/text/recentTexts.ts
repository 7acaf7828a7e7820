// What the user last wrote on each kind of drawing. The properties panel offers it for a new one.
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { HABIT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

const KEY = HABIT_KEYS.drawingTexts
const MAX_TEXTS = 3
const MAX_TEXT_LENGTH = 200
const SUMMARY_LENGTH = 20

export function recentTextsOf(type: string): string[] {
  return asStringList(fieldsOf(readStoredJson(KEY))[type])
}

export function rememberText(type: string, typed: string): void {
  const text = typed.trim()
  if (!text || text.length > MAX_TEXT_LENGTH) return
  const texts = [text, ...recentTextsOf(type).filter((other) => other !== text)].slice(0, MAX_TEXTS)
  writeStoredJson(KEY, { ...fieldsOf(readStoredJson(KEY)), [type]: texts })
}

export function summarizeText(text: string): string {
  return text.trim().split('\n')[0]!.trim().slice(0, SUMMARY_LENGTH)
}
