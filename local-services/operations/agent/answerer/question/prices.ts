// The prices that a text names, and where a price is to go.
import { anyWordOf } from './words.ts'

/** Where a price or another figure goes. */
export const ABOVE = anyWordOf({
  'zh-CN': '[>＞]|上穿|大于|涨到|升到|涨过|升过|高过|涨破|突破|升破|高于|超过|站上|涨至|升至',
  'zh-TW': '',
  en: 'from below|from under|above(?<!from above)|over(?<!from over)|past|exceeds|breaks out|rises to|climbs to|up to',
  ja: '上回っ|上がっ|超え|上抜け|以上',
  ko: '넘으면|넘을|넘어|넘거|돌파|이상|위로|오르면|올라가[면도]|올라도',
})
export const BELOW = anyWordOf({
  'zh-CN': '[<＜]|下穿|小于|跌到|降到|跌穿|跌破|低于|低过|跌至|失守',
  'zh-TW': '',
  en: 'from above|from over|below(?<!from below)|under(?<!from under)|falls to|drops to|down to',
  ja: '下回っ|下がっ|割っ|割れ|(?<=[円ドル\\d]を?)切っ|下抜け|以下',
  ko: '아래로|떨어지거|밑으로|이하|내려[가오][면도]|내려와도|떨어지면|떨어져도|하회|깨지면|깨져도|깨지거나',
})

/** Neither a percentage nor a part of a symbol. "11块5" is 11.5. */
export const PRICE =
  /(?<![\w.:/])(\d{1,3}(?:,\d{3})+|\d+)(\.\d+|块\d{1,2}(?![\d%％万亿天日个只股手次]))?\s?(k|万|만)?(?![\w%％]|\.\w)/gi

/** The last number is the price. */
export function priceIn(text: string): number | undefined {
  return pricesIn(text).at(-1)
}

function pricesIn(text: string): number[] {
  return [...text.matchAll(PRICE)]
    .map(([, whole = '', decimals = '', unit]) => {
      return (
        Number(whole.replaceAll(',', '') + decimals.replace(/块/, '.')) * (unit ? (/k/i.test(unit) ? 1e3 : 1e4) : 1)
      )
    })
    .filter((price) => price > 0)
}
