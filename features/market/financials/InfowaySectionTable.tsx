import { Fragment, type CSSProperties } from 'react'
import type { t as translate } from '#app/i18n/i18n.ts'
import { percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { letKeysScroll } from '#app/kit/focus/letKeysScroll.ts'
import { DatasetTable } from '#features/market/company/DatasetTable.tsx'
import { formatDigitsDate, formatQuantity } from '#features/market/panelParts.tsx'
import {
  formatResearchNumber,
  formatResearchValue,
  isDocumentedSource,
  resolveResearchValue,
  type ResearchItem,
} from '#features/market/research/researchValues.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import {
  buildResearchItemRows,
  previousYearPeriod,
  recentResearchPeriods,
  researchPeriodKey,
  researchYoyPercent,
} from './researchItems.ts'
import { placeIn, RESEARCH_GROUP_ORDER, RESEARCH_ITEM_ORDER } from './researchOrder.ts'

const MAX_ROWS = { earnings: 5, dividends: 20 }

const LARGE = 1e6
/** Figures of these units keep two decimals, so that they stand below one another. */
const FIXED_UNITS: Record<string, string> = { currency: '', currency_per_share: '', percent: '%', times: '×' }

/** Short enough for a narrow column, and so without its currency. The whole figure stands in the tooltip. */
function shortValueText(value: unknown, t: typeof translate, row: ResearchItem): string {
  const resolved = resolveResearchValue(value, row)
  if (!resolved) return MISSING_NUMBER
  if (Math.abs(resolved.value) >= LARGE) return withRealMinus(formatQuantity(resolved.value))
  const suffix = FIXED_UNITS[resolved.unit]
  if (suffix !== undefined) return withRealMinus(formatFixed(resolved.value, 2)) + suffix
  return formatResearchValue(roundTo(resolved.value, 2), t, row)
}

interface SectionTableProps {
  type: string
  rows: readonly ReferenceRow[]
}

export function InfowaySectionTable({ type, rows }: SectionTableProps) {
  const { t } = useI18n()
  const isNative = rows.some(
    ({ unit, unitSource, scaleSource }) =>
      unit === 'source_native' || !isDocumentedSource(unitSource) || !isDocumentedSource(scaleSource),
  )
  return (
    <>
      {type === 'infoway_earnings' ? (
        <InfowayEarningsTable rows={rows} />
      ) : type === 'infoway_dividend_payout' ? (
        <InfowayDividendTable rows={rows} />
      ) : (
        <InfowayItemTable rows={rows} translateItems={type !== 'infoway_revenue'} />
      )}
      {isNative && <p className="market-note">{t('marketIntel.fundamental.infowayFina.sourceNative')}</p>}
    </>
  )
}

interface ItemTableProps {
  rows: readonly ReferenceRow[]
  /** The items are those of every company's accounts. A company's own lines of business keep their names and order. */
  translateItems: boolean
}

