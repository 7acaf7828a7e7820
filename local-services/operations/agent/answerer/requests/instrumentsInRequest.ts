// Whose chart, alert or place in the watchlist a request is about.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { namesInQuestion, UNCLEAR } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { WELL_KNOWN } from '#local-services/operations/agent/answerer/wellKnownNames.ts'
import { anyWordOf, holdsAny, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { ADD, GO, LIST, MARK, REMOVE, saysOnly } from './verbs.ts'

/** What else stands in such sentences and names nothing. */
const AROUND = anyWordOf({
  'zh-CN':
    '(?<=我)下|分别|目标价|改|各|地方|位置|附近|到价|一旦|站稳|高过|低过|发消息|人民币|噻|股价到|快到|回到|破了|破|涨回来|涨回|跌到|跌进|上穿|以下|以上|下面|上面|之上|之下|左右|价位|块钱|点|左右|声|响|叫|喊|说|讲|发|盯着点|盯着|盯|看着|每次|然后|只提醒一次|一次就行|只|一次|那里|这里|碰到|还有|另外|止损|止盈|两个|顺便|或者|或|如果|要是|就|等|都|现在|在|一声|一下|记得|帮我|麻烦|设置|设个|设|新建|创建|建|再|一个|个|的|从|它|这只|这个|当|的时候|时|达到|到|价格|股价|元|块|美元|把|加入|添加到|添加|加到|加上|加|放进|放到|我的|里|中|和|跟|也|请|停损|停利|设定|建立|这档|新增到|新增',
  en: "know|watch|monitor|instead|today's|current|present|ping|pings|n|so|advise me|inform me|remind|reminder|break|pass of|reach|keep an eye|trades|trading|touch|touches|cross|falling|rising|passes|pass|it's over|over|under|below|above|one|another|same|new|bucks|euros|dollar|every time|each time|only|but|again|stop-loss|stop loss|stop|take-profit|take profit|two|tell me|let me know|or|both|new|set|create|there|here|then|when|if|once|as soon as|it|its|it's|it’s|the price|price|of|is|at|gets|get|goes|go|rises|rise|falls|fall|dips|dip|loses|drops|drop|climbs|breaks|break|moves|crosses|cross|reaches|reach|hits|hit|to|for|on|a|an|the|please|pls|plz|and|also|from|off|add|put|my|this|these|dollars|usd|yuan",
  ja: 'ついでに|最後に|もし|になっても|切ったら|るか|銘柄|ほしい|両方|お願いできますか|頼むわ|頼む|くらい|になりましたら|なりましたら|もう一つ|超えたら|割れで|割ったら|上がる時|時|毎回|一度だけ|一回だけ|そこ|あと|さらに|でも|損切り|利確|から|になったら|に達したら|まで|して|たら|ら|価格|株価|円|ドル|を|が|に|は|と|も|で|追加して|追加|入れて|私の|この|て|現在|設定',
  ko: '만약|만일|나|때마다|둘 다|나면|나오면|콜|바로|새로|하나|보내줘요?|뚫으면|넘으면|깨지면|가면|오면|찍으면|하나 더|걸어 줘|걸어줘|이랑|랑|하고|하면|매번|한 번만|거기|그리고|또|도|손절|익절|설정해 주고|해 주고|주고|설정해 줘|설정해|설정하고|설정|좀|에서|가격이|가격|주가|원|달러|되면|도달하면|까지|면|이|가|을|를|에|와|과|도|추가해 줘|추가해줘|추가|해 줘|해줘|해 주세요|넣어 줘|넣어줘|넣어|줘|내|이 종목',
})

/** A sentence begins with a capital letter, too. */
const UNKNOWN_NAME = /(?<=[a-z] )[A-Z][a-z]{3,}\b/
const NAME = /^(?:\p{Script=Han}{2,8}|[\p{Script=Katakana}ー]{2,12}|\p{Script=Hangul}{2,8}|[a-z]{3,20})$/iu

/** "5 years weekly", "半年的日线": such a length of time ends now. "10 year notes" and "a 2 week chart" name none. */
export const LENGTH_OF_TIME =
  /(?<![\d.])(?:\d{1,2}|[一两三五十半]|\b(?:an?|one|two|three|five|ten)) ?(?:(?:year|month|week)s?\b(?! (?:ago|old|chart|candle|bar|line|average|ma|high|low|treasur|note|bond|yield))|年(?![期国线足K])|个月|[ヶか]月|週間|周(?![线K均])|년(?!물)|개월)/gi

/** The ids of those that the text names, and that are listed. */
export function listedInstrumentsIn({ reading }: Answering, text: string): string[] {
  const { request, markets } = reading
  const named = withoutWords(text, ADD, REMOVE, GO, MARK, LENGTH_OF_TIME).replaceAll(/\b(?:on|off)\b/gi, ' ')
  const { names } = namesInQuestion(named, markets.catalogue)
  return names.flatMap((name) => {
    const ids = matchName(markets.catalogue, name).map(({ instrumentId }) => instrumentId)
    return ids.find((id) => id === request.context?.instrumentId) ?? ids[0] ?? []
  })
}

/** Whether a text names a company that has no chart here: "隆基图上加个KDJ". The chart shows another one. */
export function namesUnlisted(answering: Answering, text: string): boolean {
  return holdsAny(text, WELL_KNOWN) && listedInstrumentsIn(answering, text).length === 0
}

/** Whether nothing is left of the text without the `known` words and those that only go around a name. */
export function namesNothing(text: string, ...known: readonly RegExp[]): boolean {
  return saysOnly(text, ...known, AROUND)
}

/** What a text calls the instruments that it means, listed or not. The `known` words name none. */
export function namesMeantIn({ reading }: Answering, text: string, ...known: readonly RegExp[]): string[] {
  const { catalogue } = reading.markets
  const { names: listed, rest } = namesInQuestion(withoutWords(text, ...known), catalogue)
  // A symbol that isn't listed is asked back about, or it would be left out in silence. So is the other name of a list.
  const others = withoutWords(rest, ...known, AROUND).match(/[^\s,，、.。]+/g) ?? []
  const isOther =
    listed.length > 0 && LIST.test(text) && NAME.test(others.join(' ')) && !/^[A-Z]{2,5}$/.test(others[0]!)
  const names = [...listed, ...(rest.match(/\b[A-Z]{2,5}\b/g) ?? []), ...(isOther ? others : [])]
  if (names.length > 0) return names
  // "Lanchuan" is a part of a name, and "Foobar" is one that nobody knows.
  const unknown = UNKNOWN_NAME.exec(text)?.[0]
  const isName = (name: string) => NAME.test(name) && (name === unknown || matchName(catalogue, name).length > 0)
  return others.every(isName) ? others : []
}

/**
 * Those that the text names, else the chart's. Whatever is left of the text without the `known` words counts as a name, also
 * of something that isn't listed. Empty when it is not clear, which the answer then says.
 */
export async function instrumentsMeantIn(answering: Answering, text: string, ...known: RegExp[]): Promise<string[]> {
  const { context } = answering.reading.request
  const names = namesMeantIn(answering, text, ...known)
  return names.length === 0 && namesNothing(text, ...known) && context
    ? [context.instrumentId]
    : findNamed(answering, names)
}

/** The ids of those with these names. The answer says so when that isn't clear. */
export async function findNamed(answering: Answering, names: string[]): Promise<string[]> {
  const unclearBefore = answering.clarifications.length
  const found = names.length > 0 ? await answering.use('find_instruments', { names }) : undefined
  if (!found || answering.clarifications.length > unclearBefore) answering.say(UNCLEAR)
  return found?.map(({ instrumentId }) => instrumentId) ?? []
}
