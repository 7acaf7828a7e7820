// What is to stay beside what is to go: "remove the indicators | but leave the RSI", "RSI는 남기고 | KDJ 지워 줘".
import { holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import { ALERT } from './alertConditions.ts'
import { ALERTS } from './manageAlerts.ts'
import { forbids, requestIn, withoutQuotations } from './requestIn.ts'
import { placesIn } from './chartsInRequest.ts'
import { CANDLES } from './spared.ts'
import { ALL_VERBS, ANY_CHANGE, OTHERS, saysOnly, takesAway } from './verbs.ts'

/** The first row stands before the thing that stays, the second one behind it. */
const KEPT = RegExp(
  [
    String.raw`(?<before>(?<!@)\b(?:keep|leave|skip|spare|hang on to|(?:don['’]?t|do not) touch|(?:I )?still (?:need|want|use))\b(?! (?:it|me|them)\b)|保留|[得就只]留|留(?:[下着住]|一下)?|[就只]剩|(?:别|不要?)(?:再?动|碰))`,
    String.raw`(?<!@)\b(?:(?:should|can|must|may) )?stays?\b|\b(?:is|are) (?:fine|ok(?:ay)?|good|useful)\b|还有用|还要(?:用|(?=[\s。]*$))|(?<!不)需要|保持不变|(?:に?は|を|だけ)?(?:残[しす]|そのまま|触ら|まだ(?:使|必要|要る|いる)|(?<![没无不])必要(?!は?(?:な|あり)))\p{Script=Hiragana}*|(?:[은는을를만도] ?)?(?:(?:남[겨기]|그대로|유지|필요해|건드리지)\S*(?: ?(?:[줘둬놔마말]|주세요|놔둬)\S*)?|두고|아직 필요\S*)`,
    // Beside "hide the others", these forbid that as well.
    String.raw`(?<forbidden>(?:は)?(?:消さ|削除し)ないで|(?:[은는을를] ?)?지우지 ?마\S*|就?别删了?)`,
  ].join('|'),
  'giu',
)
const JOINS = String.raw`[\s,，、.。;；-]|\b(?:and|but|while|then)\b|但是?|不过|同时|ただし|でも|けれ?ど|하지만|근데|그런데|그리고`
/** Whatever stands beyond belongs to something else. */
const EDGE = RegExp(
  String.raw`(?:${ANY_CHANGE})(?:\p{Script=Hiragana}+|[가-힣]+(?: 줘| 주세요)?|[了掉])?|[把将]|不要了|필요 ?없\S*|(?!\s|、|and\b)(?:${JOINS})|\band (?=(?:don['’]?t |do not )?(?:${ANY_CHANGE}))`,
  'giu',
)
const JOINED = RegExp(String.raw`^(?:${JOINS})+|(?:${JOINS})+$`, 'gi')
const UNWANTED =
  /\b(?:don['’]?t|no longer) (?:need|want)\b|不要了|^[\s，]*不要(?!再?[动動碰删关停改换隐藏])|いらない|必要 ?ない|필요 ?없/i
/** "The RSI", "RSI和KDJ", of which only the last words may belong to what stays. */
const LAST_NAMES = /(?:[a-z\d]+(?:[和与跟、]| and |と|와 |과 |랑 ))*(?:(?:the|my) )?(?:(?:left|right) )?[a-z\d]+\s*$/i

interface Part {
  text: string
  /** What stays, if the part says nothing else. */
  kept?: string
}

/** Cuts a sentence around what stays. `beside` is the rest of the question. */
export function cutAroundKept(sentence: string, beside: string): Part[] {
  // "Should I keep the RSI and delete the rest?"
  if (requestIn(sentence) === undefined && !forbids(sentence)) return [{ text: sentence }]
  for (const { index, 0: verb, groups } of sentence.matchAll(KEPT)) {
    const end = index + verb.length
    const [next = ''] = sentence.slice(end).split(EDGE, 1)
    const said = sentence.slice(0, index).split(EDGE).at(-1) ?? ''
    const isNext = /[\p{L}\d]/u.test(next.replace(/一下/, '')) && !BEGINS_WITH_OTHERS.test(next)
    const isBefore =
      groups!['before'] &&
      isNext &&
      !(/[动動碰着]$/.test(verb) && NAMED_ALONE.test(sentence.slice(0, index).slice(-LONGEST_REQUEST)))
    const kept = isBefore ? next : (LAST_NAMES.exec(said)?.[0] ?? said)
    // "提醒只留150的，其他去掉"
    const isOfAlerts = isBefore && holdsAny(said, ALERTS) && saysOnly(said, ALERTS)
    const begin = isOfAlerts ? index - said.length : index
    const [start, stop] = isBefore ? [begin, end + next.length] : [index - kept.length, end]
    const [first, last] = [sentence.slice(0, start), sentence.slice(stop)].map((text) =>
      text.replaceAll(JOINED, ''),
    ) as [string, string]
    const isBesideRemoval = [first, last, withoutQuotations(beside)].some(
      (text) => takesAway(text) || UNWANTED.test(text),
    )
    // "The right chart stays, open ETH on the left one"
    const isOtherChart = /^stays?$/i.test(verb) && placesIn(kept).length > 0 && (first || last) !== ''
    const isPermitted = groups!['forbidden'] && !holdsAny(`${first} ${last} ${beside}`, OTHERS)
    if (isPermitted || !kept.trim() || CANDLES.test(kept) || !(isBesideRemoval || isOtherChart)) continue
    return [
      ...(first ? cutAroundKept(first, `${beside} ${last}`) : []),
      { text: sentence.slice(start, stop), kept: (isOfAlerts ? `${said} ${kept}` : kept).replaceAll(JOINED, '') },
      ...(last ? cutAroundKept(last, `${beside} ${first}`) : []),
    ]
  }
  return [{ text: sentence }]
}
/** "…，趋势线|别动 成交量关掉", but not "删掉KDJ|留着RSI" and "指标|留着RSI" */
const NAMED_ALONE = RegExp(
  String.raw`(?:^|[\s，,。])(?!(?:指标|画线|线)$)(?:(?!${ANY_CHANGE})[^\s，,。])*[a-z\d线線量格期图边]$`,
  'iu',
)
const BEGINS_WITH_OTHERS = RegExp(String.raw`^\s*(?:${OTHERS.source})`, 'i')

/** "清掉画线暂停提醒切周线", "hide the KDJ delete the RSI": without a comma, each part has a verb and a thing of its own. */
export function cutAtVerbs(sentence: string): Part[] {
  for (const { index, 0: sign } of sentence.matchAll(ENDS_WITH_VERB.test(sentence) ? BEHIND_VERB : BEFORE_VERB)) {
    const [left, right] = [sentence.slice(0, index), sentence.slice(index + sign.length)]
    if (left.length > LONGEST_REQUEST) break
    const [before, behind] = [left.split(/[,，]/).at(-1)!, right.slice(0, LONGEST_REQUEST)]
    // "Hide my lines, not the horizontals, then …"
    const isExcepted = /then|,/.test(sign) && /^\W*(?:but )?not (?:the|my)\b/i.test(before)
    const isAsked = isExcepted || (isRequest(before) && requestIn(left))
    // "涨到2200提醒我再跌到1900 | 提醒我"
    const goesOn = GOES_ON.test(before) || (/\d$/.test(before) && saysOnly(right, ALERT))
    if (isAsked && isRequest(behind) && !goesOn && (requestIn(right) || forbids(right)))
      return [{ text: left }, ...cutAtVerbs(right)]
  }
  return [{ text: sentence }]
}
const LONGEST_REQUEST = 80
const ENDS_WITH_VERB = /[\p{Script=Hiragana}\p{Script=Hangul}]/u
const BEHIND_VERB =
  /(?<=(?:해|꿔|워|겨|꺼|켜|어|려|애|띄워|알림) ?(?:줘요?|주세요)|て(?:ください)?)(?:,?\s+(?:그리고 )?|、(?:それと|それから|あと))/g
const VERB = String.raw`(?:${ANY_CHANGE}|提醒我|通知我|叫我|\b(?:alert|notify|ping|tell) me\b|(?<=[都图边])[用看]|\b(?:use|show)\b|设个|[只就](?:看|显示|保?留)(?=K|蜡烛)|\b(?:no|without) (?:indicators?|volume|grid)\b)(?!了?的)`
const BEFORE_VERB = RegExp(
  String.raw`[\s,]+(?:and )?then (?=\w)|(?<=\b(?:all|both|every) charts?\b[^,]*), ?|(?:,|,? and) (?=(?:(?:all|both|every) charts?|(?:volume|grid) off|lines? at)\b)|(?:\s*[、/]\s*|\s+(?:then |plus )?|(?<=[\p{Script=Han}a-z\d])(?:然后|再|顺便)?)(?=(?:[把将]|[到在][左右]|在\d|(?<=[a-z\d线格量图醒再后和])到\d|[左右两所全][个有部边图])[^，。]{1,20}?${VERB}|(?:别|不要|don['’]?t |do not )?(?!画线|[a-z]+(?:s|ed|ing)\b|close(?: (?:of|on|at|in|from|price)\b|\W*$))${VERB})`,
  'giu',
)
/** "If it closes above 2000 | delete my lines", "把快线|改成10", "the alert that I | set", "涨|到2100提醒我" */
const GOES_ON = RegExp(
  String.raw`(?:[把将从]|在[左右])(?:(?!${ANY_CHANGE})[^，。])*$|都$|(?<![清删移解去])除$|^\W*(?:(?:except|apart from|other than)\b[^,]*|(?:and )?on the (?:left|right)(?: chart| one)?\s*)$|\b(?:if|when|once|unless|until|after|as soon as)\b|如果|要是|万一|一旦|等|\b(?:I|you|we|that|to|not|than|or|and|but|of|the|my|an?|is)\s*$|脚本|策略|(?:[涨跌升降回碰达破暂落]|(?<![删关去清移除])掉|数关|(?:K|\d[^，。]*)[线線]并)$`,
  'iu',
)

/** "All charts 15m", "grid off", "모든 차트를 15분봉으로" */
const WITHOUT_VERB =
  /^\W*(?:(?:the )?(?:all|both|every|left|right)\b.*)?\b(?:\d+ ?[mh]|daily|weekly|monthly|hourly)\b|\b(?:off|on the (?:left|right)(?: chart)?)\W*$|\blines? at \d|\b(?:log\w*|linear|percent) scale\b|(?:차트|쪽|둘 ?다).*봉으로\W*$/i

function isRequest(text: string): boolean {
  const hasVerb =
    RegExp(`${VERB}|(?:줘요?|주세요)$`, 'iu').test(text.replaceAll('画线', '线')) || WITHOUT_VERB.test(text)
  return hasVerb && !saysOnly(text.replaceAll('画线', '线'), ...ALL_VERBS)
}
