import { z } from 'zod'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock, tableSection, type MarketTable } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { checkSpec } from '#local-services/operations/agent/screener/checkSpec.ts'
import { SCREEN_FIELDS } from '#local-services/operations/agent/screener/fields/fields.ts'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import type { ScreenAnswer, ScreenColumn } from '#packages/core/screen/ScreenAnswer.ts'
import { SCREEN_MARKETS } from '#packages/core/screen/ScreenSpec.ts'
import { describeReference } from './describeReference.ts'

const MAX_ROWS = 30

const TITLE: Texts = {
  'zh-CN': '选股结果',
  'zh-TW': '選股結果',
  en: 'Stocks found',
  ja: '検索結果',
  ko: '검색 결과',
}

export interface ScreenedStocks {
  matched: number
  /** How many stocks were searched. */
  searched: number
  tradeDate: string
  evidenceId: string
}

const FIELD_LIST = SCREEN_FIELDS.map(({ id, label, unit, markets }) => {
  const notes = [unit?.en, markets?.join('/')].filter(Boolean).join(', ')
  return `${id} (${label.en}${notes && `, ${notes}`})`
}).join('; ')

const args = z.object({
  market: z.enum(SCREEN_MARKETS).optional(),
  universe: z
    .record(z.string(), z.unknown())
    .optional()
    .describe('Lists "boards", "industries", "concepts"; flags "excludeSt", "includeSuspended"; "excludeNewDays".'),
  where: z
    .record(z.string(), z.unknown())
    .optional()
    .describe(
      'Either {"all": [...]} or {"any": [...]}, or a condition {"field", "op", "value"}. Operators: >=, >, <=, <, =, !=, between with two numbers, in and notIn with names. "ref" in place of "value" compares with another field, and "pctRank": {"within": "market" or "industry", "value": 0 to 100} with the others.',
    ),
})

export const screenStocks = defineTool({
  purpose: `Searches a whole stock market by conditions on today's figures. Fields: ${FIELD_LIST}.`,
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run(given: z.output<typeof args>, reading) {
    const { language, request, screener, markets } = reading
    // Today's figures would tell how the replay ends.
    if (request.context?.replayCutoffMs !== undefined) throw new ToolRefusal('replay_unavailable')
    const found = await screenOrRefuse()
    const { rows, columns, totalMatched, universeRows, tradeDate, specHash, spec, eligibleRows, funnel, relaxations } =
      found
    const table: MarketTable = {
      columns: columns.filter(({ kind }) => kind !== 'instrument').map(toColumn),
      rows: rows.map((cells) => {
        const [, instrumentId, ...others] = cells
        return [markets.catalogue.find(String(instrumentId)), ...others]
      }),
      total: totalMatched,
    }
    const title = TITLE[language]
    const evidence = {
      ...describeReference(
        {
          topic: 'stock_screen',
          title,
          source: `${CHART_AGENT_ROOT}/screen:run`,
          day: dayOfDateKey(tradeDate),
          sections: [tableSection(table, { id: 'stocks', title, language })],
          scopeNote: found.notes.join(' '),
        },
        reading,
      ),
      screen: {
        spec,
        specHash,
        tradeDate,
        totalMatched,
        eligibleRows,
        universeRows,
        ...(funnel && { funnel }),
        ...(relaxations && { relaxations }),
      },
    }
    const data: ScreenedStocks = {
      matched: totalMatched,
      searched: universeRows,
      tradeDate,
      evidenceId: evidence.id,
    }
    const sources = [sourceOf(evidence, sourceName('market', language), reading.retrievedAt)]
    return {
      data,
      evidence: [evidence],
      blocks: rows.length > 0 ? [tableBlock(table, { title, sources, language })] : [],
    }

    async function screenOrRefuse(): Promise<ScreenAnswer> {
      try {
        const checked = checkSpec(given, language)
        return await screener.run({ spec: checked, owner: reading.turns.party, offset: 0, limit: MAX_ROWS, language })
      } catch (error) {
        if (!(error instanceof Failure)) throw error
        const { issues = [] } = error.describe(language)
        const problem = issues.map(({ path, message }) => `${path}: ${message}`).join(' ')
        throw new ToolRefusal('invalid_arguments', problem || 'These conditions could not be read.')
      }
    }
  },
})

function toColumn({ key, kind, label }: ScreenColumn): MarketTable['columns'][number] {
  if (key === 'name') return { key: 'instrument', label: 'instrument', form: 'instrument' }
  if (key === 'pctChg') return { key, label: { text: label }, form: 'change' }
  if (key === 'price') return { key, label: { text: label }, form: 'price' }
  return { key, label: { text: label }, form: kind === 'text' ? 'text' : kind === 'percent' ? 'percent' : 'number' }
}
