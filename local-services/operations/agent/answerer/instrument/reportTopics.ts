// What the technical report says of a series: how it stands, and where its levels lie.
import { nameLevelSources } from '#local-services/operations/agent/tools/analyzeStructure.ts'
import type { ReportReading } from '#local-services/operations/agent/tools/readReport.ts'
import { timeframeName } from '#local-services/operations/agent/wording/barNames.ts'
import { priceText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, joinList, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { KeyLevel } from '#packages/core/agent/Turn.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { joinSentences } from './tellSummary.ts'

const MAX_SIGNALS = 3

const STANDING = {
  up: {
    'zh-CN': '{timeframe}趋势向上，技术评分 {score}（满分 100，50 为中性）{ref}。',
    'zh-TW': '{timeframe}趨勢向上，技術評分 {score}（滿分 100，50 為中性）{ref}。',
    en: '{timeframe} trend: up, with a technical score of {score} out of 100, where 50 is neutral {ref}.',
    ja: '{timeframe}のトレンドは上向きで、テクニカルスコアは100点中{score}点です（50が中立）{ref}。',
    ko: '{timeframe} 추세는 상승이며 기술적 점수는 100점 만점에 {score}점입니다(50이 중립){ref}.',
  },
  down: {
    'zh-CN': '{timeframe}趋势向下，技术评分 {score}（满分 100，50 为中性）{ref}。',
    'zh-TW': '{timeframe}趨勢向下，技術評分 {score}（滿分 100，50 為中性）{ref}。',
    en: '{timeframe} trend: down, with a technical score of {score} out of 100, where 50 is neutral {ref}.',
    ja: '{timeframe}のトレンドは下向きで、テクニカルスコアは100点中{score}点です（50が中立）{ref}。',
    ko: '{timeframe} 추세는 하락이며 기술적 점수는 100점 만점에 {score}점입니다(50이 중립){ref}.',
  },
  sideways: {
    'zh-CN': '{timeframe}横盘，技术评分 {score}（满分 100，50 为中性）{ref}。',
    'zh-TW': '{timeframe}橫盤，技術評分 {score}（滿分 100，50 為中性）{ref}。',
    en: '{timeframe} trend: sideways, with a technical score of {score} out of 100, where 50 is neutral {ref}.',
    ja: '{timeframe}は横ばいで、テクニカルスコアは100点中{score}点です（50が中立）{ref}。',
    ko: '{timeframe} 추세는 횡보이며 기술적 점수는 100점 만점에 {score}점입니다(50이 중립){ref}.',
  },
} satisfies Record<string, Texts>

const LEVELS: Texts = {
  'zh-CN': '最近的支撑 {support}，阻力 {resistance}。',
  'zh-TW': '最近的支撐 {support}，壓力 {resistance}。',
  en: 'The nearest support is {support}, the nearest resistance {resistance}.',
  ja: '最も近い支持線は{support}、抵抗線は{resistance}です。',
  ko: '가장 가까운 지지선은 {support}, 저항선은 {resistance}입니다.',
}

/** The bars on the chart reach further back than the trend, and may have moved the other way. */
const PLAIN_STANDING = {
  up: {
    'zh-CN': '{timeframe}近来在往上走{ref}。',
    'zh-TW': '{timeframe}近來在往上走{ref}。',
    en: 'Recent trend ({timeframe}): up {ref}.',
    ja: '{timeframe}は最近、上向きです{ref}。',
    ko: '{timeframe} 추세는 최근 상승입니다{ref}.',
  },
  down: {
    'zh-CN': '{timeframe}近来在往下走{ref}。',
    'zh-TW': '{timeframe}近來在往下走{ref}。',
    en: 'Recent trend ({timeframe}): down {ref}.',
    ja: '{timeframe}は最近、下向きです{ref}。',
    ko: '{timeframe} 추세는 최근 하락입니다{ref}.',
  },
  sideways: {
    'zh-CN': '{timeframe}近来没有明显的方向{ref}。',
    'zh-TW': '{timeframe}近來沒有明顯的方向{ref}。',
    en: 'Recent trend ({timeframe}): no clear direction {ref}.',
    ja: '{timeframe}に最近はっきりした方向はありません{ref}。',
    ko: '{timeframe} 추세는 최근 뚜렷한 방향이 없습니다{ref}.',
  },
} satisfies Record<string, Texts>

const PLAIN_LEVELS: Texts = {
  'zh-CN': '跌到 {support} 附近时，买的人可能变多（支撑）；涨到 {resistance} 附近时，卖的人可能变多（阻力）。',
  'zh-TW': '跌到 {support} 附近時，買的人可能變多（支撐）；漲到 {resistance} 附近時，賣的人可能變多（壓力）。',
  en: 'If it falls, more buyers may turn up near {support} (support). If it rises, more sellers may turn up near {resistance} (resistance).',
  ja: '下がると{support}付近で買い手が（支持線）、上がると{resistance}付近で売り手が（抵抗線）増えることがあります。',
  ko: '내려가면 {support} 부근에서 사려는 사람이(지지선), 올라가면 {resistance} 부근에서 팔려는 사람이(저항선) 늘 수 있습니다.',
}

/** Trend, score, the nearest levels, and what else the report points out. In plain words, the trend and the levels alone. */
function tellReport({ series, report, evidenceId }: ReportReading, language: Language, isPlain: boolean): string {
  const [support, resistance] = [report.support, report.resistance].map((price) => {
    return price === undefined ? undefined : priceText(series.instrument, price)
  })
  const [standing, levels] = isPlain ? [PLAIN_STANDING, PLAIN_LEVELS] : [STANDING, LEVELS]
  const signals = isPlain ? [] : report.signals.slice(0, MAX_SIGNALS)
  return joinSentences(
    [
      fillText(standing[report.trend][language], {
        timeframe: timeframeName(series.interval, language),
        score: report.score,
        ref: `[${evidenceId}]`,
      }),
      support && resistance ? fillText(levels[language], { support, resistance }) : '',
      ...signals,
    ],
    language,
  )
}

/**
 * Tells how the whole series of an instrument stands, without one that of the chart. Several parts of a question may
 * lead to the same report: the answer reads and tells it once. The levels of the chart's own can be marked there, and
 * for another instrument a sentence has to do.
 */
export async function addReport(
  answering: Answering,
  instrumentId: string | undefined,
  interval?: BarInterval,
): Promise<ReportReading | undefined> {
  const { language, request } = answering.reading
  const chartId = request.context?.instrumentId
  const id = instrumentId ?? chartId
  const key = `${id} ${interval ?? request.context?.interval}`
  if (answering.reports.has(key)) return answering.reports.get(key)
  const found = await answering.use('read_report', { instrumentId, interval })
  answering.reports.set(key, found)
  if (!found) return undefined
  answering.startParagraph()
  answering.write(tellReport(found, language, answering.isPlain))
  if (id === chartId) answering.addLevels(reportLevels(found, language))
  return found
}

/** The levels of a report, for the ladder below an answer. */
function reportLevels({ series, levels, evidenceId }: ReportReading, language: Language): KeyLevel[] {
  return [...levels.resistances, ...levels.supports].map(({ price, type, methods }) => ({
    // A level lies between two ticks. It is drawn where its text says.
    price: Number(priceText(series.instrument, price)),
    label: joinList(nameLevelSources(methods, language), language),
    kind: type,
    evidenceIds: [evidenceId],
    sourceType: 'measurement',
  }))
}
