/*
 * Answers questions about the user's price alerts without a language model. The wording of the
 * question picks one of two paths: words for triggering lead to the latest events, everything else
 * to the alerts that are running. Each path makes a single tool call, turns the result into one
 * list line per alert or event, and writes a fixed sentence when the list is empty. Conditions are
 * put into words only where they compare a value with a number, so a line can consist of the name
 * alone.
 */
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { changeText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { defaultOperatorOf, VALUE_OPERATORS, type ValueOperator } from '#packages/core/alerts/Alert.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatPlainNumber, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { isOneOf, type Fields } from '#packages/core/records/readFields.ts'
import type { Answering } from './Answering.ts'
import type { Topic } from './Topic.ts'

/** The least price of a coin has so many. */
const MAX_DECIMALS = 12

/**
 * `{count}` is filled with the number of running alerts, after the others have been filtered out.
 */
const RUNNING: Texts = {
  'zh-CN': '运行中的预警 {count} 个：',
  'zh-TW': '執行中的警示 {count} 個：',
  en: 'Running alerts: {count}',
  ja: '稼働中のアラート：{count}件',
  ko: '실행 중인 알림: {count}개',
}
const NONE: Texts = {
  'zh-CN': '没有运行中的预警。告诉我价位，就可以设置一个。',
  'zh-TW': '沒有執行中的警示。告訴我價位，就可以設定一個。',
  en: 'No alert is running. Name a price to set one.',
  ja: '稼働中のアラートはありません。価格を伝えると設定できます。',
  ko: '실행 중인 알림이 없습니다. 가격을 알려 주시면 설정할 수 있습니다.',
}
/**
 * Unlike `NONE`, this doesn't claim that nothing is running, only that the alert spoken of isn't
 * there.
 */
const NONE_MEANT: Texts = {
  'zh-CN': '没有这样的预警。',
  'zh-TW': '沒有這樣的警示。',
  en: 'There is no such alert.',
  ja: '該当するアラートはありません。',
  ko: '해당하는 알림이 없습니다.',
}

/** What a running alert waits for, in the words of the alert panel. */
const WAITS_FOR: Record<ValueOperator, Texts> = {
  crossing_up: {
    'zh-CN': '升至 {level}',
    'zh-TW': '升至 {level}',
    en: 'rises to {level}',
    ja: '{level}を上抜け',
    ko: '{level} 돌파',
  },
  crossing_down: {
    'zh-CN': '跌至 {level}',
    'zh-TW': '跌至 {level}',
    en: 'falls to {level}',
    ja: '{level}を下抜け',
    ko: '{level} 이탈',
  },
  crossing: {
    'zh-CN': '穿越 {level}',
    'zh-TW': '穿越 {level}',
    en: 'crosses {level}',
    ja: '{level}をクロス',
    ko: '{level} 교차',
  },
  greater_than: {
    'zh-CN': '高于 {level}',
    'zh-TW': '高於 {level}',
    en: 'is above {level}',
    ja: '{level}より上',
    ko: '{level} 초과',
  },
  less_than: {
    'zh-CN': '低于 {level}',
    'zh-TW': '低於 {level}',
    en: 'is below {level}',
    ja: '{level}より下',
    ko: '{level} 미만',
  },
}

/**
 * `satisfies` keeps the type of each entry, so `asked` stays a RegExp and `some` and `none` stay
 * Texts. The pattern holds the words of all languages at once and has no `g` flag, so `test` keeps
 * no position from one question to the next.
 */
const FIRED = {
  asked: /触发|觸發|响过|響過|fired|triggered|went off|gone off|鳴っ|発動|울린|발동/i,
  some: {
    'zh-CN': '最近触发的预警：',
    'zh-TW': '最近觸發的警示：',
    en: 'The latest alerts that were triggered:',
    ja: '最近発動したアラート：',
    ko: '최근 발동한 알림:',
  },
  none: {
    'zh-CN': '还没有触发过预警。',
    'zh-TW': '還沒有觸發過警示。',
    en: 'No alert has been triggered yet.',
    ja: '発動したアラートはまだありません。',
    ko: '발동한 알림이 아직 없습니다.',
  },
} satisfies Record<string, Texts | RegExp>
/**
 * Passed to the tool as its limit; the list isn't cut again here.
 */
const MAX_FIRED = 8

/** A request for a new alert names a price, and is carried out before any topic is looked for. */
export const alertsTopic: Topic = {
  example: {
    'zh-CN': '我有哪些预警？',
    'zh-TW': '我有哪些警示？',
    en: 'Which alerts do I have?',
    ja: 'どのアラートがありますか？',
    ko: '어떤 알림이 있나요?',
  },
  async answerMarket(answering) {
    const { language } = answering.reading
    // Decided before `list_alerts` is used, so a question about triggered alerts never reads the
    // running ones.
    if (FIRED.asked.test(answering.question)) return tellFired(answering)
    const { alerts = [] } = (await answering.use('list_alerts', {})) ?? {}
    // In a replay no state is told. Those that it knows of were running then.
    const running = alerts.filter(({ status = 'active' }) => status === 'active')
    if (running.length === 0) return answering.write(NONE[language])
    const lines = running.map((alert) => {
      // An empty condition is dropped before joining, so no separator is left dangling behind the
      // name.
      return `- ${[plainText(alert.name), tellCondition(alert, language)].filter(Boolean).join(' · ')}`
    })
    answering.write([fillText(RUNNING[language], { count: running.length }), '', ...lines].join('\n'))
  },
}

async function tellFired(answering: Answering): Promise<void> {
  const { language } = answering.reading
  const { events = [] } = (await answering.use('read_alert_events', { limit: MAX_FIRED })) ?? {}
  const lines = events.map(({ name, symbol, triggeredAt }) => {
    // Cuts to the minute: `2024-05-01T09:30:15Z` becomes `2024-05-01 09:30 UTC`. Without a time
    // the part is left out.
    const time = triggeredAt && `${triggeredAt.slice(0, 16).replace('T', ' ')} UTC`
    return `- ${[plainText(name), symbol, time].filter(Boolean).join(' · ')}`
  })
  answering.write(lines.length > 0 ? [FIRED.some[language], '', ...lines].join('\n') : FIRED.none[language])
}

/**
 * Looks nothing up: the caller must already know that no alert matches.
 */
export function tellNoAlerts(answering: Answering): void {
  answering.write(NONE_MEANT[answering.reading.language])
}

/** Nothing for an alert that waits for a signal, such as two averages that cross: its name says it. */
function tellCondition({ type, condition }: { type: string; condition: Fields }, language: Language): string {
  // The default operator of the type steps in only when the condition has none.
  const { threshold, operator = defaultOperatorOf(type) } = condition
  if (!isOneOf(operator, VALUE_OPERATORS) || !isFiniteNumber(threshold)) return ''
  // The type decides the sign, whatever sign was stored: 5 and -5 both count as -5 for
  // `change_below` and as 5 for the other change types. Other thresholds are plain numbers with up
  // to `MAX_DECIMALS` decimals.
  const level = type.startsWith('change_')
    ? changeText(type === 'change_below' ? -Math.abs(threshold) : Math.abs(threshold))
    : withRealMinus(formatPlainNumber(threshold, MAX_DECIMALS))
  return fillText(WAITS_FOR[operator][language], { level })
}
