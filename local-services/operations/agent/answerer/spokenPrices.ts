// Prices as people say them: "一千八" is 1800, "十万五" 105000, "八毛" 0.8 and "17만 2천" 172000.
import { priceIn } from '#local-services/operations/agent/answerer/prices.ts'
import {
  NUMERALS,
  reword,
  toDigits,
  type Rewording,
} from '#local-services/operations/canvases/sentences/spokenWords.ts'

const DIGIT = '[一二两三四五六七八九]'
/** What is counted is no price: "两百日均线". */
const NO_COUNT = '(?![零\\d一二两三四五六七八九十百千万亿日天个条根只支次年%])'
const PLACES: Record<string, number> = { 百: 100, 千: 1000, 万: 10_000 }

const SPOKEN: readonly Rewording[] = [
  [
    RegExp(`(${DIGIT})([百千万])(${DIGIT})?${NO_COUNT}`, 'g'),
    (_, digit, place = '', next = '') => String((Number(toDigits(`${digit}十${next}`)) * PLACES[place]!) / 10),
  ],
  [/(?<=\d) ?(?:percent\b|个点)/gi, '%'],
  // "12万5"
  [RegExp(`(\\d+)万(\\d)${NO_COUNT}`, 'g'), '$1.$2万'],
  [RegExp(`十万(${DIGIT})${NO_COUNT}`, 'g'), (_, next = '') => String(100_000 + Number(toDigits(next)) * 1000)],
  [RegExp(`(${DIGIT})毛(?!利)`, 'g'), (_, digit = '') => String(Number(toDigits(digit)) / 10)],
  [
    /(\d+)[万만] ?(\d)[千천]/g,
    (_, tenThousands, thousands) => String(Number(tenThousands) * 10_000 + Number(thousands) * 1000),
  ],
  // "3千", "3千5"
  [
    RegExp(`(?<!\\d)(\\d)[千천](\\d)?${NO_COUNT}`, 'g'),
    (_, digit, next = '0') => String(Number(digit) * 1000 + Number(next) * 100),
  ],
  NUMERALS,
  [/(\d+)块半/g, '$1.5'],
]

export function withPricesInDigits(text: string): string {
  return reword(text, SPOKEN)
}

/** "Up 20", "往上挪20", "20下に", "20 내려줘". */
const SHIFTS = (
  [
    [1, String.raw`\b(?:up|higher)\b|(?<=\braise\b.*) by\b|[往向]上[移挪调]?|上[移挪调]|[调抬提]高|위로|올려`],
    [
      -1,
      String.raw`\b(?:down|lower(?! (?:the|my)\b))\b|(?<=\blower\b.*) by\b|[往向]下[移挪调]?|下[移挪调]|[调降放]低|아래로|내려`,
    ],
  ] as const
).flatMap(([sign, way]) => {
  const distance = String.raw`(\d[\d.,]*)\s*([%％])?`
  // In "Move the 2000 line up 20", the distance stands behind.
  const ways = [`(?:${way})(?: by)?[^\\d，。,、]{0,6}${distance}`, `${distance}[^\\d\\s，。]{0,6} ?(?:${way})`]
  return ways.map((words) => ({ sign, words: RegExp(words, 'i') }))
})

/** The words for it, and where it leads from a price. */
export function shiftIn(text: string): { words: string; moved: (price: number) => number } | undefined {
  for (const { sign, words } of SHIFTS) {
    const [found, distance, percent] = words.exec(text) ?? []
    if (!found || !distance) continue
    const by = sign * Number(distance.replaceAll(',', ''))
    return { words: found, moved: (price) => (percent ? price * (1 + by / 100) : price + by) }
  }
  return undefined
}

/** "Move it to 2080", "2080に". */
const DESTINATION = /(?:\b(?:to|at)|[到至在]) ?(\d[\d,.]*[k万만]?)|(\d[\d,.]*[k万만]?) ?(?:[にへ]|으?로|까지)/gi

/** Where a line is to go, or how far. */
export function moveIn(text: string): ReturnType<typeof shiftIn> {
  const [said = '', ...found] = [...text.matchAll(DESTINATION)].at(-1) ?? []
  const words = found.find(Boolean)
  const price = words === undefined ? undefined : priceIn(words)
  // "Move the line at 2000 up by 50"
  const shift = /^at/i.test(said) || price === undefined ? shiftIn(text) : undefined
  return shift ?? (words !== undefined && price !== undefined ? { words, moved: () => price } : undefined)
}
