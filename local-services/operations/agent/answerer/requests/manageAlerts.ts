// "Pause my alerts", "delete the alerts on AAPL": requests about alerts that the user has.
import type { Texts } from '#local-services/operations/api/languages.ts'
import { tellNoAlerts } from '#local-services/operations/agent/answerer/alertsTopic.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import {
  anyWordOf,
  ASKS_NOTHING,
  holdsAny,
  PRICE,
  priceIn,
  pricesIn,
} from '#local-services/operations/agent/answerer/words.ts'

export const ALERTS = anyWordOf({
  'zh-CN': '预警|提醒',
  'zh-TW': '警示|提醒',
  en: 'alert|alerts',
  ja: 'アラート',
  ko: '알림',
})

/** An alert that is to be told when something is removed needs its own words, such as "delete". */
const CHANGES = {
  delete: anyWordOf({
    'zh-CN': '删除|删掉|删了|取消|清空|去掉|撤掉|关掉',
    'zh-TW': '刪除|刪掉|刪了|取消|清空|去掉|撤掉|關掉',
    en: 'delete|remove|cancel|clear|turn off',
    ja: '削除|取り消|消して',
    ko: '삭제|취소|지워',
  }),
  pause: anyWordOf({
    'zh-CN': '暂停',
    'zh-TW': '暫停',
    en: 'pause|mute|silence',
    ja: '一時停止',
    ko: '일시 중지|일시중지|멈춰',
  }),
  set_threshold: anyWordOf({
    'zh-CN': '改成|改到|改为|调到|移到|移动',
    'zh-TW': '改成|改到|改為|調到|移到',
    en: 'move|change|set it to',
    ja: '変更|移動',
    ko: '변경|바꿔',
  }),
  resume: anyWordOf({
    'zh-CN': '恢复|继续',
    'zh-TW': '恢復|繼續',
    en: 'resume|restart|unpause',
    ja: '再開',
    ko: '재개',
  }),
}

/** "Alert me when the change …" asks for a new one. */
const ASKS_FOR_NEW = /\b(?:alert|notify|remind|tell) me\b|提醒我|通知我|叫我|知らせて|알려/i

type AlertOp = keyof typeof CHANGES

/** What else stands in a request that means all alerts, those of an instrument or those at a price. */
const AROUND = anyWordOf({
  'zh-CN':
    '所有|全部|现有|这个|这些|那个|那些|一下|一个|价位|价格|帮我|给我|把|将|我|的|都|个|条|了|吧|请|在|到|从|元|块|和|跟|想|要|现在',
  'zh-TW':
    '所有|全部|現有|這個|這些|那個|那些|一下|一個|價位|價格|幫我|給我|把|將|我|的|都|個|條|了|吧|請|在|到|從|元|塊|和|跟|想|要|現在',
  en: 'the|my|all|every|both|of|on|for|at|to|from|please|price|and|it|one|ones|that|this|these|those|is|are|set|existing|running|now|a|an|i|you|with',
  ja: 'すべて|全部|設定した|価格|私|この|ください|して|円|を|の|は|に|で|へ|と|から|も',
  ko: '모든|전부|모두|전체|가격|해 줘|해줘|해 주세요|해주세요|내|줘|원|을|를|의|은|는|이|가|에|으로|로|과|와',
})
/** One alone, so that several can't be meant. */
const ONE =
  /\balert\b(?!.*\b(?:all|every|each|both)\b)(?<!\b(?:all|every|each|both)\b.*)|[这這那][个個条條]|一[个個条條]/i
/** The chart's. */
export const THIS_INSTRUMENT =
  /\b(?:on|of|for) (?:this|the) (?:stock|share|instrument|chart|coin|fund)\b|[这這][只檔](?:股票)?|[这這][个個](?:股票|标的|標的)|本股|この銘柄|이 종목/gi
/** A new price stands behind one of these, or before one in Japanese and Korean. */
const NEW_PRICE = /(?:\bto|[成到为為])\s*[$¥]?\s*\d[^a-z]*$|\d[\d.,]*\s*[円원]?\s*(?:に|으로|로)/i

const WHICH: Texts = {
  'zh-CN': '还不清楚指的是哪个预警。请说出标的或价位，例如「删除 2100 的预警」。',
  'zh-TW': '還不清楚指的是哪個警示。請說出標的或價位，例如「刪除 2100 的警示」。',
  en: 'It is not clear which alert is meant. Name its instrument or its price, as in "Delete the alert at 2100".',
  ja: 'どのアラートのことかがわかりません。「2100のアラートを削除して」のように、銘柄か価格で指定してください。',
  ko: "어느 알림인지 분명하지 않습니다. '2100 알림을 삭제해 줘'처럼 종목이나 가격을 지정하세요.",
}

export function alertChangeIn(text: string): AlertOp | undefined {
  if (!holdsAny(text, ALERTS) || ASKS_FOR_NEW.test(text) || holdsAny(text, ASKS_NOTHING)) return undefined
  const asked = (Object.keys(CHANGES) as AlertOp[]).find((op) => holdsAny(text, CHANGES[op]))
  return asked === 'set_threshold' && priceIn(text) === undefined ? undefined : asked
}

interface MeantAlerts {
  /** Without any, those of all instruments are meant. */
  instrumentIds: readonly string[]
  /** The request without the names of instruments. */
  unnamed: string
}

export async function changeAlerts(
  answering: Answering,
  quote: string,
  { instrumentIds, unnamed }: MeantAlerts,
): Promise<void> {
  const op = alertChangeIn(quote)!
  const isMove = op === 'set_threshold'
  const tellWhich = () => answering.write(WHICH[answering.reading.language])
  // "The last alert" and "those above 2000" mean some of them, and so does a name that isn't listed.
  const rest = [ALERTS, CHANGES[op], PRICE, AROUND].reduce((left, words) => left.replaceAll(words, ' '), unnamed)
  if (/[\p{L}\d]/u.test(rest) || (isMove && !NEW_PRICE.test(unnamed))) return tellWhich()
  const prices = pricesIn(unnamed)
  const toPrice = isMove ? prices.pop() : undefined
  const found = await answering.use('list_alerts', {})
  const { catalogue } = answering.reading.markets
  const symbols = instrumentIds.map((id) => catalogue.find(id)?.displaySymbol)
  const meant = (found?.alerts ?? []).filter(({ symbol, condition, status = 'active' }) => {
    const isAtPrice = prices.length === 0 || prices.includes(Number(condition['threshold'] ?? condition['price']))
    const isMeant = isAtPrice && (symbols.length === 0 || symbols.includes(symbol))
    return isMeant && (op === 'delete' || isMove || (status === 'active') === (op === 'pause'))
  })
  if (meant.length === 0) return tellNoAlerts(answering)
  if (meant.length > Math.max(1, prices.length) && (isMove || ONE.test(unnamed))) return tellWhich()
  await answering.use('manage_alert', { quote, op, price: toPrice, alertIds: meant.map(({ id }) => id) })
}
