// Cuts a sentence where both sides have a verb and a thing of their own, whether or not anything stands between them:
// "清掉画线 | 暂停提醒 | 切周线", "hide the KDJ | delete the RSI". That something stays, or isn't needed, counts as a verb.
import { holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import { asksMeaning, EXPLAINS } from '#local-services/operations/agent/answerer/askedMeaning.ts'
import { placesIn } from './chartsInRequest.ts'
import { CLEARS_CHART } from './indicatorRequests.ts'
import { withoutLooks } from './looks.ts'
import { forbids, requestIn, withoutQuotations } from './requestIn.ts'
import { aloneWantedIn, CANDLES } from './spared.ts'
import { ANY_CHANGE, changesIn, DESCRIBED, ENDING, REST, saysOnly, SET, takesAway } from './verbs.ts'
import { CHART_TYPES } from './chartChoicesInRequest.ts'

/** "Keep the RSI", "RSI留着", "RSI는 남겨 줘" */
const STAYS = [
  String.raw`(?<!@)\b(?:(?:I (?:want|need) to )?(?:keep|leave|skip|spare|hang on to)|(?:don['’]?t|do not) touch|(?:I )?still (?:need|want|use))\b(?! (?:it|me|them|an eye)\b)|(?<!@)\b(?:(?:should|can|must|may) )?stays?\b|\b(?:should|must|may)(?: not|n['’]t) be (?:deleted|removed|touched|changed|hidden|paused)\b|\b(?:is|are) (?:fine|ok(?:ay)?|good|useful)\b(?: as (?:it is|they are)\b)?`,
  String.raw`保留|[得就只]留|留(?!め)(?:[下着住]|一下)?|[就只]剩|(?:别|不要?)(?:再?动|碰)|别变|还有用(?!.{1,4}(?:主题|模式))|还要(?:用|(?=[\s。]*$))|(?<!不)需要|保持不变|就?别删了?|(?:挺好|没问题|不错)[用的]*(?![吗吧么?？])`,
  String.raw`(?:に?は|を|だけ)?(?:残[しす]|そのまま|触ら|まだ(?:使|必要|要る|いる)|(?<![没无不有])必要(?!は?(?:な|あり)))\p{Script=Hiragana}*|(?:は)?(?:消さ|削除し)ないで|(?:は|も)?(?:問題(?:ない|ありません)|大丈夫)(?:です|だ)?(?:から|ので|けど)?(?!か|[?？])`,
  String.raw`(?:[은는을를만도] ?)?(?:(?:남[겨기]|그대로|유지|필요해|건드리지)[가-힣]*(?: ?(?:[줘둬두놔마말]|주세요)[가-힣]*)?|두고|아직 필요[가-힣]*)|(?:[은는을를] ?)?(?:지우지 ?마|괜찮[고으은])[가-힣]*`,
].join('|')
const UNWANTED = String.raw`\b(?:I )?(?:don['’]?t|no longer) (?:need|want)\b(?! to)|\b(?:there['’]?s )?no need\b|不要了|いらない|必要 ?ない|(?:[은는이가] ?)?필요 ?없[가-힣]*`
const ANY_UNWANTED = RegExp(UNWANTED, 'iu')
const PERIOD = String.raw`(?:\d+ ?[mh]|daily|weekly|monthly|hourly)\b(?! (?:close|chart|line|bar|average))`
/** "Both charts daily", "grid off": what a chart is to show is verb and thing in one. */
const SETTINGS = [
  String.raw`(?<=\b(?:then|go) )${PERIOD}|(?<=^\W*|\b(?:fine|ok|okay|good|stays?), )(?:${PERIOD}|\w+ly chart(?=,| but\b))|(?<=\b(?:add|remove|hide|delete|chart)\b[^,]*(?<!\b(?:to|on|in|of|from|for|the|a|and|or)) )${PERIOD}(?=\W*$| (?:log|no)\b)`,
  String.raw`\b(?:the )?(?:(?:all|both|every|(?:(?:top|upper|bottom|lower)[- ])?(?:left|right)) (?:charts?|one)|others|one)\b[^,]{0,5}\b${PERIOD}`,
  String.raw`(?<!\d ?)\b(?:log|linear|percent)(?: scale\b|(?= no\b|\W*$))|(?<!\b(?:take|turn|switch|put) (?:(?:the|my) )?)\b(?:grid|volume) off\b|\b(?:no|without) (?:indicators?|volume|grid)\b|\blines at \d[\d.]*`,
  String.raw`(?<!成|到|用)(?:对数|线性|百分比)坐标|(?<=^\P{L}*(?:[左右]图)?|[a-z])\d+(?:分钟?|小时)|(?<=分钟?|小时)(?:${CHART_TYPES.source})`,
  String.raw`は\d+に(?=\S)|(?:(?:모든|\S*쪽) 차트|둘 ?다)[^,]*봉으로(?=\W*$)|(?<=고 )\S+봉으로(?=\W*$)`,
].join('|')
const CHANGES = [
  String.raw`(?!画线|标[注记上]|close\b|[a-z]+(?:s|ed|ing)\b)(?:${ANY_CHANGE})(?!${DESCRIBED}|[仓斯の去])`,
  String.raw`(?<=都|边|[左右]图)[用看]|用(?=.{1,4}(?:主题|模式))|\b(?:use|show|create(?!.*\bit\b))\b|设个|新建|(?<=then )(?:buy|sell)\b|[只就](?:看|显示|保?留)(?=K线|蜡烛)`,
].join('|')
/** Belongs to the verb behind it: "加成交量 | 不准删提醒" */
const NOT = String.raw`别|勿|禁止|无需|没必要|不(?:要|准|许|用|想|必|该|能|可以?|需要|是)?|\b(?:don['’]?t|do not|never|not|nor) `
const TELLS_ME = String.raw`提醒我|通知我|叫我|(?:通知し|知らせ)て|알[려림] ?(?:설정해 ?)?줘|\b(?:(?:alert|notify|ping|tell) me|let me know)\b`
const [ALL_STAYS, SETTING] = [RegExp(STAYS, 'giu'), RegExp(SETTINGS, 'iu')]
const VERBS = RegExp(
  [
    `(?<stays>${STAYS})|${UNWANTED}|(?<setting>${SETTINGS})|(?<alert>(?:别|不要)?(?:${TELLS_ME})了?)`,
    String.raw`(?:${NOT})?\s*(?:${CHANGES})${ENDING}`,
  ].join('|'),
  'giu',
)

/** Ends the things of one verb. What is in `JOINS` may also stand within a list. */
const ENDS = String.raw`[，。；;]|(?<!\d)[,.]|[,.](?!\d)|\b(?:but|while|then)\b|但是?|不过|(?<!合)并且?|ただし|でも|けれ?ど|하지만|근데|그런데`
const END = RegExp(ENDS, 'iu')
const EACH = RegExp(`${ENDS}|、`, 'iu')
const JOINS = String.raw`[\s、/-]|\b(?:and|then|plus|n|as well as)\b|同时|然后|顺便|再|그리고`
/** "Pause my alerts and go | weekly", but not "the RSI can go | …" */
const AND_GO = String.raw`(?<=\b(?:and|n) )go\b`
/** "最后切到周线", but neither "最后一条线" nor "最后画的" */
const ALSO = String.raw`还有(?!用\s*$)|最后(?!的|[一两那几个根条次\d]|\p{Script=Han}{1,2}的)`
const AT_START = RegExp(`^(?:${ENDS}|${JOINS}|${ALSO})+`, 'iu')
const AT_END = RegExp(`(?:${ENDS}|${JOINS}|${AND_GO})+$`, 'iu')
/** "KDJ | 把RSI删掉", "一条线 | 到2300提醒我", "MACD、| 跌破1900提醒我" */
const BEGINS =
  /[把将]|(?<=[、和\s])[跌涨突站升降][破到至穿过]|\bjust\b|(?<!^\s*)(?:[到在][左右]|(?<![涨跌升降回])[到在]\d|[左右两所全][个有部边图]|其[他它余]|剩下|\bthe (?:others?|rest)\b)/
/** "The alert that I | set", "pause rather than | delete" */
const GOES_ON = /\b(?:than|or|to|that|I|you|we|no|wait|actually)\s*$|不对$|设置$|脚本|策略/i
const IT = /\b(?:it|them|all|everything)\b|它|全部|모두|다(?=\s)|全て|すべて/i

/** Characters. What stands farther away is no thing of a verb, and would take seconds in a long text. */
const REACH = 80

export interface Part {
  text: string
  /** What stays, if the part says nothing else. */
  kept?: string
}

/** `beside` is the rest of the question. */
export function cutAtVerbs(sentence: string, beside: string): Part[] {
  // "Add OBV and MACD, | explain them"
  const explains = [...sentence.matchAll(EXPLAINS)].find(({ index }) => asksMeaning(sentence.slice(index)))
  const asked = sentence.slice(0, explains?.index).replace(AT_END, '')
  // "缠论说明" asks one thing.
  const isOne = asked.length === explains?.index && asked.search(VERBS) < 0
  if (explains && !isOne && names(asked) && isAsked(asked))
    return [...cutAtVerbs(asked, beside), { text: sentence.slice(explains.index) }]
  const verbs = [...sentence.matchAll(VERBS)]
  for (const [index, verb] of verbs.slice(0, -1).entries()) {
    const others = verbs.slice(index + 1)
    const cut = placeBetween(sentence, verb, others)
    const [left, right] = [sentence.slice(0, cut).replace(AT_END, ''), sentence.slice(cut).replace(AT_START, '')]
    // Alerts may share what they wait for.
    const areAlerts = [verb, others[0]!].every(({ groups }) => groups!['alert'])
    // "Remove all that, just leave the candles" asks for one thing.
    const isOne = others[0]!.groups!['stays'] && CANDLES.test(right)
    if (cut === undefined || areAlerts || isOne || GOES_ON.test(left)) continue
    if (![left.slice(-REACH), right.slice(0, REACH)].every(names) || ![left, right].every(isAsked)) continue
    return [partOf(left, `${beside} ${right}`), ...cutAtVerbs(right, `${beside} ${left}`)]
  }
  return [partOf(sentence, beside)]
}

/** Where the next verb begins, or its things if they stand before it. Undefined when nobody can tell. */
function placeBetween(sentence: string, verb: RegExpExecArray, others: readonly RegExpExecArray[]): number | undefined {
  const [next, ...later] = others as [RegExpExecArray, ...RegExpExecArray[]]
  const start = verb.index + verb[0].length
  const between = sentence.slice(start, next.index)
  const last = between.split(END).at(-1)!
  if (last !== between) return next.index - last.length
  if (!ENDS_WITH_VERB.test(sentence) && BEGINS.test(between)) return start + between.search(BEGINS)
  if (next.groups!['setting']) return next.index
  const isEnded =
    /我了?$/.test(verb[0]) || (names(sentence.slice(0, verb.index).slice(-REACH)) && !/[成到为]$/.test(verb[0]))
  const isBlank = /^\s/.test(between) && /\p{Script=Han}$/u.test(verb[0])
  if (ENDS_WITH_VERB.test(sentence) || (isEnded && isBlank)) return start
  const end = later.find(({ groups }) => !groups!['setting'])?.index
  if (names(sentence.slice(next.index + next[0].length, end))) return next.index
  // "Turn off the RSI | KDJ stays"
  const name = next.groups!['stays'] ? /(?:(?:the|my) )?[a-z\d]+\s*$/i.exec(between) : null
  return isEnded ? start : name ? start + name.index : undefined
}
const ENDS_WITH_VERB = /[\p{Script=Hiragana}\p{Script=Hangul}]/u

function partOf(text: string, beside: string): Part {
  const kept = text.replaceAll(ALL_STAYS, ' ')
  // "Don't delete my alerts, pause them" keeps them from that alone, and "don't delete the RSI, hide the others" from both.
  const isForbidden = takesAway(text) && !REST.test(beside)
  const asksMore = takesAway(kept) || changesIn(kept.replace('画线', ' ')).length > 0
  // "RSI is fine, 1h", "weekly but keep my lines"
  const areTwoThings = kept.split(EACH).filter(names).length > 1
  // "Keep only the RSI" asks for the others to go, unless a part beside it says what is to go.
  const isAlone = aloneWantedIn(text) !== '' && !takesAway(beside) && !ANY_UNWANTED.test(beside)
  const isRequest = areTwoThings || asksMore || isForbidden || isAlone
  const isBeside = /[\p{L}\d]/u.test(withoutQuotations(beside))
  if (kept === text || isRequest || !isBeside) return { text }
  // "The right one stays": its place is known by the whole sentence.
  return { text, kept: placesIn(text).length > 0 ? text : kept }
}

function isAsked(text: string): boolean {
  return requestIn(text) !== undefined || forbids(text)
}

/** Whether a text speaks of anything besides its verbs. */
function names(text: string): boolean {
  if (SETTING.test(text) || holdsAny(text, CLEARS_CHART)) return true
  const rest = text.replaceAll(VERBS, ' ')
  const plain = withoutLooks(rest)
  // "…, change it to 2200", "… and make it red"
  const isDetail = holdsAny(text, SET) && saysOnly(plain.replaceAll(/\d[\d.,]*/g, ' '))
  return (!isDetail && !saysOnly(plain)) || (plain === rest && (IT.test(rest) || REST.test(rest)))
}
