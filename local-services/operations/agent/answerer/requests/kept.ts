// Cuts a sentence where both sides have a verb and a thing of their own, whether or not anything stands between them:
// "清掉画线 | 暂停提醒 | 切周线", "hide the KDJ | delete the RSI". That something stays, or isn't needed, counts as a verb.
import { forbids, requestIn, withoutQuotations } from './requestIn.ts'
import { withoutLooks } from './looks.ts'
import { CANDLES } from './spared.ts'
import { ANY_CHANGE, DESCRIBED, REST, saysOnly, SET, takesAway } from './verbs.ts'
import { holdsAny } from '#local-services/operations/agent/answerer/words.ts'

/** "Keep the RSI", "RSI留着", "RSI는 남겨 줘" */
const STAYS = String.raw`(?<!@)\b(?:(?:I (?:want|need) to )?(?:keep|leave|skip|spare|hang on to)|(?:don['’]?t|do not) touch|(?:I )?still (?:need|want|use))\b(?! (?:it|me|them)\b)|保留|[得就只]留|留(?!め)(?:[下着住]|一下)?|[就只]剩|(?:别|不要?)(?:再?动|碰)|(?<!@)\b(?:(?:should|can|must|may) )?stays?\b|\b(?:is|are) (?:fine|ok(?:ay)?|good|useful)\b|还有用|还要(?:用|(?=[\s。]*$))|(?<!不)需要|保持不变|(?:に?は|を|だけ)?(?:残[しす]|そのまま|触ら|まだ(?:使|必要|要る|いる)|(?<![没无不])必要(?!は?(?:な|あり)))\p{Script=Hiragana}*|(?:[은는을를만도] ?)?(?:(?:남[겨기]|그대로|유지|필요해|건드리지)[가-힣]*(?: ?(?:[줘둬놔마말]|주세요|놔둬)[가-힣]*)?|두고|아직 필요[가-힣]*)|(?:は)?(?:消さ|削除し)ないで|(?:[은는을를] ?)?지우지 ?마[가-힣]*|就?别删了?`
const UNWANTED = String.raw`\b(?:don['’]?t|no longer) (?:need|want)\b(?! to)|不要了|いらない|必要 ?ない|(?:[은는이가] ?)?필요 ?없[가-힣]*`
/** "Both charts daily", "grid off" */
const SETTINGS = [
  String.raw`(?<=^\W*|\bthen |[,，] ?)(?:\d+ ?[mh]|daily|weekly|monthly|hourly)\b(?! (?:close|chart|line|bar))`,
  String.raw`\b(?:the )?(?:all|both|every|left|right) (?:charts?|one)\b[^,]{0,5}\b(?:\d+ ?[mh]|daily|weekly|monthly|hourly)\b`,
  String.raw`\b(?:log\w*|linear|percent) scale\b|\b(?:grid|volume) off\b|\b(?:no|without) (?:indicators?|volume|grid)\b|\blines at \d[\d.]*`,
  String.raw`(?:(?:모든|\S*쪽) 차트|둘 ?다)[^,]*봉으로(?=\W*$)|(?<=고 )\S+봉으로(?=\W*$)`,
].join('|')
const ALERTS = String.raw`提醒我|通知我|叫我|\b(?:(?:alert|notify|ping|tell) me|let me know)\b`
const ENDING = String.raw`(?:\p{Script=Hiragana}+|[가-힣]*(?: 줘요?| 주세요| 말고| 게 아니라)?|[了掉])?`
const CHANGES = String.raw`(?:别|不要?|don['’]?t |do not )?\s*(?:(?!画线|标[注记上]|close\b|[a-z]+(?:s|ed|ing)\b)(?:${ANY_CHANGE})(?!${DESCRIBED}|[仓斯の去])|(?<=都|边|[左右]图)[用看]|\b(?:use|show)\b|设个|[只就](?:看|显示|保?留)(?=K线|蜡烛))${ENDING}`
const VERBS = RegExp(
  `(?<stays>${STAYS})|${UNWANTED}|(?<setting>${SETTINGS})|(?<alert>(?:别|不要)?(?:${ALERTS})了?)|${CHANGES}`,
  'giu',
)

