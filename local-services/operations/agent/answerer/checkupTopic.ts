/*
 * Answers questions about the user's watchlist, as a whole or for one of its groups. The topic
 * looks for a group name in the question and hands its id to checkWatchlist, which takes one
 * snapshot and derives everything from it. The wording of the question decides whether the
 * weakest, the strongest or the largest moves are listed. Notes on prices near an end of the
 * year's range and on high volume follow, or one sentence saying that there are none. The
 * sentences are written as one text before the blocks.
 */
import { groupNamedIn, readWatchlistGroups } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import type { WatchedInstrument } from '#local-services/operations/agent/tools/member/watchlistSnapshot.ts'
import { changeText, listText, nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { Answering } from './Answering.ts'
import { joinSentences } from './tellSummary.ts'
import type { Topic } from './Topic.ts'

/**
 * Limits the ranked moves and each of the notes separately.
 */
const MAX_NAMED = 3
/** In percent of the year's range. */
const NEAR_END = 5
/** Twice the usual volume is rare enough to be told. */
const UNUSUAL_VOLUME = 2

/**
 * The rows fell, rose and moved are picked by the same key as RANKS, so a new ranking needs an
 * entry in both. The satisfies clause checks the languages and still keeps the exact keys for
 * lookups.
 */
const SENTENCES = {
  moved: {
    'zh-CN': '{of}中 {up} 只上涨，{down} 只下跌，变动最大的是{list} {ref}。',
    'zh-TW': '{of}中 {up} 檔上漲，{down} 檔下跌，變動最大的是{list} {ref}。',
    en: 'Of {of}, {up} are up and {down} are down. The largest moves: {list} {ref}.',
    ja: '{of}では値上がり{up}、値下がり{down}です。変動が大きいのは{list}です {ref}。',
    ko: '{of} 중 상승 {up}개, 하락 {down}개입니다. 가장 크게 움직인 종목: {list} {ref}.',
  },
  fell: {
    'zh-CN': '{of}中 {up} 只上涨，{down} 只下跌，表现最弱的是{list} {ref}。',
    'zh-TW': '{of}中 {up} 檔上漲，{down} 檔下跌，表現最弱的是{list} {ref}。',
    en: 'Of {of}, {up} are up and {down} are down. The weakest: {list} {ref}.',
    ja: '{of}では値上がり{up}、値下がり{down}です。最も弱いのは{list}です {ref}。',
    ko: '{of} 중 상승 {up}개, 하락 {down}개입니다. 가장 약한 종목: {list} {ref}.',
  },
  rose: {
    'zh-CN': '{of}中 {up} 只上涨，{down} 只下跌，表现最强的是{list} {ref}。',
    'zh-TW': '{of}中 {up} 檔上漲，{down} 檔下跌，表現最強的是{list} {ref}。',
    en: 'Of {of}, {up} are up and {down} are down. The strongest: {list} {ref}.',
    ja: '{of}では値上がり{up}、値下がり{down}です。最も強いのは{list}です {ref}。',
    ko: '{of} 중 상승 {up}개, 하락 {down}개입니다. 가장 강한 종목: {list} {ref}.',
  },
  high: {
    'zh-CN': '接近一年高点：{list}。',
    'zh-TW': '接近一年高點：{list}。',
    en: 'Near the high of a year: {list}.',
    ja: '1年の高値圏：{list}。',
    ko: '1년 고점 부근: {list}.',
  },
  low: {
    'zh-CN': '接近一年低点：{list}。',
    'zh-TW': '接近一年低點：{list}。',
    en: 'Near the low of a year: {list}.',
    ja: '1年の安値圏：{list}。',
    ko: '1년 저점 부근: {list}.',
  },
  volume: {
    'zh-CN': '成交量明显放大：{list}。',
    'zh-TW': '成交量明顯放大：{list}。',
    en: 'Unusual volume: {list}.',
    ja: '出来高が急増：{list}。',
    ko: '거래량 급증: {list}.',
  },
  quiet: {
    'zh-CN': '没有标的处于一年高低点，成交量也都正常。',
    'zh-TW': '沒有標的處於一年高低點，成交量也都正常。',
    en: 'None stands at a high or low of the year, and no volume is unusual.',
    ja: '1年の高値・安値圏の銘柄はなく、出来高も通常どおりです。',
    ko: '1년 고점·저점에 있는 종목은 없고 거래량도 평소 수준입니다.',
  },
  empty: {
    'zh-CN': '这里还没有自选股。右键图表上方的标的名称，或在选股窗口点星标，即可加入。',
    'zh-TW': '這裡還沒有自選股。在選股視窗點星號即可加入。',
    en: 'There is nothing in this list yet. Star an instrument in the search to add it.',
    ja: 'このリストにはまだ銘柄がありません。検索で星を押すと追加できます。',
    ko: '이 목록에는 아직 종목이 없습니다. 검색에서 별을 누르면 추가됩니다.',
  },
} satisfies Record<string, Texts>

/**
 * Fills the {of} place in the middle of a sentence, as does GROUP, which is why the English text
 * starts in lower case.
 */
const WHOLE: Texts = {
  'zh-CN': '自选股',
  'zh-TW': '自選股',
  en: 'your watchlist',
  ja: 'ウォッチリスト',
  ko: '관심종목',
}
const GROUP: Texts = {
  'zh-CN': '“{name}”分组',
  'zh-TW': '「{name}」群組',
  en: 'the group "{name}"',
  ja: 'グループ「{name}」',
  ko: '"{name}" 그룹',
}

/** "Which of my watchlist fell the most?" */
const FELL =
  /跌|[亏虧]|最差|\b(?:fell|fall|falling|lost|losers?|worst|drop(?:ped)?|down)\b|下落|下が|値下がり|내린|떨어|하락/i
/**
 * Consulted after FELL, so a question with words of both kinds lists the weakest. The word
 * boundaries keep "up" from matching inside "group".
 */
const ROSE = /[涨漲]|最[强強好]|\b(?:rose|rise|rising|gained|gainers?|best|up)\b|上昇|上が|値上がり|오른|상승/i
/**
 * A higher rank is listed first. For changes of 2, -5 and 3, fell gives -5, 2, 3, rose gives 3, 2,
 * -5, and moved gives -5, 3, 2.
 */
const RANKS = {
  fell: (change: number) => -change,
  rose: (change: number) => change,
  moved: Math.abs,
}

export const checkupTopic: Topic = {
  example: {
    'zh-CN': '检查我的自选股',
    'zh-TW': '檢查我的自選股',
    en: 'Check my watchlist',
    ja: 'ウォッチリストを点検して',
    ko: '관심종목을 점검해 줘',
  },
  titles: async ({ docs }) => readWatchlistGroups(docs).map(({ name }) => name),
  // Without a group in the question the id is undefined, and the whole list is checked.
  answerMarket: (answering) => checkWatchlist(answering, groupNamedIn(answering.question, answering.reading)?.group.id),
}

/** The whole list, or one group of it. */
export async function checkWatchlist(answering: Answering, groupId?: string): Promise<void> {
  const { language } = answering.reading
  const found = await answering.use('watchlist_snapshot', groupId === undefined ? {} : { groupId })
  // No snapshot is told as an empty list, and no blocks are written.
  if (!found) return answering.write(SENTENCES.empty[language])
  const { watched, groupName, evidenceId } = found
  const nameOf = ({ instrument }: WatchedInstrument) => nameIn(instrument, language)
  // Drops a missing change and also a change of 0, so unchanged instruments count neither as up
  // nor as down. The assertions on changePercent below rely on this filter.
  const moves = watched.filter(({ changePercent }) => changePercent)
  const side = FELL.test(answering.question) ? 'fell' : ROSE.test(answering.question) ? 'rose' : 'moved'
  // If fewer than three fell, "the weakest" is filled up with the smallest gains.
  const largest = moves
    .toSorted((a, b) => RANKS[side](b.changePercent!) - RANKS[side](a.changePercent!))
    .slice(0, MAX_NAMED)
  const moved = fillText(SENTENCES[side][language], {
    of: groupName === undefined ? WHOLE[language] : fillText(GROUP[language], { name: groupName }),
    up: moves.filter(({ changePercent }) => changePercent! > 0).length,
    down: moves.filter(({ changePercent }) => changePercent! < 0).length,
    list: listText(
      largest.map((one) => `${nameOf(one)} ${changeText(one.changePercent!)}`),
      language,
    ),
    ref: `[${evidenceId}]`,
  })
  // These look at the whole list, also at instruments without a change. Both limits are inclusive:
  // 95 and above is near the high, 5 and below near the low. The null checks matter at runtime,
  // since null <= 5 is true in JavaScript.
  const notes = [
    note(
      'high',
      watched.filter(({ yearRangePercent }) => yearRangePercent !== null && yearRangePercent >= 100 - NEAR_END),
    ),
    note(
      'low',
      watched.filter(({ yearRangePercent }) => yearRangePercent !== null && yearRangePercent <= NEAR_END),
    ),
    note(
      'volume',
      watched.filter(({ volumeRatio }) => volumeRatio !== null && volumeRatio >= UNUSUAL_VOLUME),
    ),
  ]
  // Notes without a hit come back as empty texts and are dropped. The quiet sentence appears only
  // if all three are.
  const told = notes.map((tell) => tell(language, nameOf)).filter(Boolean)
  answering.write(joinSentences([moved, ...(told.length > 0 ? told : [SENTENCES.quiet[language]])], language))
  answering.writeBlocks()
}

/**
 * Returns a function, so that the language and the way to name an instrument are supplied in one
 * place for the three notes. Names keep the order of the snapshot, and those after the third are
 * left out.
 */
function note(key: 'high' | 'low' | 'volume', found: WatchedInstrument[]) {
  return (language: Language, nameOf: (one: WatchedInstrument) => string): string => {
    const list = listText(found.slice(0, MAX_NAMED).map(nameOf), language)
    return found.length > 0 ? fillText(SENTENCES[key][language], { list }) : ''
  }
}
