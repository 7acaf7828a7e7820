// What an alert is to wait for.
import { ABOVE, anyWordOf, BELOW, holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import { hasChartVerb } from './verbs.ts'
import { holdsSign, namesIndicator } from './indicatorSigns.ts'

export const ALERT = anyWordOf({
  'zh-CN':
    '提醒我|通知我|告诉我|叫醒我|叫我|喊我|叫一声|喊一声|响一下|响铃|说一声|吱一声|跟我说|跟我讲|告诉一声|报警|提醒|通知|预警|警示',
  en: 'give me a heads up|heads up|let us know|lmk|inform me|email me|page me|sound a bell|notfy me|alrt me|allert|price alarm|kindly alert me|shout|holler|beep|vibrate|alert me|notify me|tell me when|tell me if|tell me as soon as|let me know when|let me know if|remind me|ping me|warn me|text me|message me|buzz me|give me a shout|gimme an alert|give me an alert|wake me up|set an alarm|set alarm|alarm|set an alert|set alerts|add alerts|set alert|add an alert|create an alert|alert',
  ja: 'お知らせください|知らせてください|起こして|呼んで|知らせてくれる|知らせて|教えて|鳴らして|通知して|アラート',
  ko: '불러줘|깨워줘|말해줘|연락 주세요|알려 주고|알려주고|알려 줘|알려줘|알려주세요|알려 주세요|알림|알려줄래|알려 줄래',
})
/** "Tell me the support" asks for it, and "tell me when it reaches the support" for an alert. */
export const REACHES = anyWordOf({
  'zh-CN': '触及|到达|碰到|回到|接近',
  en: 'at|reaches|hits|touches|breaks',
  ja: '達し|触れ|届い',
  ko: '닿으면|도달',
})
/** Between conditions that must all be met, or of which any will do. "And when" begins another alert. */
const ALL_OF =
  /(?:[，；;]|,(?=\s))(?!\s*(?:或|or\b|または|또는))|[并並而]且|且|同[时時]|\band\b(?!\s+(?:when|if|once)\b)|かつ|그리고/i
/** "Ping me at 2100 and again at 2200" sets two alerts. */
const PRICE_ALONE = /^\W*(?:again|also)?\s*at [$¥]?[\d.,]+k?\W*$/i
export const ANY_OF = /[，,]?\s*(?:或者?|\bor\b|または|또는|か(?=\s*\d)|(?<=거)나(?=\s))/i

/** "3月20日前有效", "valid until March 20" */
export const ENDS_ON =
  /[，,、]?\s*(?:\b(?:valid|good) (?:until|till|to)\b[^,.]*|\b(?:it )?expires?\b[^,.]*|[^，。,]{0,12}(?:前|内)?(?:有效|[过過到]期|失效)|[^、。]{0,12}まで有効|\S{0,6} ?\S{0,6}까지 유효)/i

/** "RSI低于30，并且跌破1700时提醒我": an alert waits for one thing, and would drop the other. */
export function waitsForSeveral(text: string): boolean {
  const parts = text.split(ALL_OF).flatMap((part) => {
    const members = part.split(ANY_OF)
    // "涨到2100或跌到1900" sets two alerts.
    return members.some(namesIndicator) && conditionsOf(part).length === 1 ? members : [part]
  })
  const alerts = parts.filter((part) => holdsAny(part, ALERT))
  const conditions = parts.filter((part) => saysCondition(part) && !PRICE_ALONE.test(part))
  return alerts.length > 0 && conditions.length > alerts.length
}

/** "RSI above 70 or below 30": each of them is an alert of its own. */
export function conditionsOf(text: string): string[] {
  const members = text.split(ANY_OF)
  return members.some(namesIndicator) && members.every(saysCondition) ? members : [text]
}

function saysCondition(text: string): boolean {
  if (hasChartVerb(text)) return false
  const tellsMove = [ABOVE, BELOW, REACHES].some((words) => holdsAny(text, words))
  return holdsSign(text) || ((tellsMove || namesIndicator(text)) && /\d/.test(text))
}
