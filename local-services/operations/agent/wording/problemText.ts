import { translateEngineText } from '#app/i18n/translateEngineText.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import en from '#locales/scriptingUi/phrases/en.ts'
import ja from '#locales/scriptingUi/phrases/ja.ts'
import ko from '#locales/scriptingUi/phrases/ko.ts'
import zhCN from '#locales/scriptingUi/phrases/zh-CN.ts'
import zhTW from '#locales/scriptingUi/phrases/zh-TW.ts'

const PHRASES: Texts<Record<keyof typeof zhCN, string>> = { 'zh-CN': zhCN, 'zh-TW': zhTW, en, ja, ko }

/** What is wrong with a script, in the words that the script studio has for it. */
export function problemText(message: string, language: Language): string {
  return translateEngineText(message, language, (name, values) => fillText(PHRASES[language][name], values))
}
