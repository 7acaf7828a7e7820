// Where a sentence goes on to something else: "Add MACD, | but don't delete my lines", "加MACD，| 去掉KDJ | 切周线".
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { NUMBER, SIGN, textFeatures, withNameSigns } from './textFeatures.ts'

const JOINING = String.raw`\b(?:and|then|but|also|while)\b|的时候(?=别|不)|然后|接着|(?<!合)并且?|顺便|同时|但是?|不过|그리고`
/** Nothing is ever cut from the word that forbids it, whatever was learnt. It stands before a verb, or behind it. */
const FORBIDDEN = String.raw`(?<![不别没勿未要]|\b(?:not|never|to|without|no)|n['’]?t)`
const FORBIDDEN_BEHIND = String.raw`(?!\s*(?:마|말|않|없|필요|금지|안 [돼되됩]))`
/**
 * Wherever something else could begin: at a comma, a joining word or a blank, behind a Japanese or Korean word, and before
 * the characters with which Chinese requests begin. Whether it does is learnt. Blanks are read from the first one on, since
 * thousands of them would take a second otherwise.
 */
const JOINT = RegExp(
  [
    String.raw`(?<!\s)\s*(?:,(?<!\d,(?=\d))|[，、&(（]|(?<=\s)[-/](?=\s)|\bn\b|${JOINING})(?:[\s,，、&(（]|${JOINING})*`,
    String.raw`(?<=[\p{L}\p{N}]\W?)${FORBIDDEN}${FORBIDDEN_BEHIND}\s+(?=["“「]?[\p{L}\p{N}])`,
    String.raw`(?:(?<=\p{Script=Hiragana}|追加|削除|表示|変更)(?=[^\p{Script=Hiragana}\s、。])|(?<=て|から|고)(?=[^\s、。]))(?!必要|不要|禁止)${FORBIDDEN_BEHIND}`,
    String.raw`(?<=[\p{Script=Han}a-z\d])${FORBIDDEN}(?=[不无别也还再看左右上下把就加去删打关开显隐停暂恢切换改设画标取清移放调撤新重留])`,
  ].join('|'),
  'giu',
)

export interface Joint {
  /** From the last cut on. */
  left: string
  /** What joins both sides, and belongs to neither. */
  sign: string
  /** The rest of the sentence. */
  right: string
}

/** In Chinese, a "、" only stands between the things of a list. */
const KANA = /\p{Script=Hiragana}/u

/**
 * Cuts a sentence at each joint that the callback chooses. A part that only adds to the one before stays with it. It pauses
 * after each joint, since a pasted text has thousands.
 */
export function* cutAtJoints(
  sentence: string,
  isCut: (joint: Joint) => boolean,
  isAddition: (part: string, before: string) => boolean = () => false,
): Generator<undefined, string[]> {
  const parts: { start: number; end: number }[] = []
  let start = 0
  const endPart = (end: number) => {
    const last = parts.at(-1)
    if (last && isAddition(sentence.slice(start, end), sentence.slice(last.start, last.end))) last.end = end
    else parts.push({ start, end })
  }
  const isJapanese = KANA.test(sentence)
  for (const { index, 0: sign } of sentence.matchAll(JOINT)) {
    if (sign.trim() === '、' && !isJapanese) continue
    const [left, right] = [sentence.slice(start, index), sentence.slice(index + sign.length)]
    if (![left, right].every((text) => /[\p{L}\d]/u.test(text))) continue
    if (isCut({ left, sign, right })) {
      endPart(index)
      start = index + sign.length
    }
    yield
  }
  endPart(sentence.length)
  return parts.map((part) => sentence.slice(part.start, part.end))
}

/**
 * "Don't you dare | remove it", "deleting it is | not necessary", "delete my lines | unless they are red", "알림을 삭제하고 | 싶지 않아", "打开 | NYSE:KO",
 * "把 SSE:600519 | 加入自选"
 */
const GOES_ON =
  /^\W*(?:打开|切换?[到成]|换[到成])\|(?!\W*[把将])|[把将]\s*[a-z\d.:/]+\||\b(?:don['’]?t|do not|never) (?:you )?(?:ever|dare|even|go ?and|think(?: of| about)?)(?: to)?\s*\||\b(?:donot|dnt)\||\b(?:is|are)\s*\|not\b|\|就(?:不|算|免)|\|\W*unless\b(?!.*\b(?:already|there|so)\b)|\|除非(?!.*已)|(?<=[가-힣])\|(?:싶[지진]|안 \S{1,3}도|\S{1,3}도 ?(?:돼|되|괜찮)|\S{1,4}지 ?(?:마|말))/i
/** Whether a sentence goes on at a joint, whatever was learnt. */
export function goesOnAt({ left, sign, right }: Joint): boolean {
  return GOES_ON.test(`${left.slice(-REACH)}${sign.trim()}|${right.slice(0, REACH)}`)
}

/** Both parts as they stand in the question: only the user's own words need no click. */
export function joinedAgain(first: string, last: string, question: string): string {
  const start = question.lastIndexOf(first)
  const whole = question.slice(start, question.indexOf(last, start) + last.length)
  return whole.startsWith(first) && whole.endsWith(last) ? whole : `${first}, ${last}`
}

/** What the classifier calls a joint behind which something else begins. */
export const CUT = 'cut'
/** Characters. What stands farther away says nothing about a joint, and none takes longer in a long text. */
const REACH = 80
/** Up to the next comma. */
const NEXT_PART = /^..[^,，、]*/su
/** Lengths of the runs of characters beside a joint that are features of their own. */
const NEAR = [1, 2, 3, 4]
/** These take the place of a name of the user's own, before the sentence is cut. */
const OWN_NAME = /\p{Script=Yi}+/gu

/** By what the classifier knows a joint: the words on both sides, above all the nearest ones. */
export function jointFeatures({ left, sign, right }: Joint, catalogue: Catalogue): string[] {
  const next = right.slice(0, REACH)
  const sides = [left.slice(-REACH), NEXT_PART.exec(next)?.[0] ?? next].map((text) => {
    const named = withNameSigns(text.toLowerCase(), SIGN, catalogue)
    return named.replaceAll(OWN_NAME, SIGN).replaceAll(NUMBER, '0').trim()
  }) as [string, string]
  const runs = (length: number) => [sides[0].slice(-length), sides[1].slice(0, length)]
  const words = [/\S+$/.exec(sides[0])?.[0], /^\S+/.exec(sides[1])?.[0]]
  // "Add RSI n explain it", "hide MACD & pause my alerts"
  const joining =
    sign
      .trim()
      .toLowerCase()
      .replace(/^[n&]$/, 'and') ||
    (sign && ' ')
  const meanings = sides.map((text) => textFeatures(text, catalogue).filter((feature) => /^[#=]/.test(feature)))
  return [
    joining,
    ...[runs(1), runs(2), words].map((pair) => pair.join('|')),
    ...[0, 1].flatMap((side) => [
      ...NEAR.map((length) => `${side}${runs(length)[side]}`),
      `${side}=${words[side]}`,
      `${side}${joining}=${words[side]}`,
      ...meanings[side]!.map((feature) => `${side}${feature}`),
    ]),
  ]
}
