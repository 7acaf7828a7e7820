// The frame of both rankings: progress, the table, and the account of all that has no row in it.
import { ListOrdered, TriangleAlert } from 'lucide-react'
import type { Translate } from '#app/i18n/i18n.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DialogDescription, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { ProgressBar } from '#app/kit/status/ProgressBar.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { RankingTable, type RankingColumn } from '#scripts/ranking/RankingTable.tsx'
import { formatFigure, formatPercent, formatSignedPercent } from '#scripts/report/reportFormat.ts'
import { shortTitleOf } from '#scripts/scans/scanChoices.ts'
import {
  crossScanCompositeScore,
  isUnsound,
  NOTICE_LABEL_KEYS,
  sortScanRows,
  type ScanAccount,
  type ScanFigures,
  type ScannedSpan,
  type ScanSortKey,
} from '#scripts/scans/scanResults.ts'
import { Omissions } from './Omissions.tsx'
import { SORT_LABEL_KEYS } from './scanSettings.tsx'
import './ScanResultDialog.css'

/**
 * Generic over the row, so each ranking can bring its own row type and name columns while the
 * frame adds the shared figures. The two picked fields keep their types in step with ScanAccount.
 */
export interface ScanRanking<Row> extends Pick<ScanAccount, 'omissions' | 'stoppedEarly'> {
  /** What was scanned, in one line. */
  facts: string[]
  /**
   * Any order will do, because the dialog sorts them by sortKey before they reach the table.
   */
  rows: readonly Row[]
  /** They stand before the figures. */
  nameColumns: RankingColumn<Row>[]
  /**
   * The frame does not know where a row keeps its span, so the caller supplies the way to read it.
   * The dates column relies on this.
   */
  spanOf: (row: Row) => ScannedSpan
  onOpen: (row: Row) => void
}

interface ScanResultDialogProps<Row> {
  title: string
  /** Absent while the scan runs. */
  ranking: ScanRanking<Row> | undefined
  /**
   * A percentage, shown both as text and as the bar, and read only while ranking is absent.
   */
  progress: number
  /**
   * Doubles as the id of the column marked as sorted, so it has to equal the id of a sortable
   * column.
   */
  sortKey: ScanSortKey
  onSort: (key: ScanSortKey) => void
  /**
   * Offered only while the scan runs. onConfigure and onClear are offered only once there is a
   * ranking.
   */
  onStop: () => void
  onConfigure: () => void
  onClear: () => void
  onClose: () => void
}

/**
 * Whether ranking is present alone decides between the progress view and the result. Sorting
 * happens during render, so a new sortKey reorders the rows without another scan. The table
 * reports a plain column id, which is cast to ScanSortKey: that holds for the figure columns,
 * whose sortable ids are typed so, and a name column marked sortable would need such an id as
 * well. With no rows the table gives way to an empty state, but the omissions are still listed
 * below it.
 */
export function ScanResultDialog<Row extends ScanFigures>(props: ScanResultDialogProps<Row>) {
  const { title, ranking, progress, sortKey, onSort } = props
  const { t } = useI18n()
  return (
    <TitledDialog open onOpenChange={props.onClose} size="xl" fillsNarrowWindow className="scan-result" title={title}>
      {ranking ? (
        <>
          <DialogDescription>{ranking.facts.join(' · ')}</DialogDescription>
          {ranking.stoppedEarly && (
            <InlineNotice tone="warning" className="scan-result__stopped">
              {t('scriptStudio.crossScanner.stoppedEarly', ranking.stoppedEarly)}
            </InlineNotice>
          )}
          {ranking.rows.length > 0 ? (
            <RankingTable
              className="scan-result__table"
              label={title}
              columns={[...ranking.nameColumns, ...figureColumns(ranking.spanOf, t)]}
              rows={sortScanRows(ranking.rows, sortKey)}
              isUnranked={isUnsound}
              sort={{ columnId: sortKey }}
              onSort={(columnId) => onSort(columnId as ScanSortKey)}
              onOpen={ranking.onOpen}
            />
          ) : (
            <EmptyState
              className="scan-result__table"
              icon={<Icon icon={ListOrdered} size="lg" />}
              title={t('scriptStudio.crossScanner.nothingRanked')}
              description={t('scriptStudio.crossScanner.nothingRankedDesc')}
            />
          )}
          <Omissions omissions={ranking.omissions} />
          <DialogFooter>
            <p className="scan-result__caution">{t('scriptStudio.crossScanner.caution')}</p>
            <Button variant="ghost" onClick={props.onClear}>
              {t('scriptStudio.crossScanner.clearResult')}
            </Button>
            <Button variant="secondary" onClick={props.onConfigure}>
              {t('scriptStudio.crossScanner.newScan')}
            </Button>
          </DialogFooter>
        </>
      ) : (
        <div className="scan-result__running">
          <span>{t('scriptStudio.crossScanner.progress', { percent: progress })}</span>
          <ProgressBar label={title} percent={progress} className="scan-result__progress" />
          <Button variant="secondary" size="sm" onClick={props.onStop}>
            {t('scriptStudio.crossScanner.stop')}
          </Button>
        </div>
      )}
    </TitledDialog>
  )
}

