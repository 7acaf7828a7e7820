/*
 * Shows the stocks that a run ends with, under a heading with their count. `RunListSection` owns
 * the fold of the whole list and mounts `RunSymbolList` only while it is open. That one turns the
 * items into cells for a `FoldedTable`, which may in turn hide the later rows, so there are two
 * separate folds.
 */
import { useMemo, useState } from 'react'
import type { AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { useInstrumentDisabledReason } from '#agent/answers/useInstrumentDisabledReason.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'
import type { ReviewRunList } from '#packages/core/canvas/ReviewCanvas.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { cellOf } from './AnswerSection.tsx'
import { FoldedTable } from './FoldedTable.tsx'

/** How many stocks a run ends with. */
export function countListed({ items, total }: ReviewRunList): number {
  // The count doesn't fall below the rows at hand: a total of 3 with 5 items gives 5.
  return Math.max(total, items.length)
}

/** The stocks that a run ends with. Below an answer they begin folded. */
export function RunListSection({ list, folded }: { list: ReviewRunList; folded: boolean }) {
  const { t } = useI18n()
  // `folded` is read at the first render only. If it changes later, the button comes or goes, but
  // the list stays as it was.
  const [isOpen, setOpen] = useState(!folded)
  const count = countListed(list)
  const n = formatCount(count)
  return (
    <section className="canvas-list" aria-label={t('aiCanvasResult.list.title')}>
      <h3>
        {t('aiCanvasResult.list.title')} <span className="canvas-muted">{n}</span>
        {folded && (
          <Button
            variant="ghost"
            size="sm"
            className="canvas-link"
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            {isOpen ? t('aiCanvasResult.list.hideAll') : t('aiCanvasResult.list.showAll', { n, count })}
          </Button>
        )}
      </h3>
      {isOpen && <RunSymbolList list={list} />}
    </section>
  )
}

export function RunSymbolList({ list }: { list: ReviewRunList }) {
  const { t } = useI18n()
  const disabledReason = useInstrumentDisabledReason()
  // `listed` and `total` serve the closing remark alone: 50 of 120 says that the list is partial.
  // The rows that `FoldedTable` hides are counted separately, from `items`.
  const { items, columns, listed, total } = list
  // The header and the cells both follow `columns`, after a fixed first column, so they line up. A
  // stock without a value for a column gets the placeholder from `cellOf`.
  const table = useMemo(
    () => ({
      columns: [
        { key: 'symbol', label: t('aiCanvasResult.list.symbol') },
        ...columns.map(({ key, label, align }) => ({ key, label, numeric: align === 'right', wrap: align === 'left' })),
      ],
      rows: items.map(({ name, symbol, held, cells }): AnswerCell[] => [
        { text: name, sortValue: name, sub: symbol, tag: held ? t('aiCanvasResult.list.held') : undefined },
        ...columns.map(({ key }) => cellOf(cells[key])),
      ]),
    }),
    [t, items, columns],
  )
  // Column 0, the name, carries the action. The callbacks take `row` as an index into `items`,
  // which works because the rows are mapped from `items` one to one.
  const rowAction = {
    column: 0,
    available: () => true,
    label: (row: number) => t('aiCanvasResult.list.openAria', { name: items[row]!.name }),
    // The reason is the same for all rows, as it doesn't depend on the stock.
    disabledReason: () => disabledReason,
    onOpen(row: number) {
      const { symbol: displaySymbol } = items[row]!
      // The market is read from the suffix of the symbol.
      resolveAndOpenStock({ displaySymbol, market: splitSuffix(displaySymbol).suffix })
    },
  }
  return (
    <>
      {items.length === 0 ? (
        <p className="canvas-muted">{t('aiCanvasResult.list.empty')}</p>
      ) : (
        <FoldedTable
          {...table}
          label={t('aiCanvasResult.list.title')}
          rowAction={rowAction}
          moreLabel={(n) => t('aiCanvasResult.list.more', { n, count: n })}
        />
      )}
      {listed < total && (
        <p className="canvas-muted">
          {t('aiCanvasResult.list.partial', { listed: formatCount(listed), total: formatCount(total) })}
        </p>
      )}
    </>
  )
}
