/*
 * Answers a question about the A-share daily brief with one evidence item and a summary in the
 * reader's language. The tool first picks a brief by day and session, then has the shares quoted
 * for that brief, and sums them up last, since the breadth and the industry standings are both
 * worked out from those quotes. The same item goes into the evidence and into the returned data,
 * so the two agree.
 */
import { z } from 'zod'
import type { QuotedShare } from '#local-services/data/overview/readStockMarket.ts'
import { boardStandings } from '#local-services/market/days/boardStandings.ts'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { changeText, nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { briefsBetween, momentOfBrief, quoteForBrief } from '#local-services/operations/briefs/briefs.ts'
import { MAP_TITLE } from '#local-services/operations/briefs/drawMarketMap.ts'
import type { DailyBriefEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BRIEF_SESSIONS } from '#packages/core/wire/dailyBriefs.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * The placeholders must keep the names of the keys that summarize passes to fillText, in all five
 * languages.
 */
const SUMMARY: Texts = {
  'zh-CN': '上涨 {up} 家，下跌 {down} 家。最强行业：{best} {bestChange}；最弱行业：{worst} {worstChange}。',
  'zh-TW': '上漲 {up} 家，下跌 {down} 家。最強產業：{best} {bestChange}；最弱產業：{worst} {worstChange}。',
  en: '{up} shares rose and {down} fell. Strongest industry: {best} {bestChange}; weakest: {worst} {worstChange}.',
  ja: '値上がり{up}銘柄、値下がり{down}銘柄。最も強い業種：{best} {bestChange}、最も弱い業種：{worst} {worstChange}。',
  ko: '상승 {up}종목, 하락 {down}종목. 가장 강한 업종: {best} {bestChange}, 가장 약한 업종: {worst} {worstChange}.',
}

const args = z.object({
  date: z.iso.date().optional().describe('Without it: the latest brief.'),
  session: z.enum(BRIEF_SESSIONS).optional().describe('At the noon break or at the close. Without it: the later one.'),
})

export const readDailyBrief = defineTool({
  purpose: 'What the daily brief of the A-share market shows: its breadth, and its strongest and weakest industries.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ date, session }: z.output<typeof args>, reading) {
    const { markets, turns, language } = reading
    // One day serves as both ends of the span. Without a date the span is unbounded, and the
    // choice is left to the find below.
    const [first, last] = date ? [dayOfDateKey(date), dayOfDateKey(date)] : [-Infinity, Infinity]
    // The first match wins, so "the latest" holds only while briefsBetween gives the newest first.
    const brief = markets
      .read((_, nowMs) => briefsBetween(first, last, nowMs))
      .find((one) => !session || one.session === session)
    if (!brief) throw new ToolRefusal('no_data')
    const shares = await turns.run(markets.read((market) => quoteForBrief(market, brief)))
    const item: DailyBriefEvidence['items'][number] = {
      briefDate: dateKeyOfDay(brief.day),
      session: brief.session,
      title: MAP_TITLE[language],
      summary: summarize(shares, language),
      publishedAt: new Date(momentOfBrief(brief)).toISOString(),
    }
    const evidence: DailyBriefEvidence = {
      id: reading.newEvidenceId(),
      kind: 'daily_brief',
      source: OPERATIONS_ROUTES.dailyBriefs,
      quality: 'complete',
      items: [item],
    }
    return { data: { ...item, evidenceId: evidence.id }, evidence: [evidence] }
  },
})

/**
 * Counts shares by the sign of their change. Those at exactly 0 are in neither number: of 100
 * shares with 60 up and 5 unchanged, the text says 60 and 35.
 */
function summarize(shares: readonly QuotedShare[], language: Language): string {
  const boards = boardStandings(shares, 'CN', 'industry')
  // Takes the standings as sorted from strongest to weakest, and needs at least one board. With a
  // single board, best and worst are the same.
  const [best, worst] = [boards[0]!, boards.at(-1)!]
  return fillText(SUMMARY[language], {
    up: shares.filter(({ changePct }) => changePct > 0).length,
    down: shares.filter(({ changePct }) => changePct < 0).length,
    best: nameIn(best.board, language),
    bestChange: changeText(best.changePct),
    worst: nameIn(worst.board, language),
    worstChange: changeText(worst.changePct),
  })
}