/** A strategy's present title, with the marks that say why its figures deserve less trust. */
export function StrategyName({ id, row }: { id: string; row: ScanFigures }) {
  const { t } = useI18n()
  // Looked up by id on render, so a renamed strategy shows its new title. One that is no longer in
  // the catalog yields an empty name.
  const title = useStrategyCatalog(({ items }) => items.find((item) => item.id === id)?.title) ?? ''
  // A row without notices gives an empty string, which hides the warning icon. Otherwise the same
  // text fills the tooltip and the icon's accessible label, so two notices read as one line with a
  // dot between them.
  const notices = row.notices.map((kind) => t(NOTICE_LABEL_KEYS[kind])).join(' · ')
  return (
    <span className="scan-result__name">
      <span title={title}>{shortTitleOf(title)}</span>
      {row.hasUnsafeLookahead && (
        <Tooltip content={t('scriptStudio.crossScanner.lookaheadDesc')}>
          <Badge tone="warning">{t('scriptStudio.crossScanner.lookahead')}</Badge>
        </Tooltip>
      )}
      {notices && (
        <Tooltip content={notices}>
          <span role="img" aria-label={notices} className="scan-result__notice">
            <Icon icon={TriangleAlert} size="sm" />
          </span>
        </Tooltip>
      )}
    </span>
  )
}

/**
 * A plain function and not a hook, so it takes t from the component that calls it. Sortable
 * columns are built through one helper, and the rest spell out their id and title and cannot be
 * sorted.
 */
function figureColumns<Row extends ScanFigures>(spanOf: (row: Row) => ScannedSpan, t: Translate): RankingColumn<Row>[] {
  // The id is both the column's identity and the sort key handed back on a click. Typing it as
  // ScanSortKey is what makes the cast in ScanResultDialog hold for these columns.
  const sortable = (id: ScanSortKey) => ({ id, title: t(SORT_LABEL_KEYS[id]), isSortable: true })
  // A row with unsafe lookahead gets the placeholder for a missing number in place of a score. Its
  // other figures are still shown, next to the badge that StrategyName adds.
  const scoreOf = (row: Row) =>
    row.hasUnsafeLookahead ? MISSING_NUMBER : formatFigure(crossScanCompositeScore(row), 1)
  return [
    {
      ...sortable('totalReturnPct'),
      widthPx: 92,
      cell: (row) => formatSignedPercent(row.totalReturnPct),
      // Gives the table the raw number, as the cell itself holds only formatted text.
      signOf: (row) => row.totalReturnPct,
    },
    {
      id: 'drawdown',
      title: t('scriptStudio.crossScanner.drawdown'),
      widthPx: 96,
      cell: (row) => formatPercent(row.maxDrawdownPct),
    },
    { ...sortable('winRate'), widthPx: 76, cell: (row) => formatPercent(row.winRate, 1) },
    { ...sortable('sharpeRatio'), widthPx: 76, cell: (row) => formatFigure(row.sharpeRatio, 2) },
    {
      id: 'trades',
      title: t('scriptStudio.crossScanner.trades'),
      widthPx: 68,
      cell: (row) => formatFigure(row.trades, 0),
    },
    { ...sortable('compositeScore'), widthPx: 72, cell: scoreOf },
    {
      id: 'dates',
      title: t('scriptStudio.crossScanner.dates'),
      widthPx: 184,
      // Read per row, because the rows of one ranking need not cover the same dates.
      cell: (row) => (
        <span className="scan-result__muted">{`${spanOf(row).actualStartDate} – ${spanOf(row).actualEndDate}`}</span>
      ),
    },
  ]
}
