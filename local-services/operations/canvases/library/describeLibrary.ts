/*
 * Builds what a canvas editor needs to offer: the presets, the limits, and the parameters that
 * each kind of block takes, all in one language. Most of it comes from fixed tables and
 * catalogues, while the watch groups are read from the user's documents. The option values are
 * what blocks store and what `findProblems` later checks, so they have to stay the same in every
 * language; only the labels are translated.
 */
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { type Language, text } from '#local-services/operations/api/languages.ts'
import { describeCatalog } from '#local-services/operations/canvases/catalogue/describeCatalog.ts'
import { readWatchGroups } from '#local-services/operations/canvases/Member.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { CANVAS_LIMITS, sortTokenOf } from '#packages/core/canvas/CanvasBlock.ts'
import type { NamedValue } from '#packages/core/canvas/FieldCatalog.ts'
import type { ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { OFFICIAL_PROMPTS, officialTexts } from './officialPrompts.ts'
import { PRESETS } from './presets.ts'

/** What a sort offers first. Any other number of the catalogue can be picked too. */
const USUAL_SORTS = ['pctChg', 'turnover', 'turnoverRate', 'volumeRatio', 'netInflow', 'marketValue', 'pe']

/**
 * The keys are stored in a block as its parameter `g`. Renaming one would leave stored canvases
 * pointing at a group that is no longer offered.
 */
const GROUP_CHOICES = {
  withHold: text('持仓和自选', '持股和自選', 'Holdings and watchlist', '保有とウォッチリスト', '보유와 관심종목'),
  hold: text('持仓', '持股', 'Holdings', '保有銘柄', '보유 종목'),
  all: text('全部自选', '全部自選', 'The whole watchlist', 'すべてのウォッチリスト', '전체 관심종목'),
}

/** `docs` are the user's own, whose watch groups a canvas can begin with. */
export function describeLibrary(docs: Documents, language: Language): ReviewCanvasLibrary {
  const { blocks, prompts, promptRunes, keep } = CANVAS_LIMITS
  const sectors = sectorsIn(language)
  // The fixed choices come first, then the user's own groups, whose names are shown as the user
  // wrote them.
  const groups = [
    ...Object.entries(GROUP_CHOICES).map(([value, label]) => ({ value, label: label[language] })),
    ...readWatchGroups(docs).map(({ id, name }) => ({ value: id, label: name })),
  ]
  // Shared by the kinds without parameters, so changing it for one would change it for all of
  // them.
  const plain = { params: [] }
  return {
    presets: PRESETS.map(({ id, name }) => ({ id, name: name[language] })),
    limits: { blocks, prompts, promptRunes },
    sectors,
    kinds: {
      group: { params: [{ key: 'g', options: groups }] },
      market: plain,
      sector: { params: [{ key: 's', options: sectors }] },
      pick: plain,
      filter: plain,
      sort: {
        params: [
          { key: 'by', options: sortsIn(language) },
          { key: 'keep', options: [], min: 1, max: keep },
        ],
      },
      prompt: {
        params: [],
        prompt: {
          starters: OFFICIAL_PROMPTS.map(({ id, name, text: question, mode }) => ({
            id,
            name: name[language],
            text: question[language],
            mode,
          })),
          maxLength: promptRunes,
        },
      },
    },
    officialPrompts: officialTexts(),
    slowModels: [],
    modelInstead: null,
  }
}

/** The boards of the A-shares. */
function sectorsIn(language: Language): NamedValue[] {
  // The code, not the name, is stored, and `findProblems` looks it up among the same boards.
  return boardsOf('CN').map((board) => ({ value: board.code, label: nameIn(board, language) }))
}

function sortsIn(language: Language): NamedValue[] {
  const { fields } = describeCatalog(language)
  // Keeps the order of `USUAL_SORTS`. An id that the catalogue does not have is left out rather
  // than offered without a name.
  return USUAL_SORTS.flatMap((id) => {
    const field = fields.find((one) => one.id === id)
    return field ? [{ value: sortTokenOf(id), label: field.name }] : []
  })
}
