/*
 * Shows how the boards of a stock market stand, either all boards of one kind or the members of a
 * single one. The market is settled first, then the board within it, then the kind, as each step
 * needs the one before. Quotes of the market become standings, and these feed both the evidence
 * and the one block, a heatmap of boards or a table of members. For the CN market, the money flows
 * of the boards are added as a second piece of evidence.
 */
import { z } from 'zod'
import {
  BOARD_KINDS,
  BOARD_MARKETS,
  boardsOf,
  type Board,
  type BoardKind,
} from '#local-services/market/catalogue/boards.ts'
import { writtenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { boardStandings } from '#local-services/market/days/boardStandings.ts'
import { PUBLISHED_AT } from '#local-services/market/days/MarketDays.ts'
import type { QuotedBoard, QuotedShare } from '#local-services/data/overview/readStockMarket.ts'
import { cutText, draftBlock, sourceOf, type BlockDraft } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock, tableSection, type MarketTable } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { lastPublishedDay, readDataset } from '#local-services/operations/agent/tools/readDataset.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { BoardFlowEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'
import type { ReferenceEvidence } from '#packages/core/agent/evidence/referenceEvidence.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { describeReference } from './describeReference.ts'
import { marketOfChart, quoteMarket } from './readMarketOverview.ts'

/**
 * Bounds the number of cells in the heatmap and the length of their labels.
 */
const HEATMAP = AGENT_SCHEMA_LIMITS.AnswerHeatmapData.cells
/**
 * Counts for each direction, so there can be five inflows and five outflows.
 */
const MAX_FLOWS = 5
const MAX_MEMBERS = 30

const TITLES: Record<BoardKind, Texts> = {
  industry: { 'zh-CN': '行业涨跌', 'zh-TW': '產業漲跌', en: 'Industries', ja: '業種別の騰落', ko: '업종 등락' },
  concept: { 'zh-CN': '概念涨跌', 'zh-TW': '概念漲跌', en: 'Concepts', ja: 'テーマ別の騰落', ko: '테마 등락' },
}

/** Each board's flows, by the dataset that has them and the column of their names. */
const FLOW_DATASETS: Record<BoardKind, string> = { industry: 'moneyflow_ind_ths', concept: 'moneyflow_cnt_ths' }

export interface SectorReading {
  kind: BoardKind
  /** The strongest first. */
  boards: QuotedBoard[]
  /** The one that was asked about. */
  board: QuotedBoard | undefined
  /**
   * Undefined for a market other than CN.
   */
  flows: BoardFlowEvidence | undefined
  evidenceId: string
}

const args = z.object({
  kind: z.enum(BOARD_KINDS).optional().describe('Industries unless given.'),
  board: z.string().max(60).optional().describe('The name or code of one board, for its members.'),
  market: z.enum(BOARD_MARKETS).optional().describe("Without it: the market of the chart's instrument, else CN."),
})

export const readSector = defineTool({
  purpose:
    'How the industries or concepts of a stock market stand, with the money that flowed into them, or one of them.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ kind: wantedKind, board: name, market: wantedMarket }: z.output<typeof args>, reading) {
    // Comes before the search for the board, which looks within one market only.
    const market = wantedMarket ?? marketOfChart(reading)
    const wanted = name === undefined ? undefined : findBoardByName(market, name)
    // An empty name counts as given and is looked up like any other. The refusal lists the boards
    // of the market by their names in the language of the reading, from which the next call can
    // choose.
    if (name !== undefined && !wanted) {
      const known = boardsOf(market).map((board) => nameIn(board, reading.language))
      throw new ToolRefusal('unknown_board', `There is no such board. Those that exist: ${known.join(', ')}.`)
    }
    // A named board brings its own kind, which overrides the one in the arguments. The standings
    // below are made for this kind, so with another one they could not contain the board.
    const kind = wanted?.kind ?? wantedKind ?? 'industry'
    const boards = boardStandings(await quoteMarket(market, reading), market, kind)
    // Compares by identity, so the standings must carry the same Board objects as the catalogue.
    // If the board has no standing, this is undefined, and both evidence and block show all boards
    // of the kind.
    const board = wanted && boards.find((one) => one.board === wanted)
    const evidence = describeBoards(kind, boards, board, reading)
    // These cover all boards of the kind, even when a single one was asked for.
    const flows = market === 'CN' ? await readFlows(kind, reading) : undefined
    const data: SectorReading = { kind, boards, board, flows, evidenceId: evidence.id }
    return {
      data,
      evidence: flows ? [evidence, flows] : [evidence],
      blocks: [board ? drawMembers(board, evidence, reading) : drawHeatmap(boards, evidence, reading)],
    }
  },
})

/** The whole name in any language, or the code. */
export function findBoardByName(market: string, name: string, kind?: BoardKind): Board | undefined {
  // Both sides are lowered and must then be equal, so "BANK" finds "Bank" but "Ban" does not. If
  // several boards match, the first in the order of boardsOf is taken.
  const text = lowerText(name)
  return boardsOf(market, kind).find((board) =>
    [board.code, ...writtenNamesOf(board)].some((one) => lowerText(one) === text),
  )
}

