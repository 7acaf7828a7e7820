/*
 * Lists the most traded Stock Connect shares of the latest day for which there is a list. One
 * cached read supplies both the date and the items, and the shared card view handles the states
 * without rows. The columns are partly fixed and partly chosen from the data, so older lists show
 * more than recent ones.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { t as translate } from '#app/i18n/i18n.ts'
import { formatCompactDate, formatQuantity, SectionNote } from '#features/market/panelParts.tsx'
import { listedShareOf } from '#features/rankings/listedShares.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { fetchLatestHsgtTop10WithFallback } from '#market-data/reference/market-wide/connect.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { CardStateView } from './CardStateView.tsx'
import { DatasetTable, type DatasetColumn } from './DatasetTable.tsx'
import { useCachedRead } from './useCnDatasetRows.ts'

/**
 * The fetcher may resolve to null, which has to be removed before the item type can be read.
 */
type Latest = NonNullable<Awaited<ReturnType<typeof fetchLatestHsgtTop10WithFallback>>>
type Traded = Latest['items'][number]

/**
 * Number keys become text in an object, so a marketType of '1' finds its entry.
 */
const CHANNELS: Record<string, string> = { 1: 'shanghai', 3: 'shenzhen' }

const COLUMNS: readonly DatasetColumn<Traded>[] = [
  {
    labelKey: 'marketIntel.common.name',
    // A component and not a plain function, because looking up the name needs a hook of its own
    // for each row.
    cell: (row) => <TradedName {...row} />,
    isName: true,
  },
  {
    labelKey: 'marketIntel.fundamental.northbound.channel',
    // A channel without an entry shows its raw code, and an empty code shows as missing.
    cell({ marketType }) {
      const channel = CHANNELS[marketType]
      return channel
        ? translate(`marketIntel.fundamental.northbound.channels.${channel}`)
        : marketType || MISSING_NUMBER
    },
  },
  { labelKey: 'marketIntel.common.amount', cell: ({ amount }) => formatQuantity(amount) },
]
/** The exchanges no longer publish these, but older lists have them. */
const OLDER_COLUMNS: readonly (DatasetColumn<Traded> & { field: 'buy' | 'sell' | 'netAmount' })[] = [
  { field: 'buy', labelKey: 'marketIntel.common.buy', cell: ({ buy }) => formatQuantity(buy) },
  { field: 'sell', labelKey: 'marketIntel.common.sell', cell: ({ sell }) => formatQuantity(sell) },
  {
    field: 'netAmount',
    labelKey: 'marketIntel.fundamental.northbound.netAmount',
    cell: ({ netAmount }) => withRealMinus(formatQuantity(netAmount)),
    sign: ({ netAmount }) => netAmount ?? 0,
  },
]

/** In the reader's language, where the catalogue has it. */
function TradedName({ name, tsCode }: Traded) {
  // Falls back to the code when the lookup gives no name, so the cell is not left blank.
  const shown = useInstrumentNames().nameOf(listedShareOf(tsCode, name)) || tsCode
  return <span title={shown}>{shown}</span>
}

/**
 * Defined once at module level, so the read gets the same function on each render.
 */
const load = () => fetchLatestHsgtTop10WithFallback()

/** What the Stock Connect traded most on its last day, whatever is on the chart. */
export function NorthboundTop10Panel() {
  const { t } = useI18n()
  const { data, ...state } = useCachedRead(load, 'northbound:')
  // The card view expects a list, so the items are lifted out of the answer, with null while there
  // is none. The date may be asserted inside because items exist only together with data. An older
  // column appears as soon as one item has a finite number for it; if buy is null in all of them,
  // that column is left out.
  return (
    <CardStateView
      state={{ ...state, data: data?.items ?? null }}
      emptyText={t('marketIntel.fundamental.northbound.empty')}
    >
      {(items) => (
        <>
          <SectionNote>{formatCompactDate(data!.tradeDate)}</SectionNote>
          <DatasetTable
            rows={items}
            columns={[
              ...COLUMNS,
              ...OLDER_COLUMNS.filter(({ field }) => items.some((item) => isFiniteNumber(item[field]))),
            ]}
          />
        </>
      )}
    </CardStateView>
  )
}
