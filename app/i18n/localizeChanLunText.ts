// The ChanLun engine writes its explanations in simplified Chinese. The Chinese catalogue of `chartMisc.chanlunText`
// holds the phrases that they are made of, exactly as the engine writes them.
import chinesePhrases from '#locales/chartMisc/chanlunText/zh-CN.ts'
import { getLocale, t } from './i18n.ts'

/** Longest first, so that a phrase is replaced before any shorter one that it contains. */
const CHANLUN_TEXT_PHRASES = Object.entries(chinesePhrases)
  .map(([name, phrase]) => ({ phrase, key: `chartMisc.chanlunText.${name}` }))
  .toSorted((a, b) => b.phrase.length - a.phrase.length)

/** Turns an explanation into the interface language. */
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
