import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import type { Topic } from './Topic.ts'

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

/** A request for a new alert names a price, and is carried out before any topic is looked for. */
export const alertsTopic: Topic = {
  words: {
    'zh-CN': '预警|哪些提醒',
    'zh-TW': '警示|哪些提醒',
    en: 'alert|alerts',
    ja: 'アラート',
    ko: '알림',
  },
  example: {
    'zh-CN': '我有哪些预警？',
    'zh-TW': '我有哪些警示？',
    en: 'Which alerts do I have?',
    ja: 'どのアラートがありますか？',
    ko: '어떤 알림이 있나요?',
  },
  async answerMarket(answering) {
    const { language } = answering.reading
    const { alerts = [] } = (await answering.use('list_alerts', {})) ?? {}
    // In a replay no state is told. Those that it knows of were running then.
    const running = alerts.filter(({ status = 'active' }) => status === 'active')
    if (running.length === 0) return answering.write(NONE[language])
    const lines = running.map(({ name, condition }) => {
      return `- ${[plainText(name), condition['threshold']].filter(Boolean).join(' · ')}`
    })
    answering.write([fillText(RUNNING[language], { count: running.length }), '', ...lines].join('\n'))
  },
}
