/*
 * Tells the user which alerts are running, or which were triggered lately if the question has
 * words for that. Both paths read through a tool of the answering, turn each entry into a list
 * line of facts joined by a middle dot, and drop the facts that are empty. Running alerts are
 * described by their condition, and triggered ones by the time and the reading at the hit. A
 * separate export gives the reply for a question about alerts that don't exist.
 */
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { changeText, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { RULE, type StoredRule } from '#local-services/operations/alerts/storedAlerts.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'
import { formatPlainNumber } from '#packages/core/numbers/decimals.ts'
import type { AlertFill } from '#packages/core/wire/alerts.ts'
import en from '#locales/platformUi/alerts/en.ts'
import ja from '#locales/platformUi/alerts/ja.ts'
import ko from '#locales/platformUi/alerts/ko.ts'
import zhCN from '#locales/platformUi/alerts/zh-CN.ts'
import zhTW from '#locales/platformUi/alerts/zh-TW.ts'
import { alertConditionText } from './alertConditionText.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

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
const NONE_MEANT: Texts = {
  'zh-CN': '没有这样的预警。',
  'zh-TW': '沒有這樣的警示。',
  en: 'There is no such alert.',
  ja: '該当するアラートはありません。',
  ko: '해당하는 알림이 없습니다.',
}

/**
 * `satisfies` keeps the type of each entry, so `asked` can be tested as a pattern while `some` and
 * `none` are looked up by language.
 */
const FIRED = {
  asked: /触发|响过|fired|triggered|went off|gone off|鳴っ|発動|울린|발동/i,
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
const MAX_FIRED = 8
/** A rule may hold a whole script. */
const NEWEST_READ = 5
/** What a hit says of a strategy's trade, as on the page. */
const HIT_TEXTS: Texts<Pick<typeof en.notifier, 'fill'>> = {
  'zh-CN': zhCN.notifier,
  'zh-TW': zhTW.notifier,
  en: en.notifier,
  ja: ja.notifier,
  ko: ko.notifier,
}

/** A request for a new alert names a price, and is carried out before any topic is looked for. */
export const alertsTopic: Topic = {
  // Looks at the newest few rules alone, so that judging whether the topic suits stays cheap. An
  // active rule older than those doesn't count here, though the answer itself goes by the whole
  // list that the tool gives.
  suits: (_, { docs }) => docs.newest<StoredRule>(RULE, NEWEST_READ).some(({ status }) => status === 'active'),
  example: {
    'zh-CN': '我有哪些预警？',
    'zh-TW': '我有哪些警示？',
    en: 'Which alerts do I have?',
    ja: 'どのアラートがありますか？',
    ko: '어떤 알림이 있나요?',
  },
  async answerMarket(answering) {
    const { language } = answering.reading
    // Has to come before the list is read, since triggered alerts are told from events and not
    // from the running rules.
    if (FIRED.asked.test(answering.question)) return tellFired(answering)
    // Where the tool gives nothing, the list counts as empty and the reply is NONE.
    const { alerts = [] } = (await answering.use('list_alerts', {})) ?? {}
    // In a replay no state is told. Those that it knows of were running then.
    const running = alerts.filter(({ status = 'active' }) => status === 'active')
    if (running.length === 0) return answering.say(NONE)
    const lines = running.map((alert) => {
      // A rule on a script or drawing has an empty condition text; filtering it out leaves the
      // name without a trailing separator.
      return `- ${[plainText(alert.name), alertConditionText({ type: alert.type, params: alert.condition }, language)].filter(Boolean).join(' · ')}`
    })
    // The empty entry makes a blank line between the heading and the list.
    answering.write([fillText(RUNNING[language], { count: running.length }), '', ...lines].join('\n'))
  },
}

async function tellFired(answering: Answering): Promise<void> {
  const { language } = answering.reading
  const { events = [] } = (await answering.use('read_alert_events', { limit: MAX_FIRED })) ?? {}
  const { catalogue } = answering.reading.markets
  const { fill: fillTexts } = HIT_TEXTS[language]
  // Gives a text only if the hit has both a source and a direction, as that of a strategy's trade
  // does. Otherwise the value is falsy and gets filtered out of the line.
  const fillOf = ({ source, direction }: AlertFill) => source && direction && fillTexts[source][direction]
  // `reading` is here the number measured at the hit, not the reading of the question. What isn't
  // named in the pattern is gathered in `fill`, which fillOf looks into.
  const lines = events.map(({ name, symbol, type, reading, triggeredAt, ...fill }) => {
    const instrument = catalogue.findBySymbol(symbol)
    // An instrument that the catalogue doesn't know leaves the zone undefined, and the default
    // parameter of clockText then puts the time in Beijing's zone. Without a trigger time, the
    // line has no time at all.
    const time = triggeredAt && clockText(Date.parse(triggeredAt), instrument?.schedule.profile.timezone)
    const facts = [plainText(name), symbol, time, fillOf(fill), readingText(type, reading, instrument)]
    return `- ${facts.filter(Boolean).join(' · ')}`
  })
  answering.write(lines.length > 0 ? [FIRED.some[language], '', ...lines].join('\n') : FIRED.none[language])
}

export function tellNoAlerts(answering: Answering): void {
  answering.say(NONE_MEANT)
}

/** By the clock of the instrument's market. */
function clockText(timeMs: number, zone = BEIJING_TIME_ZONE): string {
  const minute = zonedMinute(timeMs, zone)
  // Splits the minute of the day and pads both parts: 570 gives 9 and 30, and so "09:30".
  const [hours, minutes] = [Math.floor(minute / 60), minute % 60].map((part) => String(part).padStart(2, '0'))
  return `${dateKeyOfDay(zonedDay(timeMs, zone))} ${hours}:${minutes}`
}

function readingText(type: string, reading: number, instrument: Instrument | undefined): string {
  // The type's prefix decides the unit, because the reading is a bare number.
  if (type.startsWith('change_')) return changeText(reading)
  // A price needs its instrument to be formatted. Without one, it is written as a plain number, as
  // is the reading of any other type.
  return type.startsWith('price_') && instrument ? priceText(instrument, reading) : formatPlainNumber(reading, 2)
}