function describeBoards(
  kind: BoardKind,
  boards: QuotedBoard[],
  board: QuotedBoard | undefined,
  reading: Reading,
): ReferenceEvidence {
  const { language } = reading
  // Takes the members of all the boards, even when one board is described, so the time is that of
  // the newest quote among them all. A share that belongs to two boards comes up twice, which does
  // not change the maximum. At least one share is needed, for the maximum and for the schedule
  // that gives the day.
  const shares = boards.flatMap(({ members }) => members)
  const asOfMs = Math.max(...shares.map(({ quote }) => quote.asOfMs))
  const title = board ? nameIn(board.board, language) : TITLES[kind][language]
  const table = board ? memberTable(board.members) : boardTable(boards, reading)
  return describeReference(
    {
      topic: 'sector',
      title,
      source: board ? DATA_ROUTES.plateMembers : DATA_ROUTES.marketOverview,
      day: shares[0]!.share.schedule.lastOpenedDay(asOfMs),
      asOfMs,
      sections: [tableSection(table, { id: 'boards', title, language })],
    },
    reading,
  )
}

/**
 * Rows keep the order of the boards. The leading share fills two columns, itself and its change;
 * the second has a key of its own because the board's change bears the same label.
 */
function boardTable(boards: QuotedBoard[], { language }: Reading): MarketTable {
  return {
    columns: [
      { key: 'name', label: 'sector', form: 'text' },
      { key: 'change', label: 'change', form: 'change' },
      { key: 'turnover', label: 'turnover', form: 'amount' },
      { key: 'leader', label: 'leader', form: 'instrument' },
      { key: 'leader_change', label: 'change', form: 'change' },
    ],
    rows: boards.map(({ board, changePct, turnover, leader }) => [
      nameIn(board, language),
      changePct,
      turnover,
      leader.share,
      leader.changePct,
    ]),
  }
}

/**
 * Sorts a copy, so the members in the reading stay in their order. The total is taken before the
 * cut: a board of 80 gives its 30 strongest rows and a total of 80.
 */
function memberTable(members: QuotedShare[]): MarketTable {
  const strongest = members.toSorted((a, b) => b.changePct - a.changePct)
  return {
    columns: [
      { key: 'instrument', label: 'instrument', form: 'instrument' },
      { key: 'last', label: 'last', form: 'price' },
      { key: 'change', label: 'change', form: 'change' },
      { key: 'turnover', label: 'turnover', form: 'amount' },
    ],
    rows: strongest
      .slice(0, MAX_MEMBERS)
      .map(({ share, price, changePct, turnover }) => [share, price, changePct, turnover]),
    total: members.length,
  }
}

/**
 * Builds its rows with memberTable, as describeBoards does, so the block and the evidence show the
 * same shares in the same order.
 */
function drawMembers({ members }: QuotedBoard, evidence: ReferenceEvidence, { language }: Reading): BlockDraft {
  const sources = [sourceOf(evidence, sourceName('quotes', language), evidence.retrievedAt)]
  return tableBlock(memberTable(members), { title: evidence.title, sources, language })
}

function drawHeatmap(boards: QuotedBoard[], evidence: ReferenceEvidence, reading: Reading): BlockDraft {
  const { language } = reading
  const sources = [sourceOf(evidence, sourceName('market', language), evidence.retrievedAt)]
  // This table block is built only for its fallback text, which becomes the text of the heatmap.
  // It is given all the boards, while the cells stop at the limit of the schema.
  const { fallbackText } = tableBlock(boardTable(boards, reading), { title: evidence.title, sources, language })
  // The boards come with the strongest first, so a cut at the limit drops the weakest. A cell
  // stands for a board and not for an instrument, hence the null id.
  return draftBlock({
    type: 'heatmap',
    title: evidence.title,
    sources,
    components: [{ component: 'Heatmap', data: { path: '/heatmap' } }],
    data: {
      heatmap: {
        valueFormat: { style: 'percent', digits: 2, signed: true, tone: 'sign' },
        secondaryFormat: { style: 'amount' },
        cells: boards.slice(0, HEATMAP.maxItems).map(({ board, changePct, turnover }) => ({
          label: cutText(nameIn(board, language), HEATMAP.items.properties.label.maxLength),
          instrumentId: null,
          value: changePct,
          secondary: turnover,
        })),
      },
    },
    text: fallbackText,
  })
}

/** Of the last evening on which they came out. */
async function readFlows(kind: BoardKind, reading: Reading): Promise<BoardFlowEvidence> {
  // The same date goes into the query and the evidence, so they cannot name different days.
  const tradeDate = dateKeyOfDay(lastPublishedDay(PUBLISHED_AT.moneyFlow, reading))
  const rows = await readDataset(FLOW_DATASETS[kind], { trade_date: tradeDate }, reading)
  const nameOf = new Map(boardsOf('CN', kind).map((board) => [board.code, nameIn(board, reading.language)]))
  // A code that the catalogue lacks serves as its own name. An amount that is not a finite number
  // becomes 0, which keeps it out of both lists below, as their filters take neither side of 0.
  const flows = rows
    .map(({ ts_code: code, net_amount: net }) => ({
      code: String(code),
      name: nameOf.get(String(code)) ?? String(code),
      netAmountYi: isFiniteNumber(net) ? net : 0,
    }))
    .toSorted((a, b) => b.netAmountYi - a.netAmountYi)
  // The flows run from the largest to the smallest, so the strongest outflows stand at the end and
  // are turned round to come first. Amounts of 3, 0, -1, -2 and -4 give an inflow of 3 and
  // outflows of -4, -2 and -1.
  return {
    id: reading.newEvidenceId(),
    kind: 'board_money_flow',
    source: `${DATA_ROUTES.reference}/${FLOW_DATASETS[kind]}`,
    quality: 'complete',
    boardKind: kind,
    windowDays: 1,
    tradeDates: [tradeDate],
    topInflow: flows.filter(({ netAmountYi }) => netAmountYi > 0).slice(0, MAX_FLOWS),
    topOutflow: flows
      .filter(({ netAmountYi }) => netAmountYi < 0)
      .slice(-MAX_FLOWS)
      .toReversed(),
  }
}
