/*
 * Finds the branch that a text names and reports what it traded on the Dragon-Tiger list. One
 * table, built from the deals, feeds both the evidence section and the block, so their figures
 * match. The evidence has to be made first, because the returned data and the sources of the block
 * both refer to it.
 */
import { z } from 'zod'
import { answerDragonHistory } from '#local-services/data/dragon-tiger/answerDragon.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { BRANCHES, type Branch } from '#local-services/market/dragon-tiger/seats.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock, tableSection, type MarketTable } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import { text } from '#local-services/operations/api/languages.ts'
import { shortSeatName } from '#packages/core/markets/dragonSeats.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { describeReference } from './describeReference.ts'

const MAX_ROWS = 40
const LABELS = {
  bought: text('买入', '買進', 'Bought', '買い', '매수'),
  sold: text('卖出', '賣出', 'Sold', '売り', '매도'),
  net: text('净买入', '淨買進', 'Net', '買い越し', '순매수'),
}

export interface SeatHistory {
  name: string
  fromDate: string
  toDate: string
  /** What the seat traded while it was on the list, the latest first. In yuan. */
  deals: { instrument: Instrument | undefined; date: string; bought: number; sold: number }[]
  evidenceId: string
}

const args = z.object({
  seat: z.string().max(80).describe('The name of a branch, as the Dragon-Tiger list has it.'),
})

export const readDragonSeat = defineTool({
  purpose: 'What one seat of the Dragon-Tiger list has bought and sold in the last 30 days.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ seat }: z.output<typeof args>, reading) {
    const { markets, turns, language } = reading
    const branch = branchIn(seat)
    if (!branch) throw new ToolRefusal('no_data', 'There is no branch of that name.')
    // No range is sent, so the span is the one that answerDragonHistory falls back to. The dates
    // in the result are taken from data.range instead of being worked out here.
    const query = { type: 'branch', id: branch.id }
    const { data } = await markets.read((market, nowMs) => answerDragonHistory({ market, query, nowMs }, turns))
    // One deal per item of the answer, in its order. An instrument that the catalogue lacks stays
    // undefined and keeps its row.
    const deals = data.items.map(({ subject, metrics }) => ({
      instrument: markets.catalogue.findBySymbol(subject.subjectId),
      date: String(metrics['lastTradeDate']),
      bought: Number(metrics['totalBuy']),
      sold: Number(metrics['totalSell']),
    }))
    // Rows stop at 40 while total counts all deals, so 55 deals give 40 rows and a total of 55.
    // The net is worked out per row: 300 bought and 120 sold give 180.
    const table: MarketTable = {
      columns: [
        { key: 'instrument', label: 'instrument', form: 'instrument' },
        { key: 'date', label: 'date', form: 'date' },
        { key: 'bought', label: { text: LABELS.bought[language] }, form: 'amount' },
        { key: 'sold', label: { text: LABELS.sold[language] }, form: 'amount' },
        { key: 'net', label: { text: LABELS.net[language] }, form: 'amount' },
      ],
      rows: deals
        .slice(0, MAX_ROWS)
        .map(({ instrument, date, bought, sold }) => [instrument, date, bought, sold, bought - sold]),
      total: deals.length,
    }
    const title = `${sourceName('dragonTiger', language)} · ${shortSeatName(branch.name)}`
    const evidence = describeReference(
      {
        topic: 'dragon_tiger_seat',
        title,
        source: DATA_ROUTES.dragonHistory,
        day: dayOfDateKey(data.range.to),
        sections: [tableSection(table, { id: 'stocks', title, language })],
      },
      reading,
    )
    // Carries all deals, not just the 40 of the table.
    const found: SeatHistory = {
      name: shortSeatName(branch.name),
      fromDate: data.range.from,
      toDate: data.range.to,
      deals,
      evidenceId: evidence.id,
    }
    const sources = [sourceOf(evidence, title, reading.retrievedAt)]
    // A branch without deals in the span is still an answer: it has evidence, but no empty table
    // is drawn.
    return {
      data: found,
      evidence: [evidence],
      blocks: deals.length > 0 ? [tableBlock(table, { title, sources, language })] : [],
    }
  },
})

/** The branch that a text names, in full or as the page shows it. */
export function branchIn(text: string): Branch | undefined {
  // The text must contain the whole of the full or the short name; a fragment of a name finds
  // nothing. The first match in the order of BRANCHES wins, so a text that names two branches
  // gives only one.
  return BRANCHES.find(({ name }) => text.includes(name) || text.includes(shortSeatName(name)))
}
