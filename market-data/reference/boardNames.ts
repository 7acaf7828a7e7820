// What the mainland's industries and concepts are called in the reader's language. The figures of these boards carry
// their simplified Chinese names only, while the overview of the market lists every board in Chinese and in English.
import { useEffect, useMemo } from 'react'
import { create } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { getLocale } from '#app/i18n/i18n.ts'
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import type { OverviewLanguage } from '#packages/core/wire/marketBoards.ts'
import { fetchMarketOverview, marketOverviewLang } from './infoway/DataMarketOverviewClient.ts'

const MARKET = 'CN'

const log = createLogger('BoardNames')
/** By the Chinese name. */
const useEnglishNames = create<ReadonlyMap<string, string>>(() => new Map())
let reading: Promise<void> | undefined

onStartFresh(() => {
  reading = undefined
  useEnglishNames.setState(new Map(), true)
})

/** Until the names have come, and for a board that has no other name, the function returns the name it was given. */
export function useBoardNames(): (name: string) => string {
  const { locale } = useI18n()
  const englishNames = useEnglishNames()
  // The global edition's figures are in English already.
  const isForeign = EDITION === 'cn' && marketOverviewLang(locale) === 'en'
  useEffect(() => {
    if (isForeign) reading ??= readEnglishNames()
  }, [isForeign])
  return useMemo(() => {
    if (locale === 'zh-TW') return traditionalName
    return (name) => (isForeign && englishNames.get(name)) || name
  }, [locale, isForeign, englishNames])
}

/** What the element that shows such a name declares as its language. */
export function languageOfBoardName(name: string): 'zh-CN' | undefined {
  return /\p{Script=Han}/u.test(name) && getLocale() !== 'zh-TW' ? 'zh-CN' : undefined
}

/** After a failure the next screen tries again. */
async function readEnglishNames(): Promise<void> {
  try {
    useEnglishNames.setState(await fetchEnglishBoardNames(), true)
  } catch (failure) {
    reading = undefined
    log.debug('The boards keep their Chinese names.', failure)
  }
}

/** By the Chinese name. */
export async function fetchEnglishBoardNames(): Promise<ReadonlyMap<string, string>> {
  const [chinese, english] = await Promise.all((['zh-CN', 'en'] as const).map(fetchNamesByCode))
  return new Map(Array.from(chinese!, ([code, name]) => [name, english!.get(code) ?? name]))
}

async function fetchNamesByCode(lang: OverviewLanguage): Promise<Map<string, string>> {
  const { industries, concepts } = await fetchMarketOverview(MARKET, lang)
  return new Map([...industries, ...concepts].map(({ code, name }) => [code, name]))
}
