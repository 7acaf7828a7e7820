import { getLocale, t } from '#app/i18n/i18n.ts'
import { CHANLUN_PHRASES } from './chanLunPhrases.ts'

/** Longest first, so that a phrase is replaced before any shorter one that it contains. */
const CHANLUN_TEXT_PHRASES = Object.entries(CHANLUN_PHRASES)
  .map(([name, phrase]) => ({ phrase, key: `chartMisc.chanlunText.${name}` }))
  .toSorted((a, b) => b.phrase.length - a.phrase.length)

/** Turns an explanation, which the engine writes in simplified Chinese, into the interface language. */
export function localizeChanLunText(text: string): string {
  if (getLocale() === 'zh-CN' || !/[\u3400-\u9fff]/.test(text)) return text
  // One pass, so that a Japanese or traditional Chinese translation is not matched again by a shorter phrase.
  let translated = ''
  for (let at = 0; at < text.length;) {
    const match = CHANLUN_TEXT_PHRASES.find(({ phrase }) => text.startsWith(phrase, at))
    translated += match ? t(match.key) : text[at]
    at += match?.phrase.length ?? 1
  }
  return translated
    .replace(/(\d)倍/g, '$1x')
    .replace(/\s{2,}/g, ' ')
    .trim()
}
