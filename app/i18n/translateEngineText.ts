// The script engine writes most of its messages in simplified Chinese. The Chinese catalogue of `scriptingUi.phrases`
// holds those phrases exactly as the engine writes them, with placeholders where it puts in a name or a number.
import chinesePhrases from '#locales/scriptingUi/phrases/zh-CN.ts'
import type { Locale } from './locale.ts'

const IDEOGRAPH = /[\u3400-\u9fff]/
const PLACEHOLDER = /\{(\w+)\}/g

/** Longest first, because a short phrase may be part of a longer one. */
const PHRASES = Object.entries(chinesePhrases)
  .toSorted(([, a], [, b]) => b.length - a.length)
  .map(([name, phrase]) => ({
    name: name as keyof typeof chinesePhrases,
    pattern: new RegExp(phrase.replace(/[.*+?^$()|[\]\\]/g, '\\$&').replace(PLACEHOLDER, '(?<$1>.{1,300}?)'), 'g'),
  }))

/** `write` returns a phrase in the wanted language, with the values in the places of its placeholders. */
export function translateEngineText(
  text: string,
  locale: Locale,
  write: (name: keyof typeof chinesePhrases, values: Record<string, string>) => string,
): string {
  if (locale === 'zh-CN' || !IDEOGRAPH.test(text)) return text
  let translated = text
  for (const { name, pattern } of PHRASES) {
    translated = translated.replace(pattern, (...match) => {
      const groups = match.at(-1)
      return write(name, typeof groups === 'object' ? groups : {})
    })
  }
  if (locale === 'en' || locale === 'ko') translated = translated.replaceAll('）', ')')
  return translated.replace(/\s{2,}/g, ' ').trim()
}
