// Without a language model, the user's own question gets the figures, and a plain word about what is missing.
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { text } from '#local-services/operations/api/languages.ts'
import { readFigures } from './Asking.ts'
import { plainTell, tell, tellFact } from './facts.ts'
import type { Answer } from './Section.ts'

/**
 * The order here is the order of the columns after the name.
 */
const SHOWN = ['price', 'pctChg', 'turnoverRate', 'volumeRatio', 'netInflow', 'pe']

const STOCK = text('股票', '股票', 'Stock', '銘柄', '종목')
const HEADLINE = text(
  '{count} 只股票的数据如下',
  '{count} 檔股票的資料如下',
  'The figures, stock by stock',
  '{count}銘柄のデータ',
  '{count}개 종목의 데이터',
)
const NO_MODEL = text(
  '按你的问题写出回答，需要语言模型；这里先列出数据',
  '按你的問題寫出回答，需要語言模型；這裡先列出資料',
  'Writing an answer to your own question needs a language model, so here are the figures',
  '自分の質問への回答には言語モデルが必要です。ここではデータだけを示します',
  '직접 쓴 질문에 답하려면 언어 모델이 필요합니다. 여기서는 데이터만 보여 줍니다',
)

/**
 * Gives the same figures whatever the question says, with a note that an answer in words needs a
 * model. The table is laid out first without figures and then filled column by column.
 */
export const answerOwnText: Answer = async (asking) => {
  const { day, entering, language, turns } = asking
  const columns = [STOCK[language]]
  const rows = entering.map((index) => ({
    cells: [plainTell(nameIn(day.table.stocks[index]!.instrument, language)), ...SHOWN.map(() => tellFact(undefined))],
  }))
  for (const [place, id] of SHOWN.entries()) {
    const { label, fact } = await readFigures(asking, id)
    columns.push(label)
    // Cell 0 holds the name, hence the 1 added: pctChg at place 1 goes to cell 2. The row counts
    // within entering, while index points into the day's table.
    for (const [row, index] of entering.entries()) rows[row]!.cells[place + 1] = tellFact(fact(index))
    // Checked after each column, not after each cell.
    if (turns.isOver) await turns.next()
  }
  return {
    headline: tell(HEADLINE[language], { count: entering.length }),
    paragraphs: [],
    table: { columns, rows },
    notes: [NO_MODEL[language]],
  }
}
