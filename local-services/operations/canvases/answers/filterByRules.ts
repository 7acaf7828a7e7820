/*
 * Answers a filter prompt with conditions instead of a language model. A prompt found among the
 * official texts takes its ready tree from TREES; any other text, or an official one without a
 * tree, is compiled from its words. The tree is then judged for the day, and each entering stock
 * looks up its own verdict by its table index.
 */
import { joinList, text } from '#local-services/operations/api/languages.ts'
import { judgeTree } from '#local-services/operations/canvases/filter/filterStocks.ts'
import { HOLDS, UNKNOWN } from '#local-services/operations/canvases/filter/verdicts.ts'
import {
  findOfficialPrompt,
  type OfficialPromptId,
} from '#local-services/operations/canvases/library/officialPrompts.ts'
import { condition } from '#local-services/operations/canvases/library/presets.ts'
import { compileSentence } from '#local-services/operations/canvases/sentences/compileSentence.ts'
import type { ConditionGroup, ConditionRhs } from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import type { Asking } from './Asking.ts'

/** What a prompt that filters has kept. A stock without a reason could not be judged, and passes on unchanged. */
export interface Kept {
  stocks: { index: number; reason: string | null }[]
  notes: string[]
}

/**
 * Serves as the right side of `c1` in `keepStrong`, so the price is compared with another field of
 * the same stock, and that condition's `value` stays null.
 */
const above20: ConditionRhs = { mode: 'field', field: { id: 'ma', args: [20] }, n: null, scale: 1, offset: 0 }

/** The conditions that belong to the official texts. */
const TREES: { [Id in OfficialPromptId]?: ConditionGroup } = {
  keepStrong: {
    ...EMPTY_ROOT,
    children: [
      condition('c1', 'price', 'gt', { value: null, rhs: above20 }),
      condition('c2', 'pctChg', 'gt', { value: 0 }),
    ],
  },
  dropRisky: {
    ...EMPTY_ROOT,
    op: 'not',
    children: [
      condition('c1', 'isSpecialTreatment', 'isTrue'),
      condition('c2', 'isLosingMoney', 'isTrue'),
      condition('c3', 'limitState', 'stateIn', { value: ['down'] }),
    ],
  },
}

const TEXTS = {
  met: text('符合条件', '符合條件', 'Meets the conditions', '条件に合う', '조건 충족'),
  unread: text(
    '这些要求没有对应的数据：{parts}。理解它们需要语言模型',
    '這些要求沒有對應的資料：{parts}。理解它們需要語言模型',
    'No data answers to this: {parts}. Understanding it needs a language model.',
    '次の条件に当たるデータがありません：{parts}。理解には言語モデルが必要です',
    '다음 조건에 맞는 데이터가 없습니다: {parts}. 이해하려면 언어 모델이 필요합니다',
  ),
}

export async function filterByRules(prompt: string, asking: Asking): Promise<Kept> {
  const { entering, language } = asking
  const official = findOfficialPrompt(prompt)
  const known = official && TREES[official.id]
  const { root, unmatched } = known ? { root: known, unmatched: [] } : compileSentence(prompt, language)
  // A tree without children is never judged. Every entering stock then counts as UNKNOWN and
  // passes on, so a sentence of which nothing was understood removes no stock.
  const verdicts = root.children.length > 0 ? await judgeTree(root, asking) : undefined
  // Entering stocks 4, 7 and 9 with the verdicts HOLDS, UNKNOWN and anything else give 4 with a
  // reason and 7 with null, while 9 drops out. The order of entry stays.
  const stocks = entering.flatMap((index) => {
    const verdict = verdicts ? verdicts[index] : UNKNOWN
    if (verdict === HOLDS) return { index, reason: TEXTS.met[language] }
    return verdict === UNKNOWN ? { index, reason: null } : []
  })
  const parts = joinList(unmatched, language)
  // The replacement is a function because `replace` would read signs such as `$&` in a plain
  // string as patterns.
  return { stocks, notes: unmatched.length > 0 ? [TEXTS.unread[language].replace('{parts}', () => parts)] : [] }
}
