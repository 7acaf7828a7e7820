/*
 * Turns search conditions, as loosely as a language model writes them, into a checked spec, runs
 * the screener on it and gives back a table, a piece of evidence and a short summary. The
 * arguments pass through stages whose order matters: plain values, then a check for unknown names,
 * then checkSpec, then the Chinese names of the boards. A Failure on that way becomes a refusal
 * which tells the model what to correct. The columns of the answer are then reordered for display,
 * while its rows keep the screener's order and are read by each column's original place.
 */
import { z } from 'zod'
import { BOARD_KINDS, type BoardKind } from '#local-services/market/catalogue/boards.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock, tableSection, type MarketTable } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { checkSpec } from '#local-services/operations/agent/screener/checkSpec.ts'
import { SCREEN_FIELDS } from '#local-services/operations/agent/screener/fields/fields.ts'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { nameAmong, plainValue, recordIn } from '#local-services/operations/agent/tools/plainValues.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import type { ScreenAnswer, ScreenColumn } from '#packages/core/screen/ScreenAnswer.ts'
import { isPlainRecord, isRecord } from '#packages/core/records/isRecord.ts'
import {
  SCREEN_MARKETS,
  type ScreenMarket,
  type ScreenNode,
  type ScreenSpec,
} from '#packages/core/screen/ScreenSpec.ts'
import { findBoardByName } from './readSector.ts'
import { describeReference } from './describeReference.ts'

/**
 * Limits the rows that are asked of the screener. The table's total comes from `totalMatched`, so
 * it may be greater than the number of rows.
 */
const MAX_ROWS = 30
/** Of the screener's columns: the one behind the name. */
const ID_PLACE = 1

const TITLE: Texts = {
  'zh-CN': '选股结果',
  'zh-TW': '選股結果',
  en: 'Stocks found',
  ja: '検索結果',
  ko: '검색 결과',
}

/**
 * The tool's plain data: counts, the day and an id. The stocks themselves travel in the evidence
 * and in the block.
 */
export interface ScreenedStocks {
  matched: number
  /** How many stocks were searched. */
  searched: number
  /**
   * The screener's own date key, as it came. The evidence gets it converted by dayOfDateKey.
   */
  tradeDate: string
  evidenceId: string
}

/**
 * An entry reads as "id (Label, unit, market/market)". A missing unit or missing markets are
 * filtered out first, so a field with neither ends as "id (Label)" without a stray comma.
 */
const FIELD_LIST = SCREEN_FIELDS.map(({ id, label, unit, markets }) => {
  const notes = [unit?.en, markets?.join('/')].filter(Boolean).join(', ')
  return `${id} (${label.en}${notes && `, ${notes}`})`
})
/** Many servers refuse a tool whose description has more than 1,024 characters, so half of the fields stand elsewhere. */
const HALF = Math.ceil(FIELD_LIST.length / 2)

/**
 * `universe` and `where` pass here as records with any content. Their inner form is judged only in
 * `run`, after texts and single values have been brought into form; a strict schema here would
 * refuse them before that.
 */
const args = z.object({
  market: z.enum(SCREEN_MARKETS).optional(),
  universe: z
    .record(z.string(), z.unknown())
    .optional()
    .describe('Lists "boards", "industries", "concepts"; flags "excludeSt", "includeSuspended"; "excludeNewDays".'),
  where: z
    // Several conditions in a list are meant to hold together.
    .preprocess((given) => (Array.isArray(given) ? { all: given } : given), z.record(z.string(), z.unknown()))
    .optional()
    .describe(
      `Either {"all": [...]} or {"any": [...]}, or a condition {"field", "op", "value"}. Operators: >=, >, <=, <, =, !=, between with two numbers, in and notIn with names. "ref" in place of "value" compares with another field, and "pctRank": {"within": "market" or "industry", "value": 0 to 100} with the others. More fields: ${FIELD_LIST.slice(HALF).join('; ')}.`,
    ),
  first: z
    .number()
    .int()
    .positive()
    .optional()
    .describe(
      'Such as 10 for the ten largest: keeps so many of the stocks found, by the first condition, which needs a "pctRank".',
    ),
})

