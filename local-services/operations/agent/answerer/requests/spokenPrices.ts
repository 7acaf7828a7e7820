// Prices as people say them: "一千八" is 1800, "十万五" 105000, "八毛" 0.8 and "17만 2천" 172000.
import { NUMERALS, reword, type Rewording } from '#local-services/operations/canvases/sentences/spokenWords.ts'

/**
 * The index of a character is its value, so 零 has to stay first and the order must not change.
 */
const DIGITS = '零一二三四五六七八九'
const DIGIT = '[一二两兩三四五六七八九]'
/** What is counted is no price: "两百日均线". */
const NO_COUNT = '(?![零\\d一二两兩三四五六七八九十百千万萬亿億日天个個条條根只支次年%])'
const PLACES: Record<string, number> = { 百: 100, 千: 1000, 万: 10_000, 萬: 10_000 }

const valueOf = (digit = '') => DIGITS.indexOf(digit.replace(/两/, '二'))

/**
 * A digit right behind a place word counts tenths of it: 三万二 is 3 × 10000 + 2 × 10000 / 10 =
 * 32000. The first row leaves 一千八百 alone, as NO_COUNT refuses 百 behind 八 and also 八 behind 千.
 */
const SPOKEN: readonly Rewording[] = [
  [
    RegExp(`(${DIGIT})([百千万萬])(${DIGIT})?${NO_COUNT}`, 'g'),
    (_, digit, place = '', next) =>
      String(valueOf(digit) * PLACES[place]! + (next ? (valueOf(next) * PLACES[place]!) / 10 : 0)),
  ],
  [RegExp(`十[万萬](${DIGIT})${NO_COUNT}`, 'g'), (_, next) => String(100_000 + valueOf(next) * 1000)],
  [RegExp(`(${DIGIT})毛(?!利)`, 'g'), (_, digit) => String(valueOf(digit) / 10)],
  [
    /(\d+)만 ?(\d)천/g,
    (_, tenThousands, thousands) => String(Number(tenThousands) * 10_000 + Number(thousands) * 1000),
  ],
  NUMERALS,
  [/(\d+)块半/g, '$1.5'],
]

export function withPricesInDigits(text: string): string {
  return reword(text, SPOKEN)
}