function InfowayItemTable({ rows, translateItems }: ItemTableProps) {
  const { t } = useI18n()
  const periods = recentResearchPeriods(rows)
  const [newest = ''] = periods
  const items = buildResearchItemRows(
    rows,
    (a, b) =>
      placeIn(RESEARCH_GROUP_ORDER, a.group) - placeIn(RESEARCH_GROUP_ORDER, b.group) ||
      (translateItems ? placeIn(RESEARCH_ITEM_ORDER, a.key) - placeIn(RESEARCH_ITEM_ORDER, b.key) : 0),
  )
  return (
    <div ref={letKeysScroll} className="market-table market-table--wide">
      <table>
        <thead>
          <tr>
            <th scope="col">{t('marketIntel.common.subject')}</th>
            {periods.map((period) => (
              <th key={period} scope="col">
                {period}
              </th>
            ))}
            <th scope="col">{t('marketIntel.common.referenceValue')}</th>
            <th scope="col">{t('marketIntel.researchFields.yoy')}</th>
          </tr>
        </thead>
        <tbody>
          {items.map(({ key, label, group, byPeriod, depth }, index) => {
            const latest = byPeriod.get(newest)
            const yoy = researchYoyPercent(latest, byPeriod.get(previousYearPeriod(newest)))
            const reference = latest?.['currentValue'] ?? latest?.['ttm'] ?? latest?.['ttmStr']
            return (
              <Fragment key={key}>
                {group && group !== items[index - 1]?.group && (
                  <tr className="market-table__group">
                    <th scope="rowgroup" colSpan={periods.length + 3}>
                      {t(`marketIntel.researchFields.groups.${group}`)}
                    </th>
                  </tr>
                )}
                <tr>
                  <th scope="row" style={{ '--depth': depth } as CSSProperties}>
                    {translateItems ? itemLabel(key, label, t) : label}
                  </th>
                  {periods.map((period) => {
                    const row = byPeriod.get(period)
                    return <Figure key={period} value={row?.['itemValue']} row={row} />
                  })}
                  <Figure value={reference} row={latest} />
                  <td data-sign={yoy === null ? undefined : percentSign(yoy)}>
                    {yoy === null ? MISSING_NUMBER : `${withRealMinus(formatResearchNumber(yoy, 2))}%`}
                  </td>
                </tr>
              </Fragment>
            )
          })}
        </tbody>
      </table>
    </div>
  )
}

/** A source may have more items than there are texts for. */
function itemLabel(key: string, sourceLabel: string, t: typeof translate): string {
  const textKey = `marketIntel.researchItems.${key}`
  const text = t(textKey)
  return text === textKey ? sourceLabel : text
}

function Figure({ value, row }: { value: unknown; row: ResearchItem | undefined }) {
  const { t } = useI18n()
  return row ? (
    <td title={formatResearchValue(value, t, row)}>{shortValueText(value, t, row)}</td>
  ) : (
    <td>{MISSING_NUMBER}</td>
  )
}

function InfowayEarningsTable({ rows }: { rows: readonly ReferenceRow[] }) {
  const { t } = useI18n()
  const surpriseText = (value: unknown) =>
    typeof value === 'number' ? `${withRealMinus(formatResearchNumber(value, 2))}%` : MISSING_NUMBER
  return (
    <DatasetTable
      rows={rows.slice(0, MAX_ROWS.earnings)}
      columns={[
        {
          labelKey: 'marketIntel.researchFields.period',
          cell: (row) => researchPeriodKey(row) || MISSING_NUMBER,
        },
        ...(['epsActual', 'epsEstimate'] as const).map((field) => ({
          labelKey: `marketIntel.researchFields.${field}`,
          cell: (row: ReferenceRow) => formatResearchValue(row[field], t, row, 'currency_per_share'),
        })),
        {
          labelKey: 'marketIntel.researchFields.epsSurprise',
          cell: (row) => surpriseText(row['epsPercentage']),
          sign: (row) => Number(row['epsPercentage']) || 0,
        },
        ...(['revenueActual', 'revenueEstimate'] as const).map((field) => ({
          labelKey: `marketIntel.researchFields.${field}`,
          cell: (row: ReferenceRow) => shortValueText(row[field], t, row),
          title: (row: ReferenceRow) => formatResearchValue(row[field], t, row, 'currency'),
        })),
        {
          labelKey: 'marketIntel.researchFields.revenueSurprise',
          cell: (row) => surpriseText(row['revenuePercentage']),
          sign: (row) => Number(row['revenuePercentage']) || 0,
        },
      ]}
    />
  )
}

function InfowayDividendTable({ rows }: { rows: readonly ReferenceRow[] }) {
  const { t } = useI18n()
  return (
    <DatasetTable
      rows={rows.slice(0, MAX_ROWS.dividends)}
      columns={[
        ...(['exDate', 'recordDate', 'paymentDate'] as const).map((field) => ({
          labelKey: `marketIntel.researchFields.${field}`,
          cell: (row: ReferenceRow) => formatDigitsDate(trimmedText(row[field])),
        })),
        {
          labelKey: 'marketIntel.researchFields.amount',
          cell: (row) => formatResearchValue(row['amount'], t, row, 'currency_per_share'),
        },
      ]}
    />
  )
}