export const screenStocks = defineTool({
  purpose: `Searches a whole stock market by conditions on today's figures. Fields: ${FIELD_LIST.slice(0, HALF).join('; ')}; more with "where".`,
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
    // Holds the same column objects as `columns` in another order. That identity is what lets
    // indexOf find a column's place in the rows below.
    const shown = inOrderOfInterest(columns)
    const table: MarketTable = {
      columns: shown.map((column) => {
        const place = columns.indexOf(column)
        // One fractional cell makes the whole column decimal: 12 and 7.5 give 7.5 % 1 = 0.5, so
        // both are shown as decimals. A cell with words gives NaN, which also counts as
        // fractional, but toColumn looks at the kind `text` before it uses this flag.
        return toColumn(column, { isFractional: rows.some((cells) => Number(cells[place]) % 1 !== 0) })
      }),
      rows: rows.map((cells) =>
        shown.map((column) => {
          const cell = cells[columns.indexOf(column)]
          // The name cell is replaced by the catalogue's instrument, found by the id that stands
          // at ID_PLACE of the same row.
          return column.key === 'name' ? markets.catalogue.find(String(cells[ID_PLACE])) : cell
        }),
      ),
      total: totalMatched,
    }
    const title = TITLE[language]
    // The reference is extended by the exact search behind it. `funnel` and `relaxations` appear
    // only when the screener gave them.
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
    // A search without hits has no table block, but its evidence and counts are still returned.
    return {
      data,
      evidence: [evidence],
      blocks: rows.length > 0 ? [tableBlock(table, { title, sources, language })] : [],
    }

    // Puts the arguments in order and runs the search. Only a Failure is reworded into a refusal
    // here; an error of another kind goes on unchanged.
    async function screenOrRefuse(): Promise<ScreenAnswer> {
      try {
        const { first, universe, where } = given
        const plain = {
          ...given,
          universe: universe && withPlainValues(universe),
          where: where && (withPlainCondition(where) as typeof where),
        }
        // Needs the plain form, because a condition that came as a text has no names to check
        // until it has been read as a record.
        requireKnownNames(plain)
        // A request that carries a `screenSpec` counts as a stored search, for which nameBoards
        // keeps unknown names instead of refusing them.
        const spec = nameBoards(checkSpec(plain, language), request.screenSpec !== undefined)
        return await screener.run({ spec, first, owner: reading.turns.party, offset: 0, limit: MAX_ROWS, language })
      } catch (error) {
        if (!(error instanceof Failure)) throw error
        const { issues = [] } = error.describe(language)
        // Joins the issues into one line, each as "path: message". Without any issue the fixed
        // sentence below stands in.
        const problem = issues.map(({ path, message }) => `${path}: ${message}`).join(' ')
        throw new ToolRefusal('invalid_arguments', problem || 'These conditions could not be read.')
      }
    }
  },
})

/**
 * Stands below the tool that needs it, which works because `run` reads it only when called. Using
 * it while `screenStocks` is being defined would throw.
 */
const FIELD_IDS = SCREEN_FIELDS.map(({ id }) => id)

type MarketSpec = ScreenSpec & { market: ScreenMarket }

const NAME_LISTS = ['boards', 'industries', 'concepts']
const FLAGS = ['excludeSt', 'includeSuspended']
/**
 * `symbols` is accepted too, although the description of `universe` doesn't list it.
 */
const UNIVERSE_NAMES = [...NAME_LISTS, ...FLAGS, 'excludeNewDays', 'symbols']
const CONDITION_NAMES = ['all', 'any', 'field', 'op', 'value', 'ref', 'pctRank']

/**
 * Brings each entry into the form its name calls for: a lone "Banks" under `industries` becomes
 * ["Banks"], while other entries go through plainValue.
 */
function withPlainValues(universe: Record<string, unknown>): Record<string, unknown> {
  const inForm = (name: string, value: unknown) => (NAME_LISTS.includes(name) ? listOf(value) : plainValue(value))
  return Object.fromEntries(Object.entries(universe).map(([name, value]) => [name, inForm(name, value)]))
}

/** Reads what a language model has written in another form, such as numbers as texts. Whoever stores a search knows the form. */
function withPlainCondition(node: unknown): unknown {
  // A text that can't be read as a record stays a text, and the next line returns it as it is, so
  // checkSpec gets to judge it.
  const condition = typeof node === 'string' ? (recordIn(node) ?? node) : node
  if (!isPlainRecord(condition)) return condition
  const { all, any, field, op, value, pctRank } = condition
  // An unknown field leaves `id` undefined. The field then keeps the name it was given, through
  // the spread of `condition`.
  const id = typeof field === 'string' ? nameAmong(FIELD_IDS, field) : undefined
  const isCategory = SCREEN_FIELDS.find((known) => known.id === id)?.kind === 'category'
  const rank = typeof pctRank === 'string' ? recordIn(pctRank) : pctRank
  // The later entries override those of `condition`, and each is added only if it was given. On a
  // category field, {op: "==", value: "Banks"} becomes {op: "=", value: ["Banks"]}. Members of
  // `all` and `any` go through this function again, at any depth.
  return {
    ...condition,
    ...(all !== undefined && { all: listOf(all).map(withPlainCondition) }),
    ...(any !== undefined && { any: listOf(any).map(withPlainCondition) }),
    ...(id !== undefined && { field: id }),
    ...(op === '==' && { op: '=' }),
    ...(value !== undefined && { value: isCategory ? listOf(value) : plainValue(value) }),
    ...(isPlainRecord(rank) && { pctRank: { ...rank, value: plainValue(rank['value']) } }),
  }
}

