// China's official series and the days of their release. They change a few times a month, so they are kept for a while.
import { nullableNumbers, recordReader, text } from '#market-data/reference/columns.ts'
import { queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

const LIFETIME_MS = 30 * 60_000
const ALL = 'all'

const readGdpRow = recordReader({
  quarter: text('quarter'),
  ...nullableNumbers({ gdp: 'gdp', gdpYoy: 'gdp_yoy', piYoy: 'pi_yoy', siYoy: 'si_yoy', tiYoy: 'ti_yoy' }),
})

const readCpiRow = recordReader({
  month: text('month'),
  ...nullableNumbers({
    ntYoy: 'nt_yoy',
    ntMom: 'nt_mom',
    ntAccu: 'nt_accu',
    townYoy: 'town_yoy',
    cntYoy: 'cnt_yoy',
  }),
})

const readScheduleRow = recordReader({
  month: text('month'),
  publishDate: text('publish_date'),
  title: text('title'),
  issuingOrg: text('issuing_org'),
  dataApi: text('data_api'),
})

const readGdp = keptSeries('cn_gdp', readGdpRow, ({ quarter }) => quarter)
const readCpi = keptSeries('cn_cpi', readCpiRow, ({ month }) => month)
const readSchedule = keptSeries('cn_schedule', readScheduleRow, ({ publishDate, title }) => title && publishDate)

// All three answer the oldest first, and reject when the service fails.
export const fetchCnGdpWithFallback = () => readGdp(ALL)
export const fetchCnCpiWithFallback = () => readCpi(ALL)
export const fetchCnScheduleWithFallback = (month?: string) => readSchedule(month || ALL, { m: month })

/** Records without an order key are left out. */
function keptSeries<Item>(dataset: string, read: (row: ReferenceRow) => Item, orderOf: (item: Item) => string) {
  const kept = new Map<string, { fetchedAt: number; data: Item[] }>()
  onStartFresh(() => kept.clear())
  return async (key: string, filters: Parameters<typeof queryReferenceDataset>[1] = {}): Promise<Item[]> => {
    const known = kept.get(key)
    if (known && Date.now() - known.fetchedAt < LIFETIME_MS) return known.data
    const items = (await queryReferenceDataset(dataset, filters)).map(read).filter(orderOf)
    const data = items.sort((a, b) => orderOf(a).localeCompare(orderOf(b)))
    kept.set(key, { fetchedAt: Date.now(), data })
    return data
  }
}