/** Ends the things of one verb. What is in `JOINS` may also stand within a list. */
const ENDS = String.raw`[，。；;]|(?<!\d)[,.]|[,.](?!\d)|\b(?:but|while)\b|但是?|不过|ただし|でも|けれ?ど|하지만|근데|그런데`
const JOINS = String.raw`[\s、/-]|\b(?:and|then|plus)\b|同时|然后|顺便|再|그리고`
const [FIRST, LAST] = [RegExp(`^(?:${ENDS}|${JOINS})+`, 'iu'), RegExp(`(?:${ENDS}|${JOINS})+$`, 'iu')]
/** "KDJ | 把RSI删掉", "一条线 | 到2300提醒我" */
const BEGINS =
  /[把将]|\bjust\b|(?<!^\s*)(?:[到在][左右]|(?<![涨跌升降回])[到在]\d|[左右两所全][个有部边图]|其[他它余]|剩下|\bthe (?:others?|rest)\b)/
/** "The alert that I | set", "pause rather than | delete" */
const GOES_ON = /\b(?:than|or|to|that|I|you|we|no|wait|actually)\s*$|不对$|设置$|脚本|策略/i
const IT = /\b(?:it|them|all|everything)\b|它|全部|모두|다(?=\s)|全て|すべて/i
const LAST_NAME = /(?:(?:the|my) )?[a-z\d]+\s*$/i

export interface Part {
  text: string
  /** What stays, if the part says nothing else. */
  kept?: string
}
type Verb = RegExpExecArray

/** `beside` is the rest of the question. */
export function cutAtVerbs(sentence: string, beside: string): Part[] {
  const verbs = [...sentence.matchAll(VERBS)]
  for (const [place, verb] of verbs.slice(0, -1).entries()) {
    const next = verbs[place + 1]!
    if (verb.groups!['alert'] && next.groups!['alert']) continue
    const cut = placeBetween(sentence, verb, next, verbs[place + 2]?.index)
    const [left, right] = [sentence.slice(0, cut).replace(LAST, ''), sentence.slice(cut).replace(FIRST, '')]
    if (cut < 0 || GOES_ON.test(left) || ![left, right].every(asks)) continue
    const [first, others] = [partOf(left, `${beside} ${right}`), cutAtVerbs(right, `${beside} ${left}`)]
    const isKept = [first, others[0]!].every(({ kept }, side) => kept ?? !(side ? next : verb).groups!['stays'])
    if (isKept) return [first, ...others]
  }
  return [partOf(sentence, beside)]
}

/** Where the things of the second verb begin, or itself. Negative when nobody can tell. */
function placeBetween(sentence: string, verb: Verb, next: Verb, end?: number): number {
  const start = verb.index + verb[0].length
  const between = sentence.slice(start, next.index)
  const placeOf = (found: number) => (found < 0 ? found : start + found)
  const sign = between.split(RegExp(ENDS, 'iu')).at(-1)!
  if (sign !== between) return next.index - sign.length
  if (BEGINS.test(between)) return placeOf(between.search(BEGINS))
  if (next.groups!['setting']) return next.index
  const isEnded = /我了?$/.test(verb[0]) || (names(sentence.slice(0, verb.index)) && !/[成到为]$/.test(verb[0]))
  if (/[\p{Script=Hiragana}\p{Script=Hangul}]/u.test(sentence) || (isEnded && /^\s/.test(between))) return start
  if (names(sentence.slice(next.index + next[0].length, end))) return next.index
  return isEnded ? start : next.groups!['stays'] ? placeOf(between.search(LAST_NAME)) : -1
}

function partOf(text: string, beside: string): Part {
  const kept = text.replace(RegExp(STAYS, 'giu'), ' ')
  const isKept = kept !== text && names(kept) && !CANDLES.test(kept) && !takesAway(kept)
  const around = withoutQuotations(beside)
  return isKept && (takesAway(around) || RegExp(UNWANTED, 'iu').test(around)) ? { text, kept } : { text }
}

function asks(text: string): boolean {
  return (requestIn(text) !== undefined || forbids(text)) && names(text)
}

/** Whether a text speaks of anything besides its verbs. */
function names(text: string): boolean {
  const rest = text.replaceAll(VERBS, (...found) => {
    const { setting = ' ' } = found.at(-1) as { setting?: string }
    return setting
  })
  const plain = withoutLooks(rest)
  // "…, change it to 2200"
  const isNewValue = holdsAny(text, SET) && saysOnly(plain.replaceAll(/\d[\d.,]*/g, ' '))
  return (!isNewValue && !saysOnly(plain)) || (plain === rest && [IT, REST].some((words) => words.test(rest)))
}
