/*
 * Holds the canvases that an account starts with, and makes drafts of them in the reader's
 * language. A preset keeps its blocks as a function, so each call gives new blocks with the
 * prompts in the wanted wording. `inLanguage` goes the other way: it takes a stored canvas that is
 * still unchanged and replaces its official texts with those of another language. Both ways take
 * the name, mode and question of a prompt from `askedIn`, so a translated prompt equals a newly
 * made one.
 */
import { type Language, type Texts, text } from '#local-services/operations/api/languages.ts'
import {
  newBlock,
  paramsOfSort,
  sortTokenOf,
  type CanvasBlock,
  type CanvasDraft,
} from '#packages/core/canvas/CanvasBlock.ts'
import { resetOperands, type ConditionLeaf, type ConditionOp, type Operands } from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import { findOfficialPrompt, officialPrompt, type OfficialPrompt, type OfficialPromptId } from './officialPrompts.ts'

interface Preset {
  id: string
  name: Texts
  /**
   * A function and not a list, since the wording of the prompts depends on the language and two
   * canvases must not share block objects.
   */
  blocks: (language: Language) => CanvasBlock[]
}

/** The official canvases. Every account has them at first. */
export const PRESETS: readonly Preset[] = [
  {
    id: 'my-holdings',
    name: text('我的持仓', '我的持股', 'My holdings', '保有銘柄', '내 보유 종목'),
    // The holdings enter, and three questions in turn are asked about them. All three only answer,
    // so each sees the same stocks.
    blocks: (language) => [
      newBlock([], 'group', { g: 'hold' }),
      ...(['holdingsDay', 'whatMoved', 'nearLevels'] as const).map((id) => askOfficially(id, language)),
    ],
  },
  {
    id: 'strong-leads',
    name: text('强势线索', '強勢線索', 'Strong leads', '強い銘柄の手がかり', '강세 종목 단서'),
    // The ids `c1` to `c4` must differ within the filter, because verdicts are kept by condition
    // id. The sort uses the same 20-day change that `c2` ranks by, and keeps 10 stocks.
    blocks: (language) => [
      newBlock([], 'market'),
      {
        ...newBlock([], 'filter'),
        where: {
          ...EMPTY_ROOT,
          children: [
            condition('c1', 'price', 'gt', {
              value: null,
              rhs: { mode: 'field', field: { id: 'ma', args: [20] }, n: null, scale: 1, offset: 0 },
            }),
            // Places, since the market's own swings would leave hundreds of stocks on one day and none on the next.
            condition('c2', 'pctChgDays', 'gte', {
              args: [20],
              value: null,
              rank: { within: 'market', top: null, pct: 80 },
            }),
            condition('c3', 'pctChg', 'gte', { value: null, rank: { within: 'market', top: null, pct: 70 } }),
            condition('c4', 'isSpecialTreatment', 'isFalse'),
          ],
        },
      },
      newBlock([], 'sort', paramsOfSort({ key: { token: sortTokenOf('pctChgDays', 20), order: 'desc' }, keep: 10 })),
      askOfficially('inCommon', language),
    ],
  },
]

export function draftOfPreset({ name, blocks }: Preset, language: Language): CanvasDraft {
  return { name: name[language], blocks: blocks(language) }
}

/** An official canvas that nobody has changed speaks the language of its reader, whatever it was made in. */
export function inLanguage<Canvas extends CanvasDraft & { presetId: string | null; version: number }>(
  canvas: Canvas,
  language: Language,
): Canvas {
  // Version 1 is that of a canvas nobody has changed. One without a preset has a null `presetId`,
  // which matches no id.
  const preset = canvas.version === 1 ? PRESETS.find(({ id }) => id === canvas.presetId) : undefined
  if (!preset) return canvas
  // Makes new blocks and a new canvas, and leaves the one passed in as it was.
  const blocks = canvas.blocks.map((block) => {
    const official = block.kind === 'prompt' ? findOfficialPrompt(block.prompt) : undefined
    // Only `params` and `prompt` are replaced. The block keeps its `uid` and the rest.
    return official ? { ...block, ...askedIn(language, official) } : block
  })
  return { ...canvas, name: preset.name[language], blocks }
}

const BLANK_NAME = text('新画布', '新畫布', 'New canvas', '新しいキャンバス', '새 캔버스')

/** The user's own stocks, and a question that is still to be asked. */
export function blankDraft(language: Language): CanvasDraft {
  return { name: BLANK_NAME[language], blocks: [newBlock([], 'group'), newBlock([], 'prompt')] }
}

/**
 * Without operands given, a condition gets the defaults of its operator, which is enough for one
 * like `isFalse`.
 */
export function condition(
  id: string,
  field: string,
  op: ConditionOp,
  { args = [], ...operands }: Partial<Operands> & { args?: number[] } = {},
): ConditionLeaf {
  // The order matters: the defaults of the operator come first, so that the operands given can
  // replace them. `args` is taken out beforehand because it belongs to the field.
  return { id, field: { id: field, args }, op, ...resetOperands(undefined, op), ...operands, disabled: false }
}

function askOfficially(id: OfficialPromptId, language: Language): CanvasBlock {
  return { ...newBlock([], 'prompt'), ...askedIn(language, officialPrompt(id)) }
}

function askedIn(
  language: Language,
  { name, text: question, mode }: OfficialPrompt,
): Pick<CanvasBlock, 'params' | 'prompt'> {
  // The mode is stored along with the text, so that a prompt that filters is known as such without
  // looking its text up again.
  return { params: { name: name[language], mode }, prompt: question[language] }
}
