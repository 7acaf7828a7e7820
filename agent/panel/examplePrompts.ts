import { t } from '#app/i18n/i18n.ts'
import { isAShareStockCode } from '#packages/core/markets/codes/mainlandInstruments.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

export interface ExamplePrompt {
  id: string
  label: string
  /** What goes into the composer. */
  prompt: string
}

/** How many are shown at a time. */
export const EXAMPLES_PER_BATCH = 4

interface Situation {
  /** Companies have news and announcements, indices and currencies don't. */
  hasNews: boolean
  isAShare: boolean
}

/** Each leads to an answer, also without a language model. The first ones suit everybody. */
const EXAMPLES: readonly { id: string; when?: (situation: Situation) => boolean }[] = [
  { id: 'analyze' },
  { id: 'openMacd' },
  { id: 'news', when: ({ hasNews }) => hasNews },
  { id: 'drawLevels' },
  { id: 'volume' },
  { id: 'timeframes' },
  { id: 'rsi' },
  { id: 'chips', when: ({ isAShare }) => isAShare },
  { id: 'announcements', when: ({ isAShare }) => isAShare },
  { id: 'openBoll' },
  { id: 'weekly' },
]

/** Without an instrument, the questions are about the chart and the market. */
export function buildExamplePrompts(stock: StockInfo | null, name: string): ExamplePrompt[] {
  if (!stock) {
    return ['analyzeChart', 'openMacd', 'marketNews'].map((id) => {
      const prompt = t(`chartAgent.empty.example.${id}`)
      return { id, label: prompt, prompt }
    })
  }
  const situation = { hasNews: stock.type === 'stock', isAShare: isAShareStockCode(stock.market, stock.code) }
  return EXAMPLES.filter(({ when }) => !when || when(situation)).map(({ id }) => ({
    id,
    label: t(`chartAgent.empty.label.${id}`),
    prompt: t(`chartAgent.empty.example.${id}`, { name }),
  }))
}
