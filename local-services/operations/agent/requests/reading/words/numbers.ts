// Numbers as people write them: "2,100", "100k", "12万5", 一千九, "5만", "two".

export interface NumberWord {
  value: number
  length: number
  /** Written in figures, or with a unit such as 千. A lone 三 or "two" only counts what follows. */
  isPlain: boolean
}

const UNITS: Record<string, number> = {
  十: 10,
  百: 100,
  백: 100,
  千: 1000,
  천: 1000,
  k: 1000,
  万: 10_000,
  만: 10_000,
  亿: 100_000_000,
  억: 100_000_000,
}
const DIGITS: Record<string, number> = { 零: 0, 一: 1, 二: 2, 两: 2, 三: 3, 四: 4, 五: 5, 六: 6, 七: 7, 八: 8, 九: 9 }
const SPELT: Record<string, number> = {
  ...Object.fromEntries(
    'one two three four five six seven eight nine ten'.split(' ').map((word, index) => [word, index + 1]),
  ),
  fifteen: 15,
  twenty: 20,
  thirty: 30,
  fifty: 50,
  sixty: 60,
  hundred: 100,
  한: 1,
  두: 2,
  세: 3,
  네: 4,
  다섯: 5,
  여섯: 6,
}

const WRITTEN =
  /(?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+)?(?:k(?![a-z])| ?[万만千천百백억亿]+(?: ?\d+[万만千천百백]+)*(?:\d(?!\d)|\d{4}(?!\d)|[一二两三四五六七八九](?![一-龥]*[日天线]|[十百千万个条张根分周月小]))?)?|[一二两三四五六七八九十][零一二两三四五六七八九十百千万]*/y
/** 4块5 */
const SPOKEN_PRICE = /(\d+)[块元](\d{1,2})(?![\d.])毛?/y
const PARTS = /\d+(?:\.\d+)?|\D/g
const SPELT_OUT = new RegExp(`(?:${Object.keys(SPELT).join('|')})(?![a-z])`, 'y')

/** The number that begins at a place of a text in small letters and simplified characters. */
export function numberAt(text: string, start: number): NumberWord | undefined {
  const before = text[start - 1] ?? ''
  if (/\d/.test(text[start]!) && /[\d.]/.test(before)) return undefined
  SPOKEN_PRICE.lastIndex = start
  const spoken = SPOKEN_PRICE.exec(text)
  if (spoken) return { value: Number(`${spoken[1]}.${spoken[2]}`), length: spoken[0].length, isPlain: true }
  WRITTEN.lastIndex = start
  const [written] = WRITTEN.exec(text) ?? []
  if (written) {
    const plain = written.replaceAll(/[, ]/g, '')
    return { value: valueOf(plain), length: written.length, isPlain: /\d|.[十百千万]|[百千万]./.test(plain) }
  }
  SPELT_OUT.lastIndex = start
  const [word] = /[a-z]/.test(before) ? [] : (SPELT_OUT.exec(text) ?? [])
  return word ? { value: SPELT[word]!, length: word.length, isPlain: false } : undefined
}

function valueOf(written: string): number {
  let [whole, part, last, unit] = [0, 0, 0, 1]
  for (const sign of written.match(PARTS)!) {
    const next = UNITS[sign]
    if (next === undefined) {
      last = DIGITS[sign] ?? Number(sign)
      continue
    }
    // "12万5千": whatever stands before 万 is counted by it.
    if (next >= 10_000) [whole, part] = [whole + (part + last || 1) * next, 0]
    else part += (last || 1) * next
    ;[last, unit] = [0, next]
  }
  // 一万四 is 14,000, and "12万5" 125,000.
  const isShort = unit > 10 && last > 0 && last < 10 && /[百千万백천만억]\D?\d?$/.test(written) && !/零/.test(written)
  return whole + part + last * (isShort ? unit / 10 : 1)
}
