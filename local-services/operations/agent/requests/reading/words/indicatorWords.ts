// What the catalogue calls its indicators: by code, and by the names that the page shows in each language.
import en from '#locales/dataUi/indicatorNames/en.ts'
import ja from '#locales/dataUi/indicatorNames/ja.ts'
import ko from '#locales/dataUi/indicatorNames/ko.ts'
import zhCN from '#locales/dataUi/indicatorNames/zh-CN.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import type { Meaning } from './knownWords.ts'
import { WordIndex } from './WordIndex.ts'

/** People also write these in small letters. Of the others, such as "mom", that would be a word. */
const WELL_KNOWN = new Set(
  'ema sma wma hma macd rsi kdj boll cci atr obv dmi adx willr vwap vwma sar bias trix roc mfi supertrend ichimoku donchian keltner zigzag aroon stochrsi cmf kama'.split(
    ' ',
  ),
)
/** Their names mean something else as well, such as "volume ratio". */
const ORDINARY = new Set([
  'MA',
  'RS',
  'AD',
  'VR',
  'CR',
  'BETA',
  'CORR',
  'TRENDSTRENGTH',
  'DIVERGENCE',
  'MKTBREADTH',
  'RENKO_IND',
  'HEIKIN_ASHI',
])
/** The code before a name: "ATR 真实波幅". */
const LEADING_CODE = /^[\w%/@. -]+ (?=[^\w%])/

export const INDICATOR_WORDS = new WordIndex<Meaning>()

for (const [type] of INDICATOR_META_MAP) {
  const meaning = { role: 'indicator' as const, value: type }
  const code = type.toLowerCase()
  if (type !== 'SMA' && type.length > 1)
    INDICATOR_WORDS.add(code, WELL_KNOWN.has(code) ? meaning : { ...meaning, isInCapitals: true })
  if (ORDINARY.has(type)) continue
  const names = [en, ja, ko, zhCN].flatMap(
    (shown) => (shown as Record<string, string>)[type]?.replace(LEADING_CODE, '') ?? [],
  )
  for (const name of new Set(names.flatMap((one) => [one, simplifiedText(one)]).map((one) => one.toLowerCase())))
    if (name !== code && name.length > 2) INDICATOR_WORDS.add(name, meaning)
}
