// "Pause my alerts", "delete the alerts on AAPL": requests about alerts that the user has.
import { tellNoAlerts } from './alertsTopic.ts'
import type { Answering } from './Answering.ts'
import { anyWordOf, ASKS_NOTHING, holdsAny, priceIn } from './words.ts'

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
    'zh-CN': '改成|改到|改为|调到|移到',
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

export function alertChangeIn(text: string): AlertOp | undefined {
  if (!holdsAny(text, ALERTS) || ASKS_FOR_NEW.test(text) || holdsAny(text, ASKS_NOTHING)) return undefined
  const asked = (Object.keys(CHANGES) as AlertOp[]).find((op) => holdsAny(text, CHANGES[op]))
  return asked === 'set_threshold' && priceIn(text) === undefined ? undefined : asked
}

interface MeantAlerts {
  /** Without any, those of all instruments are meant. */
  instrumentIds: readonly string[]
  /** What the alert is to wait for from now on. For the other changes: only alerts at this price are meant. */
  price: number | undefined
}

export async function changeAlerts(
  answering: Answering,
  quote: string,
  { instrumentIds, price }: MeantAlerts,
): Promise<void> {
  const op = alertChangeIn(quote)!
  const found = await answering.use('list_alerts', {})
  const { catalogue } = answering.reading.markets
  const symbols = instrumentIds.map((id) => catalogue.find(id)?.displaySymbol)
  const meant = (found?.alerts ?? []).filter(({ symbol, condition, status = 'active' }) => {
    const isAtPrice =
      op === 'set_threshold' || price === undefined || (condition['threshold'] ?? condition['price']) === price
    const isMeant = isAtPrice && (symbols.length === 0 || symbols.includes(symbol))
    return isMeant && (op === 'delete' || op === 'set_threshold' || (status === 'active') === (op === 'pause'))
  })
  // Which of several is to wait for another price, nobody has said.
  if (meant.length === 0 || (op === 'set_threshold' && meant.length > 1)) return tellNoAlerts(answering)
  const toPrice = op === 'set_threshold' ? price : undefined
  await answering.use('manage_alert', { quote, op, price: toPrice, alertIds: meant.map(({ id }) => id) })
}
