import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { queryReferenceDataset } from './referenceClient.ts'

interface BoardMembership {
  tsCode: string
  name: string
  /** The date is written YYYYMMDD, or is empty. */
  inDate: string
  outDate: string
}

export async function fetchBoardMembers({ id }: { id: string; name?: string }): Promise<{ items: BoardMembership[] }> {
  const rows = await queryReferenceDataset('ths_member', { ts_code: id })
  const items = rows.map((row) => ({
    tsCode: trimmedText(row['con_code']),
    name: trimmedText(row['con_name']),
    inDate: trimmedText(row['in_date']),
    outDate: trimmedText(row['out_date']),
  }))
  return { items: items.filter(({ tsCode }) => tsCode) }
}

/** Returns the codes of the industries and concepts that a stock belongs to. */
export async function fetchBoardsOfStock(tsCode: string): Promise<string[]> {
  return (await queryReferenceDataset('ths_member', { con_code: tsCode })).map((row) => trimmedText(row['ts_code']))
}