/**
 * Makes a list of whatever was given: a list stays, a text is read first if it can be, and a
 * single value becomes a list of one.
 */
function listOf(value: unknown): unknown[] {
  const list = typeof value === 'string' ? (recordIn(value) ?? value) : value
  return Array.isArray(list) ? list : [list]
}

/** Whatever the search doesn't know would be left out, and more stocks be found than were asked for. */
function requireKnownNames({ universe = {}, where = {} }: z.output<typeof args>): void {
  const check = (record: object, known: readonly string[]) => {
    const unknown = Object.keys(record).find((name) => !known.includes(name))
    if (unknown === undefined) return
    throw new ToolRefusal('invalid_arguments', `There is no "${unknown}". Those that exist: ${known.join(', ')}.`)
  }
  check(universe, UNIVERSE_NAMES)
  // Runs after plainValue, so only a flag that is still no boolean is refused. A flag that was
  // left out passes.
  const unclear = FLAGS.find((name) => name in universe && typeof universe[name] !== 'boolean')
  if (unclear) throw new ToolRefusal('invalid_arguments', `"${unclear}" is true or false.`)
  const conditions: unknown[] = [where]
  // The list grows while it is walked, and for...of also visits what is pushed meanwhile. That
  // reaches nested groups without recursion: {all: [A, {any: [B, C]}]} is visited as the whole, A,
  // the inner group, B, C.
  for (const condition of conditions) {
    if (!isRecord(condition)) continue
    check(condition, CONDITION_NAMES)
    for (const members of [condition['all'], condition['any']]) if (Array.isArray(members)) conditions.push(...members)
  }
}

/** The screener knows industries and concepts by their Chinese names alone. Stored searches may hold any others. */
function nameBoards(spec: MarketSpec, isStored: boolean): MarketSpec {
  const { market, universe, where } = spec
  // Takes the kind first, so that the result can be handed to `map` for a whole list of names.
  const translate = (kind: BoardKind) => (name: string) => {
    const board = findBoardByName(market, name, kind)
    // A name that is found becomes the board's Chinese one. An unknown name survives only in a
    // stored search.
    if (board || isStored) return board?.names.zh ?? name
    throw new ToolRefusal('unknown_board', `There is no ${kind} "${name}". read_sector tells their names.`)
  }
  const translateNode = (node: ScreenNode): ScreenNode => {
    if ('all' in node) return { all: node.all.map(translateNode) }
    if ('any' in node) return { any: node.any.map(translateNode) }
    const kind = BOARD_KINDS.find((known) => known === node.field)
    // Only lists of names on a board's field are translated. A condition that compares by `ref` or
    // `pctRank` has no such list and stays as it is.
    return kind && Array.isArray(node.value) ? { ...node, value: (node.value as string[]).map(translate(kind)) } : node
  }
  const { industries, concepts } = universe ?? {}
  // Builds a new spec and leaves the given one untouched. `boards` and the flags are copied
  // without translation.
  return {
    ...spec,
    ...(universe && {
      universe: {
        ...universe,
        ...(industries && { industries: industries.map(translate('industry')) }),
        ...(concepts && { concepts: concepts.map(translate('concept')) }),
      },
    }),
    ...(where && { where: translateNode(where) }),
  }
}

/** The panel has room for few columns: the figure that was searched by stands there before the price. */
function inOrderOfInterest(columns: readonly ScreenColumn[]): ScreenColumn[] {
  const shown = columns.filter(({ kind }) => kind !== 'instrument')
  // Relies on the screener giving name, price and change first, in this order; the cast doesn't
  // check it. Name, price, change, A, B becomes name, A, change, price, B. With three columns
  // there is no searched figure, and the order stays.
  const [name, price, change, figure, ...others] = shown as [ScreenColumn, ScreenColumn, ScreenColumn, ScreenColumn?]
  return figure ? [name, figure, change, price, ...others] : shown
}

function toColumn(
  { key, kind, label }: ScreenColumn,
  { isFractional }: { isFractional: boolean },
): MarketTable['columns'][number] {
  // The keys are tested before the kind, since these three columns have forms of their own. The
  // fractional flag matters only for what is neither text nor percent.
  if (key === 'name') return { key: 'instrument', label: 'instrument', form: 'instrument' }
  if (key === 'pctChg') return { key, label: { text: label }, form: 'change' }
  if (key === 'price') return { key, label: { text: label }, form: 'price' }
  const ofNumber = isFractional ? 'decimal' : 'number'
  return { key, label: { text: label }, form: kind === 'text' ? 'text' : kind === 'percent' ? 'percent' : ofNumber }
}
