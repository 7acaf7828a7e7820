import { Fragment, useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { SectionNote } from '#features/market/panelParts.tsx'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { CardStateView } from './CardStateView.tsx'
import { useCnDatasetRows } from './useCnDatasetRows.ts'

/** More would push the next table out of sight. A row with a second line counts as two. */
const FIRST_ROWS = 10

export interface DatasetColumn<Row> {
  labelKey: string
  cell: (row: Row) => ReactNode
  /** The sign of what the cell tells, which gives it the colour of rising or falling prices. */
  sign?: (row: Row) => number
  title?: (row: Row) => string
  /** A name, which is cut where the figures need the room. */
  isName?: boolean
}

export interface DatasetLayout<Row> {
  columns: readonly DatasetColumn<Row>[]
  /** A second line under a row, for what is too long for a column. */
  under?: (row: Row) => ReactNode
  /** Marks a row that matters more than its neighbours. */
  isMarked?: (row: Row) => boolean
}

interface DatasetPanel<Row> extends DatasetLayout<NoInfer<Row>> {
  dataset: string
  fetcher: (stock: StockInfo) => Promise<Row[]>
  emptyKey: string
  /** Mainland companies, unless it says otherwise. */
  applies?: (stock: StockInfo) => boolean
  /** Which rows are shown, and in which order. */
  arrange?: (rows: readonly Row[]) => readonly Row[]
  /** Says beside the heading what the shown rows are about. */
  note?: (rows: readonly Row[]) => string
}

/** Makes the panel of a dataset: everything that differs between them is in its description. */
export function datasetPanel<Row>({
  dataset,
  fetcher,
  emptyKey,
  applies,
  arrange,
  note,
  ...layout
}: DatasetPanel<Row>) {
  return function DatasetPanelView() {
    const { t } = useI18n()
    const state = useCnDatasetRows(dataset, fetcher, applies)
    return (
      <CardStateView state={state} emptyText={t(emptyKey)}>
        {(all) => {
          const rows = arrange ? arrange(all) : all
          return (
            <>
              {note && <SectionNote>{note(rows)}</SectionNote>}
              <DatasetTable rows={rows} {...layout} />
            </>
          )
        }}
      </CardStateView>
    )
  }
}

export function DatasetTable<Row>({ rows, columns, under, isMarked }: DatasetLayout<Row> & { rows: readonly Row[] }) {
  const { t } = useI18n()
  const [isWhole, setWhole] = useState(false)
  const shown = isWhole ? rows : rows.slice(0, under ? FIRST_ROWS / 2 : FIRST_ROWS)
  return (
    <div ref={letKeysScroll} className="market-table">
      <table>
        <thead>
          <tr>
            {columns.map(({ labelKey }, place) => (
              <th key={place} scope="col">
                {t(labelKey)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {shown.map((row, index) => (
            // The datasets have no ids, and their rows keep their order.
            <Fragment key={index}>
              <tr data-marked={isMarked?.(row) || undefined}>
                {columns.map(({ cell, sign, title, isName }, place) => (
                  <td key={place} data-sign={sign && Math.sign(sign(row))} title={title?.(row) || undefined}>
                    {isName ? <span className="market-table__name">{cell(row)}</span> : cell(row)}
                  </td>
                ))}
              </tr>
              {under && (
                <tr className="market-table__under">
                  <td colSpan={columns.length}>{under(row)}</td>
                </tr>
              )}
            </Fragment>
          ))}
        </tbody>
      </table>
      {shown.length < rows.length && (
        <button type="button" className="market-table__more" onClick={() => setWhole(true)}>
          {t('rightPanel.groups.showAll')}
        </button>
      )}
    </div>
  )
}
